#include "import/document/page_copies.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <span>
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

// 0 for a page that has not come.
size_t orderIn(const ImportedSet::Pages& pages, int32_t index) {
  const auto page = pages.find(index);
  return page != pages.end() ? page->second.order : 0;
}

// Or had it, before it was deleted.
bool hasPage(const ImportedSet& set, int32_t index) { return orderIn(set.pages, index) > 0; }

ImportedSet::Page& pageOfInput(const Import& importer, int32_t index) {
  PageCopies& copies = importer.record.copies;
  const auto [page, isNew] = copies.pages.try_emplace(index);
  const bool isMissing = hasPageCopies(importer) && !copies.templates.contains(index);
  if (isNew)
    page->second.place = addPlace(importer, {.index = isMissing ? CPDFDestination::kLostPage : index});
  return page->second;
}

// Until the set gets the page another copy stands in for it: that of the set around it, or the latest, as
// when contents are repeated at the end. Before there is one, the first that comes.
ImportedSet::Page& pageOfSet(const Import& importer, ImportedSet& set, int32_t index) {
  const auto known = set.pages.find(index);
  if (known != set.pages.end()) return known->second;
  const ImportedSet::Page& page = pageOfInput(importer, index);
  AwaitedPage standIn = {page.copy, numberOfPlace(page.place)};
  if (set.outer && !hasPage(*set.outer, index))
    standIn = {.index = numberOfPlace(pageOfSet(importer, *set.outer, index).place)};
  return set.pages.emplace(index, ImportedSet::Page{.place = addPlace(importer, standIn)}).first->second;
}

// From now on the pages that do not come are missing.
void noteFirstCopy(const Import& importer) {
  for (const auto& [index, page] : importer.record.copies.pages) {
    if (!importer.record.copies.templates.contains(index)) placesOf(importer)[page.place] = {};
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

// Whether the current set repeats what came directly before it, and the page stood in front of that.
bool followsShorterSet(const PageCopies& copies, int32_t index) {
  const size_t start = orderIn(copies.set->pages, *copies.set->first) - 1;
  if (start < copies.wholeFiles) return false;
  const std::span all(copies.all);  // the last is the page itself
  const size_t length = all.size() - 1 - start;
  if (length < 2 || start - copies.wholeFiles <= length) return false;
  const auto before = all.subspan(start - length - 1, length + 1);
  const auto indexOf = &PageCopies::Copy::index;
  return before[0].index == index &&
         std::ranges::adjacent_find(before, std::greater_equal(), indexOf) == before.end() &&
         std::ranges::equal(before.subspan(1), all.subspan(start, length), {}, indexOf, indexOf);
}

bool beginsSet(Import& importer, int32_t index) {
  const PageCopies& copies = importer.record.copies;
  if (hasPage(*copies.set, index)) return index == copies.set->first || sharesField(importer, index);
  return copies.set->first && followsShorterSet(copies, index);
}

// Whether what came again directly before the page is its cover, and not the terms of business that stand
// behind it, in the file and in the set.
bool isCover(const ImportedSet& set, int32_t cover, int32_t index) {
  return index != set.first && (cover < index || orderIn(set.pages, cover) != orderIn(set.pages, index) + 1);
}

// The set that gets the page.
std::shared_ptr<ImportedSet> setFor(Import& importer, int32_t index) {
  std::shared_ptr<ImportedSet>& set = importer.record.copies.set;
  std::shared_ptr<ImportedSet>& repeated = importer.record.copies.repeated;
  if (beginsSet(importer, index)) {
    const bool hasCover = repeated && isCover(*set, *repeated->first, index);
    const std::shared_ptr<ImportedSet> letter = set->front ? set->front : set;
    const bool isAnotherSheet = hasPage(*set, index) && index != letter->first;
    set = hasCover ? repeated : std::make_shared<ImportedSet>();
    set->outer.reset();
    set->front = isAnotherSheet ? letter : nullptr;
    repeated.reset();
    return set;
  }
  if (!hasPage(*set, index) && (!repeated || sharesField(importer, index))) return set;
  if (!repeated || hasPage(*repeated, index)) repeated = std::make_shared<ImportedSet>();
  repeated->outer = set;
  return repeated;
}

// Those who await the page keep to its first copy. When none is left there, the new one takes its place.
void addCopy(const Import& importer, ImportedSet::Page& page, CPDFPage& copy) {
  AwaitedPage& first = placesOf(importer)[page.place];
  if (!page.copy || (!isThere(page.copy) && !isThere(first.copy))) first = {&copy};
  const PageCopies& copies = importer.record.copies;
  if (!page.copy) page.order = std::max(copies.all.size(), copies.wholeFiles);
  page.copy = &copy;
}

}  // namespace

void notePageCopy(Import& importer, int32_t index, CPDFPage& copy) {
  PageCopies& copies = importer.record.copies;
  if (!hasPageCopies(importer)) noteFirstCopy(importer);
  copies.all.push_back({index, &copy});
  // It may replace one that was deleted, and yet begin the next set.
  for (const auto& set : {copies.set, copies.repeated}) {
    if (set && hasPage(*set, index)) addCopy(importer, set->pages[index], copy);
  }
  importer.map.set = setFor(importer, index);
  addCopy(importer, pageOfInput(importer, index), copy);
  for (const auto& set : {importer.map.set, copies.set}) {
    addCopy(importer, pageOfSet(importer, *set, index), copy);
    if (!set->first) set->first = index;
    if (set->front && set->front->first == index) set->front.reset();
  }
}

void notePageTemplate(const Import& importer, int32_t index) {
  PageCopies& copies = importer.record.copies;
  copies.templates.insert(index);
  const auto awaited = copies.pages.find(index);
  if (awaited == copies.pages.end()) return;
  AwaitedPage& page = placesOf(importer)[awaited->second.place];
  if (!page.copy && page.index == CPDFDestination::kLostPage) page.index = index;
}

void beginNextSet(Import& importer) {
  PageCopies& copies = importer.record.copies;
  if (copies.set->first) copies.set = std::make_shared<ImportedSet>();
  copies.repeated.reset();
  copies.wholeFiles = copies.all.size() + importer.file.GetPageCount();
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
  const ImportedSet::Page& own = pageOfSet(importer, *importer.map.set, index);
  const CPDFPage* first = placesOf(importer)[own.place].copy;
  const bool isForPage = importer.targetPage != nullptr;
  const CPDFPage* copy = isForPage || !isThere(first) ? own.copy : first;
  if (own.copy && isThere(copy)) return copy->index;
  // A bookmark takes the next copy, whatever set gets it.
  const ImportedSet::Page& any = pageOfInput(importer, index);
  return numberOfPlace(isForPage || isThere(any.copy) ? own.place : any.place);
}

}  // namespace Vidudi
