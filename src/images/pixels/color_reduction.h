// Reduces a 24-bit image to 256 colours: a small neural network learns the palette from the pixels,
// then each pixel takes the nearest entry.
#pragma once

#include <cstdint>
#include <span>

#include "images/pixels/pixel_buffer.h"

namespace DEDIRO {

constexpr uint32_t kReducedColors = 256;

// The result has 8 bits per pixel and a palette of 256 RGB entries, some of which may be equal. The image
// must hold packed R, G, B rows (as Resample and NormalizeRows leave them), else kInvalidColorSpace.
// Throws CDrvException and then leaves the image as it was.
void ReduceColors(TImageBuffer& image);

// The work behind it, over packed R, G, B pixels: fills 768 palette bytes and one index for each pixel, both
// in the order of the pixels.
void NeuQuantize(std::span<const uint8_t> pixels, std::span<uint8_t> indexes, std::span<uint8_t> palette);

}  // namespace DEDIRO
