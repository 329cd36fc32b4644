// Paths: collecting, painting and clipping.
#include <algorithm>
#include <array>
#include <cmath>

#include "content/writer/content_writer.h"
#include "content/writer/operators.h"

namespace Vidudi {
namespace {

using DEDIRO::Point;

// Collects path segments, then paints them or turns them into clips. Points are converted to page
// coordinates as they arrive and wait in path_, because no state operator may stand between a path
// and its painting. A clip waits in clip_ without its "q" until something is drawn under it, so an
// unused clip leaves no trace. Each entry of savedStates_ stands for one "q", written or waiting,
// and holds the emitted state that its "Q" brings back.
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

// Null stands for a mode that does not paint, be it a known one or a number out of range.
const Painting* paintingOf(int32_t fillMode) {
  return fillMode >= 0 && fillMode < std::ssize(kPaintings) ? &kPaintings[static_cast<size_t>(fillMode)]
                                                            : nullptr;
}

void moveAll(DEDIRO::CStream& from, DEDIRO::CStream& to) {
  from.WriteTo(to);
  from.Truncate(0);
}

}  // namespace

void CContentWriter::writePoint(double x, double y, std::string_view operation) {
  const Point p = matrix_.apply(x, y);
  writeOperator(path_, kPointDecimals, operation, p.x, p.y);
}

// Writes nothing yet, so of several calls in a row only the last leaves an "m". The point stays in
// the caller's coordinates.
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
  writeOperator(path_, kCurveDecimals, "c\n", a.x, a.y, b.x, b.y, c.x, c.y);
  current_ = {x3, y3};
}

// With "v" the current point serves as the first control point.
void CContentWriter::CurveToV(double x2, double y2, double x3, double y3) {
  startSegment();
  const Point b = matrix_.apply(x2, y2), c = matrix_.apply(x3, y3);
  writeOperator(path_, kCurveDecimals, "v\n", b.x, b.y, c.x, c.y);
  current_ = {x3, y3};
}

// With "y" the end point serves as the second control point.
void CContentWriter::CurveToY(double x1, double y1, double x3, double y3) {
  startSegment();
  const Point a = matrix_.apply(x1, y1), c = matrix_.apply(x3, y3);
  writeOperator(path_, kCurveDecimals, "y\n", a.x, a.y, c.x, c.y);
  current_ = {x3, y3};
}

void CContentWriter::Rectangle(double x, double y, double width, double height) {
  // Four sides count as an area, so PaintPath and Clip do not take the rectangle for a single
  // line.
  segments_ += 4;
  if (matrix_.b == 0 && matrix_.c == 0 && state_.drawDirection == ddCounterClockwise) {
    // Sorting the corners keeps width and height positive, and so the direction counterclockwise.
    // With the matrix 1 0 0 -1 0 800, the rectangle 10, 20, 100, 50 has the corners 10, 780 and
    // 110, 730 and becomes "10 730 100 50 re".
    const Point a = matrix_.apply(x, y), b = matrix_.apply(x + width, y + height);
    writeOperator(path_, kPointDecimals, "re\n", std::min(a.x, b.x), std::min(a.y, b.y), std::abs(b.x - a.x),
                  std::abs(b.y - a.y));
    closedRect_ = true;
    return;
  }
  // A mirroring matrix or one negative side turns the direction around. The order of the corners
  // makes up for it, so that the direction holds on the page, where the nonzero winding rule
  // depends on it.
  const bool isMirrored = (matrix_.a * matrix_.d - matrix_.b * matrix_.c) * width * height < 0;
  const bool goesUpFirst = (state_.drawDirection == ddClockwise) != isMirrored;
  writePoint(x, y, "m\n");
  writePoint(goesUpFirst ? x : x + width, goesUpFirst ? y + height : y, "l\n");
  writePoint(x + width, y + height, "l\n");
  writePoint(goesUpFirst ? x + width : x, goesUpFirst ? y : y + height, "l\n");
  closedRect_ = false;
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
  Flush();
  CommitClip();
  // The state goes straight to the output ahead of the collected path.
  applyPaintState(out_, fills, strokes);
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
  // The path stays open for more segments and a later painting.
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
  if (fillMode != fmNoFill && fillMode != fmClose) return dropPath();
  // An "re" is closed already; other shapes lack their last side or the "h".
  if (!closedRect_) path_.Write("h\n");
  closedRect_ = false;
}

// ---- clipping and save levels ----------------------------------------------------------------------------

// What waits together shares one "q". What a restored state has to end needs its own.
void CContentWriter::prepareClip() {
  Flush();
  if (clipSaves_ != page_.savedStates) CommitClip();
  clipSaves_ = page_.savedStates;
  // Taken before the clip changes any state, and once for each "q". Two clips on the same level
  // share one entry.
  if (clip_.GetMemSize() == 0) savedStates_.push_back(emitted_);
}

void CContentWriter::BeginLevel() {
  if (!state_.extGState || state_.extGState == emitted_.extGState) return;
  prepareClip();
  applyExtGState(clip_);
}

void CContentWriter::Clip(bool evenOdd, int32_t fillMode) {
  // A single segment encloses nothing; the clip in effect stays as it was.
  if (segments_ <= 1) return dropPath();
  prepareClip();
  // What the painting needs travels with the clip, behind its "q".
  const Painting* painting = paintingOf(fillMode);
  if (painting) applyPaintState(clip_, painting->fills, painting->strokes);
  moveAll(path_, clip_);
  // "W" takes effect only after the painting operator that follows, so the painting is not cut by
  // its own clip.
  clip_.Write(evenOdd ? "W* " : "W ");
  clip_.Write(painting ? painting->clip : "n\n");
  clipPaints_ = clipPaints_ || painting;
  dropPath();
}

void CContentWriter::CommitClip() {
  endLine();
  if (clip_.GetMemSize() == 0) return;
  out_.Write("q\n");
  moveAll(clip_, out_);
  clipPaints_ = false;
}

void CContentWriter::RestoreTo(size_t level) {
  if (savedStates_.size() <= level) return;
  Flush();
  // A clip that paints is visible even when nothing is drawn under it, so it must not be dropped
  // below.
  if (clipPaints_) CommitClip();
  while (savedStates_.size() > level) {
    emitted_ = std::move(savedStates_.back());
    savedStates_.pop_back();
    // A waiting clip has no "q" in the output yet and so gets no "Q". With one level written and
    // one waiting, the loop drops the second and writes a single "Q".
    if (clip_.GetMemSize() > 0) {
      clip_.Truncate(0);  // nothing was drawn under this clip
      continue;
    }
    out_.Write("Q\n");
  }
  dropPath();
}

}  // namespace Vidudi
