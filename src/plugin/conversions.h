// How a method's arguments reach the engine: one small class for each conversion, made for one call.
//
// `arguments()` gives what the engine function receives in the parameter's place, `trace()` what a trace line
// prints for it, with the printf letter kLetter. A name ending in N passes the length after the text: bytes,
// or 16-bit units, or array elements.
#pragma once

#include <optional>
#include <string_view>
#include <tuple>

#include "foundation/errors.h"
#include "plugin/classes/value_classes.h"
#include "plugin/numbers.h"
#include "plugin/script_values.h"

namespace plugin {

// A number on its way to the engine, whose integers are narrower than the script's.
template <typename Value>
struct Fitting {
  Value value;
  template <typename To>
  requires std::is_arithmetic_v<To>
  operator To() const {
    constexpr bool isWider = std::is_integral_v<Value> && sizeof(Value) > sizeof(To);
    constexpr bool isShort = std::is_integral_v<To> && sizeof(To) < sizeof(int32_t);
    if constexpr (isWider && isShort && !std::is_same_v<To, bool>)
      return std::in_range<To>(value) ? static_cast<To>(value) : std::numeric_limits<To>::max();
    else if constexpr (isWider && !std::is_same_v<To, bool>)
      return static_cast<To>(toInt32(value));
    else
      return static_cast<To>(value);
  }
};

// For a conversion whose value no trace line can print: a row that tries does not compile.
struct Untraced {
  static constexpr char kLetter = '\0';
  int trace() { return 0; }
};

// Numbers and Booleans, without being named in a method's row.
template <typename Value>
struct Number {
  static constexpr char kLetter = std::is_floating_point_v<Value> ? 'f' : 'd';
  Value value;
  explicit Number(Value given) : value(given) {}
  auto arguments() { return std::tuple(Fitting<Value>{value}); }
  auto trace() {
    if constexpr (kLetter == 'f')
      return static_cast<double>(value);
    else
      return toInt32(value);
  }
};
struct Truth {
  static constexpr char kLetter = 'd';
  bool value;
  explicit Truth(uint32_t word) : value(isTrue(word)) {}
  auto arguments() { return std::tuple(value); }
  int trace() { return value; }
};

// A text, an array of character codes or a path: traced as text.
template <typename Holder>
struct Text : Holder {
  static constexpr char kLetter = 's';
  using Holder::Holder;
  const char* trace() { return this->GetTraceText(); }
};

struct Utf16 : Text<StringArg> {
  using Text::Text;
  auto arguments() { return std::tuple(GetUTF16()); }
};
struct Utf16N : Text<StringArg> {
  using Text::Text;
  auto arguments() { return std::tuple(GetUTF16(), Fitting<size_t>{GetUTF16Length()}); }
};
struct Utf8 : Text<StringArg> {
  using Text::Text;
  auto arguments() { return std::tuple(GetUTF8()); }
};
struct Ansi : Text<StringArg> {
  using Text::Text;
  auto arguments() { return std::tuple(GetAnsi()); }
};
// The string's own bytes, whatever its encoding.
struct Direct : Text<StringArg> {
  using Text::Text;
  auto arguments() { return std::tuple(GetRaw()); }
};
struct DirectN : Text<StringArg> {
  using Text::Text;
  auto arguments() { return std::tuple(GetRaw(), Fitting<size_t>{GetRawLength()}); }
};

// Thrown for an argument that must not reach the engine. The script gets the error.
struct RefusedArgument {
  int32_t code = Vidudi::kInvalidValue;
};

// The text in an encoding that is all the engine can take there. Another letter is refused: it would become
// "?".
inline std::string_view textIn(Encoding encoding, StringArg& text) {
  const std::optional<std::string_view> whole = text.GetIn(encoding);
  if (!whole) throw RefusedArgument();
  return *whole;
}

// For an operation that has an 8-bit and a UTF-16 form (eitherForm in method_table.h): the text in Windows
// Latin-1 or, when that lacks a letter, in UTF-16. The other one is null.
struct EitherText {
  const char* ansi;
  const char16_t* unicode;
};
struct Either : Text<StringArg> {
  using Text::Text;
  auto arguments() { return std::tuple(textOf(GetIn(kWindowsLatin1))); }

 protected:
  EitherText textOf(const std::optional<std::string_view>& latin1) {
    return latin1 ? EitherText{latin1->data(), nullptr} : EitherText{nullptr, GetUTF16()};
  }
};
struct EitherN : Either {
  using Either::Either;
  auto arguments() {
    const std::optional<std::string_view> latin1 = GetIn(kWindowsLatin1);
    return std::tuple(textOf(latin1), Fitting<size_t>{latin1 ? latin1->size() : GetUTF16Length()});
  }
};

// For what reads single bytes, and so has no place for Unicode.
struct Latin1 : Text<StringArg> {
  using Text::Text;
  auto arguments() { return std::tuple(textIn(kWindowsLatin1, *this).data()); }
};
struct Latin1N : Text<StringArg> {
  using Text::Text;
  auto arguments() {
    const std::string_view text = textIn(kWindowsLatin1, *this);
    return std::tuple(text.data(), Fitting<size_t>{text.size()});
  }
};
struct Latin1OrNull : Text<StringArg> {
  using Text::Text;
  auto arguments() { return std::tuple(isNil() ? nullptr : textIn(kWindowsLatin1, *this).data()); }
};

// With a zero, at which it would end, a password is refused too. No trace line can print it.
template <Encoding encoding>
class Password : public Untraced {
 public:
  explicit Password(HostString* given) : text_(given) {}
  const char* checked() {
    const std::string_view password = textIn(encoding, text_);
    if (password.find('\0') != password.npos) throw RefusedArgument();
    return password.data();
  }
  auto arguments() { return std::tuple(checked()); }

 private:
  StringArg text_;
};
using DocumentPassword = Password<kMacRoman>;
using CertificatePassword = Password<kWindowsLatin1>;

// Arrays of character codes.
struct Codes8 : Text<ArrayArg> {
  using Text::Text;
  auto arguments() { return std::tuple(GetByteArray()); }
};
struct Codes8N : Text<ArrayArg> {
  using Text::Text;
  auto arguments() { return std::tuple(GetByteArray(), Fitting<size_t>{GetCount()}); }
};
struct Codes16 : Text<ArrayArg> {
  using Text::Text;
  auto arguments() { return std::tuple(GetWordArray()); }
};
struct Codes16N : Text<ArrayArg> {
  using Text::Text;
  auto arguments() { return std::tuple(GetWordArray(), Fitting<size_t>{GetCount()}); }
};

// A folder item's path.
struct File : Text<FileArg> {
  using Text::Text;
  auto arguments() { return std::tuple(GetPath()); }
};

// A place to write to, where nil stands for memory or the system's own folder. An item without a path, such
// as one in a folder that is missing, must not pass for that: nothing can be written to the path it gets.
struct Output : File {
  using File::File;
  auto arguments() {
    const char* path = GetPath();
    return std::tuple(path || isNil() ? path : "/dev/null/");
  }
};

// The values of an object, as `Read` gives them; null for nil.
template <auto Read>
class ValueOf : public Untraced {
  using Value = decltype(Read(nullptr));

 public:
  explicit ValueOf(HostObject* object) : value_(object ? std::optional(Read(object)) : std::nullopt) {}
  auto arguments() { return std::tuple<const Value*>(value_ ? &*value_ : nullptr); }

 private:
  std::optional<Value> value_;
};
using MatrixArg = ValueOf<matrixOf>;
using RectArg = ValueOf<rectOf>;
using IntRectArg = ValueOf<intRectOf>;

// An object as it is, null for nil; it lives on while the method runs.
struct Object {
  static constexpr char kLetter = 'z';  // printed with %zx
  ObjectRef object;
  explicit Object(HostObject* given) : object(given) {}
  auto arguments() { return std::tuple(object.get()); }
  uintptr_t trace() { return reinterpret_cast<uintptr_t>(object.get()); }
};

// A memory block's bytes, as a MemoryView.
struct MemoryView {
  const void* data = nullptr;
  size_t size = 0;

  // Null without a block. One that holds fewer elements is refused.
  template <typename Element>
  const Element* elements(size_t count) const {
    if (data && count > size / sizeof(Element)) throw RefusedArgument{Vidudi::kShortBuffer};
    return static_cast<const Element*>(data);
  }
};
struct Memory : Untraced {
  HostObject* block;
  explicit Memory(HostObject* given) : block(given) {}
  auto arguments() { return std::tuple(viewMemory(block)); }

  static MemoryView viewMemory(HostObject* block) {
    intptr_t size = 0;
    if (!block || !REALGetPropValueInt(block, "Size", &size) || size <= 0) return {};
    return {memoryBlockGetPtr(block), static_cast<size_t>(size)};
  }
};

// The script's variable itself, for the engine to read and write.
template <typename Value>
struct Variable : Untraced {
  Value* variable;
  explicit Variable(Value* given) : variable(given) {}
  auto arguments() { return std::tuple(variable); }
};
using Ref = Variable<double>;

// A Boolean that the row's function sets: false until then.
struct OutTruth : Variable<bool> {
  explicit OutTruth(bool* given) : Variable(given) { *given = false; }
};

// An Integer that the engine fills: 0 until then, also when the call fails before.
class Out : public Untraced {
 public:
  explicit Out(intptr_t* variable) : variable_(variable) { *variable = 0; }
  Out(const Out&) = delete;
  ~Out() { *variable_ = value_; }
  auto arguments() { return std::tuple(&value_); }

 private:
  intptr_t* variable_;
  int32_t value_ = 0;
};

// A String or an object that the row's function sets through a StringRef* or an ObjectRef*: nil until then,
// also when the call fails before.
template <typename Reference, typename Target>
class OutReference : public Untraced {
 public:
  explicit OutReference(Target** variable) : variable_(variable) {
    Reference::adopt(std::exchange(*variable, nullptr));
  }
  OutReference(const OutReference&) = delete;
  // One variable may have been given for two parameters.
  ~OutReference() { Reference::adopt(std::exchange(*variable_, value_.release())); }
  auto arguments() { return std::tuple(&value_); }

 private:
  Target** variable_;
  Reference value_;
};
using OutString = OutReference<StringRef, HostString>;
using OutObject = OutReference<ObjectRef, HostObject>;

}  // namespace plugin
