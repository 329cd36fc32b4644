/*
 * Plays a scene that adds, deletes and moves pages and sets document properties under failing
 * memory and writes.
 */
#include "failure/failing.h"

using namespace Vidudi;

TEST(Failures, OfPagesAndProperties) {
  EXPECT_TRUE(SurvivesFailures([](IPDF* pdf) {
    const int32_t ranges[] = {1, 2};
    rbpdfEditPage(pdf, 3);
    rbpdfRectangle(pdf, 10, 10, 20, 20, fmFill);
    // Page 3 is still open here. Two pages remain, so the move to place 4 has to add others.
    rbpdfDeletePage(pdf, 3);
    rbpdfMovePage(pdf, 1, 4);
    rbpdfCreateStructureTree(pdf);
    rbpdfSetDocInfoW(pdf, diTitle, u"A title that needs memory\v");
    rbpdfAddPageLabelA(pdf, 2, plfUppercaseRoman, "A prefix that needs memory", 1);
    rbpdfSetPrintSettings(pdf, dpmSimplex, 1, 2, psNone, ranges, 1);
    rbpdfAddFileCommentA(pdf, "A comment that needs memory");
  }));
}
