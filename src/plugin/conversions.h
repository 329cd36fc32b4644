// How a method's arguments reach the engine: one small class for each conversion, made for one call.
//
// `arguments()` gives what the engine function receives in the parameter's place, `trace()` what a trace line
// prints for it, with the printf letter kLetter. A name ending in N passes the length after the text: bytes,
// or 16-bit units, or array elements.
#pragma once

#include <algorithm>
#include <optional>
#include <tuple>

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
  explicit Truth(uint32_t word) : value((word & 0xFF) != 0) {}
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
struct AnsiN : Text<StringArg> {
  using Text::Text;
  auto arguments() { return std::tuple(GetAnsi(), Fitting<size_t>{GetAnsiLength()}); }
};
struct AnsiOrNull : Text<StringArg> {
  using Text::Text;
  auto arguments() { return std::tuple(isNil() ? nullptr : GetAnsi()); }
};
struct MacRoman : Text<StringArg> {
  using Text::Text;
  auto arguments() { return std::tuple(GetMacRoman()); }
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

// Thrown for an argument that must not reach the engine. The script gets a value error.
struct RefusedArgument {};

// A password in the engine's 8-bit form. One with a letter that this form lacks is refused: it would become
// "?", and open for anyone. No trace line can print it.
template <const char* (StringArg::*Form)()>
class Password {
 public:
  static constexpr char kLetter = '\0';
  explicit Password(HostString* given) : text_(given) {}
  const char* checked() {
    const auto marks = [](std::string_view text) { return std::ranges::count(text, '?'); };
    if (marks((text_.*Form)()) != marks(text_.GetUTF8())) throw RefusedArgument();
    return (text_.*Form)();
  }
  auto arguments() { return std::tuple(checked()); }
  int trace() { return 0; }

 private:
  StringArg text_;
};
using DocumentPassword = Password<&StringArg::GetMacRoman>;
using CertificatePassword = Password<&StringArg::GetAnsi>;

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

// The six numbers of a matrix object; null for nil.
struct MatrixArg {
  static constexpr char kLetter = 'x';
  HostObject* object;
  explicit MatrixArg(HostObject* given) : object(given) {}
  auto arguments() {
    if (object) matrix_ = matrixOf(object);
    return std::tuple<const DEDIRO::Matrix*>(object ? &matrix_ : nullptr);
  }
  unsigned trace() { return static_cast<unsigned>(reinterpret_cast<uintptr_t>(object)); }

 private:
  DEDIRO::Matrix matrix_;
};

// The four numbers of a rectangle object; null for nil.
class RectArg {
 public:
  static constexpr char kLetter = 'd';
  explicit RectArg(HostObject* object) : rect_(object ? std::optional(rectOf(object)) : std::nullopt) {}
  auto arguments() { return std::tuple<const Vidudi::TPDFRect*>(rect_ ? &*rect_ : nullptr); }
  int trace() { return rect_.has_value(); }

 private:
  std::optional<Vidudi::TPDFRect> rect_;
};

// An object as it is, null for nil; it lives on while the method runs.
struct Object {
  static constexpr char kLetter = 'x';
  ObjectRef object;
  explicit Object(HostObject* given) : object(given) {}
  auto arguments() { return std::tuple(object.get()); }
  unsigned trace() { return static_cast<unsigned>(reinterpret_cast<uintptr_t>(object.get())); }
};

// A memory block's bytes, as a MemoryView.
struct MemoryView {
  const void* data = nullptr;
  size_t size = 0;

  // Null when the block holds fewer elements.
  template <typename Element>
  const Element* elements(size_t count) const {
    return count <= size / sizeof(Element) ? static_cast<const Element*>(data) : nullptr;
  }
};
struct Memory {
  static constexpr char kLetter = 'x';
  HostObject* block;
  explicit Memory(HostObject* given) : block(given) {}
  auto arguments() { return std::tuple(viewMemory(block)); }
  unsigned trace() { return static_cast<unsigned>(reinterpret_cast<uintptr_t>(block)); }

  static MemoryView viewMemory(HostObject* block) {
    intptr_t size = 0;
    if (!block || !REALGetPropValueInt(block, "Size", &size) || size <= 0) return {};
    return {memoryBlockGetPtr(block), static_cast<size_t>(size)};
  }
};

// The script's variable itself, for the engine to read and write.
template <typename Value>
struct Variable {
  static constexpr char kLetter = 'x';
  Value* variable;
  explicit Variable(Value* given) : variable(given) {}
  auto arguments() { return std::tuple(variable); }
  unsigned trace() { return static_cast<unsigned>(reinterpret_cast<uintptr_t>(variable)); }
};
using Ref = Variable<double>;

// An Integer that the engine fills: 0 until then, also when the call fails before.
class Out {
 public:
  static constexpr char kLetter = 'd';
  explicit Out(intptr_t* variable) : variable_(variable) { *variable = 0; }
  Out(const Out&) = delete;
  ~Out() { *variable_ = value_; }
  auto arguments() { return std::tuple(&value_); }
  int trace() { return value_; }

 private:
  intptr_t* variable_;
  int32_t value_ = 0;
};

// A String or an object that the row's function sets through a StringRef* or an ObjectRef*: nil until then,
// also when the call fails before.
template <typename Reference, typename Target>
class OutReference {
 public:
  static constexpr char kLetter = 'x';
  explicit OutReference(Target** variable) : variable_(variable) {
    Reference::adopt(std::exchange(*variable, nullptr));
  }
  OutReference(const OutReference&) = delete;
  // One variable may have been given for two parameters.
  ~OutReference() { Reference::adopt(std::exchange(*variable_, value_.release())); }
  auto arguments() { return std::tuple(&value_); }
  unsigned trace() { return 0; }

 private:
  Target** variable_;
  Reference value_;
};
using OutString = OutReference<StringRef, HostString>;
using OutObject = OutReference<ObjectRef, HostObject>;

}  // namespace plugin
