// Fonts that a document has already, and the families that usually stand in for the fonts of printers.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string_view>

#include "fontdriver/host/family_names.h"
#include "fontdriver/host/font_style.h"
#include "pdffonts/font.h"

namespace DRV_FONT {

struct LoadedFontMatch {
  IFont* exact = nullptr;
  bool isStandIn = false;    // it was loaded for this style, but its file has another
  IFont* nearest = nullptr;  // without an exact one: the nearest style of the family
};

// Fonts that take text in the code page; with `cmaps`, those that use this external CMap instead.
LoadedFontMatch FindLoadedFont(std::span<const std::unique_ptr<IFont>> fonts, const FontKey& name,
                               const StyleRequest& style, int32_t codePage, const TCMapPair* cmaps);

struct SubstituteFamily {
  std::string_view postScriptName;
  std::string_view family;
  uint32_t style;
};

// A family that is usually installed, in place of a font that is not; null for names without one. Upper and
// lower case are the same.
const SubstituteFamily* FindSubstituteFamily(std::string_view postScriptName);

}  // namespace DRV_FONT
