// Cubic Bezier curves as points, by forward differences. Prepare a flattener, then call NextBezierPoint until
// it returns 2: a curve of n segments gives n + 1 points, its start and its end exactly.
#pragma once

#include <cstdint>

namespace DEDIRO {

struct TBezierFlattener {
  struct Point {
    double x = 0;
    double y = 0;
  };
  int32_t segments = 0;
  int32_t stepsLeft = 0;
  Point start, end, current;
  Point first, second, third;  // the differences
};

// The number of segments follows from the length of the control polygon: one for four units, at least 2.
void InitBezierFlattener(TBezierFlattener& flattener, double x0, double y0, double x1, double y1, double x2,
                         double y2, double x3, double y3);
void InitBezierFlattenerN(TBezierFlattener& flattener, int32_t segments, double x0, double y0, double x1,
                          double y1, double x2, double y2, double x3, double y3);
// 0 with the start point, 1 with each further point, 2 when there is none left.
int32_t NextBezierPoint(TBezierFlattener& flattener, double& x, double& y);

// The coarse form for the outlines of fonts: always four segments, whole coordinates.
struct TBezierFlattener4 {
  int32_t stepsLeft = 0;
  int32_t startX = 0, startY = 0, endX = 0, endY = 0;
  float x = 0, y = 0;
  float firstX = 0, firstY = 0, secondX = 0, secondY = 0;
};

void InitBezierFlattener4(TBezierFlattener4& flattener, int32_t x0, int32_t y0, int32_t x1, int32_t y1,
                          int32_t x2, int32_t y2, int32_t x3, int32_t y3);
int32_t NextBezierPoint4(TBezierFlattener4& flattener, int32_t& x, int32_t& y);

}  // namespace DEDIRO
