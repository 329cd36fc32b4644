// SpanIndex: which of many, possibly overlapping, code spans holds a code, found by halves.
//
// Each span has a rank, and of those that hold a code the lowest wins. The index cuts the spans into separate
// pieces, each owned by the winner.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

namespace DRV_FONT {

// The place of an item in the search order 0, n-1, 1, n-2, ...
constexpr size_t twoEndedRank(size_t index, size_t count) {
  return std::min(2 * index, 2 * (count - 1 - index) + 1);
}

class SpanIndex {
 public:
  struct Span {
    uint32_t first;
    uint32_t last;
    uint32_t rank;  // the lowest wins
    uint32_t item;
  };

  void build(std::vector<Span> spans);
  std::optional<uint32_t> find(uint32_t code) const;

 private:
  struct Piece {
    uint32_t first;
    uint32_t last;
    uint32_t item;
  };
  std::vector<Piece> pieces_;
};

}  // namespace DRV_FONT
