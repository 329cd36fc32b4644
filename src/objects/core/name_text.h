// PDF names that callers give and receive, such as those of check box states and document properties.
#pragma once

#include "objects/core/pdf_name.h"

namespace Vidudi {

// Whether both are written the same: a name from a file is held in other bytes than one that a caller gave.
bool isSameName(const TPDFName& a, const TPDFName& b);

// A name from a file as a caller would have given it (foundation/text/caller_text.h). It is written as
// before.
TPDFName asCallerName(const TPDFName& name);

}  // namespace Vidudi
