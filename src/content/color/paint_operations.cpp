// The operations on patterns and shadings.
#include "content/color/patterns.h"
#include "content/color/shadings.h"
#include "document/cpdf.h"

namespace Vidudi {

using DEDIRO::Point;

// The arguments behind the function follow the order of its parameters after the context. Width
// and height have the same type, so an exchange would still compile.
int32_t CPDF::BeginPattern(int32_t patternType, int32_t tilingType, double width, double height) {
  return Guarded("BeginPattern", beginPattern, patternType, tilingType, width, height);
}

int32_t CPDF::EndPattern() { return Guarded("EndPattern", endPattern); }

int32_t CPDF::ApplyPattern(int32_t handle, int32_t colorMode, uint32_t color) {
  return Guarded("ApplyPattern", applyPattern, handle, colorMode, color);
}

int32_t CPDF::CreateStdPattern(int32_t style, double lineWidth, double distance, uint32_t lineColor,
                               uint32_t backColor) {
  // This call has no parameter for the colour kind, so it adds RGB, the form in which the hatch
  // colours are given anyway.
  return Guarded("CreateStdPattern", createStdPattern, style, lineWidth, distance, lineColor, backColor,
                 esDeviceRGB);
}

int32_t CPDF::CreateAxialShading(double startX, double startY, double endX, double endY, double exponent,
                                 uint32_t startColor, uint32_t endColor, bool extendStart, bool extendEnd) {
  // The values go in by position. The two colours share a type, as do the two flags, so their
  // order here decides which end gets which.
  const Gradient gradient = {exponent, startColor, endColor, extendStart, extendEnd};
  return Guarded("CreateAxialShading", createAxialShading, Point{startX, startY}, Point{endX, endY},
                 gradient);
}

int32_t CPDF::CreateRadialShading(double startX, double startY, double startRadius, double endX, double endY,
                                  double endRadius, double exponent, uint32_t startColor, uint32_t endColor,
                                  bool extendStart, bool extendEnd) {
  // Each circle joins a centre and its radius, so that the six numbers arrive as two arguments
  // that cannot be mixed up.
  const Circle start = {{startX, startY}, startRadius}, end = {{endX, endY}, endRadius};
  const Gradient gradient = {exponent, startColor, endColor, extendStart, extendEnd};
  return Guarded("CreateRadialShading", createRadialShading, start, end, gradient);
}

int32_t CPDF::ApplyShading(int32_t handle) { return Guarded("ApplyShading", applyShading, handle); }

}  // namespace Vidudi
