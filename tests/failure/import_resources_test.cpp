/*
 * Runs the import of a page with a font, a form and an image under SurvivesFailures, which must
 * return true.
 */
#include "failure/failing.h"
#include "import/one_page.h"

using namespace Vidudi;

namespace {

TEST(Failures, OfImportedResources) {
  // The four objects are numbered from 5: font 5 embeds the file in 6, and the page draws form 7
  // and image 8.
  const std::string file = PageWith(
      "<</Font<</F 5 0 R>>/XObject<</X 7 0 R/I 8 0 R>>>>", "BT/F 9 Tf(A)Tj ET/X Do/I Do",
      {"<</Subtype/TrueType/BaseFont/A/FirstChar 65/LastChar 65/Widths[500]/Encoding<</Differences[65/A]>>"
       "/FontDescriptor<</FontName/A/FontFile2 6 0 R>>>>",
       StreamOf(ReadFile(TESTS "/fontdriver/data/sfnt_latin.ttf")),
       StreamOf("/G gs", "/Subtype/Form/BBox[0 0 9 9]/Resources<</ExtGState<</G<</ca .5>>>>>>"),
       StreamOf("a",
                "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace[/Indexed/DeviceGray 0<00>]")});
  EXPECT_TRUE(SurvivesFailures([&](IPDF* pdf) {
    rbpdfOpenImportBuffer(pdf, file.data(), static_cast<uint32_t>(file.size()), ptOpen, "");
    rbpdfImportPDFFile(pdf, 1, 1, 1);
  }));
}

}  // namespace
