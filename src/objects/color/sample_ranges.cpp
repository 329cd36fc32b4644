/*
 * Works out which bytes the samples 0 and 255 of each component stand for. A decode array of
 * fitting length wins; otherwise Lab data takes the limits of its colour space, and other data
 * keeps 0 to 255.
 */
#include "objects/color/sample_ranges.h"

#include <algorithm>
#include <cmath>

#include "objects/color/color_space_cie.h"

namespace Vidudi {
namespace {

// L*, a* and b*, each from and to.
std::vector<float> labLimits(const IPDFColorSpace& space) {
  if (const auto* lab = dynamic_cast<const CLabColorSpace*>(&space)) {
    const float* range = lab->GetRange();
    if (!range) return {0, 100, -100, 100, -100, 100};
    return {0, 100, range[0], range[1], range[2], range[3]};
  }
  // The cast relies on sampleRanges having asked holdsLab: what is not Lab itself is then ICC
  // based.
  const std::vector<float>& range = static_cast<const CICCBasedColorSpace&>(space).range;
  if (range.size() == 6) return range;
  return {0, 100, -128, 127, -128, 127};
}

std::vector<SampleRange> labRanges(std::span<const float> limits) {
  // L* 100 becomes 255, and an a* of -128 to 127 becomes 0 to 255.
  return {{limits[0] * 255 / 100, limits[1] * 255 / 100},
          {limits[2] + 128, limits[3] + 128},
          {limits[4] + 128, limits[5] + 128}};
}

}  // namespace

uint8_t SampleRange::ByteOf(uint8_t sample) const {
  // The range may run backwards: from 255 to 0, sample 51 gives 204. Limits outside the byte range
  // are cut off below.
  const float value = first + (last - first) * static_cast<float>(sample) / 255;
  return value > 0 ? static_cast<uint8_t>(std::lround(std::min(value, 255.f))) : uint8_t{0};
}

std::vector<SampleRange> sampleRanges(const IPDFColorSpace& space, std::span<const float> decode) {
  std::vector<SampleRange> ranges(space.GetNumComponents());
  const bool hasDecode = decode.size() == 2 * ranges.size();
  if (holdsLab(space) && ranges.size() == 3)
    return hasDecode ? labRanges(decode) : labRanges(labLimits(space));
  if (!hasDecode) return ranges;
  for (size_t i = 0; i < ranges.size(); ++i) ranges[i] = {decode[2 * i] * 255, decode[2 * i + 1] * 255};
  return ranges;
}

bool holdsLab(const IPDFColorSpace& space) {
  return space.GetKind() == esLab || (space.GetKind() == esICCBased && space.GetDeviceType() == esLab);
}

}  // namespace Vidudi
