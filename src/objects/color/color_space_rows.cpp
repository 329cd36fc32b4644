/*
 * Converts rows of samples to one target while calling the space's own Convert as seldom as it
 * can. The constructor settles the bytes per pixel on both sides and picks a strategy: a filled
 * table for one component, an empty cache for several components of a space that is no device
 * space. Convert then takes each pixel from the table, the pixel before it, the cache or the space
 * itself.
 */
#include "objects/color/color_space_rows.h"

#include <algorithm>
#include <cstring>

namespace Vidudi {
namespace {

constexpr size_t kKnownColors = 1024;  // a power of 2

template <size_t Size, class Table>
void lookUp(const uint8_t* in, size_t pixels, const Table& table, uint8_t* out) {
  for (size_t i = 0; i < pixels; ++i, out += Size) std::memcpy(out, table[in[i]].data(), Size);
}

size_t outputsOf(const IPDFColorSpace& space, ColorTarget target) {
  // With no outputs for a pattern, ColorRows::Convert returns 0 before it divides by their number.
  if (space.GetKind() == esPattern) return 0;
  if (target == ColorTarget::Device) return space.GetDeviceComponents();
  return target == ColorTarget::CMYK ? 4 : target == ColorTarget::Gray ? 1 : 3;
}

}  // namespace

ColorRows::ColorRows(const IPDFColorSpace& space, ColorTarget target)
    : space_(space), target_(target), inputs_(space.GetNumComponents()), outputs_(outputsOf(space, target)) {
  if (inputs_ != 1) {
    // resize() zeroes the entries, so isKnown starts out false. A device space leaves the vector
    // empty, which sends its pixels straight to the space.
    if (!space.IsDevice()) known_.resize(kKnownColors);
    return;
  }
  for (size_t i = 0; i < table_.size(); ++i) {
    const auto value = static_cast<uint8_t>(i);
    space.Convert(&value, target, table_[i].data());
  }
}

// The last colour that had the same hash is kept.
void ColorRows::convertOnce(const uint8_t* samples, uint8_t* out) const {
  // Samples 1, 2, 3 give 1026; folding in the bits above the tenth gives 1027, so slot 3.
  // Different colours can share a slot, hence the comparison of the samples below.
  size_t hash = 0;
  for (size_t i = 0; i < inputs_; ++i) hash = hash * 31 + samples[i];
  KnownColor& known = known_[(hash ^ hash >> 10) % kKnownColors];
  if (!known.isKnown || !std::equal(samples, samples + inputs_, known.samples.begin())) {
    std::copy_n(samples, inputs_, known.samples.begin());
    space_.Convert(samples, target_, known.result.data());
    known.isKnown = true;
  }
  std::copy_n(known.result.begin(), outputs_, out);
}

size_t ColorRows::Convert(std::span<const uint8_t> samples, std::span<uint8_t> out) const {
  if (inputs_ == 0 || outputs_ == 0) return 0;
  const size_t pixels = std::min(samples.size() / inputs_, out.size() / outputs_);
  const uint8_t* from = samples.data();
  uint8_t* to = out.data();
  if (inputs_ == 1) {
    if (outputs_ == 1) lookUp<1>(from, pixels, table_, to);
    if (outputs_ == 3) lookUp<3>(from, pixels, table_, to);
    if (outputs_ == 4) lookUp<4>(from, pixels, table_, to);
    return pixels;
  }
  for (size_t i = 0; i < pixels; ++i, from += inputs_, to += outputs_) {
    // Looks back only within this call, where the previous result still stands just before the
    // output position.
    if (i > 0 && std::equal(from, from + inputs_, from - inputs_)) {
      std::copy_n(to - outputs_, outputs_, to);
    } else if (known_.empty()) {
      space_.Convert(from, target_, to);
    } else {
      convertOnce(from, to);
    }
  }
  return pixels;
}

}  // namespace Vidudi
