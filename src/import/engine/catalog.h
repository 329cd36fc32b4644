// What an input holds beside its pages. The document keeps what it has and takes over the rest. Destinations
// lead to where the last import has put the pages. Failures are thrown.
#pragma once

#include <cstdint>

#include "import/document/import.h"

namespace Vidudi {

// All that the import flags ask for, once for each open input.
void importCatalogObjects(Context& context);
void importCatalog(Import& importer);

// As often as the caller likes. Returns the number of bookmarks in the document.
int32_t importBookmarks(Context& context);

void importDocInfo(Context& context);

}  // namespace Vidudi
