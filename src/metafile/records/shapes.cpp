// Rectangles, ellipses and their arcs, single pixels and gradients. Angles are in radians and count from the
// right upwards, though y grows downwards.
#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "foundation/math/color.h"
#include "metafile/records/handlers.h"

namespace Vidudi::emf {
namespace {

constexpr double kQuarter = std::numbers::pi / 2;
constexpr double kTurn = 4 * kQuarter;

// A radius may be negative, which mirrors the oval on that axis and so turns its direction round;
// Ellipse makes use of this.
struct Oval {
  Point centre, radii;

  Point At(double angle) const { return At(std::cos(angle), std::sin(angle)); }
  // The minus makes positive y point up on the page. With centre (10, 10) and radii (5, 3), a
  // quarter turn gives (10, 7), the top.
  Point At(double x, double y) const { return {centre.x + radii.x * x, centre.y - radii.y * y}; }
};

// Of at most a quarter.
void ArcToBezier(Playback& play, const Oval& oval, double from, double to) {
  // This is the usual length of the control arms for a circular arc, about 0.5523 for a quarter.
  // It turns negative when the angles fall, so the same formulas serve both directions. The path
  // must already stand at the start of the arc, as no start point is added here.
  const double k = 4.0 / 3 * std::tan((to - from) / 4);
  play.AddCurve(oval.At(std::cos(from) - k * std::sin(from), std::sin(from) + k * std::cos(from)),
                oval.At(std::cos(to) + k * std::sin(to), std::sin(to) - k * std::cos(to)), oval.At(to));
}

// Goes on from the start of the arc, in the direction of the device context. Equal angles make a full turn.
void DrawArc(Playback& play, const Oval& oval, double from, double to) {
  constexpr double kNegligible = 1e-9;
  const double direction = play.dc.isClockwise ? -1 : 1;
  // Measured in the drawing direction, the sweep may come out negative, as fmod keeps the sign;
  // one more turn then puts it right. From 0 to a quarter, clockwise, gives -90 degrees and so
  // 270.
  double sweep = std::fmod((to - from) * direction, kTurn);
  if (sweep < kNegligible) sweep += kTurn;
  // The sweep is cut into quarters and a rest: 100 degrees become arcs of 90 and 10. The tolerance
  // keeps rounding errors from adding a last arc of almost no length.
  for (double done = 0; sweep - done > kNegligible; done += kQuarter)
    ArcToBezier(play, oval, from + direction * done, from + direction * std::min(done + kQuarter, sweep));
}

struct ArcShape {
  Oval oval;
  double from, to;

  // A box one unit high has radii.y = 0, and one without height has -0.5, since arcOf takes a row
  // away. Both count as flat.
  bool IsFlat() const { return oval.radii.x < 0.01 || oval.radii.y < 0.01; }
};

// Where the line from the centre through a point meets the oval; nowhere for the centre itself.
std::optional<double> CalcAngle(const Oval& oval, Point point) {
  if (point == oval.centre) return {};
  // Each distance is multiplied by the other radius, which gives the angle that Oval::At expects
  // and not the one seen on the page. With radii (4, 2), a point 4 to the right and 2 up gives
  // atan2(8, 8), 45 degrees, though the line itself is less steep.
  return std::atan2((oval.centre.y - point.y) * oval.radii.x, (point.x - oval.centre.x) * oval.radii.y);
}

// The last row of the box is not part of it.
std::optional<ArcShape> arcOf(const Record& record) {
  const TBounds box = record.ReadRect(8).Normalized();
  const Point radii{box.Width() / 2, (box.Height() - 1) / 2};
  const Oval oval{{box.xMin + radii.x, box.yMin + radii.y}, radii};
  const auto from = CalcAngle(oval, record.ReadPoint(24));
  const auto to = CalcAngle(oval, record.ReadPoint(32));
  // A point on the centre gives no direction, so one such point is enough to drop the whole arc.
  if (!from || !to) return {};
  return ArcShape{oval, *from, *to};
}

void drawArcFromPosition(Playback& play, const ArcShape& arc) {
  const Point start = arc.oval.At(arc.from);
  // This is asked before ContinueFigure is called, so that it describes the state that the record
  // found. With a position or an open subpath a line leads to the arc; otherwise the figure begins
  // at the arc itself.
  const bool hasStart = play.dc.position || play.Path().HasOpenSubpath();
  play.ContinueFigure(start);
  if (hasStart) play.AddLine(start);
  DrawArc(play, arc.oval, arc.from, arc.to);
  // The next record that draws from the current position goes on from the end of the arc.
  play.EndAt(arc.oval.At(arc.to));
  play.StrokeDrawingPath();
}

uint32_t colorOfVertex(const Record& vertex) {
  // The channels have 16 bits each, and their upper halves are kept: 0xFF00 becomes 0xFF.
  return DEDIRO::PackRGB(vertex.Half(8) >> 8, vertex.Half(10) >> 8, vertex.Half(12) >> 8);
}

}  // namespace

void Rectangle(Playback& play, const Record& record) {
  const Rect box = record.ReadRect(8);
  play.StrokeDrawingPath();
  play.AddRectangle(play.Path(), box, play.OutputMatrix());
  // The pen is copied, so the square corners apply to this rectangle and the device context keeps
  // its own cap and join.
  Pen pen = play.dc.pen;
  pen.cap = LineCap::Butt;
  pen.join = LineJoin::Miter;
  play.PaintClosedFigure(pen);
}

void RoundRect(Playback& play, const Record& record) {
  const Point corner = record.ReadPoint(24);
  const TBounds box = record.ReadRect(8).Normalized();
  // The record gives the full width and height of the corner ellipse, hence the halving. They are
  // held to the size of the box: a corner 30 wide in a box 20 wide gets a radius of 10, and left
  // and right meet in the middle.
  const Point radii{std::min(std::abs(corner.x), box.Width()) / 2,
                    std::min(std::abs(corner.y), box.Height()) / 2};
  const double left = box.xMin + radii.x, right = box.xMax - radii.x;
  const double top = box.yMin + radii.y, bottom = box.yMax - radii.y;
  const Point centres[] = {{right, top}, {left, top}, {left, bottom}, {right, bottom}};  // by quadrant

  play.StrokeDrawingPath();
  for (int i = 0; i < 4; ++i) {
    // Clockwise the quadrants come as 1, 0, 3, 2, otherwise as 0, 1, 2, 3. Either way the end of
    // one corner and the start of the next lie on the same side of the box, so the line between
    // them is a straight edge.
    const int quadrant = play.dc.isClockwise ? (5 - i) % 4 : i;
    const Oval oval{centres[quadrant], radii};
    // The flag counts as 0 or 1. Clockwise, quadrant 1 runs from 180 degrees back to 90;
    // counterclockwise, quadrant 0 runs from 0 to 90.
    const double from = (quadrant + play.dc.isClockwise) * kQuarter;
    if (i == 0)
      play.StartFigure(oval.At(from));
    else
      play.AddLine(oval.At(from));
    ArcToBezier(play, oval, from, (quadrant + !play.dc.isClockwise) * kQuarter);
  }
  play.PaintClosedFigure();
}

// Alone it passes the bottom first. In a bracket it has to run the same way round as the other figures.
void Ellipse(Playback& play, const Record& record) {
  constexpr double k = 0.55;
  const TBounds box = record.ReadRect(8).Normalized();
  // Negative sizes become negative radii. One mirrored axis turns the direction round, two keep
  // it. Alone and counterclockwise, just the height is negative, so the curve goes from the right
  // through the bottom; in a bracket it goes through the top.
  const double across = play.dc.isClockwise ? -box.Width() : box.Width();
  const double up = play.isInBracket ? box.Height() : -box.Height();
  const Oval oval{{(box.xMin + box.xMax) / 2, (box.yMin + box.yMax) / 2}, {across / 2, up / 2}};
  play.StrokeDrawingPath();
  play.StartFigure(oval.At(1, 0));
  play.AddCurve(oval.At(1, k), oval.At(k, 1), oval.At(0, 1));
  play.AddCurve(oval.At(-k, 1), oval.At(-1, k), oval.At(-1, 0));
  play.AddCurve(oval.At(-1, -k), oval.At(-k, -1), oval.At(0, -1));
  play.AddCurve(oval.At(k, -1), oval.At(1, -k), oval.At(1, 0));
  play.PaintClosedFigure();
}

void Arc(Playback& play, const Record& record) {
  const auto arc = arcOf(record);
  if (!arc || arc->IsFlat()) return;
  play.StrokeDrawingPath();
  play.StartFigure(arc->oval.At(arc->from));
  DrawArc(play, arc->oval, arc->from, arc->to);
  play.StrokeDrawingPath();
}

void ArcTo(Playback& play, const Record& record) {
  if (const auto arc = arcOf(record); arc && !arc->IsFlat()) drawArcFromPosition(play, *arc);
}

void Chord(Playback& play, const Record& record) {
  const auto arc = arcOf(record);
  if (!arc) return;
  // Unlike Arc and ArcTo, Chord and Pie do not turn flat arcs away.
  play.StrokeDrawingPath();
  play.StartFigure(arc->oval.At(arc->from));
  DrawArc(play, arc->oval, arc->from, arc->to);
  play.PaintClosedFigure();
}

void Pie(Playback& play, const Record& record) {
  const auto arc = arcOf(record);
  if (!arc) return;
  play.StrokeDrawingPath();
  // The figure starts at the centre, so closing it draws the second radius.
  play.StartFigure(arc->oval.centre);
  play.AddLine(arc->oval.At(arc->from));
  DrawArc(play, arc->oval, arc->from, arc->to);
  play.PaintClosedFigure();
}

void AngleArc(Playback& play, const Record& record) {
  // The angles are in degrees, and whole turns are removed first. A sweep of 360 thus becomes 0,
  // which DrawArc takes as a full turn.
  const auto radians = [&](uint64_t at) { return std::fmod(record.Float(at), 360) * (kTurn / 360); };
  const double radius = record.Word(16);
  drawArcFromPosition(play,
                      {{record.ReadPoint(8), {radius, radius}}, radians(20), radians(20) + radians(24)});
}

void SetPixelV(Playback& play, const Record& record) {
  const uint32_t color = record.Word(16) & kWhite;
  const Point at = record.ReadPoint(8);
  play.StrokeDrawingPath();
  PathMoveTo(play.drawingPath, play.OutputMatrix(), at.x, at.y);
  // The pixel is a short diagonal stroke, one logical unit in both directions, with a pen made
  // from the record's own colour; the pen of the device context plays no part.
  PathLineTo(play.drawingPath, play.OutputMatrix(), at.x + 1, at.y + 1);
  if (play.drawingPath.Segments() > 0) play.output.Stroke(play.drawingPath, {{color}, play.LineUnit()});
  // The path is shared with the records that follow and must be left empty.
  PathReset(play.drawingPath);
}

// Of rectangles; gradients over triangles are left out.
void GradientFill(Playback& play, const Record& record) {
  enum Mode : uint32_t { kAcross = 0, kTriangles = 2, kInvalid = 255 };
  constexpr uint64_t kVertexSize = 16;
  const uint64_t vertexCount = record.Word(24), rectangleCount = record.Word(28);
  const uint32_t mode = record.Word(32);
  // Two vertices make a rectangle, so 6 vertices need at least 3 rectangles, or the record is
  // passed over.
  if (mode == kTriangles || mode == kInvalid || vertexCount < 2 || rectangleCount < vertexCount / 2) return;
  const Record vertices = record.Part(36, kVertexSize * vertexCount);
  // The pairs of vertex numbers follow the vertices directly: with 4 vertices they begin at 36 +
  // 64 = 100.
  const Record corners = record.Part(36 + vertices.Size(), 8 * rectangleCount);

  play.StrokeDrawingPath();
  const Matrix& matrix = play.OutputMatrix();
  for (uint64_t at = 0; at < corners.Size(); at += 8) {
    const Record first = vertices.Part(kVertexSize * corners.Word(at), kVertexSize);
    const Record second = vertices.Part(kVertexSize * corners.Word(at + 4), kVertexSize);
    const Point from = first.ReadPoint(0), to = second.ReadPoint(0);
    CPathBuffer area;
    play.AddRectangle(area, {from.x, from.y, to.x, to.y}, matrix);
    // Without width or height the two ends of the gradient could coincide.
    if (from.x == to.x || from.y == to.y || area.Segments() == 0) continue;
    // The axis runs along one edge, so one coordinate stays as it is. From (0, 0) to (100, 50) it
    // ends at (100, 0) across and at (0, 50) down. Both ends go through the matrix, so the
    // gradient turns with the picture.
    const Point end = mode == kAcross ? matrix.apply(to.x, from.y) : matrix.apply(from.x, to.y);
    play.output.PaintShading(play.resources.Shading(matrix.apply(from.x, from.y), end, colorOfVertex(first),
                                                    colorOfVertex(second)),
                             area);
  }
}

}  // namespace Vidudi::emf
