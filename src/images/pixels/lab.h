// CIE Lab pixels (D50) to RGB, as PSD and TIFF files bring them.
#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace DEDIRO {

// What the bytes 0 and 255 of a and b stand for.
struct LabRange {
  int16_t aMin = -128, aMax = 127, bMin = -128, bMax = 127;
};

// L, a, b bytes become R, G, B, in place. `pixels` holds whole pixels.
void ConvertLabToRGB(std::span<uint8_t> pixels, const LabRange& range);

float LabInverseF(float t);

using Matrix3 = std::array<float, 9>;  // by rows
std::array<float, 3> MultiplyMatrix3(const Matrix3& m, float x, float y, float z);

}  // namespace DEDIRO
