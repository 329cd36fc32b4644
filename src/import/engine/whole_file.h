// Merging: all pages of the open input, its articles and what its catalogue holds.
#pragma once

#include <cstdint>

#include "document/context.h"

namespace Vidudi {

// The first page goes to the page `destPage` of the document, counted from 1; pages are appended as needed.
// Returns the number of the last page written, or throws. A page that cannot be imported is reported and
// stays empty (TImportFileRec::lastError). The caller's progress callback may end the import early.
int32_t importPDFFile(Context& context, uint32_t destPage, double scaleX, double scaleY);

}  // namespace Vidudi
