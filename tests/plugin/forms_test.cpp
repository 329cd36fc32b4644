// A script makes a form, reads it back, and writes formatted text.
#include <gtest/gtest.h>

#include "host/script.h"
#include "public/constants.h"
#include "support/pdf_check.h"

namespace {

using script::ref;
using script::Value;

// Drives the plug-in as a script would: calls go by name through a host, results come back as
// values, and two event handlers note errors and page breaks in the fixture. The handlers hold a
// pointer to the fixture, and pdf is built from host and handlers, so these members have to stay
// in this order. An error event during a test makes TearDown fail.
class ScriptForms : public testing::Test {
 protected:
  void SetUp() override {
    pdf.call("SetUseSystemFonts", false);
    pdf.call("CreateNewPDF", script::file(path));
    pdf.call("Append");
  }
  void TearDown() override { EXPECT_EQ(errors, ""); }

  const std::string path = TestFile("forms.pdf");
  std::string errors;
  int pageBreaks = 0;
  script::Handlers handlers = {
      {"Error",
       [this](auto& arguments) {
         errors += arguments[1].text() + "\n";
         return 0;
       }},
      {"PageBreak",
       [this](auto&) {
         ++pageBreaks;
         return 0;
       }},
  };
  script::Host host{PLUGIN_LIBRARY, 2011.0};
  Value pdf = host.create("VaveraZuri", handlers);
};

TEST_F(ScriptForms, ReadBackWhatTheyHaveSet) {
  const Value field = pdf.call("CreateTextField", "Größe", -1, false, 0, 10.0, 20.0, 100.0, 30.0);
  pdf.call("SetTextFieldValue", field, "Ωμέγα", "default", 0);
  pdf.call("SetFieldToolTipAnsi", field, "tip");
  pdf.call("SetFieldMapName", field, "карта");
  Value value = "";
  Value other = "";
  EXPECT_TRUE(pdf.call("GetTextFieldValue", field, ref(value), ref(other)).boolean());
  EXPECT_EQ(value.text() + other.text(), "Ωμέγαdefault");
  EXPECT_EQ(pdf.call("GetFieldMapName", field).text(), "карта");
  // The name comes back in one byte per letter, ö as F6 and ß as DF. The literal is split because
  // an e right after \xDF would be taken as another hex digit.
  EXPECT_EQ(pdf.call("GetFieldName", field).bytes(),
            "Gr\xF6\xDF"
            "e");

  const Value choice = pdf.call("CreateComboBox", "c", false, -1, 10.0, 60.0, 100.0, 20.0);
  pdf.call("AddValToChoiceField", choice, "r", "Red", true);
  Value selected = false;
  pdf.call("GetFieldExpValueEx", choice, 0, ref(value), ref(other), ref(selected));
  EXPECT_EQ(value.text() + other.text() + pdf.call("GetFieldExpValue", choice).text(), "Redrr");
  EXPECT_TRUE(selected.boolean());
  EXPECT_EQ(pdf.call("GetFieldChoiceValue", choice, 0).get("Value").text(), "Red");

  const Value rect = host.create("VidudiPDFRectVeva");
  rect.set("Right", 50.0);
  rect.set("Top", 15.0);
  EXPECT_TRUE(pdf.call("SetFieldBBox", field, rect).boolean());
  // Taken before FreePDF and read after it, so the record must hold its values itself.
  const Value record = pdf.call("GetField", field);
  pdf.call("FreePDF");
  EXPECT_EQ(record.get("FieldName").text() + record.get("Value").text() + record.get("ToolTip").text(),
            "GrößeΩμέγαtip");
  EXPECT_EQ(record.get("BBox").get("Top").number(), 15);
  // -15 is 0xFFFFFFF1 as a signed number, the value for no colour.
  EXPECT_EQ(record.get("BackColor").integer(), -15);
}

TEST_F(ScriptForms, WalkTheKidsOfAFieldWhileItLives) {
  const Value radio = pdf.call("CreateRadioButton", "r", "A", true, -1, 10.0, 10.0, 20.0, 20.0);
  pdf.call("SetFieldHighlightMode", radio, true);
  const Value record = pdf.call("GetFieldEx", radio);
  EXPECT_EQ(record.call("Kids", 0).get("ExpValue").text(), "A");
  EXPECT_EQ(record.call("Kids", 0).get("HighlightMode").integer(), Vidudi::hmInvert);
  EXPECT_THROW(record.call("Kids", 1), script::Exception);
  pdf.call("FreePDF");
  // Kids are looked up in the document: an index past the end throws, but once the document is
  // gone even a good index gives nil.
  EXPECT_TRUE(record.call("Kids", 0).isNil());
}

TEST_F(ScriptForms, HearOfPageBreaksInFormattedText) {
  pdf.call("SetFont", "Courier", 0, 10.0, false, 2);
  // A Courier letter is 0.6 of the size wide, so the seven characters take 42 at size 10, more
  // than 30. The text breaks at the space into two lines of 10 each.
  EXPECT_EQ(pdf.call("GetFTextHeightEx", 30.0, 0, "one two").number(), 20);
  EXPECT_TRUE(pdf.call("WriteFText", 0, "last\\np#").boolean());
  EXPECT_EQ(pageBreaks, 1);
}

}  // namespace
