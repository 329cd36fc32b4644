// Strings and their encodings.
#include <iconv.h>

#include "host/objects.h"

namespace script {

namespace {

size_t living = 0;

// The converters' names; bytes without a text encoding are taken as they are.
const char* nameOf(uint32_t encoding) {
  // The byte order is spelt out in the names because a plain UTF-16 target lets iconv write a byte
  // order mark.
  switch (encoding) {
    case plugin::kMacRoman:
      return "MACINTOSH";
    case plugin::kUTF16:
      return "UTF-16LE";
    case plugin::kWindowsLatin1:
      return "CP1252";
    case plugin::kASCII:
      return "ASCII";
    case plugin::kUTF8:
      return "UTF-8";
    case plugin::kUTF32:
      return "UTF-32LE";
    default:
      return nullptr;
  }
}

size_t unitSize(uint32_t encoding) {
  return encoding == plugin::kUTF16 ? 2 : encoding == plugin::kUTF32 ? 4 : 1;
}

std::string questionMark(uint32_t encoding) {
  std::string mark(unitSize(encoding), '\0');
  // The low byte comes first, so UTF-16 gives 3F 00.
  mark[0] = '?';
  return mark;
}

// The character at `text` cannot be converted: passes it whole.
size_t characterLength(std::string_view text, uint32_t encoding) {
  size_t length = unitSize(encoding);
  // text[1] is the high byte of the first unit. D8 to DB there begins a surrogate pair, as in 3D
  // D8 00 DE for U+1F600, and both units are passed together for a single question mark.
  if (encoding == plugin::kUTF16 && text.size() >= 4 && (text[1] & 0xFC) == 0xD8) length = 4;
  if (encoding == plugin::kUTF8)
    while (length < text.size() && (text[length] & 0xC0) == 0x80) ++length;
  return std::min(length, text.size());
}

}  // namespace

size_t livingStrings() { return living; }

String::String(std::string bytes, uint32_t encoding) : content(std::move(bytes)) {
  // Read from `content`, since the parameter has been moved from. The pointer holds only as long
  // as `content` is neither changed nor moved.
  this->bytes = content.c_str();
  this->length = content.size();
  this->encoding = encoding;
  ++living;
}

String::~String() { --living; }

void retain(HostString* string) { ++static_cast<String*>(string)->references; }
void release(HostString* string) {
  String* mine = static_cast<String*>(string);
  if (--mine->references == 0) delete mine;
}

std::string convert(std::string_view bytes, uint32_t from, uint32_t to) {
  const char* source = nameOf(from);
  const char* target = nameOf(to);
  // One unknown side is enough to return the bytes unchanged.
  if (from == to || !source || !target) return std::string(bytes);
  const iconv_t converter = iconv_open(target, source);
  if (converter == reinterpret_cast<iconv_t>(-1))
    throw std::runtime_error(std::string("no converter from ") + source + " to " + target);

  std::string result;
  char part[512];
  while (!bytes.empty()) {
    char* in = const_cast<char*>(bytes.data());
    size_t left = bytes.size();
    char* out = part;
    size_t room = sizeof(part);
    // E2BIG only means that `part` is full: what it holds is appended and the loop goes on with
    // the rest.
    const bool failed =
        iconv(converter, &in, &left, &out, &room) == static_cast<size_t>(-1) && errno != E2BIG;
    result.append(part, out);
    bytes.remove_prefix(bytes.size() - left);
    if (!failed) continue;
    result += questionMark(to);
    // At least one byte goes here, so the loop ends. From UTF-8 to ASCII, é (C3 A9) loses both
    // bytes and leaves one question mark.
    bytes.remove_prefix(characterLength(bytes, from));
  }
  iconv_close(converter);
  return result;
}

}  // namespace script
