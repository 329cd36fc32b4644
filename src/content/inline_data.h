// How far the data of an inline image goes. It stands in the middle of a content, where "EI" can be chance.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

#include "foundation/filters/filters.h"

namespace Vidudi {

struct InlineData {
  std::span<const uint8_t> rest;  // of the content, from the data on
  int32_t width = 0;
  int32_t height = 0;
  uint64_t bitsPerPixel = 1;
};

// The white space between "ID" and the data. `filter` is the first one, or dfNone.
size_t spaceBeforeData(std::span<const uint8_t> behindID, uint32_t filter);

// Of data without a filter; 0 where there is less.
size_t rawLength(const InlineData& image);

// What belongs to the first filter, with the mark that ends it. 0 where the filter cannot tell, or a negative
// code.
int64_t encodedLength(const InlineData& image, const DEDIRO::TFilterEntry& filter);

// Finds the ends of the images of a content, one after the other, for those who read it without its
// resources.
class ImageEnds {
 public:
  explicit ImageEnds(std::span<const uint8_t> content)
      : end_(content.data() + content.size()), room_(kMostReadings * content.size()) {}

  // "EI", or the end of the content where that is missing. `keys` stand between "BI" and "ID".
  const uint8_t* Find(std::span<const uint8_t> keys, const uint8_t* behindID);

 private:
  static constexpr size_t kMostReadings = 8;

  const uint8_t* findByFilter(InlineData image, std::string_view filterName);
  const uint8_t* guess(const uint8_t* p);

  const uint8_t* end_;
  const uint8_t* likely_ = nullptr;  // the first likely one from the last image on: the search may go far
  size_t room_;                      // bytes that may still be decoded in vain
};

}  // namespace Vidudi
