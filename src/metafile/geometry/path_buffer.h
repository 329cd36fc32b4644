// CPathBuffer: one PDF path, recorded to be written, measured or turned into a clip region.
//
//   PathMoveTo(path, matrix, 0, 0);
//   PathLineTo(path, matrix, 10, 0);
//   WritePathAndPaint(path, out, "S");
//   PathReset(path);  // keeps the memory for the next path
//
// Points are transformed on the way in, so the path holds coordinates of the output. A segment with a point
// that is not finite is left out.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "foundation/math/matrix.h"
#include "foundation/stream.h"
#include "metafile/geometry/bounds.h"

namespace Vidudi {

// With the number of points that each owns: y and v 2, c 3, m and l 1, re 2 (opposite corners), h none.
enum class PathOp : uint8_t { CurveY, CurveV, Curve, Move, Line, Rectangle, Close };

struct CPathBuffer {
  std::vector<PathOp> ops;
  std::vector<DEDIRO::Point> points;
  size_t curveCount = 0;
  size_t lineCount = 0;
  size_t rectangleCount = 0;

  // A path without segments draws nothing, even if it has moves.
  size_t Segments() const { return curveCount + lineCount + 4 * rectangleCount; }
  // Whether a line or a curve would go on from a point of this path.
  bool HasOpenSubpath() const {
    return !ops.empty() && ops.back() != PathOp::Close && ops.back() != PathOp::Rectangle;
  }
};

void PathReset(CPathBuffer& path);

void PathMoveTo(CPathBuffer& path, const DEDIRO::Matrix& matrix, double x, double y);
void PathLineTo(CPathBuffer& path, const DEDIRO::Matrix& matrix, double x, double y);
void PathCurveTo(CPathBuffer& path, const DEDIRO::Matrix& matrix, double x1, double y1, double x2, double y2,
                 double x3, double y3);
void PathCurveToV(CPathBuffer& path, const DEDIRO::Matrix& matrix, double x2, double y2, double x3,
                  double y3);
void PathCurveToY(CPathBuffer& path, const DEDIRO::Matrix& matrix, double x1, double y1, double x3,
                  double y3);
// The same with points that are transformed already.
void PathAppendC(CPathBuffer& path, DEDIRO::Point first, DEDIRO::Point second, DEDIRO::Point end);
void PathAppendV(CPathBuffer& path, DEDIRO::Point second, DEDIRO::Point end);
void PathAppendY(CPathBuffer& path, DEDIRO::Point first, DEDIRO::Point end);

// For writing, with a matrix that neither turns nor skews: the height becomes positive, the width keeps its
// sign.
void PathRectangle(CPathBuffer& path, const DEDIRO::Matrix& matrix, double x1, double y1, double x2,
                   double y2);
// For measuring, with any matrix: the upright rectangle around the four transformed corners.
void PathTransformedRectangle(CPathBuffer& path, const DEDIRO::Matrix& matrix, double x1, double y1,
                              double x2, double y2);
// Nothing happens while no subpath is open.
void PathClose(CPathBuffer& path);
// Closes all subpaths but the last, which the operators that paint can close.
void PathCloseFigures(CPathBuffer& path);

// Both return the error of the stream, or 0.
int32_t WritePath(const CPathBuffer& path, DEDIRO::CStream& out);
int32_t WritePathAndPaint(const CPathBuffer& path, DEDIRO::CStream& out, std::string_view paintOperator);

// Extends `box` by the path, then cuts it by `clip` when there is one. False, with the box untouched, when
// the path draws nothing.
bool PathBoundingBox(const CPathBuffer& path, const TBounds* clip, TBounds& box);

// Leaves moves, lines and closes only. A path without curves stays as it is, with its rectangles. A path that
// will be shown `magnification` times as large gets that many times the pieces. Where all curves together are
// longer than any drawing needs, the pieces are longer too.
void FlattenPath(CPathBuffer& path, double magnification = 1);

}  // namespace Vidudi
