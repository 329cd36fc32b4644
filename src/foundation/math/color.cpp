/*
 * Converts colours between packed RGB, CMYK and gray, without any state. ConvertColor works on
 * packed values and picks a route by the pair of spaces; CMYK reaches gray by way of RGB.
 * PackColor takes the source space from the number of components, makes bytes of them and leaves
 * the rest to ConvertColor, except for CMYK targets, which it mostly packs itself.
 */
#include "foundation/math/color.h"

#include <algorithm>

namespace DEDIRO {
namespace {

struct Corner {
  float r, g, b;
};
// Bits of the index: C 8, M 4, Y 2, K 1.
constexpr Corner kCMYKCorners[16] = {
    {1, 1, 1},
    {0.1373f, 0.1216f, 0.1255f},
    {1, 0.949f, 0},
    {0.1098f, 0.102f, 0},
    {0.9255f, 0, 0.549f},
    {0.1412f, 0, 0},
    {0.9294f, 0.1098f, 0.1412f},
    {0.1333f, 0, 0},
    {0, 0.6784f, 0.9373f},
    {0, 0.0588f, 0.1412f},
    {0, 0.651f, 0.3137f},
    {0, 0.0745f, 0},
    {0.1804f, 0.1922f, 0.5725f},
    {0, 0, 0.0078f},
    {0.2118f, 0.2119f, 0.2235f},
    {0, 0, 0},
};

// Rounds to the nearest byte, where truncatedByte cuts off: 0.5 gives 128 here and 127 there. Both
// limit the result to 0..255, and a NaN ends as 0.
uint32_t byteOf(float value) {
  const float scaled = value * 255.0f + 0.5f;
  return scaled >= 255.0f ? 255 : scaled > 0 ? static_cast<uint32_t>(scaled) : 0;
}

uint32_t truncatedByte(double component) {
  const double scaled = component * 255;
  return scaled >= 255 ? 255 : scaled > 0 ? static_cast<uint32_t>(scaled) : 0;
}

// The three are the complements of red, green and blue.
uint32_t packInk(uint32_t c, uint32_t m, uint32_t y) {
  // What all three inks share moves into black, so at least one of them becomes 0: 200, 150, 100
  // turns into 100, 50, 0 with black 100.
  const uint32_t k = std::min({c, m, y});
  return PackCMYK(c - k, m - k, y - k, k);
}

uint32_t grayOf(uint32_t rgb) { return GrayOfRGB(rgb & 255, rgb >> 8 & 255, rgb >> 16 & 255); }

uint32_t rgbOfCMYK(uint32_t color) {
  return CMYKToRGB((color >> 24) / 255.0, (color >> 16 & 255) / 255.0, (color >> 8 & 255) / 255.0,
                   (color & 255) / 255.0);
}

}  // namespace

uint32_t CMYKToRGB(double c, double m, double y, double k) {
  const float inks[4] = {static_cast<float>(c), static_cast<float>(m), static_cast<float>(y),
                         static_cast<float>(k)};
  float r = 0, g = 0, b = 0;
  for (unsigned corner = 0; corner < 16; ++corner) {
    float weight = 1;
    // Each corner weighs the product of its inks, taking 1 - ink where its bit is clear, so the
    // sixteen weights add up to 1. Cyan 0.5 alone gives white and the cyan corner half each: red
    // 0.5, green 0.8392, blue 0.9687, or the bytes 128, 214, 247.
    for (unsigned ink = 0; ink < 4; ++ink) weight *= corner & 8 >> ink ? inks[ink] : 1 - inks[ink];
    r += weight * kCMYKCorners[corner].r;
    g += weight * kCMYKCorners[corner].g;
    b += weight * kCMYKCorners[corner].b;
  }
  return PackRGB(byteOf(r), byteOf(g), byteOf(b));
}

uint32_t ConvertColor(int32_t from, int32_t to, uint32_t color) {
  if (from == to) return color;
  if (to == esDeviceGray) {
    return from == esDeviceRGB ? grayOf(color) : from == esDeviceCMYK ? grayOf(rgbOfCMYK(color)) : color;
  }
  const uint32_t gray = std::min(color, 255u);
  if (to == esDeviceCMYK) {
    // Only black is set: gray 200 becomes black 55. The limit of 255 above keeps this subtraction
    // from wrapping into the other inks.
    if (from == esDeviceGray) return 255 - gray;
    if (from == esDeviceRGB) {
      return packInk(255 - (color & 255), 255 - (color >> 8 & 255), 255 - (color >> 16 & 255));
    }
  }
  if (to == esDeviceRGB) {
    if (from == esDeviceGray) return PackRGB(color & 255, color & 255, color & 255);
    if (from == esDeviceCMYK) return rgbOfCMYK(color);
  }
  return color;
}

uint32_t PackColor(std::span<const double> v, int32_t to) {
  if (to < esDeviceRGB || to > esDeviceGray) return 0;
  switch (v.size()) {
    case 1:
      // The complement is taken before the fraction is cut off, which can differ by one from the
      // way through ConvertColor: 0.25 gives black 191 here, but 255 - 63 = 192 there.
      if (to == esDeviceCMYK) return truncatedByte(1 - v[0]);
      return ConvertColor(esDeviceGray, to, truncatedByte(v[0]));
    case 3:
      if (to == esDeviceCMYK) {
        return packInk(truncatedByte(1 - v[0]), truncatedByte(1 - v[1]), truncatedByte(1 - v[2]));
      }
      return ConvertColor(esDeviceRGB, to,
                          PackRGB(truncatedByte(v[0]), truncatedByte(v[1]), truncatedByte(v[2])));
    case 4:
      if (to == esDeviceCMYK) {
        return PackCMYK(truncatedByte(v[0]), truncatedByte(v[1]), truncatedByte(v[2]), truncatedByte(v[3]));
      }
      return ConvertColor(esDeviceRGB, to, CMYKToRGB(v[0], v[1], v[2], v[3]));
    default:
      return 0;
  }
}

uint32_t DarkenColor(uint32_t color, uint8_t amount) {
  uint32_t result = 0;
  for (unsigned shift = 0; shift < 32; shift += 8) {
    // Byte by byte, so that no borrow reaches the neighbour: 0x00102030 lowered by 16 is
    // 0x00001020.
    const uint32_t byte = color >> shift & 255;
    result |= (byte > amount ? byte - amount : 0) << shift;
  }
  return result;
}

}  // namespace DEDIRO
