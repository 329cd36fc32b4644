/*
 * Opens and imports a page with an outline, a page label, a named destination and a transition
 * under SurvivesFailures.
 */
#include "failure/failing.h"
#include "support/small_pdf.h"

using namespace Vidudi;

namespace {

TEST(Failures, OfImports) {
  // Object 5 serves twice, as outline item and as document information.
  const std::string file = SmallPdf(
      {"<</Pages 2 0 R/Outlines<</First 5 0 R>>/PageLabels<</Nums[0<</S/r>>]>>/Dests<</A[3 0 R/Fit]>>>>",
       "<</Kids[3 0 R]/Count 1>>", "<</MediaBox[0 0 99 99]/Contents 4 0 R/Trans<</S/Wipe>>/Metadata 4 0 R>>",
       StreamOf("712051>", "/Filter/AHx"), "<</Title(One)/Dest/A>>"},
      "/Info 5 0 R");
  EXPECT_TRUE(SurvivesFailures([&](IPDF* pdf) {
    rbpdfOpenImportBuffer(pdf, file.data(), static_cast<uint32_t>(file.size()), ptOpen, "");
    rbpdfImportPDFFile(pdf, 1, 0.5, 0.5);
  }));
}

}  // namespace
