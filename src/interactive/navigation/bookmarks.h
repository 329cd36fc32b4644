// The list of bookmarks (objects/navigation/outline.h). A handle is an index into that list. A function that
// refuses its arguments throws.
#pragma once

#include <cstddef>
#include <cstdint>

#include "interactive/navigation/destinations.h"
#include "objects/navigation/outline.h"
#include "public/records/navigation.h"

namespace Vidudi {

struct Document;

struct BookmarkEntry {
  DEDIRO::TDualString title;
  int32_t parent = TBookmark::kTopLevel;
  bool open = false;
};

TBookmark& bookmarkAt(const Document& doc, int32_t handle);

// To the top of a page, or to a named destination. Both give the handle.
int32_t addBookmark(Document& doc, BookmarkEntry entry, int32_t pageNumber);
int32_t addNamedBookmark(Document& doc, BookmarkEntry entry, int32_t namedDest);
// To another page, seen as before; and to another part of its page.
void changeBookmark(Document& doc, int32_t handle, BookmarkEntry entry, int32_t pageNumber);
void setBookmarkDest(Document& doc, int32_t handle, int32_t type, const DestValues& values);
// The shape of the tree stays, and each place keeps its style and whether it is open.
void exchangeBookmarks(Document& doc, int32_t first, int32_t second);

// By page, or with a number below 1 by a part of the title. Both give a handle, or -1.
int32_t findBookmark(Document& doc, int32_t pageNumber, DEDIRO::TDualString text);
int32_t findNextBookmark(Document& doc);

TPDFBookmark describeBookmark(const Document& doc, const TBookmark& bookmark);

}  // namespace Vidudi
