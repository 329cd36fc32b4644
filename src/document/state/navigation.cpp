#include "document/state/navigation.h"

#include "objects/page/page.h"

namespace Vidudi {

int32_t NavigationState::IndexOf(int32_t page) const {
  const int64_t place = int64_t{page} - kFirstImported;
  if (place < 0 || place >= std::ssize(importedPages)) return page;
  const auto& [copy, index] = importedPages[static_cast<size_t>(place)];
  if (!copy) return IndexOf(index);
  return copy->index >= 0 ? copy->index : CPDFDestination::kLostPage;
}

}  // namespace Vidudi
