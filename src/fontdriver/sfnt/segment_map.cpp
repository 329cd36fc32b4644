/*
 * Finds the glyph of a code in a list of code runs, and builds such a list from glyph records.
 * BuildFormat4Map closes a run at each gap in the codes, stores its glyphs as one delta or as a
 * piece of the array, and calls finish. SegmentMap::find searches reach_ for the run and resolves
 * the glyph there. reach_ matches segments by position, so a change to the segments calls for
 * another finish.
 */
#include "fontdriver/sfnt/segment_map.h"

#include <algorithm>

#include "foundation/errors.h"

namespace DRV_FONT {

void SegmentMap::finish() {
  reach_.clear();
  reach_.reserve(segments.size());
  uint16_t highest = 0;
  for (const Segment& segment : segments) reach_.push_back(highest = std::max(highest, segment.endCode));
}

std::optional<uint16_t> SegmentMap::find(uint32_t code) const {
  const auto at = std::lower_bound(reach_.begin(), reach_.end(), code);
  if (at == reach_.end()) return {};
  const Segment& segment = segments[static_cast<size_t>(at - reach_.begin())];
  if (code < segment.startCode) return {};
  if (segment.array == kNone) return static_cast<uint16_t>(code + segment.idDelta);
  const int64_t index = int64_t{segment.array} + code - segment.startCode;
  // A place outside the array counts as glyph 0, and a stored 0 is returned before the delta could
  // turn it into another glyph.
  if (index < 0 || index >= std::ssize(glyphs) || glyphs[static_cast<size_t>(index)] == 0) return uint16_t{0};
  return static_cast<uint16_t>(glyphs[static_cast<size_t>(index)] + segment.idDelta);
}

std::optional<uint16_t> SegmentMap::symbolBase() const {
  uint16_t base = 0;
  for (size_t i = 0; i + 1 < segments.size(); ++i) {
    const Segment& segment = segments[i];
    if (segment.startCode == 0) continue;
    if (segment.startCode < 0xF000 || segment.endCode > 0xF8FF) return {};
    // The first segment that does not start at 0 settles the block: 0xF120 gives 0xF100.
    if (base == 0) base = 0xF000 | (segment.startCode & 0x0F00);
  }
  return base | 0xF000;
}

SegmentMap BuildFormat4Map(std::span<const TGlyph> records) {
  if (records.empty()) throw DEDIRO::CDrvException(kUnknownError);
  const auto key = [&](size_t i) { return static_cast<uint16_t>(records[i].unicode); };
  SegmentMap map;
  std::vector<uint16_t> run;
  for (size_t next = 0; next < records.size();) {
    SegmentMap::Segment segment{key(next), key(next)};
    run.assign(1, records[next].glyph);
    for (++next; next < records.size() && key(next) - segment.endCode <= 1 && key(next) >= segment.endCode;
         ++next) {
      if (key(next) == segment.endCode) continue;
      ++segment.endCode;
      run.push_back(records[next].glyph);
    }
    const auto jump =
        std::adjacent_find(run.begin(), run.end(), [](uint16_t a, uint16_t b) { return b != a + 1; });
    if (jump == run.end()) {
      // Glyphs 5 to 7 for codes 0x41 to 0x43 give 0xFFC4, since 0x41 + 0xFFC4 is 5 modulo 65536.
      segment.idDelta = static_cast<uint16_t>(run[0] - segment.startCode);
    } else {
      segment.array = static_cast<int32_t>(map.glyphs.size());
      map.glyphs.insert(map.glyphs.end(), run.begin(), run.end());
    }
    map.segments.push_back(segment);
  }
  // The closing segment leads to glyph 0, as 0xFFFF + 1 wraps around.
  map.segments.push_back({0xFFFF, 0xFFFF, 1});
  map.finish();
  return map;
}

}  // namespace DRV_FONT
