/*
 * Plays a scene in which templates, patterns, colour spaces, layers, tags and shadings are created
 * and used while memory and disk fail. Handles go straight from one call into the next.
 */
#include "failure/failing.h"

namespace {

using namespace Vidudi;

TEST(Failures, OfTemplatesPatternsAndColorSpaces) {
  EXPECT_TRUE(SurvivesFailures([](IPDF* pdf) {
    const char* const inks[] = {"Gold"};
    const TPDFExtGState half = {.FillAlpha = 0.5};
    rbpdfCreateStructureTree(pdf);
    const int32_t form = rbpdfBeginTemplate(pdf, 50, 50);
    rbpdfApplyPattern(pdf, rbpdfCreateStdPattern(pdf, spVertical, 1, 5, 0, NO_COLOR), cmFill, 0);
    rbpdfRectangle(pdf, 0, 0, 50, 50, fmFill);
    rbpdfEndTemplate(pdf);
    rbpdfAutoTemplate(pdf, form, 0, 0, 0, 0);
    rbpdfAppend(pdf);
    const int32_t gold = rbpdfCreateSeparationCS(pdf, inks[0], esDeviceGray, 0, 99);
    // The function turns a tint into gray: 0.25 becomes 0.75 and a full tint black. The ink has
    // the same name as the separation space that is attached to it below.
    const int32_t space = rbpdfCreateDeviceNColorSpace(pdf, inks, 1, "{1 exch sub}", esDeviceGray, 0);
    rbpdfAddDeviceNSeparations(pdf, space, inks, &gold, 1);
    rbpdfEndPage(pdf);
    // The page is opened a second time, so that continuing a finished page is covered as well.
    rbpdfEditPage(pdf, 1);
    rbpdfSetExtColorSpace(pdf, space);
    rbpdfSetExtGState(pdf, rbpdfCreateExtGState(pdf, &half));
    rbpdfBeginLayer(pdf, rbpdfCreateOCGA(pdf, "Layer", true, true, oiView));
    rbpdfOpenTagA(pdf, btFigure, "en", "A shading", nullptr);
    rbpdfApplyShading(pdf, rbpdfCreateAxialShading(pdf, 0, 0, 9, 9, 1, 0, 255, true, true));
    rbpdfCloseTag(pdf);
    rbpdfEndPage(pdf);
  }));
}

}  // namespace
