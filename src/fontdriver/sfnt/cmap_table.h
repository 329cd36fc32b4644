// The cmap table of sfnt fonts: which of its subtables serves a code page, and the glyph manager that reads
// it.
//
// One manager class for each subtable format (0, 2, 4, 6, 10 and 12) and one for CID fonts whose codes are
// mapped by CMaps. They copy what they need; only the widths stay shared with the font program.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "fontdriver/glyph_manager.h"
#include "fontdriver/sfnt/sfnt_tables.h"

namespace DRV_FONT {

struct CMapSubtable {
  uint16_t platformID = 0;
  uint16_t encodingID = 0;
  std::span<const uint8_t> data;  // to the end of the cmap table
};

// What all managers of a font answer widths from.
struct GlyphWidths {
  std::shared_ptr<HorizontalMetrics> hmtx;
  uint16_t unitsPerEm = 1000;
};

// The native CJK code pages need the subtable of their own encoding. All others take a Windows subtable, for
// a CID font rather the one with all of Unicode, and failing that the first of the table. kShortTable,
// kNoCMapTable; kNoSuchCJKEncoding when the font does not have the CJK encoding.
CMapSubtable FindCMapSubtable(std::span<const uint8_t> cmap, int32_t codePage, bool cidMode);

// Throws the codes above, kBadTrueType for a damaged subtable, and kNoSuchCJKCodePage when the font has only
// CJK codes but the code page is another.
std::shared_ptr<IGlyphManager> CreateGlyphManager(const CMapSubtable& subtable, int32_t codePage,
                                                  const GlyphWidths& widths);
std::shared_ptr<IGlyphManager> CreateCIDGlyphManager(const TCMapPair& cmaps, const GlyphWidths& widths);

}  // namespace DRV_FONT
