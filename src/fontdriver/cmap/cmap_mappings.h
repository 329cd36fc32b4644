// CMapMappings: the codespace ranges of a CMap with the mappings inside them.
//
// The parser adds ranges and mappings in the order of the file, then finish() builds the search indexes; the
// lookups see only a finished set. A code belongs to a range by its value, and a range has codes of one
// length.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "fontdriver/cmap/span_index.h"

namespace DRV_FONT {

// One destination for the codes first to last: that of the first code; the last unit counts up with the code.
struct TCMapEntry {
  uint32_t first;
  uint32_t last;
  uint32_t values;  // position in the pool of units
  uint16_t count;   // number of units; a CID is one unit, 0 stands for no meaning
  bool cidRange;    // from a list of CID ranges: never the meaning of a space
};

struct TCodespaceRange {
  uint32_t low;
  uint32_t high;
  uint32_t length;                  // bytes of a code, 1 to 4
  std::vector<TCMapEntry> entries;  // of those for one code, the last counts
  SpanIndex index;

  bool contains(uint32_t code) const { return low <= code && code <= high; }
  // Whether the code is one of the declared codespace: there each byte has its own bounds.
  bool containsBytes(uint32_t code) const;
};

struct TNotdefRange {
  uint32_t first;
  uint32_t last;
  uint32_t length;
  uint16_t cid;
};

class CMapMappings {
 public:
  // A range that is there already is not added again.
  void addCodespaceRange(uint32_t low, uint32_t high, uint32_t length);
  void addNotdefRange(const TNotdefRange& range) { notdefs_.push_back(range); }
  bool hasCodespace() const { return !ranges_.empty(); }
  TCodespaceRange* firstRange() { return ranges_.empty() ? nullptr : &ranges_.front(); }

  // The range for a mapping of codes of that length. Where the declared codespace does not hold the code, a
  // range is widened or added up to its neighbours. A span that cannot be fitted gives none.
  TCodespaceRange& FitRangeForCode(uint32_t length, uint32_t code);
  TCodespaceRange* FitRangeForSpan(uint32_t length, uint32_t first, uint32_t last);
  bool isCodespaceExtended() const { return extended_; }

  // Takes over all mappings of another CMap in place of those here.
  void useBase(CMapMappings& base);
  void add(TCodespaceRange& range, uint32_t first, uint32_t last, std::u16string_view units,
           bool cidRange = false);

  // Drops the ranges without mappings and makes the lookups ready.
  void finish();

  // 0 and 0xFFFFFFFF before finish(), 1 without any range.
  uint32_t longestCode() const { return longest_; }
  uint32_t shortestCode() const { return shortest_; }

  // The range that holds the code: whatever its length, or only among codes of that length.
  const TCodespaceRange* findRange(uint32_t code) const { return rangeAt(byLength_[0].find(code)); }
  const TCodespaceRange* findRange(uint32_t code, uint32_t length) const {
    return rangeAt(byLength_[length].find(code));
  }
  const TCMapEntry* findEntry(const TCodespaceRange& range, uint32_t code) const;
  std::optional<uint16_t> findNotdef(uint32_t code, uint32_t length = 0) const;

  uint32_t cid(const TCMapEntry& entry, uint32_t code) const {
    return entry.count == 0 ? 0 : values_[entry.values] + (code - entry.first);
  }
  void appendText(const TCMapEntry& entry, uint32_t code, std::u16string& out) const;
  int64_t findSpace() const;

 private:
  uint32_t lowestFor(uint32_t length, uint32_t code);
  uint32_t highestFor(uint32_t length, uint32_t code);
  TCodespaceRange* containing(uint32_t length, uint32_t first, uint32_t last);
  TCodespaceRange& append(uint32_t low, uint32_t high, uint32_t length);
  const TCodespaceRange* rangeAt(std::optional<uint32_t> i) const { return i ? &ranges_[*i] : nullptr; }
  void spend(size_t steps);

  std::deque<TCodespaceRange> ranges_;  // additions leave the others in their place
  std::vector<TNotdefRange> notdefs_;
  std::vector<char16_t> values_;
  std::array<SpanIndex, 5> byLength_;  // [0]: all lengths
  std::array<SpanIndex, 5> notdefByLength_;
  uint32_t longest_ = 0;
  uint32_t shortest_ = 0xFFFFFFFF;
  uint64_t steps_ = 0;
  bool extended_ = false;
};

}  // namespace DRV_FONT
