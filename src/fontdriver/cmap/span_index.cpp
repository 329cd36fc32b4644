/*
 * Turns overlapping spans into sorted, separate pieces, so that a lookup is one binary search.
 * build() replaces all earlier pieces, and find() knows nothing else. For example, 0-9 with rank 1
 * and 3-5 with rank 0 become 0-2, 3-5 and 6-9, the middle piece going to the second span.
 */
#include "fontdriver/cmap/span_index.h"

#include <queue>

namespace DRV_FONT {

namespace {

using Span = SpanIndex::Span;

// std::priority_queue keeps its greatest element on top, so the comparison is reversed to bring up
// the lowest rank.
struct RanksLower {
  bool operator()(const Span& a, const Span& b) const { return a.rank > b.rank; }
};

}  // namespace

// Walks over the codes from below. `open` holds the spans that have begun, the winner on top; a piece ends
// where its span ends or where the next span begins and may win.
void SpanIndex::build(std::vector<Span> spans) {
  std::erase_if(spans, [](const Span& s) { return s.first > s.last; });
  const auto byFirst = [](const Span& a, const Span& b) { return a.first < b.first; };
  if (!std::is_sorted(spans.begin(), spans.end(), byFirst)) std::sort(spans.begin(), spans.end(), byFirst);

  pieces_.clear();
  pieces_.reserve(spans.size());
  std::priority_queue<Span, std::vector<Span>, RanksLower> open;
  uint64_t code = 0;
  size_t next = 0;
  while (next < spans.size() || !open.empty()) {
    if (open.empty()) code = std::max<uint64_t>(code, spans[next].first);
    while (next < spans.size() && spans[next].first <= code) open.push(spans[next++]);
    const Span top = open.top();
    if (top.last < code) {
      open.pop();
      continue;
    }
    uint64_t last = top.last;
    // Spans that begin at or below code have been pushed, so the next one begins above it and the
    // subtraction cannot wrap.
    if (next < spans.size()) last = std::min<uint64_t>(last, uint64_t{spans[next].first} - 1);
    // A span that begins but loses cuts the winner in two; this joins the parts again.
    if (!pieces_.empty() && pieces_.back().item == top.item && uint64_t{pieces_.back().last} + 1 == code) {
      pieces_.back().last = static_cast<uint32_t>(last);
    } else {
      pieces_.push_back({static_cast<uint32_t>(code), static_cast<uint32_t>(last), top.item});
    }
    // In 64 bits this can step past 0xFFFFFFFF without wrapping to 0.
    code = last + 1;
  }
}

std::optional<uint32_t> SpanIndex::find(uint32_t code) const {
  auto behind = std::upper_bound(pieces_.begin(), pieces_.end(), code,
                                 [](uint32_t value, const Piece& piece) { return value < piece.first; });
  if (behind == pieces_.begin()) return std::nullopt;
  const Piece& piece = *--behind;
  if (code > piece.last) return std::nullopt;
  return piece.item;
}

}  // namespace DRV_FONT
