// Checks for the numbers of callers. A coordinate may be as large as it likes, since the content writer
// limits what it writes, but it has to be a number.
#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

#include "content/writer/operators.h"
#include "foundation/errors.h"
#include "foundation/math/matrix.h"

namespace Vidudi {

// Throws kNotANumber.
template <typename... Numbers>
void checkNumbers(Numbers... numbers) {
  if ((std::isnan(numbers) || ...)) throw DEDIRO::CDrvException(kNotANumber);
}
inline void checkNumbers(const DEDIRO::Matrix& m) { checkNumbers(m.a, m.b, m.c, m.d, m.e, m.f); }

// For numbers that go into a dictionary, where no content writer limits them.
inline double checkedOperand(double value) {
  checkNumbers(value);
  return std::clamp(value, -kLargestOperand, kLargestOperand);
}

// For the values of the graphics state.
inline float checkedFloat(double value) {
  constexpr double kLargest = std::numeric_limits<float>::max();
  checkNumbers(value);
  return static_cast<float>(std::clamp(value, -kLargest, kLargest));
}

// Throws kInvalidValue for an angle that has no direction.
template <typename... Numbers>
void checkAngles(Numbers... degrees) {
  if (!(std::isfinite(degrees) && ...)) throw DEDIRO::CDrvException(kInvalidValue);
}

}  // namespace Vidudi
