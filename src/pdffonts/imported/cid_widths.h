// The metrics of a CID font, /W and /W2: runs of CIDs with a value for each of them, or with one for all.
//
//   CIDWidths widths;
//   widths.AddArray(1, {500, 600});
//   widths.AddRange(10, 20, 250);
//   widths.Finish();                     // before it is asked or written
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "objects/core/key_writer.h"

namespace Vidudi {

struct VerticalMetrics {
  float advance = 0;  // negative: downwards
  int16_t originX = 0;
  int16_t originY = 0;

  bool operator==(const VerticalMetrics&) const = default;
};

template <class Metrics>
class CIDMetrics {
 public:
  struct Run {
    uint16_t first = 0;
    uint16_t last = 0;
    bool isArray = false;
    std::vector<Metrics> values;  // one for a range

    const Metrics& at(uint32_t cid) const { return values[isArray ? cid - first : 0]; }
  };

  // Values for CIDs above 65535 are dropped, as are empty runs.
  void AddArray(uint16_t first, std::vector<Metrics> values);
  void AddRange(uint16_t first, uint16_t last, Metrics value);
  // Runs that ascend stay as they are; others are made anew. Where they overlap the first one holds.
  void Finish();

  const std::vector<Run>& runs() const { return runs_; }
  // Null for a CID that has the default metrics.
  const Metrics* Find(uint16_t cid) const;
  // Nothing without runs.
  void Write(KeyWriter& keys, std::string_view key) const;

 private:
  void PackCIDWidths();

  std::vector<Run> runs_;
};

using CIDWidths = CIDMetrics<float>;
using CIDVerticalMetrics = CIDMetrics<VerticalMetrics>;

}  // namespace Vidudi
