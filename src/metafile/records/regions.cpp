// The records that change the clip, and those that paint a region.
#include <algorithm>
#include <utility>
#include <vector>

#include "metafile/records/handlers.h"

namespace Vidudi::emf {
namespace {

// The values are those that the records carry, so a mode read from a record can be compared and
// used as an index as it is. RGN_COPY comes out as 5.
enum RegionMode : uint32_t { RGN_AND = 1, RGN_OR, RGN_XOR, RGN_DIFF, RGN_COPY };
// RGN_COPY has no entry, so it must be dealt with before the table is indexed. RGN_DIFF = 4 gives
// the last index, 3.
constexpr TPolygonOp kOperations[] = {poIntersection, poUnion, poXor, poDifference};  // from RGN_AND on

constexpr uint64_t kRegionHeaderSize = 32;

// The count of rectangles is the third word of the region header, and each rectangle takes 16
// bytes. The product is formed in 64 bits, because in 32 bits a count of 0x10000000 would wrap
// round to a size of 0.
std::vector<TBounds> rectanglesOf(const Record& record, uint64_t regionAt) {
  const Record list = record.Part(regionAt + kRegionHeaderSize, uint64_t{16} * record.Word(regionAt + 8));
  std::vector<TBounds> rectangles;
  rectangles.reserve(list.Size() / 16);
  for (uint64_t at = 0; at < list.Size(); at += 16) rectangles.push_back(list.ReadRect(at).Normalized());
  return rectangles;
}

// Rectangles that go on and on end where readers can still count. Those with the whole picture inside mean
// "everything"; they give a region that is not set.
CClipRegion regionOf(const Playback& play, std::vector<TBounds> rectangles, const Matrix& matrix) {
  constexpr double kFar = 0xFFFFFF;
  CClipRegion region;
  for (TBounds& r : rectangles) {
    // Just the right and bottom edges are tested here; whether the rectangle also reaches past the
    // left and top of the picture is left to Contains.
    const bool isEndless = r.xMax > kFar && r.yMax > kFar;
    // The rectangles add up to one region, so a single one that covers the picture decides the
    // result and the rest need not be looked at.
    if (isEndless && r.Transformed(matrix).Contains(play.frame.Picture())) return region;
    // The cut is made in the units of the record, before SetRects applies the matrix.
    r.Intersect({-kFar, -kFar, kFar, kFar});
  }
  region.SetRects(rectangles, matrix);
  return region;
}

// A region that is not set stands for "no limit", which has no outline to calculate with. The
// bounds of the picture take its place. The region comes by value, so the caller's own stays unset
// unless the result is assigned to it.
CClipRegion orWholePicture(const Playback& play, CClipRegion region) {
  if (!region.IsSet()) region.SetTransformedRect(play.frame.bounds.Normalized(), play.frame.base);
  return region;
}

void combineClip(Playback& play, const CClipRegion& region, uint32_t mode) {
  CClipRegion& clip = play.dc.clipRegion;
  if (mode < RGN_AND || mode > RGN_COPY) return;
  // Two cases change nothing: cutting with "everything", and adding to a clip that already lets
  // everything through.
  if ((mode == RGN_AND && !region.IsSet()) || (mode == RGN_OR && !clip.IsSet())) return;
  // What is waiting in the drawing path belongs to the old clip, so it has to be painted before
  // the clip changes.
  play.StrokeDrawingPath();
  // A copy takes the region even when it is not set, which removes the clip. Adding "everything"
  // has the same result.
  if (mode == RGN_COPY || (mode == RGN_OR && !region.IsSet())) {
    clip = region;
  } else {
    // Difference and exclusive or need an area to start from. With no clip, RGN_DIFF takes the
    // region away from the whole picture.
    if (mode != RGN_AND) clip = orWholePicture(play, clip);
    clip.Combine(orWholePicture(play, region), kOperations[mode - RGN_AND], &play.clipStepsLeft);
  }
  // An intersection or a difference lies inside the old clip. The other modes can show again what
  // was hidden, so ApplyClip has to be told which kind it is.
  play.ApplyClip(mode == RGN_AND || mode == RGN_DIFF ? Playback::ClipChange::Narrower
                                                     : Playback::ClipChange::Other);
}

// The rectangles go into one path and are filled once, so where they overlap the fill rule of the
// device context decides.
void fillRectangles(Playback& play, std::span<const TBounds> rectangles) {
  for (const TBounds& r : rectangles)
    play.AddRectangle(play.drawingPath, {r.xMin, r.yMin, r.xMax, r.yMax}, play.OutputMatrix());
  play.FillPath(play.drawingPath, play.dc.brush, play.dc.fillRule);
}

}  // namespace

void IntersectClipRect(Playback& play, const Record& record) {
  combineClip(play, regionOf(play, {record.ReadRect(8).Normalized()}, play.OutputMatrix()), RGN_AND);
}

// Its rectangles are in pixels of the device.
void SelectClipRgn(Playback& play, const Record& record) {
  // The mode at 12 stands between the size of the region data and the data itself.
  constexpr uint64_t kRegionAt = 16;
  const uint32_t mode = record.Word(12);
  if (record.Has(kRegionAt, kRegionHeaderSize))
    return combineClip(play, regionOf(play, rectanglesOf(record, kRegionAt), play.frame.base), mode);
  play.Comment("RestoreRegion");
  // A record too short for a region header can just take the clip away, and does so with RGN_COPY
  // alone; the empty braces are a region that is not set.
  if (mode == RGN_COPY && play.dc.clipNumber != 0) combineClip(play, {}, mode);
}

void SelectClipPath(Playback& play, const Record& record) {
  play.isInBracket = false;
  const uint32_t mode = record.Word(8);
  // With fewer than two segments there is no outline to clip to. If texts were collected, RGN_COPY
  // still drops the old region, so that the glyphs replace it.
  if (play.bracketPath.Segments() >= 2) {
    // The exchange leaves bracketPath empty, so the same outline cannot be used a second time.
    combineClip(play, play.RegionOf(std::exchange(play.bracketPath, {}), play.dc.fillRule), mode);
  } else if (mode == RGN_COPY && !play.pathTexts.empty()) {
    combineClip(play, {}, mode);
  }
  if (play.pathTexts.empty()) return;

  // Glyphs make no region. They clip until the level that they get here is closed.
  play.StrokeDrawingPath();
  play.ApplyClip(Playback::ClipChange::Narrower);
  ReplayPathText(play, TextMode::Clip);
  play.output.EndText();
}

void OffsetClipRgn(Playback& play, const Record& record) {
  const Point offset = record.ReadPoint(8);
  if (!play.dc.clipRegion.IsSet()) return;
  play.StrokeDrawingPath();
  const Matrix& m = play.OutputMatrix();
  // An offset is a distance and not a place, so e and f of the matrix are left out. With a = 2, d
  // = -2 and b = c = 0, an offset of (3, 4) moves the region by (6, -8).
  play.dc.clipRegion.Offset(offset.x * m.a + offset.y * m.c, offset.x * m.b + offset.y * m.d);
  play.ApplyClip(Playback::ClipChange::Other);
}

// What is visible stays the same.
void SetMetaRgn(Playback& play, const Record&) {
  if (!play.dc.clipRegion.IsSet()) return play.Comment("No region exist!");
  // The intersection has to come before the reset, which empties the region that it reads. Later
  // clip records then start from a clip that is not set.
  play.dc.metaRegion.IntersectRegion(play.dc.clipRegion, &play.clipStepsLeft);
  play.dc.clipRegion.Reset();
}

void PaintRgn(Playback& play, const Record& record) {
  play.StrokeDrawingPath();
  // The region follows the bounds at 8 and its size at 24. FillRgn has a brush number in between,
  // and FrameRgn a brush number and the two border sizes, hence their 32 and 40.
  fillRectangles(play, rectanglesOf(record, 28));
}

void FillRgn(Playback& play, const Record& record) {
  play.StrokeDrawingPath();
  const std::vector<TBounds> rectangles = rectanglesOf(record, 32);
  // SelectBrush comes first because fillRectangles paints with the brush in the device context.
  // Without rectangles the brush is not touched.
  if (!rectangles.empty() && SelectBrush(play, record.Word(28))) fillRectangles(play, rectangles);
}

void FrameRgn(Playback& play, const Record& record) {
  play.StrokeDrawingPath();
  CClipRegion frame;
  // No matrix yet: the border is given in logical units, so the frame is cut out in them and
  // transformed when it is appended to the path.
  frame.SetRects(rectanglesOf(record, 40), {});
  const TBounds bounds = PolygonBounds(frame.GetPolygon());
  if (!bounds.HasArea() || !SelectBrush(play, record.Word(28))) return;
  const Point border = record.ReadPoint(32);
  // The two borders of a side may just meet but not overlap. In a region 10 wide a border of 5
  // passes, while one of 6 needs 12 and nothing is painted.
  if (2 * border.x > bounds.Width() || 2 * border.y > bounds.Height()) return;
  frame.KeepFrame(border.x, border.y, &play.clipStepsLeft);
  frame.AppendTo(play.drawingPath, play.OutputMatrix());
  play.FillPath(play.drawingPath, play.dc.brush, play.dc.fillRule);
}

}  // namespace Vidudi::emf
