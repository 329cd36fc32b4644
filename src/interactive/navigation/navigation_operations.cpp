// The operations on bookmarks, named destinations and articles.
#include <utility>

#include "document/cpdf.h"
#include "document/state/navigation.h"
#include "foundation/text/view.h"
#include "interactive/annotations/new_annot.h"
#include "interactive/checks.h"
#include "interactive/navigation/bookmarks.h"
#include "interactive/navigation/destinations.h"

namespace Vidudi {
namespace {

using DEDIRO::dualText;
using DEDIRO::TDualString;

// Handles are indexes without gaps, so the next one equals the count: after 0, 1 and 2 it is 3.
int32_t countBookmarks(Context& context) { return nextHandle(context.doc.navigation->outlines.items); }

// The new thread becomes the current one, and AddArticle adds to it until another is created. The
// title is stored as it comes, even when empty.
int32_t createArticleThread(Context& context, TDualString title) {
  require(context.HasDocument(), kNoDocument);
  NavigationState& navigation = *context.doc.navigation;
  navigation.currentThread = &navigation.articles.Add();
  navigation.currentThread->title = std::move(title);
  return nextHandle(navigation.articles.threads) - 1;
}

}  // namespace

// Both variants differ just in the text that dualText receives; after that they share one path.
// The braces fill BookmarkEntry by position, so they depend on its order of title, parent and
// open.
int32_t CPDF::AddBookmarkA(const char* title, int32_t parent, int32_t page, bool open) {
  return Guarded("AddBookmark", [&](Context& context) {
    return addBookmark(context.doc, {dualText(title), parent, open}, page);
  });
}

int32_t CPDF::AddBookmarkW(const char16_t* title, int32_t parent, int32_t page, bool open) {
  return Guarded("AddBookmark", [&](Context& context) {
    return addBookmark(context.doc, {dualText(title), parent, open}, page);
  });
}

// Here the third number is the handle of a named destination, not a page. The bookmark keeps a
// pointer to that destination, and its page is read from there when it is described or searched.
int32_t CPDF::AddBookmarkExA(const char* title, int32_t parent, int32_t namedDest, bool open) {
  return Guarded("AddBookmarkEx", [&](Context& context) {
    return addNamedBookmark(context.doc, {dualText(title), parent, open}, namedDest);
  });
}

int32_t CPDF::AddBookmarkExW(const char16_t* title, int32_t parent, int32_t namedDest, bool open) {
  return Guarded("AddBookmarkEx", [&](Context& context) {
    return addNamedBookmark(context.doc, {dualText(title), parent, open}, namedDest);
  });
}

// Title, parent and open state are all replaced; no argument means that the old value stays. Style
// and colour are not touched.
int32_t CPDF::ChangeBookmarkA(int32_t handle, const char* title, int32_t parent, int32_t page, bool open) {
  return Guarded("ChangeBookmark", [&](Context& context) {
    changeBookmark(context.doc, handle, {dualText(title), parent, open}, page);
  });
}

int32_t CPDF::ChangeBookmarkW(int32_t handle, const char16_t* title, int32_t parent, int32_t page,
                              bool open) {
  return Guarded("ChangeBookmark", [&](Context& context) {
    changeBookmark(context.doc, handle, {dualText(title), parent, open}, page);
  });
}

// What a to d mean depends on destType: for dtXY_Zoom they are left, top and zoom, and d is
// ignored. The page stays the one the bookmark leads to now.
int32_t CPDF::SetBookmarkDest(int32_t handle, int32_t destType, double a, double b, double c, double d) {
  return Guarded("SetBookmarkDest", [&](Context& context) {
    setBookmarkDest(context.doc, handle, destType, {a, b, c, d});
  });
}

int32_t CPDF::SetBookmarkStyle(int32_t handle, uint32_t style, uint32_t color) {
  return Guarded("SetBookmarkStyle", [&](Context& context) {
    // The bits that PDF defines for the style of an outline item. The caller's flags are
    // translated to them, not stored.
    constexpr uint32_t kItalic = 1, kBold = 2;
    TBookmark& bookmark = bookmarkAt(context.doc, handle);
    if (style & fsItalic) bookmark.style |= kItalic;
    // The whole mask is compared, since a weight may take several bits: a style with just some of
    // those of fsBold is not bold.
    if ((style & fsBold) == fsBold) bookmark.style |= kBold;
    bookmark.color = color;
  });
}

int32_t CPDF::DeleteBookmark(int32_t handle) {
  return Guarded("DeleteBookmark", [&](Context& context) {
    // Has to come before the cast, which would turn -1 into a huge index. An empty list refuses
    // all handles.
    require(handle >= 0 && handle < countBookmarks(context), kInvalidHandle);
    context.doc.navigation->DeleteBookmark(static_cast<size_t>(handle));
    // Counted again after the deletion, so the caller gets what is left: 0 once the list is empty.
    return countBookmarks(context);
  });
}

int32_t CPDF::ExchangeBookmarks(int32_t first, int32_t second) {
  return Guarded("ExchangeBookmarks",
                 [&](Context& context) { exchangeBookmarks(context.doc, first, second); });
}

// With a page from 1 on, the text is stored with the search but not compared; below 1 it alone
// decides.
int32_t CPDF::FindBookmarkA(int32_t page, const char* text) {
  return AnswerNumber("FindBookmark",
                      [&](Context& context) { return findBookmark(context.doc, page, dualText(text)); });
}

int32_t CPDF::FindBookmarkW(int32_t page, const char16_t* text) {
  return AnswerNumber("FindBookmark",
                      [&](Context& context) { return findBookmark(context.doc, page, dualText(text)); });
}

// Needs a search begun by FindBookmark, and gives -1 when there is none or it has run out.
int32_t CPDF::FindNextBookmark() {
  return AnswerNumber("FindNextBookmark", [](Context& context) { return findNextBookmark(context.doc); });
}

int32_t CPDF::GetBookmark(int32_t handle, TPDFBookmark* record) {
  return Guarded("GetBookmark", [&](Context& context) {
    // The right side is evaluated first, so a bad handle throws before the record is written.
    outputAt(record) = describeBookmark(context.doc, bookmarkAt(context.doc, handle));
  });
}

int32_t CPDF::GetBookmarkCount() { return Answer("GetBookmarkCount", countBookmarks); }

// The name goes through destName, not dualText as titles do, so that the A and W variants produce
// one form and a duplicate is recognised across both.
int32_t CPDF::CreateNamedDestA(const char* name, int32_t page, int32_t destType, double a, double b, double c,
                               double d) {
  return Guarded("CreateNamedDest", [&](Context& context) {
    return createNamedDest(context.doc, destName(name), page, destType, {a, b, c, d});
  });
}

int32_t CPDF::CreateNamedDestW(const char16_t* name, int32_t page, int32_t destType, double a, double b,
                               double c, double d) {
  return Guarded("CreateNamedDest", [&](Context& context) {
    return createNamedDest(context.doc, destName(name), page, destType, {a, b, c, d});
  });
}

int32_t CPDF::CreateArticleThreadA(const char* title) {
  return Guarded("CreateArticleThread",
                 [&](Context& context) { return createArticleThread(context, dualText(title)); });
}

int32_t CPDF::CreateArticleThreadW(const char16_t* title) {
  return Guarded("CreateArticleThread",
                 [&](Context& context) { return createArticleThread(context, dualText(title)); });
}

// Adds one bead to the current thread, so CreateArticleThread has to come first. The bead takes
// the address of the page along with the rectangle.
int32_t CPDF::AddArticle(double x, double y, double width, double height) {
  return Guarded("AddArticle", [&](Context& context) {
    CPDFPage& page = pageForAnnot(context);
    TArticleThread* thread = context.doc.navigation->currentThread;
    // Without a thread nothing has been added yet; the page was looked up before, so a failure
    // there is reported first.
    require(thread, kNoOpenThread);
    thread->AddBead(&page, CalcAnnotRect(context, {x, y, width, height}));
  });
}

}  // namespace Vidudi
