/*
 * Keeps the caller's transformation in the graphics state and has the page matrix made anew
 * whenever the mode, the box or the transformation changes. Translating, rotating and skewing
 * build one step matrix and go through transform; scaling and setMatrix multiply by themselves and
 * share setBaseMatrix. Matrices act from left to right, so a factor in front is applied to the
 * caller's points first. Turning the page changes the stored matrix and those of the saved states
 * together.
 */
#include "content/draw/coordinates.h"

#include <cmath>
#include <numbers>

#include "content/canvas.h"
#include "content/numbers.h"

namespace Vidudi {
namespace {

using DEDIRO::Matrix;
using DEDIRO::Point;

constexpr double kDegree = std::numbers::pi / 180;

// The box at whose corners the caller's coordinates begin.
Box coordinateBox(const Document& doc) {
  const Box& media = doc.canvas ? doc.canvas->mediaBox : doc.pageFormat;
  const Box& crop = doc.canvas ? doc.canvas->cropBox : doc.cropBox;
  if (!doc.useVisibleCoords) return {0, 0, media[2], media[3]};
  // A crop box no higher than 1 counts as not set, so {0, 0, 0, 0} gives the media box.
  return crop[3] - crop[1] > 1 ? crop : media;
}

bool keepsMode(const Context& context) { return context.doc.gState.flags & gfRealTopDownCoords; }

// A transformation that cannot be calculated with would spoil all that follows.
const Matrix& checked(const Matrix& m) {
  // One sum tests all six values, because an infinity or NaN in any of them leaves it not finite.
  if (!std::isfinite(m.a + m.b + m.c + m.d + m.e + m.f)) throw DEDIRO::CDrvException(kNotANumber);
  return m;
}

// The check throws before the assignment, so a bad matrix leaves the old one in place.
int32_t setBaseMatrix(Context& context, const Matrix& matrix) {
  context.doc.gState.matrix = checked(matrix);
  return setPageCoords(context, pcBottomUp);
}

// The translation of the step is the new origin, in the caller's coordinates.
int32_t transform(Context& context, Matrix step) {
  CContentWriter& writer = openWriter(context);
  if (keepsMode(context)) {
    writer.SetPageMatrix(checked(step * writer.GetPageMatrix()));
    return 0;
  }
  // The new origin is turned into bottom-up page coordinates while the old mode still holds. On a
  // box of {0, 0, 600, 800}, a top-down (10, 20) becomes (10, 780).
  const Point origin = originMatrix(context.doc).apply(step.e, step.f);
  step.e = origin.x;
  step.f = origin.y;
  // The bottom-up coordinates that follow add the corner of the box once more.
  const Box box = coordinateBox(context.doc);
  return setBaseMatrix(context, Matrix{.e = -box[0], .f = -box[1]} * step * context.doc.gState.matrix);
}

// The coordinates turn with the page, also those that a saved state brings back.
void turnCoordinates(Document& doc, const Matrix& change) {
  doc.gState.matrix = change * doc.gState.matrix;
  // The list holds the states of the whole document, and the canvas counts its own at the end of
  // it. With 5 in the list and a count of 2, only entries 4 and 3 are turned.
  for (uint32_t i = 1; i <= doc.canvas->savedStates; ++i) {
    Matrix& saved = doc.savedStates[doc.savedStates.size() - i].state.matrix;
    saved = change * saved;
  }
}

}  // namespace

Matrix originMatrix(const Document& doc) {
  const Box box = coordinateBox(doc);
  // With a box from 30 to 250 in height, a top-down y of 0 lands on 250 and a bottom-up one on 30.
  if (doc.gState.pageCoords == pcTopDown) return {1, 0, 0, -1, box[0], box[3]};
  return {1, 0, 0, 1, box[0], box[1]};
}

double topDownHeight(const Document& doc) {
  const Box box = coordinateBox(doc);
  return box[3] - box[1];
}

Matrix rotationMatrix(double degrees, Point origin) {
  // The cosine of 90 degrees comes out as about 6e-17 and has to be 0. The limit also swallows
  // tiny turns: 0.005 degrees has a sine of about 0.000087 and does not rotate.
  const auto snapped = [](double value) { return std::abs(value) < 0.0001 ? 0 : value; };
  const double sine = snapped(std::sin(degrees * kDegree)), cosine = snapped(std::cos(degrees * kDegree));
  return {cosine, sine, -sine, cosine, origin.x, origin.y};
}

int32_t setPageCoords(Context& context, int32_t mode) {
  if (mode != pcBottomUp && mode != pcTopDown) return kUnknownConstant;
  context.doc.gState.pageCoords = mode;
  context.doc.gState.fontOrigin = mode == pcTopDown ? orTopLeft : orDownLeft;
  UpdatePageMatrix(context);
  return 0;
}

void setUseVisibleCoords(Context& context, bool use) {
  // Settings and document both take the value here, whereas setOrientationEx switches it on for
  // the document only.
  context.settings.useVisibleCoords = use;
  context.doc.useVisibleCoords = use;
  UpdatePageMatrix(context);
}

int32_t translateCoords(Context& context, double x, double y) { return transform(context, {.e = x, .f = y}); }

int32_t rotateCoords(Context& context, double angle, double x, double y) {
  checkAngles(angle);
  return transform(context, rotationMatrix(angle, {x, y}));
}

// The scale comes last, so that it also moves an origin that was set before.
int32_t scaleCoords(Context& context, double sx, double sy) {
  CContentWriter& writer = openWriter(context);
  if (sx == 0 || sy == 0) return kInvalidValue;
  const Matrix scale = {.a = sx, .d = sy};
  // With an origin at (100, 50), a scale of 2 moves it to (200, 100).
  if (!keepsMode(context)) return setBaseMatrix(context, context.doc.gState.matrix * scale);
  writer.SetPageMatrix(checked(writer.GetPageMatrix() * scale));
  return 0;
}

int32_t skewCoords(Context& context, double alpha, double beta, double x, double y) {
  if (!context.doc.canvas) return kNoOpenPage;
  checkAngles(alpha, beta);
  const auto isRightAngle = [](double angle) {
    return angle != 0 && std::abs(angle) <= 360 && std::fmod(angle, 90) == 0;
  };
  // The tangent of 90 degrees is a huge but finite number in floating point, which checked would
  // let through. Other multiples such as 180 are refused too; 0 is allowed.
  if (isRightAngle(alpha) || isRightAngle(beta)) return kInvalidValue;
  const double unit = context.doc.gState.pageCoords == pcTopDown ? -kDegree : kDegree;
  return transform(context, {1, std::tan(alpha * unit), std::tan(beta * unit), 1, x, y});
}

int32_t setMatrix(Context& context, const Matrix& matrix) {
  // The flag gfRealTopDownCoords makes no difference here: the matrix goes into the state and
  // bottom-up coordinates follow.
  if (!context.doc.canvas) return kNoOpenPage;
  return setBaseMatrix(context, matrix * context.doc.gState.matrix);
}

int32_t setOrientationEx(Context& context, int32_t degrees) {
  if (degrees % 90 != 0) return kBadOrientation;
  Document& doc = context.doc;
  if (!doc.canvas) return kNoOpenPage;
  CPDFPage& page = *doc.canvas;
  // Has to be read before SetOrientation changes it. Its inverse takes the old turn out before the
  // new one goes in, so a second call replaces the first and does not add to it.
  const Matrix before = page.GetTurn();
  page.SetOrientation(degrees);
  // The sign stays: 450 gives 90, and -90 remains -90.
  page.rotate = degrees % 360;
  turnCoordinates(doc, page.GetTurn() * before.inverse());
  doc.useVisibleCoords = true;
  UpdatePageMatrix(context);
  return 0;
}

// Needs an open canvas, which is not checked here. The use of visible coordinates stays as it is.
void resetOrientation(Context& context) {
  CPDFPage& page = *context.doc.canvas;
  const Matrix before = page.GetTurn();
  page.ResetOrientation();
  turnCoordinates(context.doc, before.inverse());
  UpdatePageMatrix(context);
}

}  // namespace Vidudi
