// ImposedWidths: the widths that the dictionary of an imported font asks of the glyphs of its program. PDF/A
// wants both to agree, and the dictionary holds, as it decides where the text stands.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <unordered_map>

#include "foundation/errors.h"

namespace Vidudi {

class ImposedWidths {
 public:
  // Calls `setWidth`(thousandths of an em) unless the glyph is that wide already. Throws kInconsistentWidths
  // when it answers false, and when another width was asked of the glyph before.
  template <class SetWidth>
  void Impose(uint16_t glyph, float wanted, int32_t own, SetWidth setWidth) {
    const auto width = static_cast<uint16_t>(std::lround(std::min(std::abs(wanted), 65535.0f)));
    const auto [known, isNew] = widths_.try_emplace(glyph, width);
    // `own` has lost its fraction, so the glyph may be wider by almost 1.
    const float excess = std::abs(wanted) - static_cast<float>(own);
    const bool agrees = isNew ? (excess >= 0 && excess < 1) || setWidth(width) || std::abs(excess) < 1
                              : std::abs(known->second - width) <= 1;
    if (!agrees) throw DEDIRO::CDrvException(kInconsistentWidths);
  }

 private:
  std::unordered_map<uint16_t, uint16_t> widths_;
};

}  // namespace Vidudi
