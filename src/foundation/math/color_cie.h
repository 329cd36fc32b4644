// CIE colours as RGB bytes, for showing and converting them. Good enough for a screen, not a colour-managed
// conversion: the gamma of RGB is taken as a square root.
#pragma once

#include <array>
#include <cstdint>

namespace DEDIRO {

class CCIEConverter {
 public:
  using Triple = std::array<float, 3>;

  explicit CCIEConverter(const Triple& whitePoint, const Triple& blackPoint = {0, 0, 0});

  // Packed RGB (foundation/math/color.h). X, Y and Z are absolute, as the white point is.
  uint32_t XYZToRGB(float x, float y, float z) const;
  // Each coordinate as a share of the white point.
  uint32_t RelativeToRGB(float x, float y, float z) const;
  // L* is limited to 0..100; the caller limits a* and b* to the range of its colour space.
  uint32_t LabToRGB(float l, float a, float b) const;

 private:
  Triple light_;  // white point + black point
  Triple scale_;  // makes the white point white
};

}  // namespace DEDIRO
