// The order of the pages. Whatever names a page by its index follows it: bookmarks, links, go-to actions,
// named destinations and imported objects.
//
// Indexes count from 0 and are those of existing pages. No page may be open.
#pragma once

#include <cstddef>

#include "document/document.h"
#include "document/state/navigation.h"

namespace Vidudi {

void SwapPages(Document& doc, size_t first, size_t second);
// The pages in between move by one place.
void movePage(Document& doc, size_t from, size_t to);
// With the page go its fields and beads, the annotations that no other page lists, the destinations on it,
// and the structure of the document. The page stays in memory, empty and not in use, so that nothing is left
// pointing nowhere.
//
// What names pages by their index follows with followDeletions, once for many pages: a walk over all links
// for each page would take minutes. The guards call it before every operation that may look at a destination.
void deletePage(Document& doc, size_t index);
inline bool hasDeletions(const Document& doc) {
  const NavigationState* navigation = doc.navigation.Find();
  return navigation && navigation->deletions.countBefore > 0;
}
void followDeletions(Document& doc);
// When no more pages can come: destinations find the imported pages that they awaited, or are lost.
void settleAwaitedPages(Document& doc);

}  // namespace Vidudi
