// CClipRegion: an area to clip to, made of rectangles or of polygon contours.
//
//   CClipRegion region;                                     // no clipping
//   region.CombineRects(rectangles, poIntersection, matrix);
//   region.WriteClipPath(out);                              // "... re\nW n\n"
//
// A region that is not set does not clip, and takes whatever it is first combined with. One that is set and
// has no contours hides everything. Copies are cheap: they share the contours, which are never changed in
// place.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "foundation/math/matrix.h"
#include "foundation/stream.h"
#include "metafile/geometry/bounds.h"
#include "metafile/geometry/path_buffer.h"
#include "metafile/geometry/polygon_clipper.h"

namespace Vidudi {

class CClipRegion {
 public:
  bool IsSet() const { return polygon_ != nullptr; }
  const TPolygon& GetPolygon() const;
  void Reset() { *this = {}; }

  void SetRect(const TBounds& rectangle) { SetTransformedRect(rectangle, {}); }
  void SetTransformedRect(const TBounds& rectangle, const DEDIRO::Matrix& matrix) {
    SetRects({&rectangle, 1}, matrix);
  }
  // The rectangles may overlap; those without area are left out.
  void SetRects(std::span<const TBounds> rectangles, const DEDIRO::Matrix& matrix);
  // Every subpath counts as closed.
  void SetPath(CPathBuffer path, InsideRule rule);
  void AddPolygon(std::span<const TVertex> contour);

  // The region is the subject: a difference takes the other area out of it.
  void Combine(const CClipRegion& other, TPolygonOp operation, int64_t* stepsLeft = nullptr);
  void CombineRects(std::span<const TBounds> rectangles, TPolygonOp operation, const DEDIRO::Matrix& matrix);
  void CombinePath(const CPathBuffer& path, InsideRule rule, TPolygonOp operation);
  void IntersectRegion(const CClipRegion& other, int64_t* stepsLeft = nullptr) {
    Combine(other, poIntersection, stepsLeft);
  }
  // Leaves a region that is not set as it is.
  void IntersectRect(const TBounds& rectangle);

  void Offset(double dx, double dy);
  // Leaves a border along all edges: `width` wide at the upright ones, `height` at the level ones.
  void KeepFrame(double width, double height, int64_t* stepsLeft = nullptr);

  // Appends the contours as closed subpaths.
  void AppendTo(CPathBuffer& path, const DEDIRO::Matrix& matrix) const;
  // Writes nothing for a region that is not set. Returns the error of the stream, or 0.
  int32_t WriteClipPath(DEDIRO::CStream& out) const;

 private:
  enum class Form { Contours, Rectangles };

  void set(TPolygon polygon, Form form);
  CClipRegion transformed(const DEDIRO::Matrix& upright) const;
  bool isOneRectangle() const { return form_ == Form::Rectangles && GetPolygon().contours.size() == 1; }

  std::shared_ptr<const TPolygon> polygon_;
  Form form_ = Form::Contours;
};

}  // namespace Vidudi
