/*
 * Imports a small PDF, adds a page with a web link and runs the PDF/A check over both, while
 * allocations and writes fail.
 */
#include <string>

#include "failure/failing.h"
#include "support/small_pdf.h"

using namespace Vidudi;

namespace {

TEST(Failures, OfTheConformanceCheck) {
  // The strings become objects 1 to 5 in this order. The page lists the same form under two names
  // but draws it once, so the check meets one object by two ways.
  const std::string input =
      SmallPdf({"<</Pages 2 0 R>>", "<</Kids[3 0 R]/Count 1>>",
                "<</MediaBox[0 0 99 99]/Contents 4 0 R/Resources<</XObject<</A 5 0 R/B 5 0 R>>>>>>",
                StreamOf("/A Do"), StreamOf("1 0 0 rg 0 0 9 9 re f", "/Subtype/Form/BBox[0 0 9 9]")});
  EXPECT_TRUE(SurvivesFailures([&](IPDF* pdf) {
    rbpdfSetImportFlags(pdf, ifImportAll | ifImportAsPage | ifPrepareForPDFA);
    rbpdfOpenImportBuffer(pdf, input.data(), static_cast<uint32_t>(input.size()), ptOpen, "");
    rbpdfImportPDFFile(pdf, 1, 1, 1);
    rbpdfAppend(pdf);
    rbpdfWebLinkA(pdf, 10, 10, 50, 12, "https://example.com/");
    rbpdfEndPage(pdf);
    rbpdfCheckConformance(pdf, ctPDFA_1b_2005, coDefault, nullptr, nullptr, nullptr);
  }));
}

}  // namespace
