// The glyf and loca tables: reading glyphs, and collecting those of a subset under new, consecutive indexes.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "foundation/bytes.h"

namespace DRV_FONT {

class GlyfTable {
 public:
  GlyfTable() = default;
  // Checks all glyphs, so that a subset cannot fail later: kNoLocaTable when the offsets are missing or not
  // in order, kShortTable when a glyph leaves the table, kBadTrueType when a component is damaged.
  GlyfTable(std::span<const uint8_t> glyf, std::span<const uint8_t> loca, bool shortLoca, uint16_t numGlyphs);

  std::span<const uint8_t> glyph(uint16_t index) const {
    return glyf_.subspan(offsets_[index], offsets_[index + 1] - offsets_[index]);
  }

 private:
  std::span<const uint8_t> glyf_;
  std::vector<uint32_t> offsets_;  // one more than there are glyphs
};

// A component of a composite glyph: where its glyph index stands, and where the next record begins.
struct GlyphComponent {
  size_t glyphIndexAt;
  size_t next;  // 0 after the last component
};

class GlyphSubset {
 public:
  // The new index of a glyph, which is added, with the glyphs that it is composed of, when it is not there
  // yet.
  uint16_t add(const GlyfTable& source, uint16_t glyph);
  std::optional<uint16_t> find(uint16_t glyph) const;

  // The source glyphs by new index, their joined outlines, and where each begins (and the last one ends).
  const std::vector<uint16_t>& glyphs() const { return glyphs_; }
  const std::vector<uint8_t>& outlines() const { return outlines_.data(); }
  std::vector<uint8_t> loca(bool shortLoca) const;

 private:
  void copy(const GlyfTable& source, uint16_t glyph);

  std::vector<uint16_t> glyphs_;
  std::vector<uint32_t> offsets_;
  std::vector<int32_t> newIndexes_;  // by source glyph; -1: not in the subset
  DEDIRO::ByteWriter outlines_;
};

}  // namespace DRV_FONT
