// Help for the tests of pixel operations: small images written out as numbers.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "images/pixels/pixel_buffer.h"

namespace DEDIRO {

using Row = std::vector<uint8_t>;

// Packed rows, the top one first.
inline TImageBuffer makeImage(uint16_t bits, uint32_t width, uint32_t height, const Row& pixels) {
  TImageBuffer image;
  image.Assign(Bytes(pixels), width, height, static_cast<int64_t>(rowBytes(width, bits)), bits);
  return image;
}

// What an operation throws; 0 when it succeeds.
inline int32_t codeOf(const std::function<void()>& action) {
  try {
    action();
  } catch (const CDrvException& failure) {
    return failure.code();
  }
  return 0;
}

}  // namespace DEDIRO
