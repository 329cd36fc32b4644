// Pixels with alpha, laid on white paper.
#pragma once

#include <cstdint>
#include <span>

#include "images/pixels/pixel_buffer.h"

namespace DEDIRO {

// What a sample is under its alpha on a ground of `paper`: 255 where samples are light, 0 where they are ink.
constexpr uint8_t OnPaper(uint32_t sample, uint32_t alpha, uint32_t paper = 255) {
  return static_cast<uint8_t>((sample * alpha + paper * (255 - alpha) + 127) / 255);
}

// Packed pixels of bytes; there is an alpha for each pixel.
void LayOnPaper(std::span<uint8_t> pixels, std::span<const uint8_t> alphas, uint8_t paper = 255);

// The colours of a palette, with an alpha for each of the first entries.
void LayPaletteOnPaper(TImageBuffer& image, std::span<const uint8_t> alphas);

}  // namespace DEDIRO
