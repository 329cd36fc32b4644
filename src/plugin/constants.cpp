/*
 * Builds the constant declarations for the host, texts first and then numbers, with a k before
 * each name. The strings are made once, on the first call of ClassConstants, and the records it
 * returns point into them.
 */
#include "plugin/constants.h"

#include <cstdio>
#include <string>

#include "public/constants.h"

namespace plugin {
namespace {

using namespace Vidudi;

struct NamedText {
  const char* name;
  const char* value;
};
constexpr NamedText kTexts[] = {{"VIDUDI_VERSIONSTRING", VIDUDI_VERSIONSTRING},
                                {"VIDUDI_REVISION", VIDUDI_REVISION},
                                {"PDF_LIST_FONT", PDF_LIST_FONT}};

struct NamedNumber {
  const char* name;
  uint32_t value;
};
constexpr NamedNumber kNumbers[] = {
#define FAMILY(name, type)
#define CONSTANT(name, value) {#name, static_cast<uint32_t>(name)},
#define END_FAMILY
#include "public/constants.inc"
#undef FAMILY
#undef CONSTANT
#undef END_FAMILY
};

std::vector<std::string> makeDeclarations() {
  std::vector<std::string> declarations;
  for (const auto& [name, value] : kTexts) {
    declarations.push_back(std::string("k") + name + " = \"" + value + '"');
  }
  for (const auto& [name, value] : kNumbers) {
    char number[16];
    // Hexadecimal from 10 up: 9 gives "9" and 10 gives "&h0000000A". A negative constant has
    // become unsigned by the cast in the table, so -1 gives "&hFFFFFFFF".
    std::snprintf(number, sizeof(number), value > 9 ? "&h%08X" : "%u", value);
    declarations.push_back(std::string("k") + name + " = " + number);
  }
  return declarations;
}

}  // namespace

std::vector<ConstantDefinition> ClassConstants() {
  // Static and never changed afterwards, because the records hold c_str pointers that must stay
  // valid after the return.
  static const std::vector<std::string> declarations = makeDeclarations();
  std::vector<ConstantDefinition> constants;
  for (const std::string& text : declarations) constants.push_back({.declaration = text.c_str()});
  return constants;
}

}  // namespace plugin
