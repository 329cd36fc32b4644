// The drawing operations: paths and shapes.
#include "content/writer/content_writer.h"
#include "document/cpdf.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

constexpr int32_t kEvenOdd = 0;

// A little more than a turn, so that the outline overlaps its start.
constexpr double kFullTurn = 360.5;

}  // namespace

int32_t CPDF::MoveTo(double x, double y) {
  return OnPage("MoveTo", [&](CContentWriter& page) { return page.SetCurrentPoint(x, y), 0; });
}

int32_t CPDF::LineTo(double x, double y) {
  return OnPage("LineTo", [&](CContentWriter& page) {
    if (!page.HasStart()) return kNoStart;
    return page.LineTo(x, y), 0;
  });
}

int32_t CPDF::Bezier_1_2_3(double x1, double y1, double x2, double y2, double x3, double y3) {
  return OnPage("Bezier_1_2_3", [&](CContentWriter& page) {
    if (!page.HasStart()) return kNoStart;
    return page.CurveTo(x1, y1, x2, y2, x3, y3), 0;
  });
}

int32_t CPDF::Bezier_1_3(double x1, double y1, double x3, double y3) {
  return OnPage("Bezier_1_3", [&](CContentWriter& page) {
    if (!page.HasStart()) return kNoStart;
    return page.CurveToY(x1, y1, x3, y3), 0;
  });
}

int32_t CPDF::Bezier_2_3(double x2, double y2, double x3, double y3) {
  return OnPage("Bezier_2_3", [&](CContentWriter& page) {
    if (!page.HasStart()) return kNoStart;
    return page.CurveToV(x2, y2, x3, y3), 0;
  });
}

int32_t CPDF::ClosePath(int32_t fillMode) {
  return OnPage("ClosePath", [&](CContentWriter& page) {
    if (fillMode != fmNoFill && !page.HasSegments()) return kNoPath;
    return page.PaintPath(fillMode), 0;
  });
}

int32_t CPDF::StrokePath() {
  return OnPage("StrokePath", [](CContentWriter& page) {
    if (!page.HasSegments()) return kNoPathToStroke;
    return page.Stroke(), 0;
  });
}

int32_t CPDF::ClipPath(int32_t clipMode, int32_t fillMode) {
  return OnPage("ClipPath",
                [&](CContentWriter& page) { return page.Clip(clipMode == kEvenOdd, fillMode), 0; });
}

int32_t CPDF::Rectangle(double x, double y, double width, double height, int32_t fillMode) {
  return OnPage("Rectangle", [&](CContentWriter& page) {
    page.Rectangle(x, y, width, height);
    return page.FillPath(fillMode), 0;
  });
}

int32_t CPDF::Triangle(double x1, double y1, double x2, double y2, double x3, double y3, int32_t fillMode) {
  return OnPage("Triangle", [&](CContentWriter& page) {
    const bool clockwise = doc_->gState.drawDirection == ddClockwise;
    page.SetCurrentPoint(x1, y1);
    page.LineTo(clockwise ? x3 : x2, clockwise ? y3 : y2);
    page.LineTo(clockwise ? x2 : x3, clockwise ? y2 : y3);
    return page.FillPath(fillMode), 0;
  });
}

int32_t CPDF::RoundRect(double x, double y, double width, double height, double radius, int32_t fillMode) {
  return OnPage("RoundRect", [&](CContentWriter& page) {
    if (!(radius > 0) || radius > width / 2 || radius > height / 2) return kInvalidValue;
    // Each corner is one curve between the ends of two sides; its control points lie this far from the corner
    // on the lines of the sides.
    const double k = 0.45 * radius;
    const double right = x + width, top = y + height;
    if (doc_->gState.drawDirection == ddClockwise) {
      page.SetCurrentPoint(right - radius, top);
      page.CurveTo(right - k, top, right, top - k, right, top - radius);
      page.LineTo(right, y + radius);
      page.CurveTo(right, y + k, right - k, y, right - radius, y);
      page.LineTo(x + radius, y);
      page.CurveTo(x + k, y, x, y + k, x, y + radius);
      page.LineTo(x, top - radius);
      page.CurveTo(x, top - k, x + k, top, x + radius, top);
    } else {
      page.SetCurrentPoint(right, top - radius);
      page.CurveTo(right, top - k, right - k, top, right - radius, top);
      page.LineTo(x + radius, top);
      page.CurveTo(x + k, top, x, top - k, x, top - radius);
      page.LineTo(x, y + radius);
      page.CurveTo(x, y + k, x + k, y, x + radius, y);
      page.LineTo(right - radius, y);
      page.CurveTo(right - k, y, right, y + k, right, y + radius);
    }
    return page.FillPath(fillMode), 0;
  });
}

int32_t CPDF::RoundRectEx(double x, double y, double width, double height, double radiusX, double radiusY,
                          int32_t fillMode) {
  return OnPage("RoundRectEx", [&](CContentWriter& page) {
    if (!(radiusX > 0) || !(radiusY > 0) || 2 * radiusX > width || 2 * radiusY > height) return kInvalidValue;
    const bool clockwise = doc_->gState.drawDirection == ddClockwise;
    const bool topDown = doc_->gState.pageCoords == pcTopDown;
    const double left = x + radiusX, right = x + width - radiusX;
    const double upper = topDown ? y + radiusY : y + height - radiusY;
    const double lower = topDown ? y + height - radiusY : y + radiusY;
    const auto corner = [&](double cx, double cy, double start) {
      page.EllipseArc(cx, cy, 2 * radiusX, 2 * radiusY, start, clockwise ? start - 90 : start + 90);
    };
    page.BeginArc();
    if (clockwise) {
      corner(left, upper, 180), corner(right, upper, 90), corner(right, lower, 0), corner(left, lower, -90);
    } else {
      corner(right, upper, 0), corner(left, upper, 90), corner(left, lower, 180), corner(right, lower, 270);
    }
    return page.FillPath(fillMode), 0;
  });
}

int32_t CPDF::Ellipse(double x, double y, double width, double height, int32_t fillMode) {
  return OnPage("Ellipse", [&](CContentWriter& page) {
    page.BeginArc();
    page.EllipseArc(x + width / 2, y + height / 2, width, height, 0, kFullTurn);
    return page.FillPath(fillMode), 0;
  });
}

int32_t CPDF::DrawCircle(double x, double y, double radius, int32_t fillMode) {
  return OnPage("DrawCircle", [&](CContentWriter& page) {
    if (!(radius > 0)) return kBadRadius;
    page.BeginArc();
    page.CircleArc(x, y, radius, 0, kFullTurn);
    return page.FillPath(fillMode), 0;
  });
}

int32_t CPDF::DrawArc(double x, double y, double radius, double startAngle, double endAngle) {
  return OnPage("DrawArc", [&](CContentWriter& page) {
    if (radius == 0) return kInvalidValue;
    return page.CircleArc(x, y, radius, startAngle, endAngle), 0;
  });
}

int32_t CPDF::DrawArcEx(double x, double y, double width, double height, double startAngle, double endAngle) {
  return OnPage("DrawArcEx", [&](CContentWriter& page) {
    if (width == 0 || height == 0) return kInvalidValue;
    return page.EllipseArc(x, y, width, height, startAngle, endAngle), 0;
  });
}

int32_t CPDF::DrawPie(double x, double y, double width, double height, double startAngle, double endAngle,
                      int32_t fillMode) {
  return OnPage("DrawPie", [&](CContentWriter& page) {
    if (!(width > 0) || !(height > 0)) return kInvalidValue;
    page.SetCurrentPoint(x, y);
    page.EllipseArc(x, y, width, height, startAngle, endAngle);
    return page.FillPath(fillMode), 0;
  });
}

int32_t CPDF::DrawChord(double x, double y, double width, double height, double startAngle, double endAngle,
                        int32_t fillMode) {
  return OnPage("DrawChord", [&](CContentWriter& page) {
    page.BeginArc();
    page.EllipseArc(x, y, width, height, startAngle, endAngle);
    return page.FillPath(fillMode), 0;
  });
}

}  // namespace Vidudi
