// Objects that leave their list stay in memory, not in use, as long as the document lives: actions, structure
// elements and the importer may still point to them.
#pragma once

#include <iterator>

#include "document/document.h"
#include "document/state/handles.h"

namespace Vidudi {

template <class T>
void retire(Document& doc, OwnedList<T>& list, size_t first, size_t count) {
  for (size_t i = first; i < first + count; ++i) {
    list[i]->ClearInUse();
    doc.objects.push_back(std::move(list[i]));
  }
  const auto begin = std::next(list.begin(), static_cast<ptrdiff_t>(first));
  list.erase(begin, std::next(begin, static_cast<ptrdiff_t>(count)));
}

template <class T>
void retireAll(Document& doc, OwnedList<T>& list) {
  retire(doc, list, 0, list.size());
}

}  // namespace Vidudi
