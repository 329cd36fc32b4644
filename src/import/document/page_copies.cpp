#include "import/document/page_copies.h"

#include <algorithm>
#include <memory>
#include <unordered_map>
#include <utility>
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

size_t addPlace(const Import& importer, const AwaitedPage& page) {
  placesOf(importer).push_back(page);
  return placesOf(importer).size() - 1;
}

int32_t numberOfPlace(size_t place) { return NavigationState::kFirstImported + static_cast<int32_t>(place); }

bool isThere(const CPDFPage* copy) { return copy && copy->index >= 0; }

// Or had it, before it was deleted.
bool hasPage(const ImportedSet& set, int32_t index) {
  const auto page = set.pages.find(index);
  return page != set.pages.end() && page->second.copy;
}

// The latest copy of all sets. Before there is one, the first that comes.
size_t latestPlace(const Import& importer, int32_t index) {
  const auto [latest, isNew] = importer.record.copies.latest.try_emplace(index);
  const bool isMissing = hasPageCopies(importer) && !importer.record.copies.templates.contains(index);
  if (isNew) latest->second = addPlace(importer, {.index = isMissing ? CPDFDestination::kLostPage : index});
  return latest->second;
}

// Until the set gets the page another copy stands in for it: that of the set around it, or the latest, as
// when contents are repeated at the end.
ImportedSet::Page& pageOfSet(const Import& importer, ImportedSet& set, int32_t index) {
  const auto known = set.pages.find(index);
  if (known != set.pages.end()) return known->second;
  const size_t other = set.outer && !hasPage(*set.outer, index) ? pageOfSet(importer, *set.outer, index).place
                                                                : latestPlace(importer, index);
  const size_t place = addPlace(importer, {.index = numberOfPlace(other)});
  return set.pages.emplace(index, ImportedSet::Page{.place = place}).first->second;
}

// From now on the pages that do not come are missing.
void noteFirstCopy(const Import& importer) {
  for (const auto& [index, place] : importer.record.copies.latest) {
    if (!importer.record.copies.templates.contains(index)) placesOf(importer)[place] = {};
  }
}

// How many widgets the fields of the input have. One may lie on every page, so its list is read once.
struct WidgetCounts {
  std::unordered_map<const void*, size_t> byField;
};

// Whether one of its fields has widgets on other pages as well.
bool sharesField(Import& importer, int32_t index) {
  std::unordered_map<const void*, size_t> here;
  auto& counts = importer.State<WidgetCounts>().byField;
  for (const Value& value : importer.file.GetPage(static_cast<uint32_t>(index)).object["/Annots"].AsArray()) {
    if (!value["/Subtype"].IsName("/Widget") || !value["/T"].String().empty()) continue;
    const Value field = value["/Parent"];
    ++here[field.Identity()];
    const auto [count, isNew] = counts.try_emplace(field.Identity());
    if (isNew) count->second = field["/Kids"].AsArray().size();
  }
  return std::ranges::any_of(here, [&](const auto& field) { return field.second < counts[field.first]; });
}

// The set that gets the page.
std::shared_ptr<ImportedSet> setFor(Import& importer, int32_t index) {
  std::shared_ptr<ImportedSet>& set = importer.record.copies.set;
  std::shared_ptr<ImportedSet>& repeated = importer.record.copies.repeated;
  const bool comesAgain = hasPage(*set, index);
  const bool isFirst = comesAgain && set->first == index;
  const bool isTied = !isFirst && (comesAgain || repeated) && sharesField(importer, index);
  if (!comesAgain && (!repeated || isTied)) return set;

  if (!repeated || isFirst || hasPage(*repeated, index)) repeated = std::make_shared<ImportedSet>();
  repeated->outer = set;
  if (!isFirst && !isTied) return repeated;
  // The next set begins, with what came again directly before the page, as the cover of a letter.
  set = std::move(repeated);
  set->outer.reset();
  return set;
}

void addCopy(const Import& importer, ImportedSet& set, int32_t index, CPDFPage& copy) {
  std::vector<AwaitedPage>& places = placesOf(importer);
  const auto [page, isNew] = set.pages.try_emplace(index);
  if (isNew) page->second.place = addPlace(importer, {});
  page->second.copy = &copy;
  places[page->second.place] = {&copy};
  if (!set.first) set.first = index;
}

}  // namespace

void notePageCopy(Import& importer, int32_t index, CPDFPage& copy) {
  PageCopies& copies = importer.record.copies;
  if (!hasPageCopies(importer)) noteFirstCopy(importer);
  copies.all.push_back({index, &copy});
  importer.map.set = setFor(importer, index);
  addCopy(importer, *importer.map.set, index, copy);
  if (!hasPage(*copies.set, index)) addCopy(importer, *copies.set, index, copy);

  const size_t place = importer.map.set->pages[index].place;
  const size_t before = copies.latest.try_emplace(index, place).first->second;
  // It may stand in for one that has been awaited or deleted.
  if (AwaitedPage& earlier = placesOf(importer)[before]; !isThere(earlier.copy)) earlier = {&copy};
  copies.latest[index] = place;
}

void notePageTemplate(const Import& importer, int32_t index) {
  PageCopies& copies = importer.record.copies;
  copies.templates.insert(index);
  const auto awaited = copies.latest.find(index);
  if (awaited == copies.latest.end()) return;
  AwaitedPage& page = placesOf(importer)[awaited->second];
  if (!page.copy && page.index == CPDFDestination::kLostPage) page.index = index;
}

void beginNextSet(Import& importer) {
  PageCopies& copies = importer.record.copies;
  if (copies.set->first) copies.set = std::make_shared<ImportedSet>();
  copies.repeated.reset();
  enterCurrentSet(importer.record);
}

void enterCurrentSet(TImportFileRec& record) { record.map.set = record.copies.set; }

void forOpenSets(Import& importer, void (*read)(Import&)) {
  const std::shared_ptr<ImportedSet> entered = importer.map.set;
  for (const auto& set : {importer.record.copies.set, importer.record.copies.repeated}) {
    if (!set) continue;
    importer.map.set = set;
    read(importer);
  }
  importer.map.set = entered;
}

CPDFPage* copyOfPage(const Import& importer, int32_t index) {
  const auto page = importer.map.set->pages.find(index);
  return page != importer.map.set->pages.end() && isThere(page->second.copy) ? page->second.copy : nullptr;
}

bool hasPageCopies(const Import& importer) { return !importer.record.copies.all.empty(); }

int32_t placeOfPage(Import& importer, int32_t index) {
  const ImportedSet::Page& page = pageOfSet(importer, *importer.map.set, index);
  return isThere(page.copy) ? page.copy->index : numberOfPlace(page.place);
}

}  // namespace Vidudi
