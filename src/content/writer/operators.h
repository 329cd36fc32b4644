// Operators with numbers, written without a format text: they make up most of a page.
//
//   writeOperator(out, kPointDecimals, "l\n", x, y);   // "10 20.5 l\n"
#pragma once

#include <algorithm>
#include <cmath>
#include <string_view>

#include "foundation/math/matrix.h"
#include "foundation/stream.h"
#include "foundation/syntax/format.h"

namespace Vidudi {

constexpr int kPointDecimals = 2;
constexpr int kCurveDecimals = 3;
constexpr int kAllDecimals = 5;
constexpr double kSmallestOperand = 0.00001;  // what is much smaller is written as 0
// Readers take a number without decimals as an integer of 32 bits.
constexpr double kLargestOperand = 2147483647;

template <typename... Numbers>
void writeOperator(DEDIRO::CStream& out, int decimals, std::string_view name, Numbers... operands) {
  constexpr size_t kLongestNumber = 32, kLongestName = 8;
  char text[sizeof...(operands) * kLongestNumber + kLongestName];
  char* end = text;
  for (const double operand : {static_cast<double>(operands)...}) {
    end += DEDIRO::RealToStr(end, std::clamp(operand, -kLargestOperand, kLargestOperand), decimals);
    *end++ = ' ';
  }
  end += name.copy(end, kLongestName);
  out.Write(text, end - text);
}

// Readers fail at a matrix that flattens the plane. The smallest one that does not shows as little.
inline DEDIRO::Matrix withAnArea(const DEDIRO::Matrix& m) {
  const auto written = [](double value) { return std::rint(value / kSmallestOperand); };
  if (std::abs(m.a * m.d - m.b * m.c) >= 1) return m;
  if (written(m.a) * written(m.d) != written(m.b) * written(m.c)) return m;
  return {kSmallestOperand, 0, 0, kSmallestOperand, m.e, m.f};
}

// "q" and the matrix of what is drawn up to the "Q".
inline void writeSaveAndMatrix(DEDIRO::CStream& out, const DEDIRO::Matrix& matrix) {
  const DEDIRO::Matrix m = withAnArea(matrix);
  out.Write("q\n");
  writeOperator(out, kAllDecimals, "cm\n", m.a, m.b, m.c, m.d, m.e, m.f);
}

}  // namespace Vidudi
