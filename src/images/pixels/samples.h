// Samples of images in forms that the operations on pixels take.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "images/pixels/pixel_buffer.h"

namespace Vidudi {

// Any pixels as packed bytes of a device colour kind; gray ones too, which the conversions leave as they are.
void ExpandPixels(DEDIRO::TImageBuffer& image, int32_t colorKind);

// Packed rows of `samples` values of 1, 2, 4, 8 or 16 bits as one byte for each value, 0 to 255 (or, without
// `scales`, as they are). What the data does not have is 0.
DEDIRO::Bytes UnpackSamples(std::span<const uint8_t> data, size_t samples, size_t rows, uint32_t bits,
                            bool scales = true);

}  // namespace Vidudi
