// Values between script and engine: counted references, texts in every encoding, arrays and paths.
//
// A holder (StringArg, ArrayArg, FileArg) lives for one method call. It keeps a reference on the argument,
// makes each form of it that is asked for once, and releases everything at the end. No conversion fails: what
// cannot be converted is an empty text or a null path, and the engine reports that.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "plugin/host_interface.h"

namespace plugin {

class ObjectRef {
 public:
  ObjectRef() = default;
  // Takes a reference of its own.
  explicit ObjectRef(HostObject* object) : object_(object) {
    if (object_) REALLockObject(object_);
  }
  // For a new object: takes over the reference that came with it.
  static ObjectRef adopt(HostObject* object) {
    ObjectRef result;
    result.object_ = object;
    return result;
  }
  ObjectRef(ObjectRef&& other) noexcept : object_(other.release()) {}
  ObjectRef& operator=(ObjectRef&& other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }
  ~ObjectRef() {
    if (object_) REALUnlockObject(object_);
  }
  HostObject* get() const { return object_; }
  HostObject* release() { return std::exchange(object_, nullptr); }
  explicit operator bool() const { return object_ != nullptr; }

 private:
  HostObject* object_ = nullptr;
};

class StringRef {
 public:
  StringRef() = default;
  static StringRef share(HostString* string) {
    if (string) REALLockString(string);
    return adopt(string);
  }
  static StringRef adopt(HostString* string) {
    StringRef result;
    result.string_ = string;
    return result;
  }
  StringRef(StringRef&& other) noexcept : string_(other.release()) {}
  StringRef& operator=(StringRef&& other) noexcept {
    std::swap(string_, other.string_);
    return *this;
  }
  ~StringRef() {
    if (string_) REALUnlockString(string_);
  }
  HostString* get() const { return string_; }
  HostString* release() { return std::exchange(string_, nullptr); }
  explicit operator bool() const { return string_ != nullptr; }
  // Never null.
  const char* bytes() const { return string_ ? string_->bytes : ""; }
  size_t length() const { return string_ ? string_->length : 0; }

 private:
  HostString* string_ = nullptr;
};

// A value as the host takes it for an argument; it stays the caller's.
inline HostString* toNative(const StringRef& string) { return string.get(); }
inline HostObject* toNative(const ObjectRef& object) { return object.get(); }
template <typename Number>
Number toNative(const Number& number) {
  return number;
}

// The data of an object of that class.
template <typename Data>
Data& instanceData(HostObject* object, const ClassDefinition& definition) {
  return *reinterpret_cast<Data*>(reinterpret_cast<char*>(object) + definition.dataOffset);
}

// Nil when the host cannot make it.
inline ObjectRef newObject(const ClassDefinition& definition) {
  return ObjectRef::adopt(PluginNewInstance(definition.name));
}

// New host strings; nil for no text. The script receives wide text as UTF-8.
StringRef BuildHostString(const void* bytes, size_t length, Encoding encoding);
StringRef BuildHostString(const char* text, Encoding encoding);
StringRef BuildHostStringUTF16(const char16_t* text);
StringRef BuildHostStringUTF16(std::u16string_view text);

// The forms in which the engine gives texts: 8-bit, with a flag that says UTF-16, with a length as well, or
// as a pair of which one is set. `tag` is that of 8-bit text. A text that is not ASCII is never tagged so,
// for the script would lose its accents: it is Windows Latin-1, as all 8-bit text of the engine.
StringRef engineText(const char* text, Encoding tag = kASCII);
StringRef flaggedText(const void* text, bool isUnicode, Encoding tag = kASCII);
StringRef sizedText(const void* text, size_t length, bool isUnicode, Encoding tag = kASCII);
StringRef eitherText(const char* ansi, const char16_t* unicode, Encoding tag = kASCII);
// For paths, the names of a PDF and messages that quote them: UTF-8 if the bytes are, else as engineText.
StringRef utf8OrAnsiText(const char* text, Encoding tag = kASCII);

ObjectRef BytesToMemoryBlock(std::span<const uint8_t> bytes);

// 0 for nil.
inline intptr_t elementCount(HostObject* array) { return array ? RuntimeUBound(array) + 1 : 0; }

// A new array of `count` elements, which `elementAt(index)` gives in the native type of `type`.
template <typename ElementAt>
ObjectRef newArray(ElementType type, size_t count, ElementAt elementAt) {
  ObjectRef array = ObjectRef::adopt(RuntimeArrayCreateSingleDimBoundedArray(type, -1));
  using Insert = void (*)(HostObject*, intptr_t, decltype(toNative(elementAt(0))));
  const auto insert =
      array ? reinterpret_cast<Insert>(RuntimeArrayDirectGetInsertProc(array.get())) : nullptr;
  for (size_t i = 0; insert && i < count; ++i)
    insert(array.get(), static_cast<intptr_t>(i), toNative(elementAt(i)));
  return array;
}

class StringArg {
 public:
  explicit StringArg(HostString* string) : string_(StringRef::share(string)) {}

  bool isNil() const { return !string_; }
  // Zero-terminated, without a byte-order mark; the length in 16-bit units.
  const char16_t* GetUTF16();
  size_t GetUTF16Length();
  // For the 8-bit functions of the engine: Windows Latin-1, or what foundation/text/caller_text.h says of
  // other letters.
  const char* GetAnsi();
  // In Windows Latin-1 or Mac Roman; nothing when that lacks a letter of the text.
  std::optional<std::string_view> GetIn(Encoding encoding);
  const char* GetUTF8() { return converted(utf8_, kUTF8).bytes(); }
  // The string's own bytes.
  const char* GetRaw() const { return string_.bytes(); }
  size_t GetRawLength() const { return string_.length(); }
  const char* GetTraceText() { return GetUTF8(); }
  // Whether the text can go to an 8-bit engine entry as it is.
  bool IsAsciiText() const;

 private:
  bool isPlainAscii() const;
  const StringRef& converted(std::optional<StringRef>& form, Encoding encoding);

  StringRef string_;
  std::optional<StringRef> ansi_;
  std::optional<StringRef> macRoman_;
  std::optional<std::string> wholeAnsi_;
  std::optional<StringRef> utf8_;
  std::optional<std::u16string> utf16_;
};

// An array of Integers as 8-bit or 16-bit codes: the low bits of each element, then a zero. An empty array is
// null.
class ArrayArg {
 public:
  explicit ArrayArg(HostObject* array);
  const char* GetByteArray() { return codes(bytes_); }
  const char16_t* GetWordArray() { return codes(words_); }
  size_t GetCount() const { return count_; }
  const char* GetTraceText() { return count_ ? GetByteArray() : ""; }

 private:
  template <typename Code>
  const Code* codes(std::vector<Code>& codes);

  ObjectRef array_;
  size_t count_ = 0;
  std::vector<char> bytes_;
  std::vector<char16_t> words_;
};

// The absolute path of a folder item in UTF-8, also of one that does not exist yet; empty without one.
std::string FolderItemToPath(HostObject* item);

class FileArg {
 public:
  explicit FileArg(HostObject* item) : item_(item) {}
  const char* GetPath() {
    if (!path_) path_ = FolderItemToPath(item_.get());
    return path_->empty() ? nullptr : path_->c_str();
  }
  const char* GetTraceText() { return GetPath() ? GetPath() : ""; }
  bool isNil() const { return !item_; }

 private:
  ObjectRef item_;
  std::optional<std::string> path_;
};

}  // namespace plugin
