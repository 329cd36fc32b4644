// The keys of a name tree must differ: readers that look an entry up would find only one of a name.
#pragma once

#include <span>

#include "foundation/text/text.h"

namespace Vidudi {

// The first of equal names stays, the others become "name (2)", "name (3)" ...
void numberRepeatedNames(std::span<DEDIRO::TDualString* const> names);

}  // namespace Vidudi
