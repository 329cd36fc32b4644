// Pages by their numbers, which count from 1.
#pragma once

#include <cstdint>

#include "document/context.h"

namespace Vidudi {

// In points, some 176 metres. Readers fail to set up a page that is much longer.
constexpr double kLongestPageSide = 500'000;

// Makes the page the canvas. Pages are appended until it exists.
[[nodiscard]] int32_t openPage(Context& context, int32_t number);

}  // namespace Vidudi
