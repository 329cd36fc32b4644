// Scales an image with a linear filter and writes it in a device colour kind in the same run.
#pragma once

#include <cstdint>

#include "images/pixels/pixel_buffer.h"

namespace DEDIRO {

// The result is 24-bit RGB, 32-bit CMYK or 8-bit gray, top-down, as `colorKind` asks; gray images and those
// whose palette is just black and white become 8-bit gray whatever it asks. Images of 1 and 2 bits are
// refused with kInvalidColorSpace. Throws CDrvException and then leaves the image as it was.
void Resample(TImageBuffer& image, uint32_t newWidth, uint32_t newHeight, int32_t colorKind,
              uint32_t alignBits = 8);

}  // namespace DEDIRO
