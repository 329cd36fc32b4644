// The numbers between the strings of a TJ array, in thousandths of the font size. Positive ones move back.
#pragma once

#include <cstdint>

#include "foundation/stream.h"
#include "foundation/syntax/format.h"

namespace DRV_FONT {

// Ends the open string and begins the next one. With "[" as `end` it begins the array.
inline void writeGap(DEDIRO::CStream& out, double thousandths, int32_t decimals = 0, char end = ')') {
  constexpr size_t kLongestNumber = 32;
  char text[kLongestNumber + 2] = {end};
  int32_t length = 1 + DEDIRO::RealToStr(text + 1, thousandths, decimals);
  text[length++] = '(';
  out.Write(text, length);
}

}  // namespace DRV_FONT
