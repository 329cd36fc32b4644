// Where widgets and annotations lie on a page, and how their appearances get there. A Box is x1, y1, x2, y2
// in the default coordinates of the page; angles are multiples of 90 degrees, counter-clockwise.
#pragma once

#include <cstdint>

#include "foundation/math/matrix.h"
#include "objects/page/page.h"

namespace Vidudi {

struct BoxSize {
  double width = 0;
  double height = 0;
};

// How a rectangle was turned: about its lower left corner, or with pcTopDown about its upper left one.
struct Turn {
  int32_t angle = 0;
  int32_t pageCoords = pcBottomUp;
};

Box RotateRect(const Box& rect, Turn from, Turn to);

// The rectangle of a new widget: the one that Rectangle draws with these numbers. `toPage` is the matrix of
// the content writer.
Box CalcFieldRect(const DEDIRO::Matrix& toPage, double x, double y, BoxSize size);
// That of a new annotation, which stands upright for the reader: on a page that was rotated without its
// coordinates it is turned about the given point.
Box uprightForReader(const CPDFPage& page, int32_t pageCoords, const Box& drawn);

// The size before the rectangle was turned.
BoxSize uprightSize(const Box& rect, int32_t angle);
// From a drawing of that size into the rectangle.
DEDIRO::Matrix RotateAPRect(const Box& rect, int32_t angle);
// Fits a template with this box and matrix into the rectangle, as a viewer does with an appearance.
DEDIRO::Matrix CalcAPMatrix(const Box& rect, const Box& box, const DEDIRO::Matrix& matrix);

}  // namespace Vidudi
