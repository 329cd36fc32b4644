/*
 * Reads an enhanced metafile, settles its bounds and scale, and plays its records into the content
 * of a page. Loading checks the header and sets bounds_, which CalcScaling measures against and
 * may replace by a view, so a view has to be given before Convert. Convert does not use the
 * results of CalcScaling: its scale comes from the matrix that the caller passes. Failures leave
 * as exceptions, but a picture that shows nothing only gives a warning.
 */
#include "metafile/emf.h"

#include <algorithm>
#include <cmath>

#include "document/context.h"
#include "metafile/records/handlers.h"

namespace Vidudi {

using DEDIRO::CDrvException;
using DEDIRO::Matrix;
using DEDIRO::Point;
using emf::Marks;
using emf::Rect;

namespace {

// The header.
constexpr uint64_t kBoundsAt = 8;  // in pixels
constexpr uint64_t kFrameAt = 24;  // in hundredths of a millimetre
constexpr uint64_t kSignatureAt = 40;
constexpr uint64_t kHandleCountAt = 56;
constexpr uint64_t kDevicePixelsAt = 72;
constexpr uint64_t kDeviceMillimetresAt = 80;
constexpr int64_t kHeaderSize = 100;
constexpr uint32_t kSignature = 0x464D4520;  // " EMF"

constexpr double kFrameUnitsPerInch = 2540;
constexpr double kLeastOverlap = 0.1;  // of a frame with the drawing that it is meant for

// Cuts towards zero, so -2.7 becomes -2. The clamp comes first and makes the later cast to int32_t
// fit.
double whole(double value) { return std::trunc(std::clamp<double>(value, INT32_MIN, INT32_MAX)); }

Point sizeOf(const Rect& r) { return {r.right - r.left, r.bottom - r.top}; }

// The area that two rectangles have in common.
double commonArea(const Rect& drawn, const Rect& bounds) {
  TBounds common = drawn.Normalized();
  common.Intersect(bounds.Normalized());
  return common.HasArea() ? common.Width() * common.Height() : 0;
}

// One direction of a frame that was turned into pixels is moved, or widened, to take in what is drawn.
void takeIn(double& from, double& to, double drawnFrom, double drawnTo) {
  if (drawnFrom <= 0) return;
  if (drawnFrom < from) {
    to += drawnFrom - from;
    from = drawnFrom;
  }
  // A frame of 100 to 200 around a drawing of 80 to 190 was first moved to 80 to 180, and here it
  // becomes 80 to 190. A drawing that ends at one and a half times the frame's end or further does
  // not widen it.
  if (to < drawnTo && drawnTo < whole(to * 1.5)) {
    from = drawnFrom;
    to = drawnTo;
  }
}

}  // namespace

void CEMF::LoadFromFile(const char* path, Extent extent) {
  if (!path || !file_.Open(path, "rb")) throw CDrvException(DEDIRO::kCannotOpenFile);
  const int64_t result = file_.LoadFileMax(extent == Extent::Header ? kHeaderSize : INT64_MAX);
  // A negative result is itself the error code, so it is passed on as it is.
  if (result < 0) throw CDrvException(static_cast<int32_t>(result));
  LoadFromBuffer(file_.Contents());
}

void CEMF::LoadFromBuffer(std::span<const uint8_t> bytes) {
  // The length is checked before any field is read, since the fields are taken at fixed offsets
  // within these 100 bytes.
  if (std::ssize(bytes) < kHeaderSize) throw CDrvException(DEDIRO::kShortBuffer);
  data_ = emf::Record(bytes);
  if (data_.Type() != emf::EMR_HEADER || data_.Word(kSignatureAt) != kSignature)
    throw CDrvException(DEDIRO::kUnknownMetafileFormat);
  bounds_ = CalcBounds();
}

// The header tells the size twice, by the bounds of what is drawn and by the frame that the author meant, and
// writers get either of them wrong.
Rect CEMF::CalcBounds() const {
  const Rect drawn = data_.ReadRect(kBoundsAt);
  const Rect frame = data_.ReadRect(kFrameAt);
  if (settings_.flags & mfUseRclFrame) {
    // A frame edge at 25400 is 10 inches, which at 96 dpi gives pixel 960.
    const auto pixels = [](double length, int32_t dpi) { return whole(length * dpi / kFrameUnitsPerInch); };
    return {pixels(frame.left, settings_.frameDpiX), pixels(frame.top, settings_.frameDpiY),
            pixels(frame.right, settings_.frameDpiX), pixels(frame.bottom, settings_.frameDpiY)};
  }
  if (settings_.flags & mfUseRclBounds) return drawn;
  const Point drawnSize = sizeOf(drawn), frameSize = sizeOf(frame);
  if (drawnSize.x >= whole(frameSize.x * 0.75) && drawnSize.y >= whole(frameSize.y * 0.75)) return drawn;

  const Point device = data_.ReadPoint(kDevicePixelsAt), millimetres = data_.ReadPoint(kDeviceMillimetresAt);
  // Both are divisors below.
  if (millimetres.x == 0 || millimetres.y == 0) return drawn;
  // The frame's size in device pixels: 10000 units are 100 mm, and on a device of 320 mm and 1280
  // pixels they make 400.
  const Point size{whole(frameSize.x / (millimetres.x * 100) * device.x),
                   whole(frameSize.y / (millimetres.y * 100) * device.y)};
  // A difference of one pixel can come from rounding, so the two sizes count as equal and the
  // drawn bounds are kept.
  if (std::abs(drawnSize.x - size.x) <= 1 && std::abs(drawnSize.y - size.y) <= 1) return drawn;

  const auto frameFrom = [&](double left, double top) {
    const Point origin{whole(left), whole(top)};
    return Rect{origin.x, origin.y, whole(origin.x + size.x), whole(origin.y + size.y)};
  };
  Rect bounds = frameFrom(frame.left * 100 / kFrameUnitsPerInch, frame.top * 100 / kFrameUnitsPerInch);
  if (settings_.flags & mfRclFrameEx) return bounds;
  // The same size with its origin at the device's own resolution. A left edge of 2540 lies at 100
  // in the first frame, but at 101 on the device of 1280 pixels and 320 mm.
  const Rect onDevice =
      frameFrom(frame.left * device.x / (millimetres.x * 100), frame.top * device.y / (millimetres.y * 100));
  if (drawn == emf::kNoRect) return onDevice;
  takeIn(bounds.left, bounds.right, drawn.left, drawn.right);
  takeIn(bounds.top, bounds.bottom, drawn.top, drawn.bottom);

  // The origin was taken at 100 pixels to the inch, which misses the drawing of a much finer device.
  if (commonArea(drawn, onDevice) > commonArea(drawn, bounds)) bounds = onDevice;

  // Some writers put the frame at 0 wherever the drawing lies.
  const double smaller = std::min(commonArea(drawn, drawn), commonArea(bounds, bounds));
  // With areas of 10000 and 40000, less than 1000 in common means that the frame missed the
  // drawing, and the drawn bounds win. If either has no area, the test is 0 < 0 and the frame
  // stays.
  return commonArea(drawn, bounds) < kLeastOverlap * smaller ? drawn : bounds;
}

TIntRect CEMF::GetBounds() const {
  const auto integer = [](double value) { return static_cast<int32_t>(whole(value)); };
  return {integer(bounds_.left), integer(bounds_.top), integer(bounds_.right), integer(bounds_.bottom)};
}

void CEMF::CalcScaling(double width, double height, const TIntRect* view) {
  if (view) bounds_ = {1.0 * view->Left, 1.0 * view->Top, 1.0 * view->Right, 1.0 * view->Bottom};
  const Point own = sizeOf(bounds_);
  const auto scaleOf = [](double wanted, double length) {
    // A wanted side of 0, or a picture without length, gives a quotient that is not normal, and
    // the scale falls back to 1.
    const double scale = wanted == -1 ? 1 : std::abs(wanted) / length;
    return std::isnormal(scale) ? scale : 1;
  };
  scale_ = {scaleOf(width, own.x), scaleOf(height, own.y)};
  // For 400 by 300 pixels, a width of 200 and a height of 0 give 0.5 and 1 at first; the height
  // then takes over 0.5, and the size is 200 by 150. The absolute value matters because bounds
  // that run backwards give a negative scale.
  if (width == 0) scale_.x = std::abs(scale_.y);
  if (height == 0) scale_.y = std::abs(scale_.x);
  size_ = {own.x * scale_.x, own.y * scale_.y};
}

void CEMF::Convert(Context& context, CPDFPage& page, const DEDIRO::Matrix& placing) const {
  const Matrix base = settings_.flags & mfFullScale ? placing : Matrix();
  // The lengths that the matrix gives to a unit step along x and along y, whatever its rotation.
  const Point scale{std::hypot(placing.a, placing.b), std::hypot(placing.c, placing.d)};
  const emf::Frame frame{.flags = settings_.flags,
                         .bounds = bounds_,
                         .devicePixels = data_.ReadPoint(kDevicePixelsAt),
                         .deviceMillimetres = data_.ReadPoint(kDeviceMillimetresAt),
                         .handleCount = data_.Half(kHandleCountAt),
                         .base = base,
                         .scale = scale,
                         .sizeScale = settings_.flags & mfFullScale ? Point{1, 1} : scale,
                         .patternDistance = settings_.patternDistance};
  // Playing starts behind the header record, whose own size is the word at 4. The minimum keeps a
  // size beyond the data from starting past its end.
  emf::Playback play(context, frame, data_.From(std::min<uint64_t>(data_.Word(4), data_.Size())), page);

  const bool clips = settings_.flags & mfClipRclBounds;
  if (clips) {
    CClipRegion drawn;
    drawn.SetTransformedRect(data_.ReadRect(kBoundsAt).Normalized(), base);
    page.content.Write("q\n");
    drawn.WriteClipPath(page.content);
  }
  EnumRecords(play);
  // What is still pending comes out first, then the text object and the saved states are closed.
  // All of this must precede the final Q, which ends the q written for the clip.
  play.StrokeDrawingPath();
  play.output.EndText();
  play.output.RestoreAll();
  const Marks marks = play.output.GetMarks();
  if (marks == Marks::OutsidePicture || (marks == Marks::None && play.hasPlusRecords))
    context.Warn(DEDIRO::kMetafileInvisible);
  if (clips) page.content.Write("Q\n");
  DEDIRO::throwIfFailed(page.content.GetError());
}

}  // namespace Vidudi
