// What an input holds beside its pages. The document keeps what it has and takes over the rest. Destinations
// belong to the pages of the current set, also to those that follow, and each copy of a page has its label.
// Failures are thrown.
#pragma once

#include <cstdint>

#include "import/document/import.h"

namespace Vidudi {

// All that the import flags ask for, once for each open input.
void importCatalogObjects(Context& context);
void importCatalog(Import& importer);

// Gives a page that has just come the label that it had in the input, if the document takes those.
void labelPageCopy(Import& importer, int32_t index, const CPDFPage& copy);
// For a whole file that came behind all other pages: its labels join those of earlier files. Where they only
// count the pages, or there are none, the count goes on from the last plain number.
void labelLaterFile(Import& importer, int32_t firstPage);
// Ends every import: actions find their targets, and the document knows what the new fields and pages need.
void finishImport(Import& importer);

// As often as the caller likes. Returns the number of bookmarks in the document.
int32_t importBookmarks(Context& context);

void importDocInfo(Context& context);

}  // namespace Vidudi
