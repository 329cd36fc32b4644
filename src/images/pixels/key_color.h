// The colour of a palette that is to be transparent. In a PDF that is one index, but palettes can have the
// same colour twice: programs that make GIF files keep a clear white beside the opaque one.
#pragma once

#include <cstdint>

#include "images/pixels/pixel_buffer.h"

namespace DEDIRO {

// Whether more than one index stands for the colour, packed in its kind.
bool IsRepeated(const TImageBuffer& image, int32_t colorKind, uint32_t color);

// Gives all its pixels the index that FindPaletteIndex tells.
void UniteColor(TImageBuffer& image, int32_t colorKind, uint32_t color);

}  // namespace DEDIRO
