// Metafiles: what callers pass in and receive.
#pragma once

#include <cstddef>
#include <cstdint>

#include "public/constants.h"
#include "public/records/common.h"

namespace Vidudi {}  // namespace Vidudi
