// Declarations of the script language, as "SetFont(Name as string, Size as double) as Integer".
//
// The plug-in reads them at compile time to derive the native type of each method and event from its text;
// a host reads the same texts at run time to know how to call them. parseDeclaration throws for a text that
// is no declaration, which in a constant expression is a compile error.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <stdexcept>
#include <string_view>

namespace plugin {

// A text as a template argument.
template <size_t Size>
struct FixedString {
  char text[Size] = {};
  constexpr FixedString(const char (&source)[Size]) { std::copy_n(source, Size, text); }
  constexpr std::string_view view() const { return {text, Size - 1}; }
};

enum class Kind : uint8_t { nothing, integer, int32, uint32, boolean, real, single, string, object };

struct Parameter {
  std::string_view name;
  std::string_view type;  // as written, without the "()" of an array
  Kind kind = Kind::nothing;
  bool isArray = false;
  bool isByref = false;
  bool isParamArray = false;  // the remaining arguments of a call, as one array
};

struct Declaration {
  std::string_view name;
  Parameter result;
  std::array<Parameter, 16> parameters;
  size_t count = 0;
};

// The script language does not tell upper from lower case.
constexpr bool sameWord(std::string_view a, std::string_view b) {
  constexpr auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; };
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [=](char x, char y) { return lower(x) == lower(y); });
}

constexpr Kind kindOf(std::string_view type) {
  constexpr std::pair<std::string_view, Kind> kinds[] = {
      {"Integer", Kind::integer}, {"Int32", Kind::int32}, {"UInt32", Kind::uint32},
      {"Boolean", Kind::boolean}, {"Double", Kind::real}, {"Single", Kind::single},
      {"String", Kind::string},
  };
  for (const auto& [name, kind] : kinds)
    if (sameWord(name, type)) return kind;
  return Kind::object;
}

class DeclarationParser {
 public:
  constexpr explicit DeclarationParser(std::string_view text) : rest_(text) {}

  constexpr Declaration parse() {
    Declaration declaration;
    declaration.name = word();
    if (accept("("))
      for (bool more = !accept(")"); more; more = !accept(")")) {
        if (declaration.count == declaration.parameters.size()) notADeclaration();
        if (declaration.count > 0) expect(",");
        declaration.parameters[declaration.count++] = parameter();
      }
    if (!rest_.empty()) type(declaration.result);
    if (!rest_.empty()) notADeclaration();
    return declaration;
  }

 private:
  constexpr Parameter parameter() {
    Parameter parameter;
    parameter.name = word();
    parameter.isByref = sameWord(parameter.name, "byref");
    parameter.isParamArray = sameWord(parameter.name, "ParamArray");
    if (parameter.isByref || parameter.isParamArray) parameter.name = word();
    parameter.isArray = parameter.isParamArray || accept("()");
    type(parameter);
    return parameter;
  }
  constexpr void type(Parameter& parameter) {
    if (!sameWord(word(), "as")) notADeclaration();
    parameter.type = word();
    parameter.kind = kindOf(parameter.type);
    if (accept("()")) parameter.isArray = true;
  }
  constexpr std::string_view word() {
    const size_t length = std::min(rest_.find_first_of(" (),"), rest_.size());
    if (length == 0) notADeclaration();
    const std::string_view found = rest_.substr(0, length);
    skip(length);
    return found;
  }
  constexpr bool accept(std::string_view token) {
    if (!rest_.starts_with(token)) return false;
    skip(token.size());
    return true;
  }
  constexpr void expect(std::string_view token) {
    if (!accept(token)) notADeclaration();
  }
  constexpr void skip(size_t length) {
    rest_.remove_prefix(length);
    rest_.remove_prefix(std::min(rest_.find_first_not_of(' '), rest_.size()));
  }
  [[noreturn]] static void notADeclaration() { throw std::invalid_argument("not a declaration"); }

  std::string_view rest_;
};

constexpr Declaration parseDeclaration(std::string_view text) { return DeclarationParser(text).parse(); }

}  // namespace plugin
