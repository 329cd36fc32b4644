// NavigationState: how a reader finds their way through the document: bookmarks, named destinations, articles
// and page labels.
//
// Destinations name their page by its index. They follow it when pages are moved or deleted, as do those of
// the links and actions in AnnotationState.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "document/state/handles.h"
#include "foundation/text/text.h"
#include "objects/core/raw_object.h"
#include "objects/navigation/article.h"
#include "objects/navigation/destination.h"
#include "objects/navigation/outline.h"
#include "objects/navigation/page_labels.h"

namespace Vidudi {

// Each name once, whether it is 8-bit or UTF-16. The name of a destination that went with its page is free
// again.
class NamedDestList {
 public:
  static constexpr int32_t kNone = -1;

  // The handle of the new destination, or kNone when the name is taken.
  int32_t Add(DEDIRO::TDualString name, const CPDFDestination& dest) {
    if (HandleOf(name) != kNone) return kNone;
    handles_[name.toUnicode()] = nextHandle(dests_);
    CPDFNamedDest& named = createIn<CPDFNamedDest>(dests_);
    named.name = std::move(name);
    static_cast<CPDFDestination&>(named) = dest;
    return nextHandle(dests_) - 1;
  }
  int32_t HandleOf(const DEDIRO::TDualString& name) const {
    const auto found = handles_.find(name.toUnicode());
    return found != handles_.end() && Find(found->second)->IsInUse() ? found->second : kNone;
  }
  CPDFNamedDest* Find(int64_t handle) const { return byHandle(dests_, handle); }  // may be null
  const OwnedList<CPDFNamedDest>& all() const { return dests_; }

 private:
  OwnedList<CPDFNamedDest> dests_;
  std::unordered_map<std::u16string, int32_t> handles_;
};

// What FindBookmark looks for, and where FindNextBookmark goes on.
struct BookmarkSearch {
  int32_t page = 0;  // from 1; otherwise by the text
  DEDIRO::TDualString text;
  size_t next = 0;
};

struct NavigationState {
  // What a destination calls the first of `importedPages`. They go on from there.
  static constexpr int32_t kFirstImported = CPDFDestination::kLostPage + 1;

  // Its children move up to its parent, and the later bookmarks to lower handles.
  void DeleteBookmark(size_t index) {
    const auto deleted = static_cast<int32_t>(index);
    const int32_t parent = outlines.items[index]->parent;
    const int32_t heir = parent == deleted ? TBookmark::kTopLevel : parent;
    outlines.items.erase(outlines.items.begin() + deleted);
    for (const auto& item : outlines.items) {
      if (item->parent == deleted) item->parent = heir;
      if (item->parent > deleted) --item->parent;
    }
    if (bookmarkSearch && bookmarkSearch->next > index) --bookmarkSearch->next;
  }

  // The index of the page that a destination names: lost when it has been deleted or never came.
  int32_t IndexOf(int32_t page) const;

  Outlines outlines;
  std::optional<BookmarkSearch> bookmarkSearch;
  NamedDestList namedDests;
  ArticleThreads articles;
  TArticleThread* currentThread = nullptr;  // takes the new beads
  PageLabels pageLabels;
  // Whether the pages of the input bring their labels. Before the first one the document has them as they
  // are.
  enum class LabelsOfInput { StayBehind, AwaitPages, ComeWithPages };
  LabelsOfInput labelsOfInput = LabelsOfInput::StayBehind;

  // Pages of other files, for the destinations that were read before their page came.
  struct AwaitedPage {
    const CPDFPage* copy = nullptr;
    // Of the page that stands in for it without a copy. That may be another awaited page.
    int32_t index = CPDFDestination::kLostPage;
  };
  std::vector<AwaitedPage> importedPages;
  // Imported objects that name pages by their index (TImportRef::AddPage), so that they follow them too.
  std::vector<TImportRef*> rawPageReferences;

  // While pages are deleted one after another, all of these still name pages as they were counted before the
  // first deletion: followDeletions in page_list.h.
  struct Deletions {
    int32_t countBefore = 0;    // of the pages; 0: no page has gone
    std::vector<int32_t> stay;  // the former index of each page that is left
  };
  Deletions deletions;
};

}  // namespace Vidudi
