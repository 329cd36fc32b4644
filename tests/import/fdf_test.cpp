// Form data that fills the fields of a document.
#include <string>

#include "import/importing.h"

using namespace Vidudi;

namespace {

class FormData : public Importing {
 protected:
  // The page ends here but the document stays open, so FDF data can be loaded into it and values()
  // can finish it.
  void createForm() {
    rbpdfAppend(pdf);
    const int32_t group = rbpdfCreateGroupField(pdf, "a", -1);
    rbpdfSetTextFieldValueA(pdf, rbpdfCreateTextField(pdf, "b", group, false, 0, 10, 10, 90, 20), "old", "",
                            0);
    rbpdfCreateTextField(pdf, "twice", -1, false, 0, 10, 40, 90, 20);
    rbpdfCreateTextField(pdf, "twice", -1, false, 0, 110, 40, 90, 20);
    rbpdfCreateCheckBox(pdf, "box", "Yes", true, -1, 10, 70, 20, 20);
    const int32_t radio = rbpdfCreateRadioButton(pdf, "radio", "one", true, -1, 10, 100, 20, 20);
    // An empty name with the radio button as parent adds a second button to it, whose value is
    // "two".
    rbpdfCreateCheckBox(pdf, "", "two", false, radio, 40, 100, 20, 20);
    const int32_t combo = rbpdfCreateComboBox(pdf, "combo", false, -1, 10, 130, 90, 20);
    rbpdfAddValToChoiceField(pdf, combo, "1", "First", true);
    rbpdfAddValToChoiceField(pdf, combo, "2", "Second", false);
    rbpdfEndPage(pdf);
  }
  bool loadFile(const std::string& file) {
    return rbpdfLoadFDFDataEx(pdf, file.data(), static_cast<uint32_t>(file.size()), "", 0);
  }
  bool load(const std::string& fields) {
    // The stream holds text that looks like an object, so a reader that searches for "obj" instead
    // of skipping streams would go astray.
    return loadFile("\n%FDF-1.2\n2 0 obj" + StreamOf("1 0 obj endobj") + "\nendobj\n3 0 obj<</FDF<</Fields[" +
                    fields + "]>>>>endobj\ntrailer<</Root 3 0 R>>");
  }
  // "name=value;" for each field of the finished file.
  std::string values() {
    // The fields are read from the finished file, so nothing can be loaded after this call. The
    // set drops entries that repeat, and sorting makes the order independent of the file.
    close();
    return says("qpdf --json --json-key=acroform",
                R"(| python3 -c 'import json,sys; print(*sorted({f["fullname"]+"="+str(f["value"])+";" )"
                R"(for f in json.load(sys.stdin)["acroform"]["fields"]}))')");
  }
};

TEST_F(FormData, FillsFieldsOfEveryKind) {
  createForm();
  EXPECT_TRUE(
      load("<</T(a)/Kids[<</T(b)/V(price \\240 5)>>]>><</T(twice)/V<FEFF0041>>><</T(box)/V/On>>"
           "<</T(radio)/V/two>><</T(combo)/V(2)>><</T(unknown)/V(x)>>"));
  // Octal 240 is the euro sign in PDFDocEncoding, and FEFF marks UTF-16. The box knows only "Yes",
  // so "On" leaves it without a value. The unknown field does not make the load fail.
  EXPECT_EQ(values(), "a.b=u:price€5;box=None;combo=u:2;radio=/two;twice=u:A;");
  EXPECT_NE(TextOf(path).find("Second"), std::string::npos);
}

TEST_F(FormData, FindsFullNamesAndEmptiesFieldsWithoutValues) {
  createForm();
  EXPECT_TRUE(
      loadFile("%FDF-1.2\n1 0 obj<</FDF<</Fields[<</T(a.b)>><</T(box)/V(Yes)>><</T(radio)>>"
               "<</T(combo)/V(Second)>>]>>>>endobj"));
  // The combo box is given the text "Second" but stores its export value 2.
  EXPECT_EQ(values(), "a.b=None;box=/Yes;combo=u:2;radio=/Off;twice=None;");
}

TEST_F(FormData, IsRefusedWhenItCannotBeRead) {
  EXPECT_FALSE(load(""));
  EXPECT_EQ(pdf.TakeErrors(), "LoadFDFData: No form fields in memory!\n");
  createForm();
  for (const char* fields : {"<</T(combo)/V[(1)(2)]>>", "7 0 R", "<</T(a.b)/V 7 0 R>>", "<</T(a)/Kids 1>>"}) {
    EXPECT_FALSE(load(fields)) << fields;
    EXPECT_EQ(pdf.TakeErrors(), "LoadFDFData: Error reading file!\n");
  }
  EXPECT_FALSE(loadFile("%PDF-1.2"));
  // The stream promises 99 bytes and the data ends before them.
  EXPECT_FALSE(loadFile("%FDF-1.2\n2 0 obj<</Length 99>>stream\n"));
  EXPECT_EQ(pdf.TakeErrors(),
            "LoadFDFData: Error reading file!\nLoadFDFData: Stream object is shorter than expected!\n");
}

}  // namespace
