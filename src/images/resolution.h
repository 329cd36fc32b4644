// BMP and PNG files tell their resolution in dots per metre, callers in dots per inch.
#pragma once

#include <algorithm>
#include <cstdint>

namespace DEDIRO {

constexpr double kInchesPerMetre = 39.37008;

// Half a dot is added for those who cut to whole ones; a file that tells nothing gives 0.5.
inline float toDotsPerInch(float perMetre) { return perMetre / static_cast<float>(kInchesPerMetre) + 0.5f; }

// What ReadResolution answers: below 72 nothing was meant.
inline uint32_t toldDots(float perInch) { return perInch < 72 ? 0 : static_cast<uint32_t>(perInch); }

// Files hold a signed number.
inline uint32_t toDotsPerMetre(uint32_t perInch) {
  return static_cast<uint32_t>(std::min(perInch * kInchesPerMetre + 0.5, 2147483647.0));
}

}  // namespace DEDIRO
