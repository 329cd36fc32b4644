/*
 * Stores a path as operators and, in a second array, their points, which are already transformed.
 * The number of points for each operator comes from kOperators, and append keeps the two arrays in
 * step. The readers build on one another: walk pairs operators with points, walkFrom adds the
 * point where each one begins, and walkFlat turns curves into lines. WritePath uses the first of
 * them, while PathBoundingBox and FlattenPath use the last.
 */
#include "metafile/geometry/path_buffer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <initializer_list>
#include <span>
#include <utility>

#include "foundation/math/bezier.h"
#include "foundation/syntax/format.h"

namespace Vidudi {

using DEDIRO::Matrix;
using DEDIRO::Point;

namespace {

// A curve with a control polygon 100 units long gets 25 pieces.
constexpr double kUnitsPerPiece = 4;  // of a flattened curve
constexpr double kMaxPieces = 4096;
// What the curves of a path may have together. A map has about two for each.
constexpr double kFreePieces = 1 << 19;
constexpr double kPiecesPerCurve = 16;

struct Operator {
  std::string_view text;
  size_t points;
  int decimals;
};
// In the order of PathOp, whose value is the index. Other code compares these values too: up to
// Curve they are curves, and those below Rectangle end at their last point. A new operator has to
// respect both.
constexpr Operator kOperators[] = {{"y\n", 2, 3}, {"v\n", 2, 3},  {"c\n", 3, 3}, {"m\n", 1, 2},
                                   {"l\n", 1, 2}, {"re\n", 2, 2}, {"h\n", 0, 0}};

const Operator& operatorOf(PathOp op) { return kOperators[static_cast<size_t>(op)]; }

bool append(CPathBuffer& path, PathOp op, std::initializer_list<Point> points) {
  // All points are checked before any is stored, so an operator is taken whole or not at all. The
  // result tells the callers whether to count it.
  for (const Point& point : points)
    if (!std::isfinite(point.x) || !std::isfinite(point.y)) return false;
  for (const Point& point : points) path.points.push_back(point);
  path.ops.push_back(op);
  return true;
}

// Calls `visit` with each operator and its points.
template <class Visitor>
void walk(const CPathBuffer& path, Visitor visit) {
  size_t at = 0;
  for (const PathOp op : path.ops) {
    const size_t count = operatorOf(op).points;
    visit(op, std::span(path.points).subspan(at, count));
    at += count;
  }
}

double distance(Point a, Point b) { return std::hypot(b.x - a.x, b.y - a.y); }

struct Curve {
  Point start, first, second, end;

  // A "v" curve has its start as first control point, and a "y" curve has its end as second one,
  // which is why points[1] serves for both "y" and "c".
  Curve(Point from, PathOp op, std::span<const Point> points)
      : start(from),
        first(op == PathOp::CurveV ? from : points[0]),
        second(op == PathOp::CurveV ? points[0] : points[1]),
        end(points.back()) {}

  double Pieces(double magnification) const {
    // The control polygon is at least as long as the curve, so the pieces are never too few for
    // its true length, up to the limit.
    const double length = distance(start, first) + distance(first, second) + distance(second, end);
    return std::fmin(std::fmax(length * magnification / kUnitsPerPiece, 2), kMaxPieces);
  }
};

// Calls `visit` with the end of each straight piece of a curve.
template <class Visitor>
void flattenCurve(const Curve& c, double pieces, Visitor visit) {
  DEDIRO::TBezierFlattener curve;
  // The share may have pressed the number below 2, so the minimum is applied once more.
  InitBezierFlattenerN(curve, static_cast<int32_t>(std::fmax(pieces, 2)), c.start.x, c.start.y, c.first.x,
                       c.first.y, c.second.x, c.second.y, c.end.x, c.end.y);
  Point point;
  // The first point is the start of the curve, which is no end of a piece and is passed over.
  NextBezierPoint(curve, point.x, point.y);
  while (NextBezierPoint(curve, point.x, point.y) == 1) visit(point);
}

// Calls `visit` with each operator, the point where it begins, and its points.
template <class Visitor>
void walkFrom(const CPathBuffer& path, Visitor visit) {
  Point current, subpathStart;
  walk(path, [&](PathOp op, std::span<const Point> points) {
    // The visitor comes before the update, because it needs the point where the operator begins.
    visit(op, current, points);
    if (op == PathOp::Move || op == PathOp::Rectangle) subpathStart = points[0];
    // After a close or a rectangle, drawing goes on from the start of the subpath: with a move to
    // (0,0), a line to (5,0) and a close, the next line begins at (0,0).
    current = op < PathOp::Rectangle ? points.back() : subpathStart;
  });
}

// The same with every curve as lines. They get `share` of the pieces that their length asks for.
template <class Visitor>
void walkFlat(const CPathBuffer& path, double magnification, double share, Visitor visit) {
  walkFrom(path, [&](PathOp op, Point from, std::span<const Point> points) {
    if (op > PathOp::Curve) return visit(op, from, points);
    const Curve curve(from, op, points);
    flattenCurve(curve, share * curve.Pieces(magnification), [&](Point point) {
      // The exchange makes each line begin where the one before it ended.
      visit(PathOp::Line, std::exchange(from, point), std::span<const Point>(&point, 1));
    });
  });
}

// Long curves by the thousand would take all memory.
double affordableShare(const CPathBuffer& path, double magnification) {
  double pieces = 0;
  walkFrom(path, [&](PathOp op, Point from, std::span<const Point> points) {
    if (op <= PathOp::Curve) pieces += Curve(from, op, points).Pieces(magnification);
  });
  // 1000 curves that ask for 4096 pieces each want 4096000 and may have 524288 + 16000 = 540288,
  // so each gets about 540. Shorter paths get all they ask for, as the share stops at 1.
  return std::fmin(1, (kFreePieces + kPiecesPerCurve * static_cast<double>(path.curveCount)) / pieces);
}

}  // namespace

void PathReset(CPathBuffer& path) {
  path.ops.clear();
  path.points.clear();
  path.curveCount = path.lineCount = path.rectangleCount = 0;
}

void PathMoveTo(CPathBuffer& path, const Matrix& matrix, double x, double y) {
  append(path, PathOp::Move, {matrix.apply(x, y)});
}

void PathLineTo(CPathBuffer& path, const Matrix& matrix, double x, double y) {
  if (append(path, PathOp::Line, {matrix.apply(x, y)})) ++path.lineCount;
}

void PathCurveTo(CPathBuffer& path, const Matrix& matrix, double x1, double y1, double x2, double y2,
                 double x3, double y3) {
  PathAppendC(path, matrix.apply(x1, y1), matrix.apply(x2, y2), matrix.apply(x3, y3));
}

void PathCurveToV(CPathBuffer& path, const Matrix& matrix, double x2, double y2, double x3, double y3) {
  PathAppendV(path, matrix.apply(x2, y2), matrix.apply(x3, y3));
}

void PathCurveToY(CPathBuffer& path, const Matrix& matrix, double x1, double y1, double x3, double y3) {
  PathAppendY(path, matrix.apply(x1, y1), matrix.apply(x3, y3));
}

void PathAppendC(CPathBuffer& path, Point first, Point second, Point end) {
  if (append(path, PathOp::Curve, {first, second, end})) ++path.curveCount;
}

void PathAppendV(CPathBuffer& path, Point second, Point end) {
  if (append(path, PathOp::CurveV, {second, end})) ++path.curveCount;
}

void PathAppendY(CPathBuffer& path, Point first, Point end) {
  if (append(path, PathOp::CurveY, {first, end})) ++path.curveCount;
}

void PathRectangle(CPathBuffer& path, const Matrix& matrix, double x1, double y1, double x2, double y2) {
  // Only two opposite corners are transformed, so this suits matrices that keep rectangles
  // upright. PathTransformedRectangle takes all four and stores the box around them.
  Point from = matrix.apply(x1, y1);
  Point to = matrix.apply(x2, y2);
  // The height is thus not negative when written, but the width may be, as x is left alone.
  if (to.y < from.y) std::swap(from.y, to.y);
  if (append(path, PathOp::Rectangle, {from, to})) ++path.rectangleCount;
}

void PathTransformedRectangle(CPathBuffer& path, const Matrix& matrix, double x1, double y1, double x2,
                              double y2) {
  const TBounds box = TBounds::Around({x1, y1}, {x2, y2}).Transformed(matrix);
  if (append(path, PathOp::Rectangle, {{box.xMin, box.yMin}, {box.xMax, box.yMax}})) ++path.rectangleCount;
}

void PathClose(CPathBuffer& path) {
  // Closing is skipped when no subpath is open, so callers can ask for it before each new figure.
  if (path.HasOpenSubpath()) path.ops.push_back(PathOp::Close);
}

void PathCloseFigures(CPathBuffer& path) {
  std::vector<PathOp> ops;
  ops.reserve(path.ops.size());
  for (const PathOp op : path.ops) {
    const bool endsFigure = op == PathOp::Move || op == PathOp::Rectangle;
    // Closes a figure that ended in a line or a curve: "m l l m" becomes "m l l h m". A lone move,
    // a rectangle and a closed figure need nothing. A close has no points, so the points can stay
    // as they are.
    if (endsFigure && !ops.empty() && ops.back() < PathOp::Rectangle && ops.back() != PathOp::Move)
      ops.push_back(PathOp::Close);
    ops.push_back(op);
  }
  path.ops = std::move(ops);
}

int32_t WritePath(const CPathBuffer& path, DEDIRO::CStream& out) {
  constexpr size_t kLongestLine = 256;
  std::array<char, 16 * kLongestLine> text;
  char* end = text.data();
  // Resets `end` and yields its old distance from the start, which is the length to write.
  const auto flush = [&] { out.WriteMem(text.data(), std::exchange(end, text.data()) - text.data()); };

  walk(path, [&](PathOp op, std::span<const Point> points) {
    const Operator& form = operatorOf(op);
    const auto write = [&](Point point) {
      for (const double value : {point.x, point.y}) {
        end += DEDIRO::RealToStr(end, value, form.decimals);
        *end++ = ' ';
      }
    };
    if (op == PathOp::Rectangle) {
      write(points[0]);
      // The buffer holds two corners, but "re" wants a size: (2,3) and (10,8) are written as 2 3 8
      // 5.
      write({points[1].x - points[0].x, points[1].y - points[0].y});
    } else {
      for (const Point& point : points) write(point);
    }
    end = std::copy(form.text.begin(), form.text.end(), end);
    // Leaves at least 256 bytes free for the next operator. One operator with all its numbers, six
    // for "c", must therefore fit into that.
    if (end + kLongestLine > text.data() + text.size()) flush();
  });
  flush();
  return out.GetError();
}

int32_t WritePathAndPaint(const CPathBuffer& path, DEDIRO::CStream& out, std::string_view paintOperator) {
  WritePath(path, out);
  out.WriteMem(paintOperator.data(), std::ssize(paintOperator));
  out.WriteMem("\n", 1);
  return out.GetError();
}

bool PathBoundingBox(const CPathBuffer& path, const TBounds* clip, TBounds& box) {
  // The box is left untouched here. Otherwise it grows from what it already holds, so a caller can
  // gather several paths in one box.
  if (path.Segments() == 0) return false;
  walkFlat(path, 1, 1, [&](PathOp op, Point from, std::span<const Point> points) {
    // A move paints nothing. Its point counts only once a line starts from it, through `from`.
    if (op == PathOp::Move) return;
    if (op == PathOp::Line) box.Add(from);
    for (const Point& point : points) box.Add(point);
  });
  if (clip) box.Intersect(*clip);
  return true;
}

void FlattenPath(CPathBuffer& path, double magnification) {
  // Rectangles stay rectangles in a path without curves, so callers must still expect them, as
  // SetPath does.
  if (path.curveCount == 0) return;
  // The stored points are already transformed, so they must pass through unchanged.
  const Matrix same;
  CPathBuffer flat;
  walkFlat(path, magnification, affordableShare(path, magnification),
           [&](PathOp op, Point, std::span<const Point> points) {
             if (op == PathOp::Close) return PathClose(flat);
             if (op == PathOp::Line) return PathLineTo(flat, same, points[0].x, points[0].y);
             if (op == PathOp::Move) return PathMoveTo(flat, same, points[0].x, points[0].y);
             PathClose(flat);
             PathMoveTo(flat, same, points[0].x, points[0].y);
             PathLineTo(flat, same, points[0].x, points[1].y);
             PathLineTo(flat, same, points[1].x, points[1].y);
             PathLineTo(flat, same, points[1].x, points[0].y);
             PathClose(flat);
           });
  // The new path has counted its own lines and has no curves, so flattening it again returns at
  // once.
  path = std::move(flat);
}

}  // namespace Vidudi
