/*
 * Brings Lab and relative colours to absolute XYZ, and XYZ through linear RGB to bytes: LabToRGB
 * calls RelativeToRGB, which calls XYZToRGB. The constructor prepares the factors that they share.
 */
#include "foundation/math/color_cie.h"

#include <cmath>

#include "foundation/math/color.h"

namespace DEDIRO {
namespace {

CCIEConverter::Triple linearRGB(float x, float y, float z) {
  return {3.240449f * x - 1.537136f * y - 0.498531f * z, -0.969265f * x + 1.876011f * y + 0.041556f * z,
          0.055643f * x - 0.204026f * y + 1.057229f * z};
}

uint32_t channel(float value) {
  if (!(value > 0)) return 0;
  return value > 1 ? 255 : static_cast<uint32_t>(std::sqrt(value) * 255.0f);
}

}  // namespace

CCIEConverter::CCIEConverter(const Triple& whitePoint, const Triple& blackPoint) {
  const Triple white = linearRGB(whitePoint[0], whitePoint[1], whitePoint[2]);
  for (size_t i = 0; i < 3; ++i) {
    light_[i] = whitePoint[i] + blackPoint[i];
    // A divisor for each channel: the white point must not give 0 in linear red, green or blue.
    scale_[i] = 1 / white[i];
  }
}

uint32_t CCIEConverter::XYZToRGB(float x, float y, float z) const {
  const Triple rgb = linearRGB(x, y, z);
  return PackRGB(channel(rgb[0] * scale_[0]), channel(rgb[1] * scale_[1]), channel(rgb[2] * scale_[2]));
}

uint32_t CCIEConverter::RelativeToRGB(float x, float y, float z) const {
  return XYZToRGB(x * light_[0], y * light_[1], z * light_[2]);
}

uint32_t CCIEConverter::LabToRGB(float l, float a, float b) const {
  // The inverse of the Lab curve: a cube, with a straight line near black that meets it at about
  // 0.00886. L* 50 gives fy = 66 / 116 = 0.569 and a share of 0.184.
  const auto share = [](float t) { return t >= 0.20689656f ? t * t * t : (t - 0.13793103f) * 0.12841855f; };
  const float fy = l < 0 ? 16.0f / 116 : l > 100 ? 1 : (l + 16) / 116;
  return RelativeToRGB(share(fy + a / 500), share(fy), share(fy - b / 200));
}

}  // namespace DEDIRO
