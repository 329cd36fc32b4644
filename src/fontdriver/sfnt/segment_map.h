// SegmentMap: a code-to-glyph map in the form of cmap format 4, runs of consecutive codes. The sfnt format 4
// manager reads one from its font, CFF and Type 1 managers build one from their glyph records, and the
// TrueType subset writer stores one as the cmap of the subset.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "fontdriver/used_glyphs.h"

namespace DRV_FONT {

struct SegmentMap {
  struct Segment {
    uint16_t startCode = 0;
    uint16_t endCode = 0;
    uint16_t idDelta = 0;   // added to the code or to the array's glyph, modulo 65536
    int32_t array = kNone;  // place of the first glyph in `glyphs`; kNone: the glyphs are consecutive
  };
  static constexpr int32_t kNone = INT32_MIN;

  std::vector<Segment> segments;  // the last one is 0xFFFF alone
  std::vector<uint16_t> glyphs;

  // To be called when the segments stand, before the first search.
  void finish();
  std::optional<uint16_t> find(uint32_t code) const;
  // The base of the symbol block when all codes lie in it.
  std::optional<uint16_t> symbolBase() const;

 private:
  // The highest endCode so far: ascending even in a font whose segments are not, so that the first segment
  // that ends at or behind a code is found by halves.
  std::vector<uint16_t> reach_;
};

// The map from the records' Unicode values (their low 16 bits) to their glyphs. The records must be in
// ascending order; of several with one value the first counts. Throws CDrvException(kUnknownError) when there
// are none.
SegmentMap BuildFormat4Map(std::span<const TGlyph> records);

}  // namespace DRV_FONT
