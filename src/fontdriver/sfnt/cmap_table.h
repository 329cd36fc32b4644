// The cmap table of sfnt fonts: which of its subtables serves a code page, and the glyph manager that reads
// it.
//
// One class for each subtable format (0, 2, 4, 6, 10 and 12). What they have read is shared by all programs
// over the font; each program has a manager of its own.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <utility>

#include "fontdriver/glyph_manager.h"
#include "fontdriver/sfnt/sfnt_tables.h"

namespace DRV_FONT {

struct CMapSubtable {
  uint16_t platformID = 0;
  uint16_t encodingID = 0;
  std::span<const uint8_t> data;  // to the end of the cmap table
};

// The metrics of the font, and a copy of them from the first width on that a document imposes.
class MetricsInUse {
 public:
  explicit MetricsInUse(std::shared_ptr<const HorizontalMetrics> hmtx) : hmtx_(std::move(hmtx)) {}

  const HorizontalMetrics& get() const { return *hmtx_; }
  void setAdvance(uint16_t glyph, uint16_t advance) {
    if (!own_) hmtx_ = own_ = std::make_shared<HorizontalMetrics>(*hmtx_);
    own_->glyphs[glyph].advanceWidth = advance;
  }

 private:
  std::shared_ptr<const HorizontalMetrics> hmtx_;
  std::shared_ptr<HorizontalMetrics> own_;
};

// What all managers of a program answer widths from.
struct GlyphWidths {
  std::shared_ptr<MetricsInUse> hmtx;
  uint16_t unitsPerEm = 1000;
};

// A subtable that was read.
class CodeMap {
 public:
  virtual ~CodeMap() = default;
  virtual GlyphManagerType type() const = 0;
  // As IGlyphManager has them.
  virtual std::optional<uint16_t> findGlyph(uint32_t code) const = 0;
  virtual std::optional<uint16_t> symbolBase() const { return {}; }
  virtual uint32_t lastMappedCode() const { return 0xFFFF; }
};

// The native CJK code pages need the subtable of their own encoding. All others take a Windows subtable, for
// a CID font rather the one with all of Unicode, and failing that the first of the table. kShortTable,
// kNoCMapTable; kNoSuchCJKEncoding when the font does not have the CJK encoding.
CMapSubtable FindCMapSubtable(std::span<const uint8_t> cmap, int32_t codePage, bool cidMode);

// Throws the codes above, and kBadTrueType for a damaged subtable.
std::shared_ptr<const CodeMap> ReadCodeMap(const CMapSubtable& subtable);

// Throws kNoSuchCJKCodePage when the font has only CJK codes but the code page is another.
std::shared_ptr<IGlyphManager> CreateGlyphManager(std::shared_ptr<const CodeMap> map, int32_t codePage,
                                                  const GlyphWidths& widths);
std::shared_ptr<IGlyphManager> CreateCIDGlyphManager(const TCMapPair& cmaps, const GlyphWidths& widths);

}  // namespace DRV_FONT
