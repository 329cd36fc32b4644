/*
 * Keeps the outline list in doc.navigation: entries are added, changed, exchanged, searched and
 * described here. Adding checks all its arguments before append touches the document. Changes of
 * the target read the present one with destinationOf, which prefers an action's destination to a
 * named one and that to the bookmark's own, and write through setDestination. A search keeps its
 * state in the document, so findNextBookmark goes on from where findBookmark or its own last call
 * stopped.
 */
#include "interactive/navigation/bookmarks.h"

#include <utility>

#include "document/document.h"
#include "document/state/annotations.h"
#include "document/state/catalog.h"
#include "document/state/navigation.h"
#include "interactive/checks.h"
#include "interactive/navigation/destinations.h"

namespace Vidudi {
namespace {

constexpr int32_t kNotFound = -1;

// A parent has to be there already. With three bookmarks, 2 passes and 3 is refused, which is the
// handle a bookmark being added would get.
void checkParent(const Document& doc, int32_t parent) {
  require(parent < nextHandle(doc.navigation->outlines.items), kNoParentBookmark);
}

void assign(TBookmark& bookmark, BookmarkEntry entry) {
  bookmark.title = std::move(entry.title);
  bookmark.parent = entry.parent;
  bookmark.open = entry.open;
}

// Callers check first, as the page mode and the list change at once. The mode replaces what was
// set before and has viewers open with the outline showing.
int32_t append(Document& doc, BookmarkEntry entry, const CPDFDestination& dest,
               const CPDFNamedDest* namedDest) {
  Outlines& outlines = doc.navigation->outlines;
  doc.catalog->pageMode = pmUseOutlines;
  TBookmark& bookmark = outlines.Add();
  assign(bookmark, std::move(entry));
  bookmark.dest = dest;
  bookmark.namedDest = namedDest;
  return nextHandle(outlines.items) - 1;
}

// A page that does not exist yet will have the format that is set now.
double topOfPage(const Document& doc, int32_t index) {
  const CPDFPage* page = byHandle(doc.pages, index);
  const Box& crop = page ? page->cropBox : doc.cropBox;
  const Box& media = page ? page->mediaBox : doc.pageFormat;
  // A crop box no wider than 1 counts as not set: with {0, 0, 0, 0} and a media box up to 842 the
  // top is 842.
  return crop[2] - crop[0] > 1 ? crop[3] : media[3];
}

const CPDFDestination& destinationOf(const TBookmark& bookmark) {
  const CPDFDestination* ofAction = bookmark.action ? bookmark.action->Destination() : nullptr;
  if (ofAction) return *ofAction;
  if (bookmark.namedDest) return *bookmark.namedDest;
  return bookmark.dest;
}

// Gives the bookmark this destination of its own, in place of a named one or of a go-to action: others may
// use those too. What the action is followed by stays.
void setDestination(Document& doc, TBookmark& bookmark, const CPDFDestination& dest) {
  const CPDFAction* old = bookmark.action;
  if (old && old->Destination()) {
    CPDFAction* own = nullptr;
    // Following actions hang on a go-to action, so they need a new one to carry them. Without any,
    // the bookmark's own destination is enough.
    if (old->next) {
      own = &doc.annotations->AddAction(atGoTo);
      own->dest = dest;
      own->next = old->next;
    }
    bookmark.action = own;
  }
  bookmark.dest = dest;
  // destinationOf would still prefer a named destination to the one just stored.
  bookmark.namedDest = nullptr;
  bookmark.isHeading = false;
}

bool matches(const Document& doc, const TBookmark& bookmark, const BookmarkSearch& search) {
  // A search by title with an empty text finds nothing.
  if (search.page < 1) return !search.text.empty() && bookmark.title.ContainsNoCase(search.text);
  if (bookmark.action ? !bookmark.action->Destination() : bookmark.isHeading) return false;
  // A bookmark whose page is gone has number 0 and cannot match, as the number sought is at least
  // 1 here.
  return pageNumberOf(doc, destinationOf(bookmark)) == search.page;
}

}  // namespace

TBookmark& bookmarkAt(const Document& doc, int32_t handle) {
  return objectAt(doc.navigation->outlines.items, handle);
}

int32_t addBookmark(Document& doc, BookmarkEntry entry, int32_t pageNumber) {
  checkParent(doc, entry.parent);
  const int32_t page = pageIndexOf(pageNumber);
  return append(doc, std::move(entry), {.page = page, .values = {0, topOfPage(doc, page), 0, 0}}, nullptr);
}

int32_t addNamedBookmark(Document& doc, BookmarkEntry entry, int32_t namedDest) {
  checkParent(doc, entry.parent);
  return append(doc, std::move(entry), {}, &namedDestAt(doc, namedDest));
}

void changeBookmark(Document& doc, int32_t handle, BookmarkEntry entry, int32_t pageNumber) {
  TBookmark& bookmark = bookmarkAt(doc, handle);
  checkParent(doc, entry.parent);
  // A copy, because the original may belong to a named destination or an action that others share.
  CPDFDestination dest = destinationOf(bookmark);
  const bool stays = pageNumberOf(doc, dest) == pageNumber;
  dest.page = pageIndexOf(pageNumber);
  // With an unchanged page the link to a name or action stays. Otherwise the bookmark gets the old
  // type and values on the new page. A bad number has thrown by now, before anything was written.
  if (!stays || bookmark.isHeading) setDestination(doc, bookmark, dest);
  assign(bookmark, std::move(entry));
}

void setBookmarkDest(Document& doc, int32_t handle, int32_t type, const DestValues& values) {
  TBookmark& bookmark = bookmarkAt(doc, handle);
  require(type >= dtXY_Zoom && type <= dtFitBV_Left, kNoSuchDestType);
  const int32_t page = destinationOf(bookmark).page;
  setDestination(doc, bookmark, {.page = page, .values = toPageValues(doc, type, values), .type = type});
}

void exchangeBookmarks(Document& doc, int32_t first, int32_t second) {
  TBookmark& a = bookmarkAt(doc, first);
  TBookmark& b = bookmarkAt(doc, second);
  if (&a == &b) return;
  // Children refer to their parent by handle, so they stay at the place and end up under the other
  // title.
  std::swap(a.title, b.title);
  std::swap(a.color, b.color);
  std::swap(a.action, b.action);
  std::swap(a.namedDest, b.namedDest);
  std::swap(a.dest, b.dest);
  std::swap(a.isHeading, b.isHeading);
}

int32_t findBookmark(Document& doc, int32_t pageNumber, DEDIRO::TDualString text) {
  doc.navigation->bookmarkSearch = BookmarkSearch{.page = pageNumber, .text = std::move(text)};
  return findNextBookmark(doc);
}

int32_t findNextBookmark(Document& doc) {
  const auto& items = doc.navigation->outlines.items;
  auto& search = doc.navigation->bookmarkSearch;
  while (search && search->next < items.size()) {
    // Moves on before the test, so that after a hit at 4 the next call starts at 5.
    const size_t index = search->next++;
    if (matches(doc, *items[index], *search)) return static_cast<int32_t>(index);
  }
  // Further calls give -1 until findBookmark starts a new search.
  search.reset();
  return kNotFound;
}

// Title points into the bookmark's own text, so the record must not be used after that text
// changes.
TPDFBookmark describeBookmark(const Document& doc, const TBookmark& bookmark) {
  const CPDFDestination& dest = destinationOf(bookmark);
  return {.ColorValue = bookmark.color,
          .DestPage = pageNumberOf(doc, dest),
          .DestPos = rectRecord(dest.values),
          .DestType = dest.type,
          .Open = bookmark.open,
          .Parent = bookmark.parent,
          .Style = bookmark.style,
          .Title = bookmark.title.data(),
          .TitleLen = static_cast<uint32_t>(bookmark.title.length()),
          .Unicode = bookmark.title.isUnicode()};
}

}  // namespace Vidudi
