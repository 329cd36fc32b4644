// Packed colours and their conversions.
//
// A colour of a device space is one 32-bit value: RGB has red in the low byte, then green and blue; CMYK has
// cyan in the top byte down to black in the low byte; gray is the low byte.
#pragma once

#include <cstdint>
#include <span>

#include "public/constants.h"

namespace DEDIRO {

constexpr uint32_t PackRGB(uint32_t r, uint32_t g, uint32_t b) { return r | g << 8 | b << 16; }
constexpr uint32_t PackCMYK(uint32_t c, uint32_t m, uint32_t y, uint32_t k) {
  return c << 24 | m << 16 | y << 8 | k;
}
// The luminance of three bytes.
constexpr uint8_t GrayOfRGB(uint32_t r, uint32_t g, uint32_t b) {
  return static_cast<uint8_t>((6969 * r + 23434 * g + 2365 * b) >> 15);
}

// Components 0..1 to packed RGB, interpolated between the measured colours of the sixteen corners of the CMYK
// cube.
uint32_t CMYKToRGB(double c, double m, double y, double k);

// Between RGB, CMYK and gray. Any other pair of spaces leaves the colour unchanged.
uint32_t ConvertColor(int32_t from, int32_t to, uint32_t color);
inline uint32_t RGBToColorSpace(uint32_t rgb, int32_t to) { return ConvertColor(esDeviceRGB, to, rgb); }

// 1, 3 or 4 components 0..1 (gray, RGB, CMYK) as a packed colour of the target space; 0 for anything else.
uint32_t PackColor(std::span<const double> components, int32_t to);

// Lowers each of the four bytes, down to 0.
uint32_t DarkenColor(uint32_t color, uint8_t amount);

}  // namespace DEDIRO
