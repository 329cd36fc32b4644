// Paths and shapes on the open canvas, in the caller's coordinates. Fill modes are the fm constants, angles
// degrees. Each gives 0 or a negative code, and throws without a canvas.
#pragma once

#include "document/context.h"

namespace Vidudi {

// A path begins here: lineTo and the bezier calls go on from the point where the call before them
// ended, and PDF has no such current point until one is set. closePath, strokePath or clipPath
// then finish what was built. The shapes from rectangle on get their outline as arguments instead.
[[nodiscard]] int32_t moveTo(Context& context, double x, double y);
[[nodiscard]] int32_t lineTo(Context& context, double x, double y);
[[nodiscard]] int32_t bezier_1_2_3(Context& context, double x1, double y1, double x2, double y2, double x3,
                                   double y3);
// Takes no second control point. In PDF's short form of the curve, "y", the end point x3, y3
// stands in for it.
[[nodiscard]] int32_t bezier_1_3(Context& context, double x1, double y1, double x3, double y3);
// Takes no first control point. In PDF's short form "v" the current point stands in for it, so the
// curve depends on the call before.
[[nodiscard]] int32_t bezier_2_3(Context& context, double x2, double y2, double x3, double y3);
[[nodiscard]] int32_t closePath(Context& context, int32_t fillMode);
[[nodiscard]] int32_t strokePath(Context& context);
[[nodiscard]] int32_t clipPath(Context& context, int32_t clipMode, int32_t fillMode);
[[nodiscard]] int32_t rectangle(Context& context, double x, double y, double width, double height,
                                int32_t fillMode);
[[nodiscard]] int32_t triangle(Context& context, double x1, double y1, double x2, double y2, double x3,
                               double y3, int32_t fillMode);
[[nodiscard]] int32_t roundRect(Context& context, double x, double y, double width, double height,
                                double radius, int32_t fillMode);
[[nodiscard]] int32_t roundRectEx(Context& context, double x, double y, double width, double height,
                                  double radiusX, double radiusY, int32_t fillMode);
[[nodiscard]] int32_t ellipse(Context& context, double x, double y, double width, double height,
                              int32_t fillMode);
[[nodiscard]] int32_t drawCircle(Context& context, double x, double y, double radius, int32_t fillMode);
// An arc is an open curve and has no fill mode, while drawPie and drawChord, which bound an area,
// take one.
[[nodiscard]] int32_t drawArc(Context& context, double x, double y, double radius, double startAngle,
                              double endAngle);
[[nodiscard]] int32_t drawArcEx(Context& context, double x, double y, double width, double height,
                                double startAngle, double endAngle);
[[nodiscard]] int32_t drawPie(Context& context, double x, double y, double width, double height,
                              double startAngle, double endAngle, int32_t fillMode);
[[nodiscard]] int32_t drawChord(Context& context, double x, double y, double width, double height,
                                double startAngle, double endAngle, int32_t fillMode);

}  // namespace Vidudi
