// The annotations of an input page, the widgets of its form fields among them.
//
// An annotation is rebuilt, not copied: it keeps what its class has members for (objects/annotation), and of
// its appearances the normal one. One that is damaged is reported and costs only itself.
#pragma once

#include "import/document/import.h"

namespace Vidudi {

// Those of a page of the input, for the target page of the import.
void importPageAnnots(Import& importer, const Dict& page);

}  // namespace Vidudi
