/*
 * Gathers the metrics of CIDs as runs, brings them into order, looks one up and writes them as a
 * PDF array. AddArray and AddRange append in the order of the calls. Finish has to follow them,
 * because Find searches by halves and needs runs that ascend without overlap. Where they do not,
 * the runs are spread over a table with an entry per CID and collected anew through the same two
 * methods.
 */
#include "pdffonts/imported/cid_widths.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace Vidudi {
namespace {

constexpr uint32_t kCIDs = 0x10000;

void writeValue(DEDIRO::CStream& out, float width) { out.Printf("%f", static_cast<double>(width)); }
void writeValue(DEDIRO::CStream& out, const VerticalMetrics& metrics) {
  out.Printf("%f %d %d", static_cast<double>(metrics.advance), metrics.originX, metrics.originY);
}

// The CIDs that have no value yet. Those that are taken are stepped over at once, so that many runs over the
// same CIDs cost no more than one.
class FreeCIDs {
 public:
  // The extra entry at the end leads to itself, so From stops there once all CIDs behind are
  // taken, and Take can point the last CID at it.
  explicit FreeCIDs(uint32_t count) : next_(count + 1) { std::iota(next_.begin(), next_.end(), 0u); }

  // The first one from `cid` on; the count when there is none.
  uint32_t From(uint32_t cid) {
    while (next_[cid] != cid) cid = next_[cid] = next_[next_[cid]];
    return cid;
  }
  void Take(uint32_t cid) { next_[cid] = cid + 1; }

 private:
  std::vector<uint32_t> next_;
};

}  // namespace

template <class Metrics>
void CIDMetrics<Metrics>::AddArray(uint16_t first, std::vector<Metrics> values) {
  if (values.empty()) return;
  values.resize(std::min<size_t>(values.size(), kCIDs - first));
  // Braces evaluate from left to right, so the size is read before the vector is moved away. With
  // `first` 65534 and five values, two are left and `last` is 65535.
  runs_.push_back({first, static_cast<uint16_t>(first + values.size() - 1), true, std::move(values)});
}

template <class Metrics>
void CIDMetrics<Metrics>::AddRange(uint16_t first, uint16_t last, Metrics value) {
  if (first <= last) runs_.push_back({first, last, false, {value}});
}

template <class Metrics>
void CIDMetrics<Metrics>::Finish() {
  const auto overlap = [](const Run& before, const Run& behind) { return before.last >= behind.first; };
  if (std::ranges::adjacent_find(runs_, overlap) != runs_.end()) PackCIDWidths();
}

// Neighbours with one value become a range, the others arrays.
template <class Metrics>
void CIDMetrics<Metrics>::PackCIDWidths() {
  const std::vector<Run> given = std::exchange(runs_, {});
  const uint32_t end = std::ranges::max(given, {}, &Run::last).last + 1u;
  // The pointers lead into `given`, which must outlive them. The entry behind the last CID stays
  // null, so that looking at the next one ends there.
  std::vector<const Metrics*> table(end + 1);
  FreeCIDs free(end);
  for (const Run& run : given) {
    for (uint32_t cid = free.From(run.first); cid <= run.last; cid = free.From(cid)) {
      table[cid] = &run.at(cid);
      free.Take(cid);
    }
  }

  const auto equalsNext = [&](uint32_t cid) { return table[cid + 1] && *table[cid] == *table[cid + 1]; };
  for (uint32_t cid = 0; cid < end; ++cid) {
    if (!table[cid]) continue;
    const auto first = static_cast<uint16_t>(cid);
    if (equalsNext(cid)) {
      while (equalsNext(cid)) ++cid;
      AddRange(first, static_cast<uint16_t>(cid), *table[cid]);
      continue;
    }
    // The array stops before a value that begins a pair: 500 600 600 from CID 1 on gives an array
    // with 500 for CID 1 and a range with 600 for 2 to 3.
    std::vector<Metrics> values = {*table[cid]};
    while (table[cid + 1] && !equalsNext(cid + 1)) values.push_back(*table[++cid]);
    AddArray(first, std::move(values));
  }
}

template <class Metrics>
const Metrics* CIDMetrics<Metrics>::Find(uint16_t cid) const {
  const auto run = std::ranges::lower_bound(runs_, cid, {}, &Run::last);
  return run != runs_.end() && run->first <= cid ? &run->at(cid) : nullptr;
}

// An array 500 600 from CID 1 and a range 10 to 20 of 250 give [1[500 600]10 20 250], whatever
// decimals %f adds. Brackets part the tokens, so no space follows an array.
template <class Metrics>
void CIDMetrics<Metrics>::Write(KeyWriter& keys, std::string_view key) const {
  if (runs_.empty()) return;
  DEDIRO::CStream& out = keys.Raw(key);
  const char* separator = "[";
  for (const Run& run : runs_) {
    out.Printf(run.isArray ? "%s%d" : "%s%d %d", separator, run.first, run.last);
    separator = run.isArray ? "[" : " ";
    for (const Metrics& value : run.values) {
      out.Write(std::exchange(separator, " "));
      writeValue(out, value);
    }
    if (run.isArray) out.Write("]");
    separator = run.isArray ? "" : " ";
  }
  out.Write("]");
}

template class CIDMetrics<float>;
template class CIDMetrics<VerticalMetrics>;

}  // namespace Vidudi
