// Where the pages of an input stand in the document. Whatever names a page of the input finds it here:
// destinations, bookmarks, labels, tags.
//
// Pages are counted from 0. A destination may be read before its page comes, and calls it by a number that
// NavigationState resolves. Until the set of the destination gets the page, the latest copy stands in for it,
// or the first that comes.
//
// Where a set has several copies of a page, its pages lead to the latest and bookmarks to the first that is
// there. When that is deleted, what has been read leads nowhere. Only those who awaited the page go to the
// copy that replaces it in the set.
#pragma once

#include <cstdint>

#include "import/document/import.h"

namespace Vidudi {

// The page of the document holds this one. What is read next belongs to its set.
void notePageCopy(Import& importer, int32_t index, CPDFPage& copy);
// The page has become a template. Callers place it on the page of its number, so what leads there stays
// right.
void notePageTemplate(const Import& importer, int32_t index);
// The whole file comes now, as a set of its own.
void beginNextSet(Import& importer);
// What is read next belongs to no page.
void enterCurrentSet(TImportFileRec& record);
// Runs a reader for the current set, and for the pages that came again inside it.
void forOpenSets(Import& importer, void (*read)(Import&));

// In the set to which the reader belongs. Null for a page that has not come, or has been deleted.
CPDFPage* copyOfPage(const Import& importer, int32_t index);
// Whether the document has, or had, any page of the input. Until then callers may count on their own pages.
bool hasPageCopies(const Import& importer);

// What destinations call the page.
int32_t placeOfPage(Import& importer, int32_t index);

}  // namespace Vidudi
