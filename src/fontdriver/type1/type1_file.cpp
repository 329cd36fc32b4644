/*
 * Cuts a Type 1 font file into its clear and its encrypted part and applies the Type 1 cipher.
 * splitType1 chooses by the first byte: PFB segments are gathered by kind, other data is searched
 * as text for "eexec". Both ways end in clearPart and toBinary, so the caller gets the same form
 * from each. The second part is still encrypted then; decryptType1 and encryptType1 work in place
 * with the key that the caller passes.
 */
#include "fontdriver/type1/type1_file.h"

#include <algorithm>
#include <string_view>

#include "foundation/bytes.h"
#include "foundation/syntax/scan.h"
#include "foundation/text/chars.h"

namespace DRV_FONT {

namespace {

using DEDIRO::charsOf;
using Span = std::span<const uint8_t>;

[[noreturn]] void fail() { throw DEDIRO::CDrvException(kReadFailed); }

bool isLineSpace(uint8_t c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }

void append(std::vector<uint8_t>& out, Span data) { out.insert(out.end(), data.begin(), data.end()); }

// The encrypted part is followed by 512 zeros and "cleartomark". Its own last byte may look like one of them.
Span withoutTrailer(Span data) {
  // The last mark counts, because the same letters could occur earlier in the data.
  const size_t mark = charsOf(data).rfind("cleartomark");
  if (mark == std::string_view::npos) return data;
  size_t end = mark;
  size_t zeros = 0;
  // Goes back over at most 512 zeros, not counting line ends between them. The limit keeps a last
  // encrypted byte that happens to be a '0'. `end` moves only with a zero.
  for (size_t at = mark; at > 0 && zeros < 512; --at) {
    if (data[at - 1] == '0') {
      end = at - 1;
      ++zeros;
    } else if (!isLineSpace(data[at - 1])) {
      break;
    }
  }
  return data.first(end);
}

// Hexadecimal text begins with four digits; a binary part never does.
std::vector<uint8_t> toBinary(Span data) {
  const bool isHex = data.size() >= 4 && std::all_of(data.begin(), data.begin() + 4,
                                                     [](uint8_t c) { return DEDIRO::HexDigit(c) >= 0; });
  if (!isHex) return {data.begin(), data.end()};
  // Two digits make a byte. The extra byte leaves room for an odd digit: 7 digits get 4 bytes.
  std::vector<uint8_t> binary(data.size() / 2 + 1);
  const int64_t size = DEDIRO::HexToBin(charsOf(data), binary.data());
  if (size < 0) fail();
  binary.resize(static_cast<size_t>(size));
  return binary;
}

// Begins the clear part at the font's header line and ends it with one line feed or carriage return.
std::vector<uint8_t> clearPart(Span data) {
  const size_t start = charsOf(data).find("%!");
  if (start == std::string_view::npos) fail();
  data = data.subspan(start);
  if (!charsOf(data).starts_with("%!PS-AdobeFont-1") && !charsOf(data).starts_with("%!FontType")) fail();
  std::vector<uint8_t> clear(data.begin(), data.end());
  // Removes the carriage return of a CR LF pair, so that the line feed alone remains.
  if (charsOf(clear).ends_with("\r\n")) clear.erase(clear.end() - 2);
  return clear;
}

TType1Parts splitText(Span font) {
  const size_t start = charsOf(font).find("%!");
  if (start == std::string_view::npos) fail();
  const uint8_t* end = font.data() + font.size();
  const uint8_t* behind = DEDIRO::FindToken("eexec", font.data() + start, end);
  if (!behind) fail();
  size_t at = static_cast<size_t>(behind - font.data());
  // One line end, as CR, LF or both, still belongs to the clear part. White space after it belongs
  // to neither part.
  if (at < font.size() && font[at] == '\r') ++at;
  if (at < font.size() && font[at] == '\n') ++at;

  TType1Parts parts{clearPart(font.first(at)), {}};
  while (at < font.size() && isLineSpace(font[at])) ++at;
  parts.encrypted = toBinary(withoutTrailer(font.subspan(at)));
  return parts;
}

}  // namespace

TType1Parts splitType1(std::span<const uint8_t> font) {
  if (font.empty() || font[0] != 0x80) return splitText(font);

  // PFB: segments of a marker byte, a kind (1 text, 2 binary, 3 end), a length and the data.
  const DEDIRO::ByteReader reader(font, kReadFailed);
  std::vector<uint8_t> text, binary;
  // Ends at kind 3, at a byte that is no marker or where no whole segment header is left. A
  // segment of 1000 bytes at 0 puts the next one at 1006.
  for (uint64_t at = 0; reader.has(at, 6) && reader.u8(at) == 0x80 && reader.u8(at + 1) != 3;) {
    const Span segment = reader.bytes(at + 6, reader.u32le(at + 2));
    if (reader.u8(at + 1) == 2) {
      append(binary, segment);
    } else if (binary.empty()) {
      // Text behind the binary data is the trailer of zeros and is dropped.
      append(text, segment);
    }
    at += 6 + segment.size();
  }
  // Without a binary segment the encrypted part may stand as hexadecimal digits in the text.
  if (binary.empty()) return splitText(text);
  return {clearPart(text), toBinary(binary)};
}

std::vector<uint8_t> joinPOSTResources(std::span<const uint8_t> file, uint64_t references, uint64_t data,
                                       uint32_t count) {
  const DEDIRO::ByteReader reader(file, kShortBuffer);
  std::vector<uint8_t> font;
  for (uint64_t i = 0; i < count; ++i) {
    // A reference takes 12 bytes, with the 24-bit offset into the data area at byte 5. For the
    // third one it is read at references + 29.
    const uint64_t resource = data + reader.u24(references + 12 * i + 5);
    const uint32_t length = reader.u32(resource);
    // Each begins with its kind and a zero byte.
    if (length <= 2) continue;
    // The length includes the kind and the zero byte. The data begins behind these and the four
    // bytes of the length: 1002 means 1000 bytes from resource + 6.
    append(font, reader.bytes(resource + 6, length - 2));
    // References may name the same resource repeatedly. This keeps the joined font from growing
    // far beyond the file.
    if (font.size() > file.size()) fail();
  }
  return font;
}

void decryptType1(std::span<uint8_t> data, uint16_t key) {
  for (uint8_t& byte : data) {
    // The next key depends on the encrypted byte, so it is kept before the line below overwrites
    // it.
    const uint8_t cipher = byte;
    byte ^= key >> 8;
    key = static_cast<uint16_t>((cipher + key) * 52845u + 22719u);
  }
}

void encryptType1(std::span<uint8_t> data, uint16_t key) {
  for (uint8_t& byte : data) {
    byte ^= key >> 8;
    // Here `byte` is already encrypted, which makes the keys run as in decryptType1.
    key = static_cast<uint16_t>((byte + key) * 52845u + 22719u);
  }
}

}  // namespace DRV_FONT
