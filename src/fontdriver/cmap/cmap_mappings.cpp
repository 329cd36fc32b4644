/*
 * Collects codespace ranges and their mappings while a CMap is read, then turns them into indexes
 * for lookups. While the lists grow, the Fit methods search them one by one and stretch or add
 * ranges for codes that the codespace does not hold; spend() bounds that work. add() stores
 * entries that point into one shared pool of units. finish() must come after the last addition,
 * because the indexes store positions in the lists.
 */
#include "fontdriver/cmap/cmap_mappings.h"

#include <utility>

#include "fontdriver/cmap/cmap.h"
#include "foundation/list.h"

namespace DRV_FONT {

namespace {

// Searching the lists while they grow costs their length each time. The largest CMaps in use need a few
// million steps; a file that asks for more than this is not one of them.
constexpr uint64_t kMostSteps = 1'000'000'000;

// The smallest code of a length whose first byte is not 0, and the largest.
constexpr uint32_t smallestCode(uint32_t length) { return 1u << (8 * (length - 1)); }
// Lengths must be 1 to 4, since a length of 0 would shift by 32 bits. For length 2 the two bounds
// are 0x100 and 0xFFFF.
constexpr uint32_t largestCode(uint32_t length) { return 0xFFFFFFFFu >> (32 - 8 * length); }

// The item that a search from both ends inward finds first.
template <class List, class Test>
auto findItem(List& list, Test accepts) -> decltype(&list[0]) {
  const int64_t i = DEDIRO::findFromBothEnds(list, accepts);
  return i < 0 ? nullptr : &list[static_cast<size_t>(i)];
}

}  // namespace

void CMapMappings::spend(size_t steps) {
  steps_ += steps;
  if (steps_ > kMostSteps) throw DEDIRO::CDrvException(kCMapError);
}

// With the range 0x8140 to 0x9FFC the code 0x8230 lies inside by value, but its last byte 0x30 is
// below 0x40, so the result is false.
bool TCodespaceRange::containsBytes(uint32_t code) const {
  for (uint32_t shift = 0; shift < 8 * length; shift += 8) {
    const uint32_t byte = code >> shift & 0xFF;
    if (byte < (low >> shift & 0xFF) || byte > (high >> shift & 0xFF)) return false;
  }
  return true;
}

void CMapMappings::addCodespaceRange(uint32_t low, uint32_t high, uint32_t length) {
  // Only equal bounds count as known: a range that lies inside a larger one is still added.
  const TCodespaceRange* known = containing(length, low, high);
  if (!known || known->low != low || known->high != high) append(low, high, length);
}

TCodespaceRange& CMapMappings::append(uint32_t low, uint32_t high, uint32_t length) {
  return ranges_.emplace_back(TCodespaceRange{low, high, length, {}, {}});
}

// The lowest code that a range ending at `code` may begin with, without touching the ranges below it.
uint32_t CMapMappings::lowestFor(uint32_t length, uint32_t code) {
  spend(ranges_.size());
  // 64 bits, because the code after a range that ends at 0xFFFFFFFF would wrap to 0.
  uint64_t lowest = smallestCode(length);
  for (const TCodespaceRange& range : ranges_) {
    if (range.length == length && range.high <= code) lowest = std::max(lowest, uint64_t{range.high} + 1);
  }
  return static_cast<uint32_t>(std::min<uint64_t>(lowest, 0xFFFFFFFF));
}

uint32_t CMapMappings::highestFor(uint32_t length, uint32_t code) {
  spend(ranges_.size());
  // Signed, because the code before a range that starts at 0 is -1; the result is then raised to
  // 0.
  int64_t highest = largestCode(length);
  for (const TCodespaceRange& range : ranges_) {
    if (range.length == length && range.low >= code) highest = std::min(highest, int64_t{range.low} - 1);
  }
  return static_cast<uint32_t>(std::max<int64_t>(highest, 0));
}

TCodespaceRange* CMapMappings::containing(uint32_t length, uint32_t first, uint32_t last) {
  spend(ranges_.size());
  return findItem(ranges_, [&](const TCodespaceRange& range) {
    return range.length == length && range.low <= first && last <= range.high;
  });
}

TCodespaceRange& CMapMappings::FitRangeForCode(uint32_t length, uint32_t code) {
  if (TCodespaceRange* range = containing(length, code, code)) return *range;
  extended_ = true;
  // The first range that reaches the code without crossing a neighbour is stretched right up to
  // that neighbour, so that later codes in the gap fit at once. With 0x2000-0x20FF and
  // 0x8000-0x80FF, the code 0x3000 makes the first one 0x2000-0x7FFF.
  for (TCodespaceRange& range : ranges_) {
    if (range.length != length) continue;
    if (range.low > code) {
      const uint32_t lowest = lowestFor(length, range.low);
      if (code < lowest) continue;
      range.low = lowest;
      return range;
    }
    if (range.high < code) {
      const uint32_t highest = highestFor(length, range.high);
      if (code > highest) continue;
      range.high = highest;
      return range;
    }
  }
  // As a last resort a range of another length may take the code by its value. The two-byte code
  // 0x0041 is below 0x100, where stretching ends, and so lands in a one-byte range 0x00-0xFF.
  if (TCodespaceRange* range = findItem(ranges_, [&](const auto& r) { return r.contains(code); }))
    return *range;
  return append(lowestFor(length, code), highestFor(length, code), length);
}

TCodespaceRange* CMapMappings::FitRangeForSpan(uint32_t length, uint32_t first, uint32_t last) {
  if (TCodespaceRange* range = containing(length, first, last)) return range;
  extended_ = true;
  // One end lies in a range, which is stretched over the other end unless that belongs to a
  // different range. With 0x2000-0x20FF alone, the span 0x20F0-0x2110 makes it 0x2000-0xFFFF.
  // Nothing is stretched before the checks have passed, but extended_ is set even when the result
  // is none.
  if (TCodespaceRange* range = containing(length, first, first)) {
    if (containing(length, last, last)) return nullptr;
    const uint32_t highest = highestFor(length, last);
    if (last > highest) return nullptr;
    range->high = highest;
    return range;
  }
  const uint32_t lowest = lowestFor(length, first);
  if (TCodespaceRange* range = containing(length, last, last)) {
    if (first < lowest) return nullptr;
    range->low = lowest;
    return range;
  }
  const uint32_t highest = highestFor(length, last);
  if (first < lowest || last > highest) return nullptr;
  return &append(lowest, highest, length);
}

void CMapMappings::add(TCodespaceRange& range, uint32_t first, uint32_t last, std::u16string_view units,
                       bool cidRange) {
  // The entry takes the pool's size as its position, so it must be made before the units are
  // appended.
  range.entries.push_back(
      {first, last, static_cast<uint32_t>(values_.size()), static_cast<uint16_t>(units.size()), cidRange});
  values_.insert(values_.end(), units.begin(), units.end());
}

void CMapMappings::useBase(CMapMappings& base) {
  // Whether the codespace was extended is told of this CMap alone. All else comes from the base,
  // the notdef ranges and the step count included; entries stay right because their pool moves
  // with them.
  const bool extended = extended_;
  *this = std::move(base);
  extended_ = extended;
}

void CMapMappings::finish() {
  // Must come first, as erasing shifts the positions that the indexes store.
  std::erase_if(ranges_, [](const TCodespaceRange& range) { return range.entries.empty(); });
  longest_ = ranges_.empty() ? 1 : 0;
  shortest_ = ranges_.empty() ? 1 : 4;
  std::array<std::vector<SpanIndex::Span>, 5> spans;
  const auto collect = [&](size_t i, size_t count, uint32_t first, uint32_t last, uint32_t length) {
    const SpanIndex::Span span{first, last, static_cast<uint32_t>(twoEndedRank(i, count)),
                               static_cast<uint32_t>(i)};
    spans[0].push_back(span);
    spans[length].push_back(span);
  };
  // Building empties the span lists, so that the same five can then collect the notdef ranges
  // without the codespace ranges in them.
  const auto build = [&](std::array<SpanIndex, 5>& indexes) {
    for (size_t length = 0; length < spans.size(); ++length)
      indexes[length].build(std::exchange(spans[length], {}));
  };

  for (size_t i = 0; i < ranges_.size(); ++i) {
    TCodespaceRange& range = ranges_[i];
    longest_ = std::max(longest_, range.length);
    shortest_ = std::min(shortest_, range.length);
    collect(i, ranges_.size(), range.low, range.high, range.length);

    std::vector<SpanIndex::Span> entries(range.entries.size());
    // The later an entry, the lower its rank: three entries get 2, 1 and 0. This lets a mapping
    // override earlier ones for the same code, those of a base CMap included.
    for (size_t k = 0; k < entries.size(); ++k) {
      entries[k] = {range.entries[k].first, range.entries[k].last,
                    static_cast<uint32_t>(entries.size() - 1 - k), static_cast<uint32_t>(k)};
    }
    range.index.build(std::move(entries));
  }
  build(byLength_);

  for (size_t i = 0; i < notdefs_.size(); ++i) {
    collect(i, notdefs_.size(), notdefs_[i].first, notdefs_[i].last, notdefs_[i].length);
  }
  build(notdefByLength_);
}

const TCMapEntry* CMapMappings::findEntry(const TCodespaceRange& range, uint32_t code) const {
  const std::optional<uint32_t> i = range.index.find(code);
  return i ? &range.entries[*i] : nullptr;
}

std::optional<uint16_t> CMapMappings::findNotdef(uint32_t code, uint32_t length) const {
  if (length >= notdefByLength_.size()) return std::nullopt;
  const std::optional<uint32_t> i = notdefByLength_[length].find(code);
  return i ? std::optional(notdefs_[*i].cid) : std::nullopt;
}

void CMapMappings::appendText(const TCMapEntry& entry, uint32_t code, std::u16string& out) const {
  if (entry.count == 0) return out.push_back(u'\0');
  out.append(&values_[entry.values], entry.count);
  // Only the last unit counts up, without a carry into the one before. An entry from code 0x10
  // with D840 DC00 gives D840 DC02 for 0x12.
  out.back() = static_cast<char16_t>(out.back() + (code - entry.first));
}

int64_t CMapMappings::findSpace() const {
  for (const TCodespaceRange& range : ranges_) {
    for (const TCMapEntry& entry : range.entries) {
      if (entry.count != 1 || entry.cidRange) continue;
      const uint32_t value = values_[entry.values];
      // The first test keeps the subtraction from wrapping. An entry from code 0x03 with the value
      // 0x10 reaches the space at 0x13, if it is long enough.
      if (value > ' ' || ' ' - value > entry.last - entry.first) continue;
      const uint32_t code = entry.first + (' ' - value);
      // A later entry may have overridden this one for the code, which then no longer means a
      // space.
      if (findEntry(range, code) == &entry) return code;
    }
  }
  return -1;
}

}  // namespace DRV_FONT
