#include "interactive/navigation/bookmarks.h"

#include "document/document.h"
#include "document/state/navigation.h"

namespace Vidudi {

void deleteBookmark(Document& doc, size_t index) {
  auto& items = doc.navigation->outlines.items;
  const auto deleted = static_cast<int32_t>(index);
  const int32_t heir = items[index]->parent == deleted ? TBookmark::kTopLevel : items[index]->parent;
  items.erase(items.begin() + deleted);
  for (const auto& item : items) {
    if (item->parent == deleted) item->parent = heir;
    if (item->parent > deleted) --item->parent;
  }
}

}  // namespace Vidudi
