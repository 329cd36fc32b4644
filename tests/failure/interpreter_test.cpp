/*
 * Writes a page, then measures, recolours and rewrites it while it is still open, all under
 * SurvivesFailures.
 */
#include "failure/failing.h"

using namespace Vidudi;

namespace {

TEST(Failures, OfReadingAndRewritingAPage) {
  EXPECT_TRUE(SurvivesFailures([](IPDF* pdf) {
    rbpdfAppend(pdf);
    rbpdfSetFontA(pdf, "Helvetica", fsNone, 12, false, cp1252);
    rbpdfSetFillColor(pdf, PDF_RED);
    rbpdfWriteTextA(pdf, 50, 700, "The first line of the page", 26);
    rbpdfDrawCircle(pdf, 200, 200, 50, fmFill);
    TPDFRect box;
    rbpdfComputeBBox(pdf, &box, cbfNone);
    rbpdfConvertColors(pdf, ccfRGB_To_Gray);
    TPDFStack stack;
    // The same stack serves reading, replacing and flushing, so it is set up before the loop and
    // flushed after it, before the page ends.
    rbpdfInitStack(pdf, &stack);
    while (rbpdfGetPageText(pdf, &stack)) rbpdfReplacePageText(pdf, "Another line in its place", &stack);
    rbpdfFlushPageContent(pdf, &stack);
    rbpdfEndPage(pdf);
  }));
}

}  // namespace
