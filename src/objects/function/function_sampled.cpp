/*
 * Evaluates functions given as a table of samples, and builds such a table for a tint ramp.
 * CheckDimensions turns sizes, domain and encoding into one Input per dimension, and EvaluateF
 * uses these to find the two neighbouring samples and a weight in each. interpolate then blends
 * the samples once for each output, and the result is decoded and limited to the range. Changing
 * the members that describe the table requires another check, since the prepared Inputs do not
 * follow them.
 */
#include <algorithm>

#include "foundation/filters/filters.h"
#include "objects/color/tint_builder.h"
#include "objects/function/function.h"

namespace Vidudi {
namespace {

// Also the length of the corner array in EvaluateF, so the check must refuse more.
constexpr size_t kMaxInputs = 32;
constexpr size_t kFewInputs = 4;  // up to here all 2^inputs samples around a place count
constexpr uint64_t kMaxSamples = 64 << 20;

}  // namespace

int32_t CSampledFunction::CheckDimensions(size_t inputs, size_t outputs) {
  // Emptied first, so that after a failed check EvaluateF gives zeros, not results from an earlier
  // table.
  inputs_.clear();
  outputs_ = 0;
  if (inputs == 0 || inputs > kMaxInputs || outputs == 0) return -1;
  if (size.size() != inputs || range.size() != 2 * outputs || domain.size() < 2 * inputs) return -1;
  if (!encode.empty() && encode.size() < 2 * inputs) return -1;
  if (!decode.empty() && decode.size() < 2 * outputs) return -1;
  if (bitsPerSample < 1 || bitsPerSample > 32) return -1;

  std::vector<Input> table;
  // The outputs of one place lie side by side and the first input varies fastest: 3 outputs with
  // sizes 4 and 5 give the strides 3 and 12, and 60 values in all.
  uint64_t stride = outputs;
  for (size_t i = 0; i < inputs; ++i) {
    if (size[i] <= 0) return -1;
    const auto last = static_cast<float>(size[i] - 1);
    const float encodeMin = encode.empty() ? 0 : encode[2 * i];
    const float encodeMax = encode.empty() ? last : encode[2 * i + 1];
    const float width = domain[2 * i + 1] - domain[2 * i];
    table.push_back({domain[2 * i], width == 0 ? 0 : (encodeMax - encodeMin) / width, encodeMin, size[i] - 1,
                     static_cast<size_t>(stride)});
    stride *= static_cast<uint64_t>(size[i]);
    // Tested after each factor, so the product stays far below the limit of 64 bits.
    if (stride > kMaxSamples) return -1;
  }
  inputs_ = std::move(table);
  outputs_ = outputs;
  return 0;
}

// Missing bytes at the end count as 0.
float CSampledFunction::sample(size_t index) const {
  const std::span<const uint8_t> bytes = samples.Contents();
  if (bitsPerSample == 8) return index < bytes.size() ? static_cast<float>(bytes[index]) / 255.0f : 0.0f;
  const uint64_t bit = uint64_t{index} * static_cast<uint64_t>(bitsPerSample);
  if (bit / 8 >= bytes.size()) return 0;
  // Samples are packed without gaps: at 12 bits, sample 3 starts at bit 36, which is byte 4 with 4
  // bits already used.
  DEDIRO::TBitReader reader(bytes.subspan(static_cast<size_t>(bit / 8)));
  reader.bitsUsed = bit % 8;
  const uint32_t value = ReadBits(reader, static_cast<uint32_t>(bitsPerSample));
  // The shift needs 64 bits because a sample can have 32.
  return static_cast<float>(value / static_cast<double>((uint64_t{1} << bitsPerSample) - 1));
}

// With few inputs, input 0 is folded first, inside; the last input outside. Many are ordered by falling
// weight: of the ways from the lower samples to the upper ones, only the one nearest to the place is gone.
float CSampledFunction::interpolate(std::span<const Corner> corners, size_t index) const {
  if (corners.empty()) return sample(index);
  if (corners.size() > kFewInputs) {
    for (const Corner& corner : corners) index += corner.lower;
    float value = sample(index) * (1 - corners[0].weight);
    // Each step moves one more input to its upper sample, so 5 inputs read at most 6 samples, not
    // 32. Weights 0.75, 0.5, 0, 0, 0 give the samples the shares 0.25, 0.25 and 0.5, which add up
    // to 1.
    for (size_t i = 0; i < corners.size() && corners[i].weight > 0; ++i) {
      index += corners[i].upper - corners[i].lower;
      const float next = i + 1 < corners.size() ? corners[i + 1].weight : 0;
      value += sample(index) * (corners[i].weight - next);
    }
    return value;
  }
  const Corner& corner = corners.back();
  corners = corners.first(corners.size() - 1);
  const float lower = interpolate(corners, index + corner.lower);
  // Exactly on a sample the upper half is not read at all, which saves half the work for that
  // input.
  if (corner.weight == 0) return lower;
  return lower * (1 - corner.weight) + interpolate(corners, index + corner.upper) * corner.weight;
}

size_t CSampledFunction::EvaluateF(std::span<const float> inputs, std::span<float> outputs) const {
  std::fill(outputs.begin(), outputs.end(), 0.0f);
  if (inputs_.empty() || inputs.size() < inputs_.size()) return outputs.size();
  Corner corners[kMaxInputs];
  for (size_t i = 0; i < inputs_.size(); ++i) {
    const Input& input = inputs_[i];
    const auto last = static_cast<float>(input.last);
    const float wanted = (inputs[i] - input.domainMin) * input.scale + input.encodeMin;
    // A NaN fails both comparisons and becomes 0, so the cast below is defined.
    const float position = wanted > last ? last : wanted > 0 ? wanted : 0;
    // As a float, a large last can round up to the next integer; the minimum keeps the index
    // inside the table.
    const int32_t lower = std::min(static_cast<int32_t>(position), input.last);
    const int32_t upper = std::min(lower + 1, input.last);
    corners[i] = {static_cast<size_t>(lower) * input.stride, static_cast<size_t>(upper) * input.stride,
                  position - static_cast<float>(lower)};
  }
  if (inputs_.size() > kFewInputs) {
    // Sorting is possible because each corner already contains its stride and no longer depends on
    // its position in the array.
    std::sort(corners, corners + inputs_.size(),
              [](const Corner& a, const Corner& b) { return a.weight > b.weight; });
  }
  const std::vector<float>& pairs = decode.empty() ? range : decode;
  for (size_t i = 0; i < std::min(outputs.size(), outputs_); ++i) {
    // The output number is the starting index, to which the corners add their offsets.
    const float value = interpolate({corners, inputs_.size()}, i);
    const float decoded = pairs[2 * i] + value * (pairs[2 * i + 1] - pairs[2 * i]);
    outputs[i] = decoded > range[2 * i + 1] ? range[2 * i + 1]
                 : decoded > range[2 * i]   ? decoded
                                            : range[2 * i];
  }
  return outputs.size();
}

void CSampledFunction::WriteDict(KeyWriter& keys) const {
  keys.Int("/FunctionType", 0);
  keys.Int("/BitsPerSample", bitsPerSample);
  keys.Int("/Order", order, 1);
  keys.Reals("/Domain", domain);
  keys.Reals("/Range", range);
  keys.Reals("/Encode", encode);
  keys.Reals("/Decode", decode);
  keys.Ints("/Size", size);
}

int32_t CSampledFunction::InitTintTransform(uint32_t color, uint32_t components, bool lab) {
  if (lab ? components != 3 : components != 1 && components != 3 && components != 4) {
    return kInvalidBaseColorSpace;
  }
  const std::vector<uint8_t> ramp = lab ? BuildLabRamp(color) : BuildTintRamp(color, components);
  bitsPerSample = 8;
  order = 1;
  // With the default encoding, tint 0.5 falls at position 127.5, halfway between samples 127 and
  // 128.
  size = {256};
  encode.clear();
  decode.clear();
  samples.FreeBuffer();
  const int64_t written = samples.WriteMem(ramp.data(), static_cast<int64_t>(ramp.size()));
  if (written < 0) return static_cast<int32_t>(written);
  // Comes last because the check inside reads the size and encoding set above.
  return InitDomainAndRange(1, components, lab);
}

}  // namespace Vidudi
