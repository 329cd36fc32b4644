/*
 * Passes the path and shape calls of CPDF on to the free functions of the same names, through
 * Guarded. A path is built with MoveTo, then lines, curves or arcs, and ended by ClosePath,
 * StrokePath or ClipPath; shapes that take a fill mode end their own path. Reading and replacing
 * the raw content of the canvas is done here itself.
 */
#include <span>
#include <utility>

#include "content/canvas.h"
#include "content/draw/paths.h"
#include "document/cpdf.h"

namespace Vidudi {

int32_t CPDF::MoveTo(double x, double y) { return Guarded("MoveTo", moveTo, x, y); }

int32_t CPDF::LineTo(double x, double y) { return Guarded("LineTo", lineTo, x, y); }

int32_t CPDF::Bezier_1_2_3(double x1, double y1, double x2, double y2, double x3, double y3) {
  return Guarded("Bezier_1_2_3", bezier_1_2_3, x1, y1, x2, y2, x3, y3);
}

// The digits in the name tell which points are given: the missing second control point falls on
// the end point.
int32_t CPDF::Bezier_1_3(double x1, double y1, double x3, double y3) {
  return Guarded("Bezier_1_3", bezier_1_3, x1, y1, x3, y3);
}

// Here the first control point is missing, and the current point stands in for it.
int32_t CPDF::Bezier_2_3(double x2, double y2, double x3, double y3) {
  return Guarded("Bezier_2_3", bezier_2_3, x2, y2, x3, y3);
}

int32_t CPDF::ClosePath(int32_t fillMode) { return Guarded("ClosePath", closePath, fillMode); }

int32_t CPDF::StrokePath() { return Guarded("StrokePath", strokePath); }

int32_t CPDF::ClipPath(int32_t clipMode, int32_t fillMode) {
  return Guarded("ClipPath", clipPath, clipMode, fillMode);
}

int32_t CPDF::Rectangle(double x, double y, double width, double height, int32_t fillMode) {
  return Guarded("Rectangle", rectangle, x, y, width, height, fillMode);
}

int32_t CPDF::Triangle(double x1, double y1, double x2, double y2, double x3, double y3, int32_t fillMode) {
  return Guarded("Triangle", triangle, x1, y1, x2, y2, x3, y3, fillMode);
}

int32_t CPDF::RoundRect(double x, double y, double width, double height, double radius, int32_t fillMode) {
  return Guarded("RoundRect", roundRect, x, y, width, height, radius, fillMode);
}

int32_t CPDF::RoundRectEx(double x, double y, double width, double height, double radiusX, double radiusY,
                          int32_t fillMode) {
  return Guarded("RoundRectEx", roundRectEx, x, y, width, height, radiusX, radiusY, fillMode);
}

// The point is a corner of the surrounding box, whereas circles, arcs, pies and chords take their
// centre.
int32_t CPDF::Ellipse(double x, double y, double width, double height, int32_t fillMode) {
  return Guarded("Ellipse", ellipse, x, y, width, height, fillMode);
}

int32_t CPDF::DrawCircle(double x, double y, double radius, int32_t fillMode) {
  return Guarded("DrawCircle", drawCircle, x, y, radius, fillMode);
}

// Without a fill mode: the arc only extends the path, and a later call has to paint it.
int32_t CPDF::DrawArc(double x, double y, double radius, double startAngle, double endAngle) {
  return Guarded("DrawArc", drawArc, x, y, radius, startAngle, endAngle);
}

int32_t CPDF::DrawArcEx(double x, double y, double width, double height, double startAngle, double endAngle) {
  return Guarded("DrawArcEx", drawArcEx, x, y, width, height, startAngle, endAngle);
}

int32_t CPDF::DrawPie(double x, double y, double width, double height, double startAngle, double endAngle,
                      int32_t fillMode) {
  return Guarded("DrawPie", drawPie, x, y, width, height, startAngle, endAngle, fillMode);
}

int32_t CPDF::DrawChord(double x, double y, double width, double height, double startAngle, double endAngle,
                        int32_t fillMode) {
  return Guarded("DrawChord", drawChord, x, y, width, height, startAngle, endAngle, fillMode);
}

int32_t CPDF::GetContent(const char** content) {
  return Guarded("GetContent", [&](Context& context) {
    CContentWriter& writer = openWriter(context);
    // Tested after openWriter, so a missing canvas is reported before a null pointer.
    if (!content) return kNullPointer;
    writer.Flush();  // or text would be lost to a caller who changes the content and sets it again
    const auto bytes = context.doc.canvas->content.Contents();
    // The length is also the return value, where negative numbers mean errors, so more than
    // 2147483647 bytes cannot be reported. The caller's pointer is then left as it was.
    if (!std::in_range<int32_t>(bytes.size())) return kOutOfMemory;
    *content = reinterpret_cast<const char*>(bytes.data());
    return static_cast<int32_t>(bytes.size());
  });
}

int32_t CPDF::SetContent(const char* content, size_t size) {
  return Guarded("SetContent", [&](Context& context) {
    CPDFPage& page = currentCanvas(context);
    // Null with a size of 0 is allowed and replaces the content with nothing.
    if (!content && size > 0) return kShortBuffer;
    return replaceContent(context, page, {reinterpret_cast<const uint8_t*>(content), size});
  });
}

}  // namespace Vidudi
