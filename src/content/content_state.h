// What drawing remembers of a document.
#pragma once

#include <cstddef>
#include <map>
#include <unordered_map>
#include <utility>
#include <vector>

#include "objects/graphics/ext_gstate.h"
#include "pdffonts/manager.h"

namespace Vidudi {

class CPDFPage;

struct ContentState {
  // By LoadFont, with the style that it was called with: text may have changed that of the font since.
  struct LoadedFont {
    DRV_FONT::IFont* font;
    FontSource source;
    uint32_t style;
  };
  std::vector<LoadedFont> loadedFonts;

  // Which state stands for two that are set one after the other: long drawings set the same pairs over and
  // over.
  std::map<std::pair<const CPDFExtGState*, const CPDFExtGState*>, CPDFExtGState*> extGStateSums;

  // The states of the document by the hash of their values, and how many of its list are here.
  std::unordered_multimap<size_t, CPDFExtGState*> extGStatesByHash;
  size_t hashedExtGStates = 0;

  // What of a page came from a file, while its hash fits.
  struct ImportedPart {
    size_t start, end, hash;
  };
  std::unordered_map<const CPDFPage*, ImportedPart> importedParts;  // where the caller may have drawn too

  size_t plainImports = 0;  // bytes of imported pages that are in memory beside their compressed streams
};

}  // namespace Vidudi
