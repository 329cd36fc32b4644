// ImportedFontState: what the fonts of all imported files of a document share, and the fonts that replace
// those without a program.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <tuple>
#include <unordered_map>

#include "pdffonts/manager.h"

namespace Vidudi {

struct ImportedFontState {
  // By their base and their differences as text.
  std::unordered_map<std::string, std::unique_ptr<CPDFEncoding>> encodings;
  // By index, code page and encoding with differences; they belong to the document's list.
  std::map<std::tuple<int32_t, int32_t, const CPDFEncoding*>, DRV_FONT::IFont*> standardFonts;
  // They are written in the place of the fonts that they replace, and have no handles for callers.
  FontList replacements;
};

}  // namespace Vidudi
