// TBounds: the smallest upright rectangle around some points. It starts around nothing.
#pragma once

#include <algorithm>
#include <limits>

#include "foundation/math/matrix.h"

namespace Vidudi {

struct TBounds {
  double xMin = std::numeric_limits<double>::max();
  double yMin = std::numeric_limits<double>::max();
  double xMax = std::numeric_limits<double>::lowest();
  double yMax = std::numeric_limits<double>::lowest();

  static TBounds Around(DEDIRO::Point a, DEDIRO::Point b) {
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
  }

  void Add(DEDIRO::Point point) {
    *this = {std::min(xMin, point.x), std::min(yMin, point.y), std::max(xMax, point.x),
             std::max(yMax, point.y)};
  }
  // Of rectangles that lie apart, a minimum ends up above its maximum.
  void Intersect(const TBounds& other) {
    *this = {std::max(xMin, other.xMin), std::max(yMin, other.yMin), std::min(xMax, other.xMax),
             std::min(yMax, other.yMax)};
  }

  // The upright rectangle around what a matrix makes of this one.
  TBounds Transformed(const DEDIRO::Matrix& m) const {
    TBounds box = Around(m.apply(xMin, yMin), m.apply(xMax, yMax));
    box.Add(m.apply(xMin, yMax));
    box.Add(m.apply(xMax, yMin));
    return box;
  }

  double Width() const { return xMax - xMin; }
  double Height() const { return yMax - yMin; }
  bool HasArea() const { return xMax > xMin && yMax > yMin; }
  bool Touches(const TBounds& other) const {
    return xMin <= other.xMax && other.xMin <= xMax && yMin <= other.yMax && other.yMin <= yMax;
  }
  bool Contains(const TBounds& other) const {
    return xMin <= other.xMin && other.xMax <= xMax && yMin <= other.yMin && other.yMax <= yMax;
  }
  bool operator==(const TBounds&) const = default;
};

}  // namespace Vidudi
