// How far the data of an inline image goes. It stands in the middle of a content, where "EI" can be chance.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "foundation/filters/filters.h"

namespace Vidudi {

// What tells the length of the data.
struct InlineImage {
  DEDIRO::TFilterEntry filter;  // the first one; fax data, and some LZW data, need its parameters
  int32_t width = 0;
  int32_t height = 0;
  uint64_t bitsPerPixel = 1;

  uint64_t RawLength() const;
};

// The white space between "ID" and the data. `filter` is the first one, or dfNone.
size_t spaceBeforeData(std::span<const uint8_t> behindID, uint32_t filter);

// Finds the ends of the images of one content, one after the other.
class ImageEnds {
 public:
  explicit ImageEnds(size_t contentSize) : room_(kRoomForFree + kMostReadings * contentSize) {}

  // From the data on, which goes up to the end of the content here: the place of "EI", or that end where it
  // is missing.
  size_t Find(std::span<const uint8_t> data, const InlineImage& image);
  // The same from "ID" on, for those who read a content without its resources. `keys` stand in front of "ID".
  size_t Find(std::span<const uint8_t> behindID, std::span<const uint8_t> keys);

 private:
  static constexpr uint64_t kRoomForFree = 1 << 20;
  static constexpr uint64_t kMostReadings = 16;

  size_t findByLength(std::span<const uint8_t> data, const InlineImage& image);
  size_t encodedLength(std::span<const uint8_t> data, const InlineImage& image);
  size_t claimedLength(std::span<const uint8_t> data, const InlineImage& image);
  size_t markedLength(std::span<const uint8_t> data, uint32_t filter);
  size_t search(std::span<const uint8_t> data);

  uint64_t room_;            // bytes that may still be decoded, read or unpacked
  bool mayBeLikely_ = true;  // an "EI" further on
};

}  // namespace Vidudi
