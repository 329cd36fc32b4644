// The effect with which a page replaces another one.
#pragma once

#include <cstdint>

#include "objects/core/key_writer.h"

namespace Vidudi {

struct TTransition {
  static constexpr int32_t kNoDirection = 0x7FFFFFFF;

  int32_t style = 0;    // 1 split, 2 blinds, 3 box, 4 wipe, 5 dissolve, 6 glitter, 7 replace, 8 fly, 9 push,
                        // 10 cover, 11 uncover, 12 fade
  double duration = 1;  // seconds
  int32_t dimension = 0;  // 1 horizontal, 2 vertical
  int32_t motion = 0;     // 1 inwards, 2 outwards
  int32_t direction =
      0;                // degrees: 0, 90, 180, 270 or 315; kNoDirection for a fly that only changes its size
  double scale = 1;     // at which a fly starts or ends
  bool opaque = false;  // a fly moves its background too

  // The entries of the transition dictionary.
  void WriteKeys(KeyWriter& keys) const;
};

}  // namespace Vidudi
