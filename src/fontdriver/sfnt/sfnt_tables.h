// The tables of an sfnt font that the engine reads, field by field under the names of the OpenType standard.
//
// Each reader checks the table's length once and throws CDrvException with the code that its comment names.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/bytes.h"
#include "foundation/errors.h"

namespace DRV_FONT {

constexpr uint32_t sfntTag(const char (&text)[5]) {
  uint32_t tag = 0;
  for (int i = 0; i < 4; ++i) tag = tag << 8 | static_cast<uint8_t>(text[i]);
  return tag;
}

// An entry of the table directory that lies inside the file.
struct SfntTable {
  uint32_t tag = 0;
  std::span<const uint8_t> data;
};

// Where the directory of that font begins in the file.
uint64_t findDirectory(std::span<const uint8_t> file, uint64_t offset, int32_t collectionIndex);

// The table directory of the font at `offset`; `collectionIndex` chooses the member of a collection, whose
// tables may lie anywhere behind `offset`. Entries that leave the file are dropped, as if the font lacked the
// table. kBadTrueType, kBadFontIndex.
std::vector<SfntTable> readTableDirectory(std::span<const uint8_t> file, uint64_t offset,
                                          int32_t collectionIndex);

struct HeadTable {
  uint16_t unitsPerEm;
  int16_t xMin, yMin, xMax, yMax;
  uint16_t macStyle;
  int16_t indexToLocFormat;

  static HeadTable read(std::span<const uint8_t> table);  // kNoHeadTable; kBadTrueType when unitsPerEm is 0
};

// Also the vhea table, which has the same form.
struct HheaTable {
  int16_t ascender, descender;
  uint16_t numberOfHMetrics;

  static constexpr size_t kSize = 36;
  // Clamps numberOfHMetrics to the glyph count. kNoHheaTable; kBadTrueType when there are no metrics.
  static HheaTable read(std::span<const uint8_t> table, uint16_t numGlyphs);
};

// The part that all versions have.
struct OS2Table {
  int16_t xAvgCharWidth;
  uint16_t usWeightClass, usWidthClass, fsType;
  int16_t yStrikeoutSize, yStrikeoutPosition;
  std::array<uint8_t, 10> panose;
  uint16_t fsSelection, usFirstCharIndex, usLastCharIndex;
  int16_t sTypoAscender, sTypoDescender, sTypoLineGap;
  uint16_t usWinAscent, usWinDescent;

  static constexpr size_t kSize = 78;  // a shorter table counts as missing
  static OS2Table read(std::span<const uint8_t> table);

  // Only restricted-licence embedding is allowed.
  bool restrictsEmbedding() const { return (fsType & 0x000E) == 0x0002; }
};

struct PostTable {
  int32_t italicAngle;  // 16.16
  int16_t underlinePosition, underlineThickness;
  uint32_t isFixedPitch;
  std::vector<std::string_view> glyphNames;  // into the table or the standard names; empty: none

  static constexpr size_t kSize = 16;
  static PostTable read(std::span<const uint8_t> table);  // kShortTable
};

uint16_t readNumGlyphs(std::span<const uint8_t> maxp);  // kNoMaxpTable, kBadTrueType

// The hmtx table, with a full entry for each glyph.
struct HorizontalMetrics {
  struct LongHorMetric {
    uint16_t advanceWidth = 0;
    int16_t lsb = 0;
  };
  std::vector<LongHorMetric> glyphs;
  uint16_t numberOfHMetrics = 0;  // glyphs from here on share the advance of the one before

  // Missing side bearings are 0; missing advances: kBadHmtxTable.
  static HorizontalMetrics read(std::span<const uint8_t> table, uint16_t numberOfHMetrics,
                                uint16_t numGlyphs);
};

struct SfntNames {
  std::u16string copyright, subfamily, fullName;
  std::string postScript;                // without spaces and subset tag
  std::vector<std::u16string> families;  // the main one first, then other languages; each once

  static SfntNames read(std::span<const uint8_t> table);  // kNoNameTable, kBadNameTable
};

// The text of a name record without its subset tags. Platform 1 is Mac Roman, the others are UTF-16.
std::u16string DecodeSfntName(uint16_t platformID, std::span<const uint8_t> text);

// The sum of the table's big-endian words, as the directory holds it.
uint32_t CalcChecksum(std::span<const uint8_t> table);

}  // namespace DRV_FONT
