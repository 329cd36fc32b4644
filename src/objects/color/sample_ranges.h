// What the samples of an image, and the entries of a colour table, stand for.
//
// They fill a range: the one of the image's /Decode array, or else the one of their colour space. A
// SampleRange leads from there to the bytes that IPDFColorSpace::Convert takes.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "objects/color/color_space.h"

namespace Vidudi {

struct SampleRange {
  float first = 0;   // the byte for the sample 0
  float last = 255;  // and for 255

  uint8_t ByteOf(uint8_t sample) const;
  bool operator==(const SampleRange&) const = default;
};

// One for each component. A `decode` that has not two values for each is left aside. Not for Indexed spaces.
std::vector<SampleRange> sampleRanges(const IPDFColorSpace& space, std::span<const float> decode = {});

// Lab itself, or a profile for it.
bool holdsLab(const IPDFColorSpace& space);

}  // namespace Vidudi
