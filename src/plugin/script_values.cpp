#include "plugin/script_values.h"

#include <algorithm>
#include <cstring>

#include "foundation/text/caller_text.h"
#include "foundation/text/encoding.h"
#include "foundation/text/utf8.h"

namespace plugin {

namespace {

bool isAscii(std::string_view text) {
  return std::ranges::all_of(text, [](char byte) { return static_cast<uint8_t>(byte) < 0x80; });
}

// In the machine's byte order.
std::u16string unitsOf(std::string_view bytes) {
  std::u16string text(bytes.size() / sizeof(char16_t), u'\0');
  std::memcpy(text.data(), bytes.data(), text.size() * sizeof(char16_t));
  return text;
}

std::string_view withoutZerosAtEnd(std::string_view bytes) {
  return bytes.substr(0, bytes.find_last_not_of('\0') + 1);
}

// Whether zero bytes show UTF-16. Those at the end mostly fill a block of fixed length; behind control codes
// they do not, as these are halves of Greek, Cyrillic, Hebrew, Arabic or Thai letters. Chinese, Japanese and
// Korean alone need a byte-order mark.
bool hasZerosOfUTF16(std::string_view bytes) {
  const std::string_view text = withoutZerosAtEnd(bytes);
  const auto isControlCode = [](char byte) { return byte > 0 && byte < ' ' && (byte < '\t' || byte > '\r'); };
  return text.find('\0') != text.npos ||
         (text.size() < bytes.size() && std::ranges::any_of(text, isControlCode));
}

// The bytes of no encoding, such as those that a script has read from a page or a file: a caller's 8-bit
// text, unless a byte-order mark or zero bytes show UTF-16.
std::u16string textOfBytes(std::string_view bytes) {
  const bool isBigEndian = bytes.starts_with("\xFE\xFF");
  const bool isWide = isBigEndian || bytes.starts_with("\xFF\xFE") || hasZerosOfUTF16(bytes);
  if (!isWide) return DEDIRO::TDualString(withoutZerosAtEnd(bytes)).toUnicode();
  std::u16string text = unitsOf(bytes);
  if (isBigEndian) {
    for (char16_t& unit : text) unit = static_cast<char16_t>(unit << 8 | unit >> 8);
  }
  return text;
}

std::string_view viewOf(const StringRef& string) { return {string.bytes(), string.length()}; }

}  // namespace

StringRef BuildHostString(const void* bytes, size_t length, Encoding encoding) {
  if (!bytes || length == 0) return {};
  StringRef built = StringRef::adopt(REALBuildString(static_cast<const char*>(bytes), length));
  if (!built) return {};
  REALSetStringEncoding(built.get(), encoding);
  const bool isWide = encoding == kUTF16 || encoding == kUTF32;
  return isWide ? StringRef::adopt(REALConvertString(built.get(), kUTF8)) : std::move(built);
}

StringRef BuildHostString(const char* text, Encoding encoding) {
  return BuildHostString(text, text ? std::strlen(text) : 0, encoding);
}

StringRef BuildHostStringUTF16(std::u16string_view text) {
  const std::string bytes = DEDIRO::UnicodeToUTF8(text);
  return BuildHostString(bytes.data(), bytes.size(), kUTF8);
}

StringRef BuildHostStringUTF16(const char16_t* text) {
  return text ? BuildHostStringUTF16(std::u16string_view(text)) : StringRef();
}

StringRef engineText(const char* text, Encoding tag) {
  return text ? sizedText(text, std::strlen(text), false, tag) : StringRef();
}

StringRef flaggedText(const void* text, bool isUnicode, Encoding tag) {
  if (isUnicode) return BuildHostStringUTF16(static_cast<const char16_t*>(text));
  return engineText(static_cast<const char*>(text), tag);
}

StringRef sizedText(const void* text, size_t length, bool isUnicode, Encoding tag) {
  if (!text) return {};
  if (isUnicode) return BuildHostStringUTF16({static_cast<const char16_t*>(text), length});
  const std::string_view bytes(static_cast<const char*>(text), length);
  if (const auto utf8 = DEDIRO::markedUTF8(bytes)) return BuildHostString(utf8->data(), utf8->size(), kUTF8);
  if (tag == kASCII && !isAscii(bytes)) tag = kWindowsLatin1;
  return BuildHostString(text, length, tag);
}

StringRef eitherText(const char* ansi, const char16_t* unicode, Encoding tag) {
  return unicode ? BuildHostStringUTF16(unicode) : engineText(ansi, tag);
}

StringRef utf8OrAnsiText(const char* text, Encoding tag) {
  return engineText(text, text && !isAscii(text) && DEDIRO::UTF8ToUnicode(text) ? kUTF8 : tag);
}

ObjectRef BytesToMemoryBlock(std::span<const uint8_t> bytes) {
  if (bytes.empty()) return {};
  ObjectRef block = ObjectRef::adopt(newMemoryBlock(static_cast<intptr_t>(bytes.size())));
  void* memory = block ? memoryBlockGetPtr(block.get()) : nullptr;
  if (!memory) return {};
  std::memcpy(memory, bytes.data(), bytes.size());
  return block;
}

// Such a text, as most are, is the same in all 8-bit forms and needs no conversion by the host.
bool StringArg::isPlainAscii() const {
  if (!string_) return true;
  const uint32_t encoding = string_.get()->encoding;
  const bool extendsAscii =
      encoding == kUTF8 || encoding == kASCII || encoding == kWindowsLatin1 || encoding == kMacRoman;
  return extendsAscii && isAscii(viewOf(string_));
}

const StringRef& StringArg::converted(std::optional<StringRef>& form, Encoding encoding) {
  if (form) return *form;
  if (isPlainAscii()) return string_;
  return form.emplace(StringRef::adopt(REALConvertString(string_.get(), encoding)));
}

// A host writes "?" or a similar letter for one that the encoding lacks, or makes no string at all.
std::optional<std::string_view> StringArg::GetIn(Encoding encoding) {
  if (isPlainAscii()) return viewOf(string_);
  const StringRef& form = converted(encoding == kMacRoman ? macRoman_ : ansi_, encoding);
  if (string_.get()->encoding == kBytes) return viewOf(form);
  const StringRef back = StringRef::adopt(form ? REALConvertString(form.get(), kUTF8) : nullptr);
  return back && viewOf(back) == viewOf(converted(utf8_, kUTF8)) ? std::optional(viewOf(form)) : std::nullopt;
}

const char* StringArg::GetAnsi() {
  if (wholeAnsi_) return wholeAnsi_->c_str();
  if (const auto latin1 = GetIn(kWindowsLatin1)) return latin1->data();
  return wholeAnsi_.emplace(DEDIRO::callerText(GetUTF16())).c_str();
}

const char16_t* StringArg::GetUTF16() {
  if (utf16_) return utf16_->c_str();
  if (isPlainAscii()) return utf16_.emplace(string_.bytes(), string_.bytes() + string_.length()).c_str();
  std::optional<StringRef> wide;
  utf16_ = string_.get()->encoding == kBytes ? textOfBytes(viewOf(string_))
                                             : unitsOf(viewOf(converted(wide, kUTF16)));
  if (utf16_->starts_with(u'\xFEFF')) utf16_->erase(0, 1);
  if (utf16_->starts_with(u'\xFFFE')) utf16_->erase(0, 1);
  return utf16_->c_str();
}

size_t StringArg::GetUTF16Length() {
  GetUTF16();
  return utf16_->size();
}

bool StringArg::IsAsciiText() const {
  return isPlainAscii() || string_.get()->encoding == kWindowsLatin1 || string_.get()->encoding == kASCII;
}

ArrayArg::ArrayArg(HostObject* array)
    : array_(array), count_(static_cast<size_t>(std::max<intptr_t>(elementCount(array), 0))) {}

template <typename Code>
const Code* ArrayArg::codes(std::vector<Code>& codes) {
  if (count_ == 0) return nullptr;
  if (codes.empty()) {
    codes.resize(count_ + 1);
    for (size_t i = 0; i < count_; ++i)
      codes[i] = static_cast<Code>(RuntimeDirectReadIntArray(array_.get(), static_cast<intptr_t>(i)));
  }
  return codes.data();
}
template const char* ArrayArg::codes(std::vector<char>&);
template const char16_t* ArrayArg::codes(std::vector<char16_t>&);

// Names go to the file system as they are: it compares them byte by byte, so that a decomposed form would be
// another file.
std::string FolderItemToPath(HostObject* item) {
  if (!item) return {};
  HostFileReference reference = {};
  if (REALFSRefFromFolderItem(item, &reference, nullptr)) return reference.path;
  HostFileName leaf = {};
  if (!REALFSRefFromFolderItem(item, &reference, &leaf) || leaf.length == 0) return {};
  const std::string folder = reference.path;
  return (folder.ends_with('/') ? folder : folder + '/') + DEDIRO::UnicodeToUTF8({leaf.units, leaf.length});
}

}  // namespace plugin
