/*
 * Builds colour ramps of 256 steps for tint transforms, and converts RGB to Lab bytes.
 * BuildLabRamp joins the two: it turns the Lab colour into RGB, lets BuildTintRamp fade that from
 * white, and converts each step back.
 */
#include "objects/color/tint_builder.h"

#include <algorithm>
#include <cmath>

#include "foundation/math/color_cie.h"

namespace Vidudi {
namespace {

constexpr DEDIRO::CCIEConverter::Triple kD50{0.9642f, 1.0f, 0.8249f};

double linear(uint8_t byte) {
  const double c = byte / 255.0;
  return 1.2f * c >= 0.055f ? std::pow((c + 0.055f) / 1.055, 2.2f) : c / 12.92;
}

double labShare(double t) {
  // The two pieces meet at the threshold, where both give about 0.2069, so dark colours show no
  // jump.
  return t > 0.008856452070176601 ? std::cbrt(t) : (t / 0.04280618578195572 + 0.4137931168079376) / 3;
}

// The matrix rows add up to a hair less than 1; without the allowance white would lose a step.
uint8_t toByte(double value) { return static_cast<uint8_t>(std::clamp(value + 1e-5, 0.0, 255.0)); }

}  // namespace

std::vector<uint8_t> BuildTintRamp(uint32_t color, uint32_t components) {
  std::vector<uint8_t> samples;
  samples.reserve(256 * components);
  for (uint32_t i = 0; i < 256; ++i) {
    for (uint32_t part = 0; part < components; ++part) {
      if (components == 4) {
        // CMYK has its first component in the high byte, the other colours have it in the low one.
        const uint32_t ink = color >> (24 - 8 * part) & 255;
        // Step 0 gives 0 and step 255 the full ink. For ink 200, step 51 gives 200 - 200 * 204 /
        // 255 = 40.
        samples.push_back(static_cast<uint8_t>(ink - ink * (255 - i) / 255));
      } else {
        const uint32_t light = color >> 8 * part & 255;
        // Light runs the other way, from 255 down to the colour: 55 at step 51 gives 55 + 160 =
        // 215.
        samples.push_back(static_cast<uint8_t>(light + (255 - light) * (255 - i) / 255));
      }
    }
  }
  return samples;
}

std::vector<uint8_t> BuildLabRamp(uint32_t lab) {
  const auto l = static_cast<float>(std::min(lab & 255, 100u));
  // The cast to a signed byte restores the sign: 0xF0 is -16.
  const auto a = static_cast<float>(static_cast<int8_t>(lab >> 8));
  const auto b = static_cast<float>(static_cast<int8_t>(lab >> 16));
  std::vector<uint8_t> samples = BuildTintRamp(DEDIRO::CCIEConverter(kD50).LabToRGB(l, a, b), 3);
  // Three bytes replace three, so the ramp is converted in place.
  for (size_t i = 0; i < samples.size(); i += 3) {
    const std::array<uint8_t, 3> bytes = RGBToLabBytes(samples[i], samples[i + 1], samples[i + 2]);
    std::copy(bytes.begin(), bytes.end(), &samples[i]);
  }
  return samples;
}

std::array<uint8_t, 3> RGBToLabBytes(uint8_t red, uint8_t green, uint8_t blue) {
  const double r = linear(red);
  const double g = linear(green);
  const double b = linear(blue);
  const double x = labShare(0.5030365916467675 * r + 0.3618454493183193 * g + 0.1351179590349131 * b);
  const double y = labShare(0.25009561257582624 * r + 0.6977914447189034 * g + 0.05211294270527019 * b);
  const double z = labShare(0.02755245706484793 * r + 0.14093580374524034 * g + 0.8315117391899115 * b);
  // Each matrix row adds up to 1, so a gray has x, y and z alike and gets 128 for both a* and b*.
  return {toByte((116 * y - 16) * 2.55), toByte(500 * (x - y) + 128), toByte(200 * (y - z) + 128)};
}

}  // namespace Vidudi
