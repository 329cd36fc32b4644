// Rows as an encoder writes them: a copy with the components and the polarity that the format wants, since
// the image itself must not change.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

#include "images/pixels/pixel_buffer.h"

namespace DEDIRO {

class EncoderRows {
 public:
  struct Changes {
    bool swapRedBlue = false;  // of 24- and 32-bit pixels
    bool complement = false;
    uint32_t alignBits = 8;
  };
  EncoderRows(const TImageBuffer& image, Changes changes)
      : image_(image),
        changes_(changes),
        row_(rowBytes(image.width, image.bitsPerPixel, changes.alignBits)) {}

  size_t size() const { return row_.size(); }

  // Row `y`, filled up with zeros; valid until the next call.
  uint8_t* read(uint32_t y) {
    const auto from = image_.row(y);
    std::copy(from.begin(), from.end(), row_.begin());
    if (changes_.swapRedBlue) {
      const size_t step = image_.bitsPerPixel / 8;
      for (size_t i = 0; i + step <= from.size(); i += step) std::swap(row_[i], row_[i + 2]);
    }
    if (changes_.complement) complement({row_.data(), from.size()});
    return row_.data();
  }

 private:
  const TImageBuffer& image_;
  const Changes changes_;
  std::vector<uint8_t> row_;
};

}  // namespace DEDIRO
