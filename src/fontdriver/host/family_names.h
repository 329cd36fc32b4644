// The family names under which a font is known, one for each language, and the names by which fonts are
// searched for. Names are compared by their hashes alone.
#pragma once

#include <algorithm>
#include <string_view>

#include "fontdriver/font_name.h"

namespace DRV_FONT {

// Each name stands in the list once.
inline void addFamilyName(DEDIRO::HashedNameList& names, std::u16string_view name) {
  const bool isKnown = std::ranges::any_of(names, [&](const auto& known) { return known.text == name; });
  if (!name.empty() && !isKnown) {
    names.push_back({std::u16string(name), DEDIRO::CalcNameHashesW(name)});
  }
}

// What a caller asked for: a family, or one font by its PostScript name.
struct FontKey {
  DEDIRO::NameHash mode = DEDIRO::NameHash::Plain;
  uint32_t hash = 0;
  bool isPostScriptName = false;

  static FontKey of(std::string_view name, DEDIRO::NameHash mode, bool isPostScriptName) {
    uint32_t running = DEDIRO::kNameHashStart;
    return {mode, DEDIRO::CalcNameHash(running, mode, name), isPostScriptName};
  }
  static FontKey of(std::u16string_view name, DEDIRO::NameHash mode, bool isPostScriptName) {
    uint32_t running = DEDIRO::kNameHashStart;
    return {mode, DEDIRO::CalcNameHashW(running, mode, name), isPostScriptName};
  }
};

}  // namespace DRV_FONT
