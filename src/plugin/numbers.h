// Script Integers are as wide as a pointer, the engine's are 32 bits wide.
#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>

namespace plugin {

// Keeps the bits of a value that fits as a signed or an unsigned number (a script writes colours and flags
// either way). A larger one becomes the largest number, for the engine to refuse, never another valid one.
constexpr int32_t toInt32(int64_t value) {
  if (value > std::numeric_limits<uint32_t>::max()) return std::numeric_limits<int32_t>::max();
  return static_cast<int32_t>(std::max<int64_t>(value, std::numeric_limits<int32_t>::min()));
}

// Of a Boolean only the low byte counts.
constexpr bool isTrue(uint32_t word) { return (word & 0xFF) != 0; }

}  // namespace plugin
