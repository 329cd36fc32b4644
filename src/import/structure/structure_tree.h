// The logical structure of a tagged input.
//
// It is taken over whole, after the pages and all that lies on them, and never joins another one. A kid that
// is damaged, or points to what was not imported, is left out. When the top of the tree is damaged the
// document stays without a structure.
#pragma once

#include "import/document/import.h"

namespace Vidudi {

// Does nothing when the document has a structure, or may not have one.
void importStructTreeRoot(Import& importer);

}  // namespace Vidudi
