/*
 * Turns two packed colours and two points or circles into a shading that a handle can later paint.
 * Creation by handle needs an open canvas: points go through the origin matrix, newShading puts a
 * function and a shading into the document's resources, and the handle is the index of the entry
 * just added. createShadingObj skips the canvas check and the mapping, since its points are
 * already those of the content.
 */
#include "content/color/shadings.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

#include "content/canvas.h"
#include "content/color/spaces.h"
#include "content/draw/coordinates.h"
#include "content/numbers.h"
#include "document/state/resources.h"

namespace Vidudi {
namespace {

using DEDIRO::Point;

// The space is checked before anything is created, so a refused one leaves no function behind in
// the resources.
CPDFShading& newShading(Context& context, int32_t type, std::initializer_list<double> coords,
                        const Gradient& gradient) {
  for (const double value : coords) checkNumbers(value);
  checkNumbers(gradient.exponent);
  IPDFColorSpace& space = colorSpaceOf(context, context.doc.gState.fillColor);
  const size_t components = space.GetNumComponents();
  // An indexed colour has one component too, but that is a table position, and blending two
  // positions gives no transition between their colours.
  if ((components != 1 && components != 3 && components != 4) || space.GetKind() == esIndexed) {
    throw DEDIRO::CDrvException(kInvalidBaseColorSpace);
  }
  ResourceState& resources = *context.doc.resources;
  auto& function = createIn<CExponentialFunction>(resources.functions);
  function.domain = {0, 1};
  constexpr double kLargestExponent = 32767;  // readers refuse what is far beyond
  // The sign is dropped and the size capped: -2 becomes 2, and 100000 becomes 32767.
  function.n = static_cast<float>(std::min(std::abs(gradient.exponent), kLargestExponent));
  // At position t a component is c0 + t^n * (c1 - c0): from 0 to 1 with n = 2, it is 0.25 half
  // way.
  function.c0 = UnpackColor(space, gradient.startColor);
  function.c1 = UnpackColor(space, gradient.endColor);

  CPDFShading& shading = createIn<CPDFShading>(resources.shadings);
  shading.CreateResName("SH", context.names);
  shading.shadingType = type;
  shading.colorSpace = &space;
  shading.functions = {&function};
  for (const double value : coords) shading.coords.push_back(checkedOperand(value));
  shading.extendStart = gradient.extendStart;
  shading.extendEnd = gradient.extendEnd;
  return shading;
}

Point onPage(const Context& context, Point point) {
  return originMatrix(context.doc).apply(point.x, point.y);
}

// Right only directly after an addition.
int32_t lastShading(const Context& context) { return nextHandle(context.doc.resources->shadings) - 1; }

}  // namespace

CPDFShading& createShadingObj(Context& context, Point start, Point end, const Gradient& gradient) {
  return newShading(context, stAxial, {start.x, start.y, end.x, end.y}, gradient);
}

int32_t createAxialShading(Context& context, Point start, Point end, const Gradient& gradient) {
  if (!context.doc.canvas) return kNoOpenPage;
  createShadingObj(context, onPage(context, start), onPage(context, end), gradient);
  return lastShading(context);
}

int32_t createRadialShading(Context& context, const Circle& start, const Circle& end,
                            const Gradient& gradient) {
  if (!context.doc.canvas) return kNoOpenPage;
  if (start.radius < 0 || end.radius < 0) return kInvalidValue;
  const Point from = onPage(context, start.center), to = onPage(context, end.center);
  // Only the centres are mapped; the radii go in as given.
  newShading(context, stRadial, {from.x, from.y, start.radius, to.x, to.y, end.radius}, gradient);
  return lastShading(context);
}

int32_t applyShading(Context& context, int32_t handle) {
  CContentWriter& writer = openWriter(context);
  CPDFShading* shading = byHandle(context.doc.resources->shadings, handle);
  if (!shading) {
    context.operation = "ShadHandle";  // this message names the parameter
    return kInvalidHandle;
  }
  writer.PaintShading(*shading);
  return 0;
}

}  // namespace Vidudi
