// The first phase of closing a document: fields and annotations that have no picture yet get one.
#pragma once

#include <cstdint>

#include "document/context.h"

namespace Vidudi {

int32_t createAppearances(Context& context);

}  // namespace Vidudi
