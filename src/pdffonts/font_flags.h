// /Flags of a font descriptor.
#pragma once

#include <cstdint>

#include "fontdriver/font_types.h"

namespace Vidudi {

enum FontFlags : uint32_t {
  kFontFixedPitch = 1,
  kFontSerif = 2,
  kFontSymbolic = 4,
  kFontScript = 8,
  kFontNonsymbolic = 32,
  kFontItalic = 64,
  kFontForceBold = 0x40000,
};

// Those that follow from the metrics.
inline uint32_t FlagsOf(const DRV_FONT::TFontMetrics& metrics) {
  return (metrics.fixedPitch ? kFontFixedPitch : 0u) | (metrics.italicAngle != 0 ? kFontItalic : 0u) |
         (metrics.weight > 500 ? kFontForceBold : 0u);
}

}  // namespace Vidudi
