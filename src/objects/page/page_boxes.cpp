// The boxes of a page and its orientation.
#include <algorithm>
#include <cmath>

#include "objects/page/page.h"

namespace Vidudi {
namespace {

using DEDIRO::Matrix;

constexpr double kSmallestWidth = 1;

double widthOf(const Box& box) { return box[2] - box[0]; }

Box scaled(const Box& box, double sx, double sy) {
  return {box[0] * sx, box[1] * sy, box[2] * sx, box[3] * sy};
}

// From a page that is turned clockwise to the same page upright.
Matrix turnOf(const Box& page, int32_t angle) {
  // The sums keep the margins of a page that does not begin at 0: with an angle of 90,
  // SetOrientation makes {20, 10, 862, 605} of {10, 20, 605, 862}.
  const double across = page[0] + page[2], along = page[1] + page[3];
  // Brings the angle into 0 to 359: -90 becomes 270 and 450 becomes 90. What is no multiple of 90
  // leaves the page upright.
  switch ((angle % 360 + 360) % 360) {
    case 90:
      return {0, 1, -1, 0, across, 0};
    case 180:
      return {-1, 0, 0, -1, across, along};
    case 270:
      return {0, -1, 1, 0, 0, along};
    default:
      return {};
  }
}

}  // namespace

Box shownBox(const Box& mediaBox) {
  constexpr Box kLetterSize = {0, 0, 612, 792};
  return hasArea(mediaBox) ? mediaBox : kLetterSize;
}

Box mappedBox(const Box& box, const Matrix& matrix) {
  // All four corners count, since a turn brings others to the edges; under the identity this
  // merely sorts them.
  Box result = {INFINITY, INFINITY, -INFINITY, -INFINITY};
  for (const double x : {box[0], box[2]}) {
    for (const double y : {box[1], box[3]}) {
      const DEDIRO::Point corner = matrix.apply(x, y);
      result = {std::min(result[0], corner.x), std::min(result[1], corner.y), std::max(result[2], corner.x),
                std::max(result[3], corner.y)};
    }
  }
  return result;
}

// {10, 0, 60, 50} into {100, 0, 200, 100} stretches by 2 and moves by 100 - 2 * 10 = 80 across: 10
// goes to 100 and 60 to 200.
Matrix matrixBetween(const Box& from, const Box& to) {
  const auto [x1, y1, x2, y2] = mappedBox(from, {});
  const auto [left, bottom, right, top] = mappedBox(to, {});
  const double sx = x2 > x1 ? (right - left) / (x2 - x1) : 1;
  const double sy = y2 > y1 ? (top - bottom) / (y2 - y1) : 1;
  return {sx, 0, 0, sy, left - sx * x1, bottom - sy * y1};
}

std::optional<Box> CPDFPage::GetBox(int32_t kind) const {
  switch (kind) {
    case pbArtBox:
      return artBox;
    case pbBleedBox:
      return bleedBox;
    case pbCropBox:
      return widthOf(cropBox) > kSmallestWidth ? std::optional(cropBox) : std::nullopt;
    case pbTrimBox:
      return trimBox;
    case pbMediaBox:
      return mediaBox;
    default:
      return std::nullopt;
  }
}

void CPDFPage::SetBox(int32_t kind, const Box& box) {
  // Corners in reverse order give a negative width and remove the box as well; written as a
  // negation, the test also catches NaN.
  const bool removes = !(widthOf(box) >= kSmallestWidth);
  const auto value = removes ? std::nullopt : std::optional(box);
  if (kind == pbArtBox) artBox = value;
  if (kind == pbBleedBox) bleedBox = value;
  if (kind == pbTrimBox) trimBox = value;
  if (kind == pbCropBox) cropBox = value.value_or(Box{});
  if (kind == pbMediaBox && !removes) mediaBox = box;
}

Box CPDFPage::ClipRectToMediaBox(const Box& box) const {
  return {std::max(box[0], mediaBox[0]), std::max(box[1], mediaBox[1]), std::min(box[2], mediaBox[2]),
          std::min(box[3], mediaBox[3])};
}

void CPDFPage::ClipBoxesToMediaBox() {
  for (const int32_t kind : {pbArtBox, pbBleedBox, pbCropBox, pbTrimBox}) {
    const auto box = GetBox(kind);
    if (!box) continue;
    const Box clipped = ClipRectToMediaBox(*box);
    // SetBox looks at the width alone, so a box without height is emptied here. On a page 595
    // wide, a box from 600 to 700 is clipped to 600 and 595, and its width of -5 removes it.
    SetBox(kind, clipped[3] > clipped[1] ? clipped : Box{});  // nothing is left of a box outside the page
  }
}

void CPDFPage::CopyBoxesScaled(CPDFPage& destination, double sx, double sy) const {
  destination.mediaBox = scaled(mediaBox, sx, sy);
  destination.cropBox = scaled(cropBox, sx, sy);
  if (artBox) destination.artBox = scaled(*artBox, sx, sy);
  if (bleedBox) destination.bleedBox = scaled(*bleedBox, sx, sy);
  if (trimBox) destination.trimBox = scaled(*trimBox, sx, sy);
}

void CPDFPage::mapBoxes(const Matrix& matrix) {
  if (matrix == Matrix()) return;
  mediaBox = mappedBox(mediaBox, matrix);
  if (cropBox != Box{}) cropBox = mappedBox(cropBox, matrix);
  for (auto* box : {&artBox, &bleedBox, &trimBox}) {
    if (*box) *box = mappedBox(**box, matrix);
  }
}

void CPDFPage::SetOrientation(int32_t angle) {
  // Angles count from the upright page, so 90 set twice stays 90. turn_ leads from the turned page
  // to the upright one, hence the inverse for the boxes.
  ResetOrientation();
  turn_ = turnOf(mediaBox, angle);
  mapBoxes(turn_.inverse());
  orientationApplied_ = true;
}

void CPDFPage::ResetOrientation() {
  mapBoxes(turn_);
  turn_ = {};
  orientationApplied_ = false;
}

void CPDFPage::SetRotationMatrix(int32_t angle, double width, double height) {
  const double radians = angle * 0.017453292519943295;
  // The cosine of 90 degrees comes out near 6e-17 instead of 0.
  const auto clean = [](double value) { return std::abs(value) < 0.0001 ? 0.0 : value; };
  const double a = clean(std::cos(radians));
  const double b = clean(std::sin(radians));
  matrix = {a, b, b == 0 ? 0 : -b, a, 0, 0};
  // The turn is about the origin, so the template has to be moved back: 200 by 100 turned by 90
  // reaches from -100 to 0 across, and adding the height of 100 makes it begin at 0.
  switch (angle) {
    case 90:
    case -270:
      matrix.e = height;
      break;
    case 180:
    case -180:
      matrix.e = width;
      matrix.f = height;
      break;
    case 270:
    case -90:
      matrix.f = width;
      break;
    default:
      break;
  }
}

}  // namespace Vidudi
