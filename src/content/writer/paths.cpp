// Paths: collecting, painting and clipping.
#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "content/writer/content_writer.h"

namespace Vidudi {
namespace {

using DEDIRO::Point;
using std::numbers::pi;

struct Painting {
  const char* path;   // the operator for an open path
  const char* shape;  // for a shape, which is always closed
  const char* clip;
  bool fills, strokes;
};
// By EPathFillMode, up to the modes that do not paint.
constexpr std::array<Painting, 10> kPaintings = {{
    {"f\n", "f\n", "f\n", true, false},
    {"S\n", "s\n", "s\n", false, true},
    {"B\n", "b\n", "B\n", true, true},
    {"f\n", "f\n", "f\n", true, false},
    {"s\n", "s\n", "s\n", false, true},
    {"b\n", "b\n", "B\n", true, true},
    {"f*\n", "f*\n", "f\n", true, false},
    {"b*\n", "b*\n", "b*\n", true, true},
    {"f*\n", "f*\n", "f\n", true, false},
    {"B*\n", "b*\n", "b*\n", true, true},
}};

const Painting* paintingOf(int32_t fillMode) {
  return fillMode >= 0 && fillMode < std::ssize(kPaintings) ? &kPaintings[static_cast<size_t>(fillMode)]
                                                            : nullptr;
}

void moveAll(DEDIRO::CStream& from, DEDIRO::CStream& to) {
  from.WriteTo(to);
  from.Truncate(0);
}

// The angle that gives the point of an ellipse in this direction from its centre.
double ellipseAngle(double degrees, Point radii) {
  const double angle = degrees * pi / 180;
  if (radii.x == radii.y) return angle;
  const double parameter = std::atan2(radii.x * std::sin(angle), radii.y * std::cos(angle));
  return angle + std::remainder(parameter - angle, 2 * pi);
}

}  // namespace

void CContentWriter::writePoint(double x, double y, const char* operation) {
  const Point p = matrix_.apply(x, y);
  path_.Printf("%.2f %.2f %s", p.x, p.y, operation);
}

void CContentWriter::SetCurrentPoint(double x, double y) {
  current_ = {x, y};
  movePending_ = pathOpen_ = true;
}

void CContentWriter::startSegment() {
  if (segments_ == 0 || movePending_) writePoint(current_.x, current_.y, "m\n");
  movePending_ = closedRect_ = false;
  ++segments_;
}

void CContentWriter::LineTo(double x, double y) {
  if (!HasStart()) return;
  startSegment();
  writePoint(x, y, "l\n");
  current_ = {x, y};
}

void CContentWriter::CurveTo(double x1, double y1, double x2, double y2, double x3, double y3) {
  startSegment();
  const Point a = matrix_.apply(x1, y1), b = matrix_.apply(x2, y2), c = matrix_.apply(x3, y3);
  path_.Printf("%.3f %.3f %.3f %.3f %.3f %.3f c\n", a.x, a.y, b.x, b.y, c.x, c.y);
  current_ = {x3, y3};
}

void CContentWriter::CurveToV(double x2, double y2, double x3, double y3) {
  startSegment();
  const Point b = matrix_.apply(x2, y2), c = matrix_.apply(x3, y3);
  path_.Printf("%.3f %.3f %.3f %.3f v\n", b.x, b.y, c.x, c.y);
  current_ = {x3, y3};
}

void CContentWriter::CurveToY(double x1, double y1, double x3, double y3) {
  startSegment();
  const Point a = matrix_.apply(x1, y1), c = matrix_.apply(x3, y3);
  path_.Printf("%.3f %.3f %.3f %.3f y\n", a.x, a.y, c.x, c.y);
  current_ = {x3, y3};
}

void CContentWriter::Rectangle(double x, double y, double width, double height) {
  segments_ += 4;
  if (matrix_.b == 0 && matrix_.c == 0 && state_.drawDirection == ddCounterClockwise) {
    const Point a = matrix_.apply(x, y), b = matrix_.apply(x + width, y + height);
    path_.Printf("%.2f %.2f %.2f %.2f re\n", std::min(a.x, b.x), std::min(a.y, b.y), std::abs(b.x - a.x),
                 std::abs(b.y - a.y));
    closedRect_ = true;
    return;
  }
  const bool clockwise = state_.drawDirection == ddClockwise;
  writePoint(x, y, "m\n");
  writePoint(clockwise ? x + width : x, clockwise ? y : y + height, "l\n");
  writePoint(x + width, y + height, "l\n");
  writePoint(clockwise ? x : x + width, clockwise ? y + height : y, "l\n");
  closedRect_ = false;
}

void CContentWriter::EllipseArc(double cx, double cy, double width, double height, double start, double end) {
  const Point radii = {width / 2, height / 2};
  arc(cx, cy, radii, ellipseAngle(start, radii), ellipseAngle(end, radii));
}

void CContentWriter::CircleArc(double cx, double cy, double radius, double start, double end) {
  arc(cx, cy, {radius, radius}, start * pi / 180, end * pi / 180);
}

void CContentWriter::arc(double cx, double cy, Point radii, double start, double end) {
  const double sense = state_.drawDirection == ddClockwise ? -1 : 1;
  double sweep = (end - start) * sense;
  if (!std::isfinite(sweep)) return;
  // Always forward, a full turn when both angles are the same, and at most two turns.
  if (sweep <= 0 || sweep > 4 * pi) sweep = std::fmod(sweep, 2 * pi);
  if (sweep <= 0) sweep += 2 * pi;

  const double x = cx + radii.x * std::cos(start), y = cy + upwards() * radii.y * std::sin(start);
  if (arcStartsPath_ || !HasStart()) {
    SetCurrentPoint(x, y);
  } else {
    LineTo(x, y);
  }
  arcStartsPath_ = false;
  for (double angle = start; sweep > 0; sweep -= pi / 2) {
    const double next = angle + sense * std::min(sweep, pi / 2);
    if (next != angle) arcSegment(cx, cy, radii, angle, next);
    angle = next;
  }
}

void CContentWriter::arcSegment(double cx, double cy, Point radii, double from, double to) {
  const double half = (to - from) / 2;
  const double reach = 4.0 / 3 * (1 - std::cos(half)) / std::sin(half);
  const auto point = [&](double angle, double along) {
    return Point{cx + radii.x * (std::cos(angle) - along * std::sin(angle)),
                 cy + upwards() * radii.y * (std::sin(angle) + along * std::cos(angle))};
  };
  const Point a = point(from, reach), b = point(to, -reach), c = point(to, 0);
  CurveTo(a.x, a.y, b.x, b.y, c.x, c.y);
}

// ---- painting --------------------------------------------------------------------------------------------

void CContentWriter::dropPath() {
  path_.Truncate(0);
  segments_ = 0;
  pathOpen_ = movePending_ = closedRect_ = arcStartsPath_ = false;
}

void CContentWriter::DiscardPath() {
  const bool startStays = pathOpen_;
  dropPath();
  pathOpen_ = startStays;
}

void CContentWriter::paint(std::string_view operation, bool fills, bool strokes) {
  flush();
  commitClip();
  if (fills) applyFillState(out_, state_);
  if (strokes) applyLineState(out_, state_);
  path_.WriteTo(out_);
  out_.Write(operation);
  dropPath();
}

void CContentWriter::Stroke() {
  if (segments_ > 0) return paint("S\n", false, true);
  dropPath();
}

void CContentWriter::PaintPath(int32_t fillMode) {
  if (segments_ == 0) return;
  if (fillMode == fmClose) {
    path_.Write("h\n");
    return;
  }
  const Painting* painting = paintingOf(fillMode);
  if (!painting) return DiscardPath();
  if (segments_ == 1) return Stroke();  // there is no area to fill
  paint(painting->path, painting->fills, painting->strokes);
}

void CContentWriter::FillPath(int32_t fillMode) {
  if (segments_ == 0) return dropPath();  // an arc whose angles are no numbers
  if (const Painting* painting = paintingOf(fillMode)) {
    return paint(painting->shape, painting->fills, painting->strokes);
  }
  if (!closedRect_) path_.Write("h\n");
  closedRect_ = false;
}

// ---- clipping and save levels ----------------------------------------------------------------------------

void CContentWriter::Clip(bool evenOdd, int32_t fillMode) {
  if (segments_ <= 1) return dropPath();
  flush();
  // Clips that wait together share one "q". One that a restored state has to end needs its own.
  if (clipSaves_ != page_.savedStates) commitClip();
  clipSaves_ = page_.savedStates;
  if (clip_.GetMemSize() == 0) savedStates_.push_back(emitted_);
  // What the painting needs travels with the clip, behind its "q".
  const Painting* painting = paintingOf(fillMode);
  if (painting && painting->fills) applyFillState(clip_, state_);
  if (painting && painting->strokes) applyLineState(clip_, state_);
  moveAll(path_, clip_);
  clip_.Write(evenOdd ? "W* " : "W ");
  clip_.Write(painting ? painting->clip : "n\n");
  clipPaints_ = clipPaints_ || painting;
  dropPath();
}

void CContentWriter::commitClip() {
  if (clip_.GetMemSize() == 0) return;
  out_.Write("q\n");
  moveAll(clip_, out_);
  clipPaints_ = false;
}

void CContentWriter::RestoreTo(size_t level) {
  if (savedStates_.size() <= level) return;
  flush();
  if (clipPaints_) commitClip();
  while (savedStates_.size() > level) {
    emitted_ = std::move(savedStates_.back());
    savedStates_.pop_back();
    if (clip_.GetMemSize() == 0) {
      out_.Write("Q\n");
    } else {
      clip_.Truncate(0);  // nothing was drawn under this clip
    }
  }
  dropPath();
}

void CContentWriter::CloseContent() {
  flush();
  RestoreTo(0);
  while (openLayers_ > 0) EndLayer();
}

}  // namespace Vidudi
