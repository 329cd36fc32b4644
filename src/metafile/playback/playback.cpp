/*
 * Turns the state of the device context (mapping, pen, brush, clip) into paths, inks and clips for
 * the output. Points come in logical units, go through matrix_ as they are added and gather in a
 * path in output coordinates, which painting empties again. The matrix and the line unit are kept
 * between records, so UpdateOutputMatrix has to run after a change of the mapping. Numbers tie the
 * clip of each device context state to the saved states of the output. Work and bytes spent on
 * clips are limited, and the steps throw kTooEntangled when a limit is passed.
 */
#include "metafile/playback/playback.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace Vidudi::emf {
namespace {

constexpr size_t kMaxClipLevels = 12;  // old readers take 28 levels in all
constexpr double kLeastDashPeriod = 0.001;
constexpr double kLongestDash = 1e6;
constexpr int64_t kFreeClipBytes = 16 << 20;
constexpr int64_t kClipBytesPerByte = 16;  // of the records
constexpr int64_t kFreeClipSteps = 1'000'000'000;
constexpr int64_t kClipStepsPerByte = 250;
constexpr int64_t kStepsPerLine = 50;  // of a path that becomes an area

}  // namespace

// Members are built in the order in which the class declares them, and output reads frame and
// resources, so both must stay declared in front of it. The two clip budgets are a fixed part plus
// a share for each byte: 1,000 bytes of records add 16,000 clip bytes to the free 16 MiB.
Playback::Playback(Context& context, const Frame& pictureFrame, std::span<const uint8_t> recordBytes,
                   CPDFPage& page)
    : frame(pictureFrame),
      records(recordBytes),
      resources(context, recordBytes.size()),
      fonts(context, frame.flags),
      output(page, resources.ColorKind(), resources.BlackAndWhite(), frame.Picture()),
      objects(frame.handleCount),
      clipStepsLeft(kFreeClipSteps + kClipStepsPerByte * std::ssize(recordBytes)),
      out_(page.content),
      clipBytesLeft_(kFreeClipBytes + kClipBytesPerByte * std::ssize(recordBytes)) {
  const Point size{frame.bounds.right - frame.bounds.left, frame.bounds.bottom - frame.bounds.top};
  dc.mapping.x.windowExtent = dc.mapping.x.viewportExtent = size.x;
  dc.mapping.y.windowExtent = dc.mapping.y.viewportExtent = size.y;
  dc.isOpaque = !HasFlag(mfDefBkModeTransp);
  UpdateOutputMatrix();
}

void Playback::UpdateOutputMatrix() {
  const Matrix matrix = dc.mapping.ToDevice() * frame.base;
  if (matrix == matrix_) return;
  // Has to come before the new values are stored: the gathered lines already lie in output
  // coordinates, but they get their width from lineUnit_ only when they are stroked.
  StrokeDrawingPath();
  matrix_ = matrix;
  const double unit = matrix.scale();
  // A scale that is zero, infinite or no number counts as 1, and so does one as close as 1.00005.
  lineUnit_ = std::isnormal(unit) && std::abs(unit - 1) >= 0.0001 ? unit : 1;
}

void Playback::SetCurrentPosition(Point point) {
  dc.position = point;
  // Nothing is written yet; the next ContinueFigure starts the subpath, so a row of moves without
  // lines leaves no trace in the path.
  isMovePending_ = true;
}

void Playback::StartFigure(Point point) {
  PathMoveTo(Path(), matrix_, point.x, point.y);
  isMovePending_ = true;
}

void Playback::ContinueFigure(Point otherwise) {
  const bool isOpen = Path().HasOpenSubpath();
  // An open subpath goes on unless the position was moved since. After a move to (10, 10), the
  // first line starts a figure there and the second is simply added to it.
  if (!isOpen || (isMovePending_ && dc.position)) StartFigure(dc.position.value_or(otherwise));
  isMovePending_ = false;
}

void Playback::AddCurve(Point first, Point second, Point end) {
  PathCurveTo(Path(), matrix_, first.x, first.y, second.x, second.y, end.x, end.y);
}

// "re" has a direction of its own. That will not do in a bracket, where directions decide what is a hole.
void Playback::AddRectangle(CPathBuffer& path, const Rect& r, const Matrix& matrix) const {
  if (matrix.b == 0 && matrix.c == 0 && !dc.isClockwise && &path != &bracketPath)
    return PathRectangle(path, matrix, r.left, r.top, r.right, r.bottom);
  PathMoveTo(path, matrix, r.left, r.top);
  PathLineTo(path, matrix, dc.isClockwise ? r.right : r.left, dc.isClockwise ? r.top : r.bottom);
  PathLineTo(path, matrix, r.right, r.bottom);
  PathLineTo(path, matrix, dc.isClockwise ? r.left : r.right, dc.isClockwise ? r.bottom : r.top);
  PathClose(path);
}

void Playback::StrokePath(CPathBuffer& path) {
  if (path.Segments() > 0 && !dc.pen.brush.IsNull()) output.Stroke(path, LineStyleOf(dc.pen));
  PathReset(path);
}

void Playback::FillPath(CPathBuffer& path, const Brush& brush, InsideRule rule) {
  // The path is moved out and an empty one left behind, so this way too the caller finds its path
  // emptied.
  if (caught) {
    *caught = {std::exchange(path, {}), brush, rule};
    return;
  }
  if (path.Segments() > 0 && !brush.IsNull()) output.Fill(path, InkOf(brush), rule);
  PathReset(path);
}

void Playback::PaintClosedFigure(const Pen& pen) {
  if (isInBracket) return PathClose(bracketPath);
  if (drawingPath.Segments() < 2) return StrokeDrawingPath();
  // While a figure is to be caught the pen plays no part, since FillPath hands over the path
  // before anything is painted.
  if (caught || pen.brush.IsNull()) return FillPath(drawingPath, dc.brush, dc.fillRule);
  if (dc.brush.IsNull())
    output.Outline(drawingPath, LineStyleOf(pen));
  else
    output.FillAndOutline(drawingPath, InkOf(dc.brush), dc.fillRule, LineStyleOf(pen));
  PathReset(drawingPath);
}

void Playback::FillRectangle(const Rect& rectangle, const Matrix& matrix, const Brush& brush) {
  // Without this, lines gathered earlier would be filled as part of the rectangle instead of lying
  // below it.
  StrokeDrawingPath();
  AddRectangle(drawingPath, rectangle, matrix);
  FillPath(drawingPath, brush, InsideRule::NonZero);
}

// A brush whose pattern cannot be made paints in its colour.
Ink Playback::InkOf(const Brush& brush) {
  DEDIRO::CBaseResource* pattern = nullptr;
  if (brush.kind == Brush::Kind::Hatched) {
    pattern = resources.HatchPattern(brush.hatch, brush.color, frame.patternDistance);
    if (pattern && dc.isOpaque) return {.pattern = pattern, .background = dc.backgroundColor};
  } else if (brush.kind != Brush::Kind::Solid) {
    pattern = resources.BitmapPattern(brush, {dc.backgroundColor, dc.textColor}, palette, frame.scale);
  }
  return pattern ? Ink{.pattern = pattern} : Ink{brush.color};
}

// The thinnest line stays as thin when the drawing is enlarged.
double Playback::widthOf(const Pen& pen) const {
  constexpr double kScreenPixel = 0.72;  // in points, at 100 to the inch
  if (pen.widthKind == Pen::Width::Logical) return pen.width * lineUnit_;
  // sizeScale.y is points for a unit of the output, so at a scale of 2 the limit of 0.72 points is
  // 0.36 units.
  return pen.widthKind == Pen::Width::Pixel ? pixel() : std::min(pixel(), kScreenPixel / frame.sizeScale.y);
}

LineStyle Playback::LineStyleOf(const Pen& pen) {
  LineStyle style{InkOf(pen.brush), widthOf(pen), pen.cap, pen.join, dc.miterLimit, pen.dash};
  // Indexed by pen.dashUnit, so the order must match that enumeration.
  const double units[] = {style.width, lineUnit_, pixel(), 1 / frame.sizeScale.y};
  for (double& length : style.dash)
    length = std::min(length * units[static_cast<size_t>(pen.dashUnit)], kLongestDash);
  const double period = std::accumulate(style.dash.begin(), style.dash.end(), 0.0);
  // Lengths of 0.0003 and 0.0002 add up to 0.0005, which is below the least period, and the line
  // becomes solid. A length that is no number passes through std::min and is caught here.
  if (!std::isfinite(period) || period < kLeastDashPeriod) style.dash.clear();
  return style;
}

CClipRegion Playback::RegionOf(CPathBuffer path, InsideRule rule) {
  FlattenPath(path, std::max(frame.sizeScale.x, frame.sizeScale.y));
  // Paid before the region is built, so that a path with too many lines throws first. 1,000 lines
  // cost 50,000 steps.
  clipStepsLeft -= kStepsPerLine * static_cast<int64_t>(path.lineCount);
  if (clipStepsLeft < 0) throw DEDIRO::CDrvException(kTooEntangled);
  CClipRegion region;
  region.SetPath(std::move(path), rule);
  return region;
}

void Playback::ApplyClip(ClipChange change) {
  const bool clips = change == ClipChange::Narrower || dc.clipRegion.IsSet() || dc.metaRegion.IsSet();
  // 0 stands for no clip. Other numbers only grow, which RestoreClip relies on to tell later clips
  // from earlier ones.
  dc.clipNumber = clips ? ++lastClipNumber_ : 0;
  if (change == ClipChange::Other || output.Depth() >= kMaxClipLevels) return writeClipAnew();
  output.SaveState(dc.clipNumber);
  clip(dc.clipRegion);
}

// With saved states numbered 3, 5 and 6 and a restored state that has 3, the states 6 and 5 are
// dropped and nothing is written. If 3 is no longer there, its clip is written anew.
void Playback::RestoreClip() {
  while (output.ClipNumber() > dc.clipNumber) output.RestoreState();
  if (output.ClipNumber() != dc.clipNumber) writeClipAnew();
}

void Playback::writeClipAnew() {
  // In PDF a new clip can only cut down the present one; a wider one needs the state from before
  // it. The two clips that follow therefore leave what both regions share.
  output.RestoreAll();
  if (dc.clipNumber == 0) return;
  output.SaveState(dc.clipNumber);
  clip(dc.metaRegion);
  clip(dc.clipRegion);
}

// A clip of many parts that comes back again and again would make a page that no reader opens.
void Playback::clip(const CClipRegion& region) {
  const int64_t start = out_.GetMemPos();
  output.Clip(region);
  clipBytesLeft_ -= out_.GetMemPos() - start;
  if (clipBytesLeft_ < 0) throw DEDIRO::CDrvException(kTooEntangled);
}

}  // namespace Vidudi::emf
