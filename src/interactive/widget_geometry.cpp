/*
 * Works out where a rectangle lies after quarter turns, and the matrices that bring a drawing into
 * it. Angles are reduced by quarters, corner finds the point to turn about, and turnedAt builds
 * the rotation there. No state is kept.
 */
#include "interactive/widget_geometry.h"

#include <algorithm>
#include <cmath>

namespace Vidudi {
namespace {

using DEDIRO::Matrix;
using DEDIRO::Point;

// 0 to 3; other angles count as no turn.
int quarters(int32_t angle) { return angle % 90 == 0 ? (angle / 90 % 4 + 4) % 4 : 0; }

// Counter-clockwise from the lower left one.
Point corner(const Box& box, int index) {
  // The index wraps, so a pivot plus quarter turns may exceed 3: 3 + 1 is the lower left corner
  // again.
  return {index % 4 == 1 || index % 4 == 2 ? box[2] : box[0], index % 4 >= 2 ? box[3] : box[1]};
}

Matrix turnedAt(Point origin, int quarterTurns) {
  constexpr double kCosine[] = {1, 0, -1, 0};
  constexpr double kSine[] = {0, 1, 0, -1};
  return {kCosine[quarterTurns],
          kSine[quarterTurns],
          0 - kSine[quarterTurns],
          kCosine[quarterTurns],
          origin.x,
          origin.y};
}

int pivotCorner(int32_t pageCoords) { return pageCoords == pcTopDown ? 3 : 0; }

// Mapping with the identity puts swapped corners in order, which corner relies on.
Box normalised(const Box& box) { return mappedBox(box, {}); }

}  // namespace

BoxSize uprightSize(const Box& rect, int32_t angle) {
  const double width = std::abs(rect[2] - rect[0]);
  const double height = std::abs(rect[3] - rect[1]);
  return quarters(angle) % 2 == 0 ? BoxSize{width, height} : BoxSize{height, width};
}

Matrix RotateAPRect(const Box& rect, int32_t angle) {
  // For {0, 0, 20, 100} at 90 degrees the origin is (20, 0), and the far corner (100, 20) of the
  // upright drawing lands on (0, 100).
  return turnedAt(corner(normalised(rect), quarters(angle)), quarters(angle));
}

Box RotateRect(const Box& rect, Turn from, Turn to) {
  const BoxSize size = uprightSize(rect, from.angle);
  Point pivot = corner(normalised(rect), pivotCorner(from.pageCoords) + quarters(from.angle));
  // Both conventions meet at the bottom edge of the upright rectangle. {10, 10, 110, 30} turned
  // from 0 to 90 degrees gives {-10, 10, 10, 110} bottom-up, but {10, 30, 30, 130} top-down, where
  // the pivot is (10, 30).
  const double bottom = from.pageCoords == pcTopDown ? pivot.y - size.height : pivot.y;
  const double below = to.pageCoords == pcTopDown ? size.height : 0;
  pivot.y = bottom + below;
  return mappedBox({0, -below, size.width, size.height - below}, turnedAt(pivot, quarters(to.angle)));
}

Box CalcFieldRect(const Matrix& toPage, double x, double y, BoxSize size) {
  return mappedBox({x, y, x + size.width, y + size.height}, toPage);
}

Box uprightForReader(const CPDFPage& page, int32_t pageCoords, const Box& drawn) {
  if (page.IsOrientationApplied() || quarters(page.rotate) == 0) return drawn;
  return RotateRect(drawn, {0, pageCoords}, {page.rotate, pageCoords});
}

Matrix CalcAPMatrix(const Box& rect, const Box& box, const Matrix& matrix) {
  // The box goes through its own matrix first; the bounds of that are what is fitted.
  return matrixBetween(mappedBox(box, matrix), rect);
}

}  // namespace Vidudi
