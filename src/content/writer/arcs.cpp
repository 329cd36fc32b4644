// Arcs of circles and ellipses, as Bezier curves of at most a quarter turn.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "content/writer/content_writer.h"

namespace Vidudi {
namespace {

using DEDIRO::Point;
using std::numbers::pi;

constexpr double kTurn = 360;
constexpr double kRoundingError = 1e-9;  // of an angle in radians

// The angle that gives the point of an ellipse in this direction from its centre. It grows with the
// direction, also beyond a turn.
double ellipseAngle(double degrees, Point radii) {
  const double angle = degrees * pi / 180;
  if (radii.x == radii.y || std::fmod(degrees, 90) == 0) return angle;
  const double parameter =
      std::atan2(std::abs(radii.x) * std::sin(angle), std::abs(radii.y) * std::cos(angle));
  return angle + std::remainder(parameter - angle, 2 * pi);
}

// Always forward, a full turn when both ends are the same, and at most two turns. In degrees, in which whole
// turns are exact.
double forwardSweep(double sweep) {
  if (sweep <= 0 || sweep > 2 * kTurn) sweep = std::fmod(sweep, kTurn);
  return sweep <= 0 ? sweep + kTurn : sweep;
}

}  // namespace

void CContentWriter::EllipseArc(double cx, double cy, double width, double height, double start, double end) {
  arc({cx, cy}, {width / 2, height / 2}, start, end);
}

void CContentWriter::CircleArc(double cx, double cy, double radius, double start, double end) {
  arc({cx, cy}, {radius, radius}, start, end);
}

void CContentWriter::arc(Point center, Point radii, double start, double end) {
  if (!std::isfinite(end - start)) return;
  const double sense = state_.drawDirection == ddClockwise ? -1 : 1;
  const double sweep = forwardSweep((end - start) * sense);
  start = std::fmod(start, kTurn);
  double angle = ellipseAngle(start, radii);
  double rest = (ellipseAngle(start + sense * sweep, radii) - angle) * sense;

  const double x = center.x + radii.x * std::cos(angle);
  const double y = center.y + upwards() * radii.y * std::sin(angle);
  if (arcStartsPath_ || !HasStart()) {
    SetCurrentPoint(x, y);
  } else {
    LineTo(x, y);
  }
  arcStartsPath_ = false;
  for (; rest > kRoundingError; rest -= pi / 2) {
    const double next = angle + sense * std::min(rest, pi / 2);
    arcSegment(center, radii, angle, next);
    angle = next;
  }
}

void CContentWriter::arcSegment(Point center, Point radii, double from, double to) {
  const double reach = 4.0 / 3 * std::tan((to - from) / 4);
  const auto point = [&](double angle, double along) {
    return Point{center.x + radii.x * (std::cos(angle) - along * std::sin(angle)),
                 center.y + upwards() * radii.y * (std::sin(angle) + along * std::cos(angle))};
  };
  const Point a = point(from, reach), b = point(to, -reach), c = point(to, 0);
  CurveTo(a.x, a.y, b.x, b.y, c.x, c.y);
}

}  // namespace Vidudi
