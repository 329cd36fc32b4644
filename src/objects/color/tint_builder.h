// The samples of tint transforms: what a spot colour looks like from no ink to full ink, in 256 steps.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace Vidudi {

// From white to the packed colour (foundation/math/color.h), 256 times 1, 3 or 4 bytes.
std::vector<uint8_t> BuildTintRamp(uint32_t color, uint32_t components);

// The same for L* (low byte, 0..100), a* and b* (signed bytes), in the bytes of RGBToLabBytes.
std::vector<uint8_t> BuildLabRamp(uint32_t lab);

// sRGB as the bytes of a Lab colour: L* x 2.55, a* + 128, b* + 128 (white point D50).
std::array<uint8_t, 3> RGBToLabBytes(uint8_t red, uint8_t green, uint8_t blue);

}  // namespace Vidudi
