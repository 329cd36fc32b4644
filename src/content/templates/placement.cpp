#include "content/templates/placement.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "content/canvas.h"
#include "content/draw/coordinates.h"
#include "content/numbers.h"
#include "content/templates/templates.h"
#include "document/state/resources.h"

namespace Vidudi {
namespace {

using DEDIRO::Matrix;
using DEDIRO::Point;

Point sizeOf(const Box& box) { return {box[2] - box[0], box[3] - box[1]}; }

double factorFor(double wanted, double own) {
  if (wanted == -1) return wanted;  // mirrored at its own size
  return std::abs(own) < kSmallestOperand ? 1 : wanted / own;
}

Point scaleFor(double width, double height, Point size) {
  if (width == 0 && height == 0) return {1, 1};
  const double sx = factorFor(width, size.x), sy = factorFor(height, size.y);
  return {width == 0 ? std::abs(sy) : sx, height == 0 ? std::abs(sx) : sy};
}

// From a drawing of this size to the caller's coordinates. A mirrored one covers the same area.
Matrix placingMatrix(const Context& context, const Placement& at, Point size) {
  const Point scale = scaleFor(at.width, at.height, size);
  const double x = scale.x < 0 ? at.x - size.x * scale.x : at.x;
  const double y = scale.y < 0 ? at.y - size.y * scale.y : at.y;
  if (context.doc.gState.pageCoords == pcTopDown) return {scale.x, 0, 0, -scale.y, x, y + size.y * scale.y};
  return {scale.x, 0, 0, scale.y, x, y};
}

// Turns the box clockwise and brings its lower left corner to the origin.
Matrix uprightMatrix(const Box& box, int32_t angle) {
  const Point origin = angle == 90    ? Point{-box[1], box[2]}
                       : angle == 180 ? Point{box[2], box[3]}
                       : angle == 270 ? Point{box[3], -box[0]}
                                      : Point{-box[0], -box[1]};
  return rotationMatrix(-angle, origin);
}

CContentWriter& writerFor(Context& context, const CPDFPage& form, const Placement& at = {}) {
  CContentWriter& writer = openWriter(context);
  if (containsCanvas(form, *context.doc.canvas)) throw DEDIRO::CDrvException(kSameTemplate);
  checkNumbers(at.x, at.y, at.width, at.height);
  return writer;
}

}  // namespace

int32_t placeTemplate(Context& context, CPDFPage& form, const Placement& placement) {
  CContentWriter& writer = writerFor(context, form, placement);
  writer.PlaceTemplate(placingMatrix(context, placement, sizeOf(form.mediaBox)), form);
  return 0;
}

int32_t placeTemplateEx(Context& context, CPDFPage& form, const Placement& placement) {
  CContentWriter& writer = writerFor(context, form, placement);
  const bool isCropped = sizeOf(form.cropBox).x > 1;
  const Box& box = isCropped ? form.cropBox : form.mediaBox;
  const int32_t angle = (form.rotate % 360 + 360) % 360;
  const double unit = form.userUnit;
  Point size = {sizeOf(box).x * unit, sizeOf(box).y * unit};
  if (angle % 180 != 0) std::swap(size.x, size.y);
  const Matrix matrix =
      uprightMatrix(box, angle) * Matrix{unit, 0, 0, unit, 0, 0} * placingMatrix(context, placement, size);
  writer.PlaceTemplate(matrix, form, isCropped ? &box : nullptr);
  return 0;
}

int32_t placeTemplateScaled(Context& context, CPDFPage& form, const Placement& placement) {
  CContentWriter& writer = writerFor(context, form, placement);
  const Point scale = scaleFor(placement.width, placement.height, sizeOf(form.mediaBox));
  Point origin = originMatrix(context.doc).apply(placement.x, placement.y);
  if (context.doc.gState.pageCoords == pcTopDown) origin.y -= scale.y * form.mediaBox[3];
  writer.PlaceTemplateOnPage({scale.x, 0, 0, scale.y, origin.x, origin.y}, form);
  return 0;
}

// The shift of the page matrix is taken back through the rest of it.
int32_t placeTemplByMatrix(Context& context, CPDFPage& form) {
  CContentWriter& writer = writerFor(context, form);
  const Matrix& m = writer.GetPageMatrix();
  const double determinant = m.a * m.d - m.b * m.c;
  if (determinant == 0) return kInvalidValue;
  const Point shift = {(m.d * m.e - m.c * m.f) / determinant, (m.a * m.f - m.b * m.e) / determinant};
  writer.PlaceTemplateOnPage({m.a, m.b, m.c, m.d, shift.x, shift.y}, form);
  return 0;
}

void addAutoTemplate(Context& context, CPDFPage& form, const Placement& at) {
  checkNumbers(at.x, at.y, at.width, at.height);
  auto& entries = context.doc.resources->autoTemplates;
  if (std::ranges::count(entries, &form, &TAutoTemplate::form) > 0) return;
  entries.push_back({&form, at.x, at.y, at.width, at.height});
}

int32_t placeAutoTemplates(Context& context) {
  const ResourceState& resources = *context.doc.resources;
  int32_t& pageCoords = context.doc.gState.pageCoords;
  const int32_t present = std::exchange(pageCoords, resources.autoTemplateCoords.value_or(pageCoords));
  int32_t code = 0;
  for (const auto& [form, x, y, width, height] : resources.autoTemplates) {
    if (code == 0) code = placeTemplateScaled(context, *form, {x, y, width, height});
  }
  pageCoords = present;
  return code;
}

}  // namespace Vidudi
