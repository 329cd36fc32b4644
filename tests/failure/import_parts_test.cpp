/*
 * Imports a one-page PDF built in memory, with a link, a form field, a layer, a structure tree and
 * an embedded file, as the operation that SurvivesFailures has to approve.
 */
#include "failure/failing.h"
#include "import/annotated.h"

using namespace Vidudi;

namespace {

TEST(Failures, OfImportedAnnotationsFieldsAndTags) {
  // The listed objects become 6 to 9: the link names the layer as 8 0 R, and the field its picture
  // as 9 0 R.
  const std::string file = Annotated{
      .annots = "6 0 R 7 0 R",
      .objects = {"<</Subtype/Link/Rect[0 0 9 9]/OC 8 0 R/A<</S/Hide/T(a)>>>>",
                  "<</Subtype/Widget/FT/Tx/T(a)/Rect[0 0 9 9]/AP<</N 9 0 R>>>>", "<</Type/OCG/Name(L)>>",
                  SquarePicture("1 0 0")},
      .catalog =
          "/StructTreeRoot<</K<</S/P/Pg 3 0 R/K 0/C/Cell>>/ClassMap<</Cell<</O/TableOfALongName"
          "/Summary(a text that needs memory)/Headers[(another one that does)/AndSoDoesThisName]>>>>>>"
          "/Names<</EmbeddedFiles<</Names[(a)<</EF<</F 5 0 R>>>>]>>>>"};
  EXPECT_TRUE(SurvivesFailures([&](IPDF* pdf) {
    rbpdfSetImportFlags(pdf, ifImportAll | ifImportAsPage);
    rbpdfOpenImportBuffer(pdf, file.data(), static_cast<uint32_t>(file.size()), ptOpen, "");
    rbpdfImportPDFFile(pdf, 1, 1, 1);
  }));
}

}  // namespace
