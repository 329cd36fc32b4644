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
// To add a method: write its operation, then add a row to the array of its area (methods_*.cpp). Where the
// engine function's form differs from the rule, write a small function object in that file that takes the
// instance first and name it in the row. To add an area: write methods_AREA.cpp with its array, declare the
// array below and put it into its place in registration.cpp.
#pragma once

#include <new>
#include <span>
#include <tuple>

#include "foundation/errors.h"
#include "plugin/conversions.h"
#include "plugin/main_class.h"
#include "plugin/native_type.h"
#include "plugin/script_errors.h"

namespace plugin {

extern const std::span<const MethodDefinition> kDocumentMethods;
extern const std::span<const MethodDefinition> kPageMethods;
extern const std::span<const MethodDefinition> kTextMethods;
extern const std::span<const MethodDefinition> kFontMethods;
extern const std::span<const MethodDefinition> kDrawingMethods;
extern const std::span<const MethodDefinition> kImageMethods;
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
#define METHOD_TYPE(declaration, function, trace, ...)                 \
  plugin::Method<declaration, std::remove_const_t<decltype(function)>, \
                 plugin::named(trace, #function) __VA_OPT__(, ) __VA_ARGS__>

template <typename Engine>
struct EngineParameters : EngineParameters<decltype(&Engine::operator())> {};
template <typename Engine, typename Result, typename... Arguments>
struct EngineParameters<Result (Engine::*)(IPDF*, Arguments...) const> {
  using Types = std::tuple<Arguments...>;
};

// A script value as the engine's type.
template <typename To, typename From>
To fitted(From value) {
  constexpr bool isWider = std::is_integral_v<From> && sizeof(From) > sizeof(To);
  if constexpr (isWider && !std::is_same_v<To, bool>)
    return static_cast<To>(toInt32(value));
  else
    return static_cast<To>(value);
}

// An engine result as the declared type.
template <typename Result, typename Value>
Result scriptResult(Value value, Kind kind) {
  if constexpr (std::is_same_v<Result, HostString*>) {
    if constexpr (std::is_same_v<Value, const char*>)
      return BuildHostString(value, kASCII).release();
    else if constexpr (std::is_same_v<Value, std::string_view>)
      return BuildHostString(value.data(), value.size(), kASCII).release();
    else if constexpr (std::is_same_v<Value, std::span<const uint8_t>>)
      return BuildHostString(reinterpret_cast<const char*>(value.data()), value.size(), kBytes).release();
    else
      return BuildHostStringUTF16(value).release();
  } else if constexpr (std::is_same_v<Result, intptr_t> && sizeof(Value) == sizeof(int32_t)) {
    return static_cast<int32_t>(value);  // signed, as the constants are
  } else if constexpr (std::is_same_v<Result, HostObject*>) {
    return value;  // new, or nil
  } else if constexpr (!std::is_void_v<Result>) {
    return kind == Kind::boolean ? value != 0 : value;
  }
}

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
    if (letters.empty() || format.text[i + 1] != letters[0]) return false;
    letters.remove_prefix(1);
  }
  return true;
}
// Beside the name. Such a line is written only when the call reaches the engine.
template <size_t Size>
constexpr bool printsText(FixedString<Size> format) {
  return format.view().find("%s") != format.view().rfind("%s");
}

template <FixedString Text, typename Engine, auto Line, typename... Conversions>
class Method {
 public:
  using Types = Native<DeclaredBy<Text>>;
  using Result = typename Types::Result;
  static MethodDefinition definition() {
    static_assert(conversionsBefore(Types::kDeclaration, Types::kCount) == sizeof...(Conversions),
                  "one conversion for each parameter that is not a plain number or Boolean");
    return {.function = native(&Call<typename Types::Indexes>::run), .declaration = Text.text};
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
  template <size_t Index>
  using Conversion = typename decltype(conversion<Index>())::type;

  template <typename Conversion, typename Value>
  static void clear(Value value) {
    if constexpr (requires { Conversion::clear(value); }) Conversion::clear(value);
  }

  template <typename... Arguments, size_t... Index>
  static auto callEngine(IPDF* engine, [[maybe_unused]] std::tuple<Arguments...> arguments,
                         std::index_sequence<Index...>) {
    using Parameters = typename EngineParameters<Engine>::Types;
    static_assert(std::tuple_size_v<Parameters> == sizeof...(Arguments),
                  "the engine function takes another number of arguments");
    return Engine()(engine, fitted<std::tuple_element_t<Index, Parameters>>(std::get<Index>(arguments))...);
  }

  template <typename Indexes>
  struct Call;
  template <size_t... Index>
  struct Call<std::index_sequence<Index...>> {
    static Result run(HostObject* object, typename Types::template Argument<Index>... values) {
      const ObjectRef running(object);  // a callback may drop the script's last reference
      (clear<Conversion<Index>>(values), ...);
      try {
        std::tuple<Conversion<Index>...> converted(values...);
        return std::apply([=](auto&... each) { return runConverted(object, each...); }, converted);
      } catch (const std::bad_alloc&) {
        const std::string message = std::string(Types::kDeclaration.name) + ": Out of memory!";
        MyTErrorProc(object, 113, message.c_str(), DEDIRO::E_FATAL_ERROR);
        return Result();
      }
    }
  };

  template <typename... Converted>
  static Result runConverted(HostObject* object, Converted&... converted) {
    static constexpr char kLetters[] = {'s', Converted::kLetter..., '\0'};
    static_assert(formatFits(Line.format, kLetters), "the trace line prints a value of another type");
    const auto trace = [&] {
      if (!Line.format.text[0] || !pdfData(object).trace) return;
      TraceWrite(pdfData(object).trace, Line.format.text, Line.name.text, converted.trace()...);
    };

    constexpr bool tracesLate = printsText(Line.format);
    if (!tracesLate) trace();
    IPDF* engine = pdfData(object).engine;
    if (!engine) {
      RaiseNotInitializedFunction(object);
      return Result();
    }
    if (tracesLate) trace();
    auto arguments = std::tuple_cat(converted.arguments()...);
    const auto indexes = std::make_index_sequence<std::tuple_size_v<decltype(arguments)>>();
    return scriptResult<Result>(callEngine(engine, arguments, indexes), Types::kDeclaration.result.kind);
  }
};

// A row for a function that is written by hand: a shared method, or a method of a record class. Its type must
// be that of the declaration, for a method with the object first.
#define SHARED(declaration, ...) plugin::handWritten<declaration>(+__VA_ARGS__)
#define FUNCTION(declaration, ...) plugin::handWritten<declaration, plugin::HostObject*>(+__VA_ARGS__)
template <FixedString Text, typename... First>
MethodDefinition handWritten(typename Native<DeclaredBy<Text>>::template Pointer<First...> function) {
  return {.function = native(function), .declaration = Text.text};
}

}  // namespace plugin
