// Before a document is written, every widget gets the appearance and the default appearance that it lacks.
// Those that were imported or made by the caller stay.
#pragma once

#include "document/context.h"

namespace Vidudi {

// Throws.
void CreateFormFields(Context& context);

}  // namespace Vidudi
