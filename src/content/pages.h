// Pages by their numbers, which count from 1.
#pragma once

#include <cstdint>

#include "document/context.h"

namespace Vidudi {

// Makes the page the canvas. Pages are appended until it exists.
int32_t openPage(Context& context, int32_t number);

}  // namespace Vidudi
