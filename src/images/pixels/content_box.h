// Where the picture is inside an image with white margins; the bounding box of a page leaves those out.
#pragma once

#include <cstdint>
#include <optional>

#include "images/pixels/pixel_buffer.h"

namespace DEDIRO {

// Inclusive; row 0 is the top one. An image that is all white keeps the start values: minColumn = width,
// minRow = height, the others 0.
struct TContentBox {
  int32_t minColumn, maxRow, maxColumn, minRow;
  bool empty() const { return maxColumn < minColumn; }
};

// White is a gray level or R, G and B of 253 or more; in CMYK four inks of 2 or less. Nothing for an image
// that cannot be judged: an unknown depth, 2 or 4 bits without palette, a palette of another colour kind.
std::optional<TContentBox> ProbeContentBox(const TImageBuffer& image, int32_t colorKind);

}  // namespace DEDIRO
