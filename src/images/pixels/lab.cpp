/*
 * Turns L, a, b bytes into R, G, B: each pixel goes through XYZ to linear RGB, is divided by what
 * the white point itself gives, and is then companded.
 */
#include "images/pixels/lab.h"

#include <cmath>

namespace DEDIRO {
namespace {

constexpr float kWhiteX = 0.9642f, kWhiteY = 1.0f, kWhiteZ = 0.8249f;

constexpr Matrix3 kToRGB = {3.240449f,  -1.537136f, -0.498531f,  //
                            -0.969265f, 1.876011f,  0.041556f,   //
                            0.055643f,  -0.204026f, 1.057229f};

// A square root stands in for the companding curve.
uint8_t companded(float linear) {
  // Written as a negation so that NaN also ends as 0 and never reaches the cast.
  if (!(linear > 0)) return 0;
  return linear > 1 ? 255 : static_cast<uint8_t>(std::sqrt(linear) * 255);
}

std::array<float, 256> decoded(int16_t least, int16_t most) {
  std::array<float, 256> values;
  // With the range -128 to 127, byte 128 gives 0, the neutral value.
  for (int i = 0; i < 256; ++i) values[i] = static_cast<float>(least + i * (most - least) / 255.0);
  return values;
}

}  // namespace

// The cube and the straight line meet at 6/29, where both give about 0.00886.
float LabInverseF(float t) { return t >= 0.20689656f ? t * t * t : (t - 4.0f / 29) * 0.12841855f; }

std::array<float, 3> MultiplyMatrix3(const Matrix3& m, float x, float y, float z) {
  return {m[0] * x + m[1] * y + m[2] * z, m[3] * x + m[4] * y + m[5] * z, m[6] * x + m[7] * y + m[8] * z};
}

void ConvertLabToRGB(std::span<uint8_t> pixels, const LabRange& range) {
  // L = 255 with neutral a and b makes all three f values 1, so the quotient is 1 in each channel.
  const auto white = MultiplyMatrix3(kToRGB, kWhiteX, kWhiteY, kWhiteZ);
  const auto a = decoded(range.aMin, range.aMax), b = decoded(range.bMin, range.bMax);
  for (size_t i = 0; i + 2 < pixels.size(); i += 3) {
    const float fy = (pixels[i] / 2.55f + 16) / 116;
    const float fx = a[pixels[i + 1]] / 500 + fy, fz = fy - b[pixels[i + 2]] / 200;
    const auto rgb =
        MultiplyMatrix3(kToRGB, LabInverseF(fx) * kWhiteX, LabInverseF(fy), LabInverseF(fz) * kWhiteZ);
    for (int c = 0; c < 3; ++c) pixels[i + c] = companded(rgb[c] / white[c]);
  }
}

}  // namespace DEDIRO
