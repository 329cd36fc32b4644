#include "plugin/script_values.h"

#include <algorithm>
#include <cstring>

namespace plugin {

StringRef BuildHostString(const char* bytes, size_t length, Encoding encoding) {
  if (!bytes || length == 0) return {};
  StringRef built = StringRef::adopt(REALBuildString(bytes, length));
  if (!built) return {};
  REALSetStringEncoding(built.get(), encoding);
  const bool isWide = encoding == kUTF16 || encoding == kUTF32;
  return isWide ? StringRef::adopt(REALConvertString(built.get(), kUTF8)) : std::move(built);
}

StringRef BuildHostString(const char* text, Encoding encoding) {
  return BuildHostString(text, text ? std::strlen(text) : 0, encoding);
}

StringRef BuildHostStringUTF16(std::u16string_view text) {
  return BuildHostString(reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t), kUTF16);
}

StringRef BuildHostStringUTF16(const char16_t* text) {
  return text ? BuildHostStringUTF16(std::u16string_view(text)) : StringRef();
}

ObjectRef BytesToMemoryBlock(std::span<const uint8_t> bytes) {
  if (bytes.empty()) return {};
  ObjectRef block = ObjectRef::adopt(newMemoryBlock(static_cast<intptr_t>(bytes.size())));
  void* memory = block ? memoryBlockGetPtr(block.get()) : nullptr;
  if (!memory) return {};
  std::memcpy(memory, bytes.data(), bytes.size());
  return block;
}

const StringRef& StringArg::converted(std::optional<StringRef>& form, Encoding encoding) {
  if (!form) form = StringRef::adopt(string_ ? REALConvertString(string_.get(), encoding) : nullptr);
  return *form;
}

const char16_t* StringArg::GetUTF16() {
  if (utf16_) return utf16_->c_str();
  std::optional<StringRef> wide;
  const StringRef& text = converted(wide, kUTF16);
  utf16_.emplace(text.length() / sizeof(char16_t), u'\0');
  std::memcpy(utf16_->data(), text.bytes(), utf16_->size() * sizeof(char16_t));
  if (utf16_->starts_with(u'\xFEFF')) utf16_->erase(0, 1);
  if (utf16_->starts_with(u'\xFFFE')) utf16_->erase(0, 1);
  return utf16_->c_str();
}

size_t StringArg::GetUTF16Length() {
  GetUTF16();
  return utf16_->size();
}

bool StringArg::IsAsciiText() const {
  if (!string_) return true;
  const uint32_t encoding = string_.get()->encoding;
  if (encoding == kWindowsLatin1 || encoding == kASCII) return true;
  if (encoding != kMacRoman && encoding != kUTF8) return false;
  const std::string_view text(string_.bytes(), string_.length());
  return std::all_of(text.begin(), text.end(), [](char c) { return static_cast<uint8_t>(c) < 0x80; });
}

ArrayArg::ArrayArg(HostObject* array)
    : array_(array),
      count_(array ? static_cast<size_t>(std::max<intptr_t>(RuntimeUBound(array) + 1, 0)) : 0) {}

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

namespace {

std::string utf8(std::u16string_view text) {
  const StringRef converted = BuildHostStringUTF16(text);
  return {converted.bytes(), converted.length()};
}

}  // namespace

// Names go to the file system as they are: it compares them byte by byte, so that a decomposed form would be
// another file.
std::string FolderItemToPath(HostObject* item) {
  if (!item) return {};
  HostFileReference reference = {};
  if (REALFSRefFromFolderItem(item, &reference, nullptr)) return reference.path;
  HostFileName leaf = {};
  if (!REALFSRefFromFolderItem(item, &reference, &leaf) || leaf.length == 0) return {};
  const std::string folder = reference.path;
  return (folder.ends_with('/') ? folder : folder + '/') + utf8({leaf.units, leaf.length});
}

}  // namespace plugin
