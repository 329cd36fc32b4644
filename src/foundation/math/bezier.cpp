/*
 * Turns a cubic curve into points by adding up differences instead of evaluating a polynomial each
 * time. An Init function stores the end points and the differences for one step, and the matching
 * Next function hands out one point per call while stepsLeft counts down. Stepping changes the
 * stored differences, so a flattener serves one pass and needs a new Init for the next.
 */
#include "foundation/math/bezier.h"

#include <algorithm>
#include <cmath>

namespace DEDIRO {
namespace {

constexpr int32_t kMaxSegments = 65536;  // coordinates of damaged drawings ask for billions

// A cast from a float outside the range of int32_t is undefined, so the value is limited first.
// The fraction is dropped towards zero: 15.6 becomes 15.
int32_t truncated(float value) {
  constexpr float kLimit = 2147483520.0f;  // the largest float below 2^31
  return static_cast<int32_t>(std::clamp(value, -kLimit, kLimit));
}

}  // namespace

void InitBezierFlattener(TBezierFlattener& flattener, double x0, double y0, double x1, double y1, double x2,
                         double y2, double x3, double y3) {
  const double length =
      std::hypot(x1 - x0, y1 - y0) + std::hypot(x2 - x1, y2 - y1) + std::hypot(x3 - x2, y3 - y2);
  const double wanted = length * 0.25;
  // Compared as doubles before the cast, so that a huge length cannot overflow int32_t. A length
  // of 100 gives 25 segments; 10 gives 2.5 and so 2.
  const int32_t segments = wanted >= kMaxSegments ? kMaxSegments
                           : wanted > 2           ? static_cast<int32_t>(wanted)
                                                  : 2;
  InitBezierFlattenerN(flattener, segments, x0, y0, x1, y1, x2, y2, x3, y3);
}

void InitBezierFlattenerN(TBezierFlattener& flattener, int32_t segments, double x0, double y0, double x1,
                          double y1, double x2, double y2, double x3, double y3) {
  flattener.segments = flattener.stepsLeft = std::clamp(segments, 1, kMaxSegments);
  flattener.start = flattener.current = {x0, y0};
  flattener.end = {x3, y3};
  const double h = 1.0 / flattener.segments;
  const double h2 = h * h;
  const double h3 = h2 * h;
  // With p0 to p3 as the control points, the curve is p0 + 3t(p1 - p0) + 3t²a + t³b, and the
  // differences follow for t = h. For x of 0, 1, 2, 3, a and b are 0, and three segments advance x
  // by 1 each.
  const TBezierFlattener::Point a{x0 - 2 * x1 + x2, y0 - 2 * y1 + y2};
  const TBezierFlattener::Point b{3 * (x1 - x2) - x0 + x3, 3 * (y1 - y2) - y0 + y3};
  flattener.first = {3 * h * (x1 - x0) + 3 * h2 * a.x + h3 * b.x,
                     3 * h * (y1 - y0) + 3 * h2 * a.y + h3 * b.y};
  flattener.second = {6 * h2 * a.x + 6 * h3 * b.x, 6 * h2 * a.y + 6 * h3 * b.y};
  flattener.third = {6 * h3 * b.x, 6 * h3 * b.y};
}

int32_t NextBezierPoint(TBezierFlattener& flattener, double& x, double& y) {
  const int32_t step = flattener.stepsLeft--;
  if (step < 0) {
    // Held at -1, so that repeated calls after the end cannot count down to an overflow.
    flattener.stepsLeft = -1;
    return 2;
  }
  TBezierFlattener::Point& point = flattener.current;
  if (step == flattener.segments) {
    point = flattener.start;
  } else if (step == 0) {
    point = flattener.end;
  } else {
    // The order matters: each difference is used for this step before the next higher one updates
    // it.
    point.x += flattener.first.x;
    point.y += flattener.first.y;
    flattener.first.x += flattener.second.x;
    flattener.first.y += flattener.second.y;
    flattener.second.x += flattener.third.x;
    flattener.second.y += flattener.third.y;
  }
  x = point.x;
  y = point.y;
  return step == flattener.segments ? 0 : 1;
}

void InitBezierFlattener4(TBezierFlattener4& flattener, int32_t x0, int32_t y0, int32_t x1, int32_t y1,
                          int32_t x2, int32_t y2, int32_t x3, int32_t y3) {
  // These are the factors of InitBezierFlattenerN for h = 1/4: 3h = 0.75, 3h² = 0.1875, h³ =
  // 0.015625. The second difference stays constant, as no third is kept. For 0, 0, 100, 100 the
  // results are 15.625 and 18.75, so the points after the start begin with 15 and 50.
  const auto differences = [](double p0, double p1, double p2, double p3, float& first, float& second) {
    const double a = p0 - 2 * p1 + p2;
    const double b = 3 * (p1 - p2) - p0 + p3;
    first = static_cast<float>(0.75 * (p1 - p0) + 0.1875 * a + 0.015625 * b);
    second = static_cast<float>(0.375 * a + 0.09375 * b);
  };
  flattener.stepsLeft = 4;
  flattener.startX = x0;
  flattener.startY = y0;
  flattener.endX = x3;
  flattener.endY = y3;
  flattener.x = static_cast<float>(x0);
  flattener.y = static_cast<float>(y0);
  differences(x0, x1, x2, x3, flattener.firstX, flattener.secondX);
  differences(y0, y1, y2, y3, flattener.firstY, flattener.secondY);
}

int32_t NextBezierPoint4(TBezierFlattener4& flattener, int32_t& x, int32_t& y) {
  switch (const int32_t step = flattener.stepsLeft--) {
    case 4:
      x = flattener.startX;
      y = flattener.startY;
      return 0;
    case 3:
    case 2:
    case 1:
      flattener.x += flattener.firstX;
      flattener.y += flattener.firstY;
      flattener.firstX += flattener.secondX;
      flattener.firstY += flattener.secondY;
      x = truncated(flattener.x);
      y = truncated(flattener.y);
      return 1;
    case 0:
      x = flattener.endX;
      y = flattener.endY;
      return 1;
    default:
      flattener.stepsLeft = step;
      return 2;
  }
}

}  // namespace DEDIRO
