// The four set operations on polygons with any number of contours, which may cross themselves and each other.
//
//   TPolygon ring = ClipPolygons(poDifference, disc, hole);
//
// The contours of a result do not cross. With the y axis pointing up, outlines run clockwise and holes the
// other way round, so both rules of filling give the same area.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "foundation/errors.h"
#include "foundation/math/matrix.h"
#include "metafile/geometry/bounds.h"

namespace Vidudi {

using TVertex = DEDIRO::Point;
using TContour = std::vector<TVertex>;  // the last vertex joins the first

enum class InsideRule { EvenOdd, NonZero };

struct TPolygon {
  std::vector<TContour> contours;
  InsideRule rule = InsideRule::EvenOdd;
};

enum TPolygonOp : int32_t { poDifference, poIntersection, poXor, poUnion };

// Not fatal: the drawing is at fault, and the document goes on.
constexpr int32_t kTooEntangled = withType(E_VALUE_ERROR, kOutOfMemory);

void AddContour(TPolygon& polygon, std::span<const TVertex> contour);
TBounds PolygonBounds(const TPolygon& polygon);

// A difference is the subject without the clip polygon. Contours with a vertex that is not finite, or far
// beyond any page, are left out. Throws kTooEntangled where the work would be out of all proportion to the
// size of the polygons, or where it takes more than `stepsLeft`, from which it is taken off: one drawing may
// clip a large area again and again.
TPolygon ClipPolygons(TPolygonOp operation, const TPolygon& subject, const TPolygon& clip,
                      int64_t* stepsLeft = nullptr);

}  // namespace Vidudi
