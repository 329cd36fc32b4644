// Metafiles: what callers pass in and receive.
#pragma once

#include <cstddef>
#include <cstdint>

#include "public/constants.h"
#include "public/records/common.h"

namespace Vidudi {

// In the pixels of a metafile; y grows downwards.
struct TIntRect {
  int32_t Left, Top, Right, Bottom;
};

}  // namespace Vidudi
