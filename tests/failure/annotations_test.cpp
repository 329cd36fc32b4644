/*
 * Plays one scene with annotations, bookmarks, scripts and attached files while memory and disk
 * fail at changing places.
 */
#include "failure/failing.h"

using namespace Vidudi;

namespace {

TEST(Failures, OfAnnotationsBookmarksAndAttachments) {
  EXPECT_TRUE(SurvivesFailures([](IPDF* pdf) {
    rbpdfAppend(pdf);
    rbpdfHighlightAnnotA(pdf, atSquiggly, 10, 10, 80, 12, 0xFF, "me", "", "a comment");
    rbpdfFreeTextAnnotW(pdf, 10, 50, 80, 40, u"me", u"a text", taLeft);
    // The calls are nested, so after a failure the result of the inner one is passed on as a
    // handle, and the outer one has to cope with it.
    const int32_t link =
        rbpdfPageLink2(pdf, 10, 100, 80, 12, rbpdfCreateNamedDestA(pdf, "top", 1, dtFit, 0, 0, 0, 0));
    rbpdfAddActionToObj(pdf, otPageLink, oeOnMouseUp, rbpdfCreateURIAction(pdf, "https://example.com"), link);
    rbpdfAddBookmarkA(pdf, "title", -1, 1, true);
    rbpdfAddJavaScriptA(pdf, "name", "script()");
    // One attachment is deleted at once, so that removal is covered too; the second stays and gets
    // a collection item.
    rbpdfDeleteEmbeddedFile(pdf, rbpdfAttachFileEx(pdf, "bytes", 5, "gone", "", false));
    rbpdfCreateColItemNumber(pdf, rbpdfAttachFileEx(pdf, "bytes", 5, "name", "", true), "key", 1, "");
    rbpdfCreateCollectionFieldA(pdf, cisCustomNumber, 0, "column", "key", true, true);
    rbpdfEndPage(pdf);
  }));
}

}  // namespace
