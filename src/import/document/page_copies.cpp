#include "import/document/page_copies.h"

#include <algorithm>
#include <vector>

#include "document/context.h"
#include "document/state/navigation.h"
#include "objects/page/page.h"

namespace Vidudi {
namespace {

using AwaitedPage = NavigationState::AwaitedPage;

std::vector<AwaitedPage>& placesOf(const Import& importer) {
  return importer.context.doc.navigation->importedPages;
}

bool isThere(const CPDFPage* copy) { return copy && copy->index >= 0; }

// A page that the set does not get is that of an earlier one, as when contents are repeated at the end.
AwaitedPage awaitPage(const Import& importer, int32_t index) {
  if (!hasPageCopies(importer)) return {.index = index};
  const auto earlier = importer.record.latestCopies.find(index);
  return earlier == importer.record.latestCopies.end() ? AwaitedPage() : placesOf(importer)[earlier->second];
}

ImportedSet::Page& pageOfSet(const Import& importer, int32_t index) {
  std::vector<AwaitedPage>& places = placesOf(importer);
  const auto [page, isNew] = importer.map.set.pages.try_emplace(index);
  if (isNew) {
    page->second.place = places.size();
    places.push_back(awaitPage(importer, index));
  }
  return page->second;
}

// From now on the pages that do not come are missing.
void noteFirstCopy(const Import& importer) {
  for (const auto& [index, page] : importer.map.set.pages) placesOf(importer)[page.place] = {};
}

}  // namespace

void notePageCopy(Import& importer, int32_t index, CPDFPage& copy) {
  const auto known = importer.map.set.pages.find(index);
  if (known != importer.map.set.pages.end() && known->second.copy) importer.map.set = {};
  if (!hasPageCopies(importer)) noteFirstCopy(importer);

  std::vector<AwaitedPage>& places = placesOf(importer);
  ImportedSet::Page& page = pageOfSet(importer, index);
  page.copy = &copy;
  places[page.place] = {&copy};
  const auto [latest, isFirst] = importer.record.latestCopies.try_emplace(index, page.place);
  // It may stand in for one that has been deleted.
  if (!isThere(places[latest->second].copy)) places[latest->second] = {&copy};
  latest->second = page.place;
}

void beginNextSet(Import& importer) {
  const auto hasCopy = [](const auto& entry) { return entry.second.copy != nullptr; };
  if (std::ranges::any_of(importer.map.set.pages, hasCopy)) importer.map.set = {};
}

CPDFPage* copyOfPage(const Import& importer, int32_t index) {
  const auto page = importer.map.set.pages.find(index);
  return page != importer.map.set.pages.end() && isThere(page->second.copy) ? page->second.copy : nullptr;
}

bool hasPageCopies(const Import& importer) { return !importer.record.latestCopies.empty(); }

int32_t placeOfPage(Import& importer, int32_t index) {
  const ImportedSet::Page& page = pageOfSet(importer, index);
  return isThere(page.copy) ? page.copy->index
                            : NavigationState::kFirstImported + static_cast<int32_t>(page.place);
}

}  // namespace Vidudi
