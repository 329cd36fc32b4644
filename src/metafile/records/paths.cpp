// The records of the path bracket, and those that draw through a list of points.
#include <algorithm>
#include <utility>

#include "metafile/records/handlers.h"

namespace Vidudi::emf {
namespace {

// Builds paths from the records and decides when they are painted. Between BeginPath and EndPath
// the figures are collected in play.bracketPath, which FillPath, StrokePath or StrokeAndFillPath
// paints later. Outside, LineTo lets its lines gather in play.drawingPath so that they become one
// stroke, and the other drawing records end with a stroke or a fill. For this reason a step that
// must not mix with gathered lines calls StrokeDrawingPath first. Records that go on from the
// current position use ContinueFigure before they draw and EndAt after it.
constexpr size_t kMaxLinesInStroke = 200;

// Points of a record. Each poly record has a twin with coordinates of 16 bits.
class PointList {
 public:
  PointList(const Record& record, uint64_t at, uint64_t count)
      : PointList(record.Part(at, count * strideOf(record)), strideOf(record)) {}

  // Counts the whole points in the bytes at hand, not those the record claims. It may be 0, so
  // callers test it before they read point 0.
  size_t size() const { return bytes_.Size() / stride_; }
  uint64_t ByteCount() const { return bytes_.Size(); }
  Point operator[](size_t i) const {
    return stride_ == 4 ? bytes_.ReadPoint16(4 * i) : bytes_.ReadPoint(8 * i);
  }
  PointList Part(size_t first, size_t count) const {
    return {bytes_.Part(first * stride_, count * stride_), stride_};
  }

 private:
  // For parts of a list: the stride comes from the type of the whole record, so it has to be
  // handed on.
  PointList(const Record& bytes, size_t stride) : bytes_(bytes), stride_(stride) {}
  static size_t strideOf(const Record& record) {
    constexpr uint32_t kFirstTwin = 85;
    return record.Type() >= kFirstTwin ? 4 : 8;
  }

  Record bytes_;
  size_t stride_;
};

constexpr uint64_t kCountAt = 24, kPointsAt = 28;
PointList pointsOf(const Record& record) { return {record, kPointsAt, record.Word(kCountAt)}; }

// The unit step of a level or upright line; none for another.
Point axisStep(Point from, Point to) {
  // From (0, 0) to (5, 0) gives (1, 0). A slanted line gives (0, 0), which addLines takes as no
  // step.
  if (from.x != to.x && from.y != to.y) return {};
  return {std::clamp(to.x - from.x, -1.0, 1.0), std::clamp(to.y - from.y, -1.0, 1.0)};
}

// Lines from the first point on. Steps along an axis that go the same way become one line.
void addLines(Playback& play, const PointList& points) {
  // Needs at least one point. A run is held back until the direction changes: (0, 0), (5, 0), (9,
  // 0), (9, 4) give lines to (9, 0) and (9, 4) only. A turn back ends the run too, so the farthest
  // point is kept.
  constexpr Point kNone;
  Point last = points[0];
  Point run = kNone;
  for (size_t i = 1; i < points.size(); ++i) {
    const Point point = points[i];
    if (point == last) continue;
    const Point step = axisStep(last, point);
    if (step != kNone && (run == kNone || run == step)) {
      run = step;
    } else {
      if (std::exchange(run, kNone) != kNone) play.AddLine(last);
      play.AddLine(point);
    }
    last = point;
  }
  // Draws the run still held back. If the path has no segment yet, as when all points are the
  // same, a line without length is added.
  if (run != kNone || play.Path().Segments() == 0) play.AddLine(last);
}

void addFigure(Playback& play, const PointList& points) {
  play.StartFigure(points[0]);
  addLines(play, points);
}

// Calls `visit` with the points of each figure of a record that has several.
template <class Visitor>
void forEachFigure(const Record& record, Visitor visit) {
  const uint64_t figures = record.Word(24);
  // The points follow the list of counts: with 3 figures they start at 44.
  const PointList points(record, 32 + 4 * figures, record.Word(28));
  size_t first = 0;
  for (uint64_t i = 0; i < figures && first < points.size(); ++i) {
    // A count that is too large is cut to the points left: counts 3 and 4 with 5 points give
    // figures of 3 and 2. Empty figures are skipped, so visitors can rely on a first point.
    const size_t count = std::min<size_t>(record.Word(32 + 4 * i), points.size() - first);
    if (count > 0) visit(points.Part(first, count));
    first += count;
  }
}

// Returns where the curves end. Points that make no whole curve are left over.
Point addCurves(Playback& play, Point start, const PointList& points) {
  const Matrix& matrix = play.OutputMatrix();
  for (size_t i = 0; i + 3 <= points.size(); i += 3) {
    const Point first = points[i], second = points[i + 1], end = points[i + 2];
    // A control point that falls on an end of the curve need not be written: PDF has the operator
    // y for the second on the end, and v for the first on the start. This needs `start` to be the
    // path's current point.
    if (second == end)
      PathCurveToY(play.Path(), matrix, first.x, first.y, end.x, end.y);
    else if (first == start)
      PathCurveToV(play.Path(), matrix, second.x, second.y, end.x, end.y);
    else
      play.AddCurve(first, second, end);
    start = end;
  }
  return start;
}

// The records that paint a path end its bracket too.
CPathBuffer& takeBracketPath(Playback& play) {
  // Hands out the buffer itself, not a copy. Lines gathered earlier are stroked first, so that
  // they stay beneath the path.
  play.isInBracket = false;
  play.StrokeDrawingPath();
  return play.bracketPath;
}

}  // namespace

void BeginPath(Playback& play, const Record& record) {
  play.StrokeDrawingPath();
  AbortPath(play, record);
  // Has to come after AbortPath, which clears this flag along with the old path and its texts.
  play.isInBracket = true;
  play.isWidened = false;
}

// The path itself stays in place for the record that will use it.
void EndPath(Playback& play, const Record&) { play.isInBracket = false; }

void AbortPath(Playback& play, const Record&) {
  PathReset(play.bracketPath);
  play.pathTexts.clear();
  play.isInBracket = false;
}

void CloseFigure(Playback& play, const Record&) { PathClose(play.bracketPath); }

// Only a mark, the path does not change. FillPath then strokes it before filling, and BeginPath
// takes the mark back.
void WidenPath(Playback& play, const Record&) { play.isWidened = true; }

void FillPath(Playback& play, const Record&) {
  CPathBuffer& path = takeBracketPath(play);
  if (play.isWidened) play.StrokePath(path);
  play.FillPath(path, play.dc.brush, play.dc.fillRule);
  ReplayPathText(play, TextMode::Fill);
}

void StrokePath(Playback& play, const Record&) {
  play.StrokePath(takeBracketPath(play));
  ReplayPathText(play, TextMode::Stroke);
}

void StrokeAndFillPath(Playback& play, const Record&) {
  CPathBuffer& path = takeBracketPath(play);
  PathCloseFigures(path);
  // PaintClosedFigure takes no path, so the bracket path is put where Polygon gathers its figure.
  // The drawing path was stroked just before and is free for this.
  std::swap(path, play.drawingPath);
  play.PaintClosedFigure();
  ReplayPathText(play, TextMode::FillAndStroke);
}

void MoveToEx(Playback& play, const Record& record) { play.SetCurrentPosition(record.ReadPoint(8)); }

void LineTo(Playback& play, const Record& record) {
  const Point to = record.ReadPoint(8);
  // Without a position or an open subpath there is nothing to draw from, so the point only becomes
  // the position.
  if (!play.dc.position && !play.Path().HasOpenSubpath()) return play.SetCurrentPosition(to);
  // Comes before the figure is continued, so that the new line goes into the fresh path. Only
  // gathered lines are split this way; the bracket path is not measured.
  if (play.drawingPath.Segments() >= kMaxLinesInStroke) play.StrokeDrawingPath();
  play.ContinueFigure(to);
  play.AddLine(to);
  play.EndAt(to);
}

void Polyline(Playback& play, const Record& record) {
  const PointList points = pointsOf(record);
  if (points.size() == 0) return;
  addFigure(play, points);
  play.StrokeDrawingPath();
}

void PolylineTo(Playback& play, const Record& record) {
  const PointList points = pointsOf(record);
  if (points.size() == 0) return;
  play.ContinueFigure(points[0]);
  // The line from the current position to the first point. addLines takes that point as its start
  // and would not draw it.
  play.AddLine(points[0]);
  addLines(play, points);
  play.EndAt(points[points.size() - 1]);
  play.StrokeDrawingPath();
}

void Polygon(Playback& play, const Record& record) {
  const PointList points = pointsOf(record);
  if (points.size() == 0) return;
  // Otherwise lines left by LineTo could end up in the figure that is filled.
  play.StrokeDrawingPath();
  addFigure(play, points);
  play.PaintClosedFigure();
}

void PolyPolyline(Playback& play, const Record& record) {
  forEachFigure(record, [&](const PointList& points) { addFigure(play, points); });
  play.StrokeDrawingPath();
}

void PolyPolygon(Playback& play, const Record& record) {
  play.StrokeDrawingPath();
  bool isFirst = true;
  forEachFigure(record, [&](const PointList& points) {
    // Closes the figure before this one; the last is left to PaintClosedFigure. The flag also
    // tells below whether there was a figure at all.
    if (!std::exchange(isFirst, false)) PathClose(play.Path());
    addFigure(play, points);
  });
  if (!isFirst) play.PaintClosedFigure();
}

// Three points lack a start; they go on from the current position.
void PolyBezier(Playback& play, const Record& record) {
  const PointList points = pointsOf(record);
  if (points.size() < 3) return;
  if (points.size() == 3) {
    // Without a current position the curve starts at its own first control point.
    play.StartFigure(play.dc.position.value_or(points[0]));
    play.AddCurve(points[0], points[1], points[2]);
  } else {
    play.StartFigure(points[0]);
    // The first point is the start, then each curve takes three: 7 points make two curves, and an
    // eighth would be left over.
    addCurves(play, points[0], points.Part(1, points.size() - 1));
  }
  play.StrokeDrawingPath();
}

void PolyBezierTo(Playback& play, const Record& record) {
  const PointList points = pointsOf(record);
  if (points.size() < 3) return;
  play.ContinueFigure(points[0]);
  // The position moves to the end of the last whole curve, not to points left over.
  play.EndAt(addCurves(play, play.dc.position.value_or(points[0]), points));
  play.StrokeDrawingPath();
}

void PolyDraw(Playback& play, const Record& record) {
  enum PointType : uint8_t { PT_CLOSEFIGURE = 1, PT_LINETO = 2, PT_BEZIERTO = 4, PT_MOVETO = 6 };
  const PointList points = pointsOf(record);
  // One type byte for each point, right behind the points: 5 points of 4 bytes put them at 48.
  const auto types = record.Bytes(kPointsAt + points.ByteCount(), points.size());
  std::vector<Point> controls;
  for (size_t i = 0; i < points.size(); ++i) {
    const Point point = points[i];
    // The lowest bit only asks for closing, so 3 is a line and 5 a curve point, each with a close.
    const int type = types[i] & ~PT_CLOSEFIGURE;
    if (type == PT_MOVETO) {
      play.SetCurrentPosition(point);
    } else if (type == PT_BEZIERTO && controls.size() < 2) {
      // A curve needs three points in a row; the two controls wait here until its end point comes.
      controls.push_back(point);
    } else if (type == PT_BEZIERTO) {
      play.ContinueFigure(controls[0]);
      play.AddCurve(controls[0], controls[1], point);
      play.EndAt(point);
      controls.clear();
    } else if (type == PT_LINETO) {
      play.ContinueFigure(point);
      play.AddLine(point);
      play.EndAt(point);
    }
    // Comes last because the bit stands on the final point of a figure, whose line or curve must
    // be in the path before it is closed.
    if (types[i] & PT_CLOSEFIGURE) PathClose(play.Path());
  }
  play.StrokeDrawingPath();
}

}  // namespace Vidudi::emf
