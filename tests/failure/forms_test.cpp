/*
 * Plays a scene with formatted text and form fields while memory and writes fail, including
 * flattening the form and deleting a field.
 */
#include "failure/failing.h"

using namespace Vidudi;

namespace {

TEST(Failures, OfFormattedTextAndFields) {
  EXPECT_TRUE(SurvivesFailures([](IPDF* pdf) {
    const auto makeFields = [&] {
      // Two text fields share a name on purpose; the second one also gets a value.
      rbpdfCreateTextField(pdf, "text", -1, true, 0, 10, 10, 80, 40);
      rbpdfSetTextFieldValueExW(pdf, rbpdfCreateTextField(pdf, "text", -1, true, 0, 10, 60, 80, 40),
                                u"a value");
      rbpdfAddValToChoiceField(pdf, rbpdfCreateListBox(pdf, "list", true, -1, 10, 110, 80, 40), "", "entry",
                               true);
      rbpdfCreateRadioButton(pdf, "radio", "on", true, -1, 10, 160, 20, 20);
    };
    rbpdfAppend(pdf);
    rbpdfSetFontA(pdf, "Helvetica", 0, 12, false, cp1252);
    rbpdfWriteFTextA(pdf, taJustify, "\\BM[Start]one \\ul#two\\LI[5,1001]three\\np#\\FT[Courier]four");
    // These fields are flattened after the page ends. The second set is made on a new page and
    // loses one field, so both ways of removing fields are covered.
    makeFields();
    rbpdfEndPage(pdf);
    rbpdfFlattenForm(pdf);
    rbpdfAppend(pdf);
    makeFields();
    rbpdfDeleteField(pdf, 0);
    rbpdfEndPage(pdf);
  }));
}

}  // namespace
