/*
 * Keeps a clipping area as a shared, constant polygon that each change replaces as a whole. The
 * setters build a new polygon and pass it to set together with its form, and the Combine functions
 * make a second region and merge it in. The form says whether the contours are upright rectangles,
 * which allows a quick intersection and shorter output. No polygon at all means no clipping, while
 * a polygon without contours hides everything, so the two must not be mixed up.
 */
#include "metafile/geometry/clip_region.h"

#include <utility>

#include "foundation/immortal.h"

namespace Vidudi {

using DEDIRO::Matrix;

namespace {

// True for scaling, mirroring and quarter turns, after which an upright rectangle is still
// upright.
bool keepsAxes(const Matrix& m) { return (m.b == 0 && m.c == 0) || (m.a == 0 && m.d == 0); }

// Corners 0 and 2 are opposite ones, and WriteClipPath relies on that: (0,0) and (4,3) give (0,0),
// (0,3), (4,3), (4,0).
TContour cornersOf(TVertex from, TVertex to) { return {from, {from.x, to.y}, to, {to.x, from.y}}; }

}  // namespace

const TPolygon& CClipRegion::GetPolygon() const {
  static const DEDIRO::Immortal<TPolygon> none;
  return polygon_ ? *polygon_ : *none;
}

void CClipRegion::set(TPolygon polygon, Form form) {
  polygon_ = std::make_shared<const TPolygon>(std::move(polygon));
  form_ = form;
}

void CClipRegion::SetRects(std::span<const TBounds> rectangles, const Matrix& matrix) {
  // The corners all run the same way round, so under this rule rectangles that overlap add up
  // instead of cancelling out.
  TPolygon polygon{.rule = InsideRule::NonZero};
  for (const TBounds& rectangle : rectangles) {
    if (!rectangle.HasArea()) continue;
    TContour corners = cornersOf({rectangle.xMin, rectangle.yMin}, {rectangle.xMax, rectangle.yMax});
    for (TVertex& corner : corners) corner = matrix.apply(corner.x, corner.y);
    polygon.contours.push_back(std::move(corners));
  }
  set(std::move(polygon), keepsAxes(matrix) ? Form::Rectangles : Form::Contours);
}

void CClipRegion::SetPath(CPathBuffer path, InsideRule rule) {
  FlattenPath(path);
  TPolygon polygon{.rule = rule};
  TContour contour;
  const auto endContour = [&] {
    if (contour.size() >= 3) AddContour(polygon, contour);
    contour.clear();
  };
  // Moves in step with the operators: two points for a rectangle, none for a close, one for the
  // others. Flattening has removed the curves, which would take more.
  auto point = path.points.begin();
  for (const PathOp op : path.ops) {
    if (op != PathOp::Line) endContour();
    if (op == PathOp::Rectangle) {
      polygon.contours.push_back(cornersOf(point[0], point[1]));
      point += 2;
    } else if (op != PathOp::Close) {
      contour.push_back(*point++);
    }
  }
  endContour();
  set(std::move(polygon), Form::Contours);
}

void CClipRegion::AddPolygon(std::span<const TVertex> contour) {
  // Works on a copy, as other regions may share the polygon. A region that was not set becomes set
  // by this.
  TPolygon polygon = GetPolygon();
  AddContour(polygon, contour);
  set(std::move(polygon), Form::Contours);
}

void CClipRegion::Combine(const CClipRegion& other, TPolygonOp operation, int64_t* stepsLeft) {
  if (!other.IsSet()) return;
  if (!IsSet()) {
    *this = other;
    return;
  }
  if (operation == poIntersection && isOneRectangle() && other.isOneRectangle()) {
    // Rectangles that lie apart, such as 0 to 4 and 6 to 9, give a minimum of 6 and a maximum of
    // 4. SetRect drops that, and the region is set but empty, so it hides everything.
    TBounds common = PolygonBounds(*polygon_);
    common.Intersect(PolygonBounds(*other.polygon_));
    return SetRect(common);
  }
  set(ClipPolygons(operation, *polygon_, *other.polygon_, stepsLeft), Form::Contours);
}

void CClipRegion::CombineRects(std::span<const TBounds> rectangles, TPolygonOp operation,
                               const Matrix& matrix) {
  CClipRegion other;
  other.SetRects(rectangles, matrix);
  Combine(other, operation);
}

void CClipRegion::CombinePath(const CPathBuffer& path, InsideRule rule, TPolygonOp operation) {
  if (path.points.empty()) return;
  CClipRegion other;
  other.SetPath(path, rule);
  Combine(other, operation);
}

void CClipRegion::IntersectRect(const TBounds& rectangle) {
  if (IsSet()) CombineRects({&rectangle, 1}, poIntersection, {});
}

CClipRegion CClipRegion::transformed(const Matrix& upright) const {
  if (!IsSet()) return {};
  TPolygon polygon = *polygon_;
  for (TContour& contour : polygon.contours)
    for (TVertex& vertex : contour) vertex = upright.apply(vertex.x, vertex.y);
  CClipRegion copy;
  // The form is handed on unchanged, which is right only for a matrix that keeps rectangles
  // upright. The callers here pass plain shifts.
  copy.set(std::move(polygon), form_);
  return copy;
}

void CClipRegion::Offset(double dx, double dy) { *this = transformed({.e = dx, .f = dy}); }

// The inside is what stays covered however the region is pushed.
void CClipRegion::KeepFrame(double width, double height, int64_t* stepsLeft) {
  // A rectangle from 0 to 10 with a width of 2 is cut by its copies at 2 to 12 and at -2 to 8. The
  // inside is then 2 to 8, and taking it out leaves 0 to 2 and 8 to 10.
  CClipRegion inside = *this;
  for (const TVertex push : {TVertex{width, 0}, TVertex{0, height}}) {
    const CClipRegion whole = inside;
    inside.IntersectRegion(whole.transformed({.e = push.x, .f = push.y}), stepsLeft);
    inside.IntersectRegion(whole.transformed({.e = -push.x, .f = -push.y}), stepsLeft);
  }
  Combine(inside, poDifference, stepsLeft);
}

void CClipRegion::AppendTo(CPathBuffer& path, const Matrix& matrix) const {
  for (const TContour& contour : GetPolygon().contours) {
    if (contour.empty()) continue;
    PathClose(path);
    PathMoveTo(path, matrix, contour[0].x, contour[0].y);
    for (const TVertex& vertex : std::span(contour).subspan(1)) PathLineTo(path, matrix, vertex.x, vertex.y);
  }
}

int32_t CClipRegion::WriteClipPath(DEDIRO::CStream& out) const {
  if (!IsSet()) return 0;
  CPathBuffer path;
  if (form_ == Form::Contours) {
    AppendTo(path, {});
  } else {
    for (const TContour& corners : polygon_->contours)
      PathTransformedRectangle(path, {}, corners[0].x, corners[0].y, corners[2].x, corners[2].y);
  }
  // The clip operator needs a path, and a rectangle without area hides everything, as an empty
  // region should.
  if (path.ops.empty()) PathRectangle(path, {}, 0, 0, 0, 0);
  return WritePathAndPaint(path, out, polygon_->rule == InsideRule::EvenOdd ? "W* n" : "W n");
}

}  // namespace Vidudi
