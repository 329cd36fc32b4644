/*
 * Builds paths and closed shapes in the caller's coordinates and hands them to the content writer,
 * which holds the path between calls. Each function first fetches the writer, then checks its
 * numbers, and only then adds to the path, so refused input leaves no half-drawn shape. The single
 * steps need a current point, while the shapes set their own start and finish with FillPath.
 * Closed shapes other than the plain rectangle are made to run in the draw direction as seen on
 * the page: those of straight coordinates by runsClockwise, those of arcs by ArcDirection.
 */
#include "content/draw/paths.h"

#include <utility>

#include "content/canvas.h"
#include "content/numbers.h"

namespace Vidudi {
namespace {

// A little more than a turn, so that the outline overlaps its start.
constexpr double kFullTurn = 360.5;

// A negative determinant means that the page matrix flips one axis. Plain top-down coordinates
// count as mirrored too: {1, 0, 0, -1} gives -1. Needs the writer, so openWriter has to come
// first.
bool isMirrored(const Context& context) {
  const DEDIRO::Matrix& m = context.doc.contentWriter->GetPageMatrix();
  return m.a * m.d - m.b * m.c < 0;
}

// The direction in which a shape of straight coordinates has to run to run as asked on the page.
bool runsClockwise(const Context& context) {
  return (context.doc.gState.drawDirection == ddClockwise) != isMirrored(context);
}

// Arcs follow the draw direction in both coordinate modes. Where the caller has mirrored his coordinates, or
// gives one negative side, this turns the direction round, so that the outline runs as asked on the page.
class ArcDirection {
 public:
  // Changes the draw direction in the graphics state itself, for as long as the object lives. It
  // therefore has to be a named local that outlasts the arc calls.
  explicit ArcDirection(Context& context, double width = 1, double height = 1)
      : direction_(context.doc.gState.drawDirection), asked_(direction_) {
    const bool isTopDown = context.doc.gState.pageCoords == pcTopDown;
    // The flip of top-down mode is taken out, which leaves only the caller's own mirroring.
    // Bottom-up with a horizontal scale of -1 is turned; one negative side on top of that turns it
    // back. Two negative sides are a half turn and change nothing.
    isTurned_ = (isMirrored(context) != isTopDown) != (width * height < 0);
    if (isTurned_) direction_ = asked_ == ddClockwise ? ddCounterClockwise : ddClockwise;
  }
  // A copy would put the direction back at its own end, while the first object is still in use.
  ArcDirection(const ArcDirection&) = delete;
  // Runs on every way out, also when a writer call throws, so the caller finds his direction
  // unchanged.
  ~ArcDirection() { direction_ = asked_; }

  // The same part of an ellipse, from its other end.
  void Arrange(double& startAngle, double& endAngle) const {
    // An arc from 0 to 90 counter-clockwise becomes one from 90 to 0 clockwise. Without the swap,
    // the reversed direction would draw the other 270 degrees.
    if (isTurned_) std::swap(startAngle, endAngle);
  }

 private:
  int32_t& direction_;
  // Has to be declared after the reference, since members are initialised in this order and it is
  // read through it.
  const int32_t asked_;
  bool isTurned_;
};

}  // namespace

int32_t moveTo(Context& context, double x, double y) {
  CContentWriter& page = openWriter(context);
  checkNumbers(x, y);
  page.SetCurrentPoint(x, y);
  return 0;
}

int32_t lineTo(Context& context, double x, double y) {
  CContentWriter& page = openWriter(context);
  checkNumbers(x, y);
  // There is no line without a point to begin at, so moveTo or another start has to come before.
  if (!page.HasStart()) return kNoStart;
  page.LineTo(x, y);
  return 0;
}

int32_t bezier_1_2_3(Context& context, double x1, double y1, double x2, double y2, double x3, double y3) {
  CContentWriter& page = openWriter(context);
  checkNumbers(x1, y1, x2, y2, x3, y3);
  if (!page.HasStart()) return kNoStart;
  page.CurveTo(x1, y1, x2, y2, x3, y3);
  return 0;
}

int32_t bezier_1_3(Context& context, double x1, double y1, double x3, double y3) {
  CContentWriter& page = openWriter(context);
  checkNumbers(x1, y1, x3, y3);
  if (!page.HasStart()) return kNoStart;
  page.CurveToY(x1, y1, x3, y3);
  return 0;
}

int32_t bezier_2_3(Context& context, double x2, double y2, double x3, double y3) {
  CContentWriter& page = openWriter(context);
  checkNumbers(x2, y2, x3, y3);
  if (!page.HasStart()) return kNoStart;
  page.CurveToV(x2, y2, x3, y3);
  return 0;
}

int32_t closePath(Context& context, int32_t fillMode) {
  CContentWriter& page = openWriter(context);
  // Ending a path without filling it is allowed even when it has no segments.
  if (fillMode != fmNoFill && !page.HasSegments()) return kNoPath;
  page.PaintPath(fillMode);
  return 0;
}

int32_t strokePath(Context& context) {
  CContentWriter& page = openWriter(context);
  if (!page.HasSegments()) return kNoPathToStroke;
  page.Stroke();
  return 0;
}

int32_t clipPath(Context& context, int32_t clipMode, int32_t fillMode) {
  CContentWriter& page = openWriter(context);
  if (clipMode != cmEvenOdd && clipMode != cmWinding) return kNoSuchClipMode;
  // A range test, which counts on fmFillNoClose being the lowest and fmClose the highest of the
  // fill modes.
  if (fillMode < fmFillNoClose || fillMode > fmClose) return kNoSuchFillMode;
  page.Clip(clipMode == cmEvenOdd, fillMode);
  return 0;
}

int32_t rectangle(Context& context, double x, double y, double width, double height, int32_t fillMode) {
  CContentWriter& page = openWriter(context);
  checkNumbers(x, y, width, height);
  page.Rectangle(x, y, width, height);
  page.FillPath(fillMode);
  return 0;
}

int32_t triangle(Context& context, double x1, double y1, double x2, double y2, double x3, double y3,
                 int32_t fillMode) {
  CContentWriter& page = openWriter(context);
  checkNumbers(x1, y1, x2, y2, x3, y3);
  // Compares the two halves of a cross product. For (0, 0), (10, 0), (0, 10) it is 100 < 0, so the
  // points run counter-clockwise. Points on one line count as counter-clockwise too.
  const bool isGivenClockwise = (x2 - x1) * (y3 - y1) < (x3 - x1) * (y2 - y1);
  if (isGivenClockwise != runsClockwise(context)) {
    // Exchanging two corners reverses the outline and leaves the same triangle.
    std::swap(x2, x3);
    std::swap(y2, y3);
  }
  page.SetCurrentPoint(x1, y1);
  page.LineTo(x2, y2);
  page.LineTo(x3, y3);
  page.FillPath(fillMode);
  return 0;
}

int32_t roundRect(Context& context, double x, double y, double width, double height, double radius,
                  int32_t fillMode) {
  CContentWriter& page = openWriter(context);
  checkNumbers(x, y, width, height, radius);
  // The negation also refuses NaN. On a box of 100 by 40 the radius may be at most 20, where the
  // shorter sides shrink to nothing.
  if (!(radius > 0) || radius > width / 2 || radius > height / 2) return kInvalidValue;
  // Each corner is one curve between the ends of two sides; its control points lie this far from the corner
  // on the lines of the sides.
  const double k = 0.45 * radius;
  const double right = x + width, top = y + height;
  // Starts at the right end of the side at y + height and goes round to its left end. That side
  // gets no LineTo and is left to the closing of the path.
  if (runsClockwise(context)) {
    page.SetCurrentPoint(right - radius, top);
    page.CurveTo(right - k, top, right, top - k, right, top - radius);
    page.LineTo(right, y + radius);
    page.CurveTo(right, y + k, right - k, y, right - radius, y);
    page.LineTo(x + radius, y);
    page.CurveTo(x + k, y, x, y + k, x, y + radius);
    page.LineTo(x, top - radius);
    page.CurveTo(x, top - k, x + k, top, x + radius, top);
  } else {
    // The same corners the other way round; here the side at x + width is the one left to closing.
    page.SetCurrentPoint(right, top - radius);
    page.CurveTo(right, top - k, right - k, top, right - radius, top);
    page.LineTo(x + radius, top);
    page.CurveTo(x + k, top, x, top - k, x, top - radius);
    page.LineTo(x, y + radius);
    page.CurveTo(x, y + k, x + k, y, x + radius, y);
    page.LineTo(right - radius, y);
    page.CurveTo(right - k, y, right, y + k, right, y + radius);
  }
  page.FillPath(fillMode);
  return 0;
}

int32_t roundRectEx(Context& context, double x, double y, double width, double height, double radiusX,
                    double radiusY, int32_t fillMode) {
  CContentWriter& page = openWriter(context);
  checkNumbers(x, y, width, height, radiusX, radiusY);
  if (!(radiusX > 0) || !(radiusY > 0) || 2 * radiusX > width || 2 * radiusY > height) return kInvalidValue;
  // Has to stand before the direction is read below, because it may reverse it.
  const ArcDirection direction(context);
  const bool clockwise = context.doc.gState.drawDirection == ddClockwise;
  const bool topDown = context.doc.gState.pageCoords == pcTopDown;
  const double left = x + radiusX, right = x + width - radiusX;
  // In top-down coordinates the upper edge has the smaller y. With y 100, height 50 and a radius
  // of 10, upper is 110 and lower 140; bottom-up it is the reverse.
  const double upper = topDown ? y + radiusY : y + height - radiusY;
  const double lower = topDown ? y + height - radiusY : y + radiusY;
  const auto corner = [&](double cx, double cy, double start) {
    // EllipseArc takes whole axes, not radii, hence the doubling. Each corner is a quarter turn in
    // the draw direction.
    page.EllipseArc(cx, cy, 2 * radiusX, 2 * radiusY, start, clockwise ? start - 90 : start + 90);
  };
  page.BeginArc();
  if (clockwise) {
    // The order of corners has to follow the direction, so that each arc ends on the side where
    // the next begins: 180 to 90, 90 to 0, 0 to -90, -90 to -180.
    corner(left, upper, 180);
    corner(right, upper, 90);
    corner(right, lower, 0);
    corner(left, lower, -90);
  } else {
    corner(right, upper, 0);
    corner(left, upper, 90);
    corner(left, lower, 180);
    corner(right, lower, 270);
  }
  page.FillPath(fillMode);
  return 0;
}

int32_t ellipse(Context& context, double x, double y, double width, double height, int32_t fillMode) {
  CContentWriter& page = openWriter(context);
  checkNumbers(x, y, width, height);
  // Negative sides are allowed, so their sign goes into the direction. The centre still comes out
  // right: x 100 with width -40 gives 80, as does x 60 with width 40.
  const ArcDirection direction(context, width, height);
  page.BeginArc();
  page.EllipseArc(x + width / 2, y + height / 2, width, height, 0, kFullTurn);
  page.FillPath(fillMode);
  return 0;
}

int32_t drawCircle(Context& context, double x, double y, double radius, int32_t fillMode) {
  CContentWriter& page = openWriter(context);
  checkNumbers(x, y, radius);
  // Only positive radii get this far, so the direction needs no sizes.
  if (!(radius > 0)) return kBadRadius;
  const ArcDirection direction(context);
  page.BeginArc();
  page.CircleArc(x, y, radius, 0, kFullTurn);
  page.FillPath(fillMode);
  return 0;
}

int32_t drawArc(Context& context, double x, double y, double radius, double startAngle, double endAngle) {
  CContentWriter& page = openWriter(context);
  checkNumbers(x, y, radius);
  checkAngles(startAngle, endAngle);
  if (radius == 0) return kInvalidValue;
  // The draw direction is used as it stands, without ArcDirection, and the arc is added to the
  // path that is there.
  page.CircleArc(x, y, radius, startAngle, endAngle);
  return 0;
}

int32_t drawArcEx(Context& context, double x, double y, double width, double height, double startAngle,
                  double endAngle) {
  CContentWriter& page = openWriter(context);
  checkNumbers(x, y, width, height);
  checkAngles(startAngle, endAngle);
  if (width == 0 || height == 0) return kInvalidValue;
  page.EllipseArc(x, y, width, height, startAngle, endAngle);
  return 0;
}

int32_t drawPie(Context& context, double x, double y, double width, double height, double startAngle,
                double endAngle, int32_t fillMode) {
  CContentWriter& page = openWriter(context);
  checkNumbers(x, y, width, height);
  checkAngles(startAngle, endAngle);
  if (!(width > 0) || !(height > 0)) return kInvalidValue;
  const ArcDirection direction(context);
  direction.Arrange(startAngle, endAngle);
  // Starting at the centre gives the pie its two straight edges: one to the start of the arc, the
  // other when the path is closed.
  page.SetCurrentPoint(x, y);
  page.EllipseArc(x, y, width, height, startAngle, endAngle);
  page.FillPath(fillMode);
  return 0;
}

int32_t drawChord(Context& context, double x, double y, double width, double height, double startAngle,
                  double endAngle, int32_t fillMode) {
  CContentWriter& page = openWriter(context);
  checkNumbers(x, y, width, height);
  checkAngles(startAngle, endAngle);
  const ArcDirection direction(context, width, height);
  // The angles have to be exchanged before the arc is drawn, together with the direction that the
  // object has already turned.
  direction.Arrange(startAngle, endAngle);
  // Unlike in drawPie, the centre is not part of the outline, so closing runs straight from one
  // end of the arc to the other.
  page.BeginArc();
  page.EllipseArc(x, y, width, height, startAngle, endAngle);
  page.FillPath(fillMode);
  return 0;
}

}  // namespace Vidudi
