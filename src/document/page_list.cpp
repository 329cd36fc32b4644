#include "document/page_list.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <numeric>
#include <unordered_set>
#include <utility>
#include <vector>

#include "document/holders.h"
#include "document/removal.h"
#include "document/state/annotations.h"
#include "document/state/forms.h"
#include "document/state/structure.h"

namespace Vidudi {
namespace {

// `newIndex` gives the new place of a page, or CPDFDestination::kLostPage.
template <class NewIndex>
void remapPages(Document& doc, NewIndex newIndex) {
  visitDestinations(doc, [&](CPDFDestination& dest) {
    if (!dest.IsLost()) dest.page = newIndex(dest.page);
  });
  for (const auto& named : doc.navigation->namedDests.all()) {
    if (named->IsLost()) named->ClearInUse();
  }
  for (auto& awaited : doc.navigation->importedPages) {
    if (!awaited.copy && awaited.index != CPDFDestination::kLostPage) awaited.index = newIndex(awaited.index);
  }
  for (TImportRef* object : doc.navigation->rawPageReferences) {
    for (TImportEntry& entry : object->entries) {
      const auto page = static_cast<int32_t>(entry.number);
      if (entry.kind == TImportEntry::Page && page != CPDFDestination::kLostPage)
        entry.number = static_cast<uint32_t>(newIndex(page));
    }
  }
}

void noteIndexes(Document& doc, size_t first, size_t end) {
  for (size_t i = first; i < end; ++i) doc.pages[i]->index = static_cast<int32_t>(i);
}

NavigationState::Deletions& openDeletions(Document& doc) {
  NavigationState::Deletions& deletions = doc.navigation->deletions;
  if (deletions.countBefore == 0) {
    deletions.stay.resize(doc.pages.size());
    std::iota(deletions.stay.begin(), deletions.stay.end(), 0);
    deletions.countBefore = static_cast<int32_t>(doc.pages.size());
  }
  return deletions;
}

// Those that other pages list too stay with these.
void removeAnnotations(Document& doc, CPDFPage& page) {
  std::unordered_set<const DEDIRO::CBaseObject*> shared;
  for (DEDIRO::CBaseObject* object : page.annots) {
    auto& annotation = static_cast<CPDFBaseAnnot&>(*object);
    annotation.page = nullptr;
    if (annotation.otherPages > 0) shared.insert(object);
  }
  for (auto other = doc.pages.begin(); !shared.empty() && other != doc.pages.end(); ++other) {
    for (DEDIRO::CBaseObject* object : (*other)->annots) {
      if (shared.erase(object) == 0) continue;
      auto& annotation = static_cast<CPDFBaseAnnot&>(*object);
      annotation.page = other->get();
      --annotation.otherPages;
    }
  }
  for (DEDIRO::CBaseObject* object : page.annots) {
    auto& annotation = static_cast<CPDFBaseAnnot&>(*object);
    if (!annotation.page) removeAnnotation(annotation);
  }
  page.annots.Clear();
}

void removeWidgets(Document& doc, CPDFPage& page) {
  if (page.fields.empty()) return;
  std::vector<CPDFField*> widgets;
  for (DEDIRO::CBaseObject* object : page.fields) widgets.push_back(static_cast<CPDFField*>(object));
  page.fields.Clear();
  removeFields(doc, widgets);
  for (CPDFField* widget : widgets) widget->page = nullptr;
}

// The page is no longer in the list.
void emptyPage(Document& doc, CPDFPage& page) {
  removeAnnotations(doc, page);
  removeWidgets(doc, page);
  page.content.Close();
  page.index = -1;
  page.ClearInUse();
}

}  // namespace

void followDeletions(Document& doc) {
  if (!hasDeletions(doc)) return;
  auto& [countBefore, stay] = doc.navigation->deletions;
  std::vector<int32_t> newIndexes(static_cast<size_t>(countBefore), CPDFDestination::kLostPage);
  for (size_t i = 0; i < stay.size(); ++i) newIndexes[static_cast<size_t>(stay[i])] = static_cast<int32_t>(i);
  const int32_t gone = countBefore - static_cast<int32_t>(stay.size());
  remapPages(doc, [&, count = countBefore](int32_t page) {
    if (page < 0) return page;  // an imported one that was awaited
    return page < count ? newIndexes[static_cast<size_t>(page)] : page - gone;
  });
  doc.navigation->deletions = {};
}

void SwapPages(Document& doc, size_t first, size_t second) {
  followDeletions(doc);
  std::swap(doc.pages[first], doc.pages[second]);
  for (const size_t index : {first, second}) noteIndexes(doc, index, index + 1);
  const auto a = static_cast<int32_t>(first);
  const auto b = static_cast<int32_t>(second);
  remapPages(doc, [=](int32_t page) { return page == a ? b : page == b ? a : page; });
}

void movePage(Document& doc, size_t from, size_t to) {
  followDeletions(doc);
  const auto source = static_cast<int32_t>(from);
  const auto target = static_cast<int32_t>(to);
  const int32_t first = std::min(source, target);
  const int32_t last = std::max(source, target);
  const auto pages = doc.pages.begin();
  std::rotate(pages + first, pages + (source < target ? first + 1 : last), pages + last + 1);
  noteIndexes(doc, std::min(from, to), std::max(from, to) + 1);
  const int32_t shift = source < target ? -1 : 1;
  remapPages(doc, [=](int32_t page) {
    if (page == source) return target;
    return page >= first && page <= last ? page + shift : page;
  });
}

void deletePage(Document& doc, size_t index) {
  const auto deleted = static_cast<int32_t>(index);
  std::vector<int32_t>& stay = openDeletions(doc).stay;
  doc.deletedPages.push_back(std::move(doc.pages[index]));
  doc.pages.erase(doc.pages.begin() + deleted);
  stay.erase(stay.begin() + deleted);
  noteIndexes(doc, index, doc.pages.size());
  emptyPage(doc, *doc.deletedPages.back());
  doc.navigation->pageLabels.RemovePage(deleted, static_cast<int32_t>(doc.pages.size()));
  doc.structure->DeleteTree();
}

void settleAwaitedPages(Document& doc) {
  followDeletions(doc);
  const NavigationState& navigation = *doc.navigation;
  if (!navigation.importedPages.empty())
    remapPages(doc, [&](int32_t page) { return navigation.IndexOf(page); });
}

}  // namespace Vidudi
