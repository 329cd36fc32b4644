// CodeMaps: the subtables of a cmap table that readers of PDF consult for a TrueType font with one byte a
// code. New text needs one subtable (cmap_table.h); the text of an imported page may rely on any of these.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "fontdriver/sfnt/cmap_table.h"

namespace DRV_FONT {

struct CodeMaps {
  // Subtables that are damaged are left out.
  static CodeMaps Read(std::span<const uint8_t> cmap, const GlyphWidths& widths);

  // 0: no glyph.
  uint16_t GlyphOfCharacter(char16_t character) const;
  uint16_t GlyphOfCode(uint8_t code) const;

  std::shared_ptr<IGlyphManager> unicode;
  std::shared_ptr<IGlyphManager> symbol;
  std::vector<uint16_t> macintosh;  // the glyph of each byte; empty without such a subtable
};

}  // namespace DRV_FONT
