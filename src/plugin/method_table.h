// The methods of VaveraZuri: one row for each.
//
//   METHOD("SetPageWidth(value as double) as Boolean", rbpdfSetPageWidth, Trace("%s with value: %f\n")),
//   METHOD("WriteText(PosX as double, PosY as double, aText as string) as Boolean", rbpdfWriteTextW,
//          Trace("%s with PosX: %f, PosY: %f, Text: %s\n"), Utf16N),
//
// A row has the declaration that scripts see, the engine function, the trace line (Silent for none, TraceName
// for the name alone) and, in the order of the declaration, one conversion of conversions.h for each
// parameter that is not a plain number or Boolean. The row makes the function that the host calls; a row that
// does not fit its engine function does not compile. A trace line prints the engine function's name and then
// the arguments as declared, as many as its format names; TraceAs("other name", ...) changes the name.
//
// To add a method: write its operation, then add a row to the array of its area (methods/*.cpp). Where the
// engine function's form differs from the rule, write a small function object in that file that takes the
// instance first and name it in the row; it gives strings and objects as StringRef and ObjectRef.
// To add an area: write methods/AREA.cpp with its array, declare the
// array below and put it into its place in registration.cpp.
#pragma once

#include <new>
#include <span>
#include <tuple>
#include <type_traits>
#include <utility>

#include "foundation/errors.h"
#include "plugin/boundary.h"
#include "plugin/classes/main_class.h"
#include "plugin/conversions.h"
#include "plugin/native_type.h"
#include "plugin/script_errors.h"

namespace plugin {

extern const std::span<const MethodDefinition> kDocumentMethods;
extern const std::span<const MethodDefinition> kPageMethods;
extern const std::span<const MethodDefinition> kTextMethods;
extern const std::span<const MethodDefinition> kFontMethods;
extern const std::span<const MethodDefinition> kDrawingMethods;
extern const std::span<const MethodDefinition> kImageMethods;
extern const std::span<const MethodDefinition> kMetadataMethods;
extern const std::span<const MethodDefinition> kFormattedTextMethods;
extern const std::span<const MethodDefinition> kTemplateMethods;
extern const std::span<const MethodDefinition> kColorMethods;
extern const std::span<const MethodDefinition> kLayerMethods;
extern const std::span<const MethodDefinition> kMetafileMethods;
extern const std::span<const MethodDefinition> kFormMethods;
extern const std::span<const MethodDefinition> kAnnotationMethods;
extern const std::span<const MethodDefinition> kNavigationMethods;
extern const std::span<const MethodDefinition> kFileMethods;
extern const std::span<const MethodDefinition> kImportMethods;
extern const std::span<const MethodDefinition> kInterpreterMethods;
extern const std::span<const MethodDefinition> kConformanceMethods;
extern const std::span<const MethodDefinition> kProtectionMethods;
// Not for hosts before 2008.
extern const std::span<const MethodDefinition> kParamArrayMethods;

template <size_t NameSize, size_t FormatSize>
struct TraceLine {
  FixedString<NameSize> name;
  FixedString<FormatSize> format;
};
template <size_t NameSize, size_t FormatSize>
constexpr auto TraceAs(const char (&name)[NameSize], const char (&format)[FormatSize]) {
  return TraceLine<NameSize, FormatSize>{name, format};
}
template <size_t Size>
constexpr auto Trace(const char (&format)[Size]) {
  return TraceAs("", format);
}
inline constexpr auto Silent = Trace("");
inline constexpr auto TraceName = Trace("%s\n");

template <size_t Size, size_t DefaultSize, size_t FormatSize>
constexpr auto named(const TraceLine<Size, FormatSize>& line, const char (&name)[DefaultSize]) {
  if constexpr (Size > 1)
    return line;
  else
    return TraceLine<DefaultSize, FormatSize>{name, line.format};
}

#define METHOD(declaration, function, trace, ...) \
  METHOD_TYPE(declaration, function, trace __VA_OPT__(, ) __VA_ARGS__)::definition()
// The row's type, whose `run` is the function that the host calls.
#define METHOD_TYPE(declaration, function, trace, ...) \
  plugin::Method<declaration, function, plugin::named(trace, #function) __VA_OPT__(, ) __VA_ARGS__>

// Engine results as script values: new strings and objects pass to the host.
inline HostString* newText(const char* text) { return engineText(text).release(); }
inline HostString* newText(const char16_t* text) { return BuildHostStringUTF16(text).release(); }
inline HostString* newText(std::span<const uint8_t> bytes) {
  return BuildHostString(bytes.data(), bytes.size(), kBytes).release();
}
inline HostString* newText(StringRef made) { return made.release(); }

template <typename Result, Kind kind, typename Value>
Result scriptResult(Value value) {
  if constexpr (kind == Kind::string)
    return newText(std::move(value));
  else if constexpr (kind == Kind::object)
    return value.release();
  else if constexpr (kind == Kind::boolean)
    return value > Value();  // the code of an error must not pass for true
  else if constexpr (kind == Kind::integer && sizeof(Value) == sizeof(int32_t))
    return static_cast<int32_t>(value);  // signed, as the constants are
  else
    return value;
}

// What a row's function receives first. Most take it as the instance; those that hand callbacks to the engine
// need the object as well.
struct Caller {
  IPDF* engine;
  HostObject* object;
  operator IPDF*() const { return engine; }
};

// A row's function for an operation on 8-bit text that has a UTF-16 form for other letters. The row converts
// the text with Either or EitherN, and has this in parentheses, for the comma.
template <auto Ansi, auto Unicode>
struct EitherForm {
  auto operator()(IPDF* pdf, auto... arguments) const {
    const bool isUnicode = (needsUnicode(arguments) || ...);
    return isUnicode ? Unicode(pdf, unicodeOf(arguments)...) : Ansi(pdf, ansiOf(arguments)...);
  }

 private:
  static bool needsUnicode(const auto&) { return false; }
  static bool needsUnicode(const EitherText& text) { return text.unicode; }
  static auto unicodeOf(const auto& other) { return other; }
  static auto unicodeOf(const EitherText& text) { return text.unicode; }
  static auto ansiOf(const auto& other) { return other; }
  static auto ansiOf(const EitherText& text) { return text.ansi; }
};
template <auto Ansi, auto Unicode>
constexpr EitherForm<Ansi, Unicode> eitherForm;

// A row's function for an operation that fills a record, its last argument: the object that `Make` makes of
// it, or nil.
template <auto Get, auto Make>
struct ObjectFrom;
template <auto Get, typename Record, ObjectRef (*Make)(const Record&)>
struct ObjectFrom<Get, Make> {
  ObjectRef operator()(IPDF* pdf, auto... arguments) const {
    Record record{};
    if constexpr (requires { record.StructSize; }) record.StructSize = sizeof(Record);
    return Get(pdf, arguments..., &record) > 0 ? Make(record) : ObjectRef();
  }
};
template <auto Get, auto Make>
constexpr ObjectFrom<Get, Make> objectFrom;

// The parameters that a row names no conversion for.
constexpr bool isNumber(const Parameter& parameter) {
  const Kind kind = nativeKindOf(parameter);
  return !parameter.isByref && kind != Kind::string && kind != Kind::object;
}
constexpr size_t conversionsBefore(const Declaration& declaration, size_t index) {
  size_t count = 0;
  for (size_t i = 0; i < index; ++i) count += !isNumber(declaration.parameters[i]);
  return count;
}

// `letters` are those of the name and of the arguments. Formats come by value: the sanitizers take the
// addresses of template arguments for no constants.
template <size_t Size>
constexpr bool formatFits(FixedString<Size> format, std::string_view letters) {
  for (size_t i = 0; i < Size; ++i) {
    if (format.text[i] != '%') continue;
    const bool isAddress = format.text[i + 1] == 'z' && format.text[i + 2] == 'x';
    if (letters.empty() || letters[0] != (isAddress ? 'z' : format.text[i + 1])) return false;
    letters.remove_prefix(1);
  }
  return true;
}
// Beside the name. Such a line is written only when the call reaches the engine.
template <size_t Size>
constexpr bool printsText(FixedString<Size> format) {
  return format.view().find("%s") != format.view().rfind("%s");
}

// One row: the function that the host calls, in the steps of `run`.
template <FixedString Text, auto Engine, auto Line, typename... Conversions>
class Method {
  using Types = Native<DeclaredBy<Text>>;
  using Result = typename Types::Result;

 public:
  static MethodDefinition definition() {
    constexpr bool isComplete =
        conversionsBefore(Types::kDeclaration, Types::kCount) == sizeof...(Conversions);
    static_assert(isComplete, "name one conversion for each parameter that is not a plain number or Boolean");
    if constexpr (isComplete)
      return {.function = native(&Call<typename Types::Indexes>::run), .declaration = Text.text};
    else
      return {};
  }
  template <typename... Values>
  static Result run(HostObject* object, Values... values) {
    return Call<typename Types::Indexes>::run(object, values...);
  }

 private:
  template <size_t Index>
  static auto conversion() {
    constexpr Parameter parameter = Types::kDeclaration.parameters[Index];
    if constexpr (!isNumber(parameter))
      return std::type_identity<
          std::tuple_element_t<conversionsBefore(Types::kDeclaration, Index), std::tuple<Conversions...>>>();
    else if constexpr (parameter.kind == Kind::boolean)
      return std::type_identity<Truth>();
    else
      return std::type_identity<Number<typename Types::template Argument<Index>>>();
  }

  template <typename Indexes>
  struct Call;
  template <size_t... Index>
  struct Call<std::index_sequence<Index...>> {
    static Result run(HostObject* object, typename Types::template Argument<Index>... values) {
      const ObjectRef running(object);  // a callback may drop the script's last reference
      try {
        std::tuple<typename decltype(conversion<Index>())::type...> converted(values...);
        return std::apply([&](auto&... each) { return runConverted(object, each...); }, converted);
      } catch (const std::bad_alloc&) {
        return fail(object, Vidudi::kOutOfMemory);
      } catch (const RefusedArgument& refused) {
        return fail(object, refused.code);
      } catch (...) {
        return fail(object, Vidudi::kUnknownError);
      }
    }
  };

  // For a call that does not reach the engine. An Integer result is the code: 0 would be the first handle.
  static Result fail(HostObject* object, int32_t code) {
    ReportOwnError(object, Types::kDeclaration.name, code);
    if constexpr (std::is_same_v<Result, intptr_t>) return code;
    return Result();
  }

  template <typename... Converted>
  static Result runConverted(HostObject* object, Converted&... converted) {
    static constexpr char kLetters[] = {'s', Converted::kLetter..., '\0'};
    static_assert(formatFits(Line.format, kLetters), "the trace line prints a value of another type");
    const auto trace = [&] {
      if (!Line.format.text[0] || !pdfData(object).trace) return;
      TraceRow(pdfData(object).trace, Line.format.text, Line.name.text, converted.trace()...);
    };

    constexpr bool tracesLate = printsText(Line.format);
    if (!tracesLate) trace();
    IPDF* engine = pdfData(object).engine;
    if (!engine) {
      RaiseNotInitializedFunction(object);
      return Result();
    }
    if (tracesLate) trace();
    return std::apply(
        [&](auto... arguments) {
          return callEngine({engine, object}, arguments...);
        },
        std::tuple_cat(converted.arguments()...));
  }

  template <typename... Arguments>
  static Result callEngine(Caller caller, Arguments... arguments) {
    constexpr bool fits = std::is_invocable_v<decltype(Engine), Caller, Arguments...>;
    static_assert(fits,
                  "the engine function does not take these Arguments, which the declaration and the row's "
                  "conversions give");
    if constexpr (fits && std::is_void_v<Result>)
      Engine(caller, arguments...);
    else if constexpr (fits)
      return scriptResult<Result, nativeKindOf(Types::kDeclaration.result)>(Engine(caller, arguments...));
  }
};

// A row for a function that is written by hand: a shared method, or a method of a record class. Its type must
// be that of the declaration, for a method with the object first.
#define SHARED(declaration, ...) plugin::handWritten<declaration>([] { return +__VA_ARGS__; })
#define FUNCTION(declaration, ...) \
  plugin::handWritten<declaration, plugin::HostObject*>([] { return +__VA_ARGS__; })

template <typename Give, typename Result, typename... Arguments>
Result runRaising(Arguments... arguments) {
  return raising([&] { return Give()()(arguments...); });
}

// The function comes from `give`, whose type stands for it at compile time.
template <FixedString Text, typename... First, typename Give>
MethodDefinition handWritten(Give give) {
  using Pointer = typename Native<DeclaredBy<Text>>::template Pointer<First...>;
  static_assert(std::is_same_v<decltype(give()), Pointer>, "the function is not of the declared type");
  const Pointer function = &runRaising<Give>;
  return {.function = native(function), .declaration = Text.text};
}

}  // namespace plugin
