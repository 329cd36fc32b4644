// Matrix: the PDF matrix [a b c d e f]. A point (x, y) becomes (a x + c y + e, b x + d y + f).
#pragma once

#include <cmath>

namespace DEDIRO {

struct Point {
  double x = 0;
  double y = 0;
  bool operator==(const Point&) const = default;
};

struct Matrix {
  double a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;

  Point apply(double x, double y) const { return {a * x + c * y + e, b * x + d * y + f}; }
  // The length of a unit diagonal after the transformation: the factor for line widths and dashes.
  double scale() const { return std::hypot(a + c, b + d) * 0.7071067811865476; }
  // The way back; the identity for a matrix that flattens the plane.
  Matrix inverse() const {
    const double det = a * d - b * c;
    if (det == 0) return {};
    return {d / det, -b / det, -c / det, a / det, (c * f - d * e) / det, (b * e - a * f) / det};
  }
  bool operator==(const Matrix&) const = default;
};

// Applies `first`, then `second`.
constexpr Matrix operator*(const Matrix& first, const Matrix& second) {
  return {first.a * second.a + first.b * second.c,
          first.a * second.b + first.b * second.d,
          first.c * second.a + first.d * second.c,
          first.c * second.b + first.d * second.d,
          first.e * second.a + first.f * second.c + second.e,
          first.e * second.b + first.f * second.d + second.f};
}

}  // namespace DEDIRO
