// ColorRows: converts the pixels of an image, row by row.
//
//   ColorRows rows(space, ColorTarget::RGB);
//   for (...) rows.Convert(samples, rgb);
//
// A space of one component is converted once for each of its 256 values; in the others, a colour that comes
// again soon is looked up. The space must be valid (IPDFColorSpace::Validate) and stay as it is.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "objects/color/color_space.h"

namespace Vidudi {

class ColorRows {
 public:
  ColorRows(const IPDFColorSpace& space, ColorTarget target);

  size_t GetNumComponents() const { return inputs_; }  // bytes that are read for a pixel
  size_t GetNumOutputs() const { return outputs_; }    // and written
  // Converts as many pixels as both have room for, and returns their number.
  size_t Convert(std::span<const uint8_t> samples, std::span<uint8_t> out) const;

 private:
  struct KnownColor {
    std::array<uint8_t, kMaxColorants> samples;
    std::array<uint8_t, 4> result;
    bool isKnown;
  };
  void convertOnce(const uint8_t* samples, uint8_t* out) const;

  const IPDFColorSpace& space_;
  ColorTarget target_;
  size_t inputs_;
  size_t outputs_;
  std::array<std::array<uint8_t, 4>, 256> table_{};  // for one component
  mutable std::vector<KnownColor> known_;            // for more of them, where converting takes long
};

}  // namespace Vidudi
