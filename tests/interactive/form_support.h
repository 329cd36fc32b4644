// A document with an open page, for the tests of interactive features.
#pragma once

#include <algorithm>
#include <regex>
#include <set>
#include <string>

#include "support/engine.h"
#include "support/pdf_check.h"

// Searches the bytes of the file, so it sees only objects and references that stand there
// uncompressed. "7 0 R" puts 7 among the wanted and "7 0 obj" among the present. The numbers are
// compared as text, which works because both sets are sorted the same way, as
// std::ranges::includes requires.
inline testing::AssertionResult EveryReferenceLeadsSomewhere(const std::string& file) {
  const std::regex pattern(R"((\d+) 0 (R|obj))");
  std::set<std::string> wanted;
  std::set<std::string> present;
  for (std::sregex_iterator it(file.begin(), file.end(), pattern), end; it != end; ++it) {
    ((*it)[2] == "R" ? wanted : present).insert((*it)[1]);
  }
  if (!present.contains("0") && std::ranges::includes(present, wanted)) return testing::AssertionSuccess();
  return testing::AssertionFailure() << "a reference leads nowhere";
}

class FormTest : public testing::Test {
 protected:
  FormTest() { start(path); }

  void start(const std::string& file) {
    rbpdfFreePDF(pdf);
    rbpdfCreateNewPDFWfile(pdf, file.c_str());
    rbpdfAppend(pdf);
  }
  // A failing ASSERT_TRUE leaves only this function, so the calling test goes on.
  void close() {
    rbpdfEndPage(pdf);
    ASSERT_TRUE(rbpdfCloseFile(pdf)) << pdf.TakeErrors();
  }
  void flattenAndClose() {
    rbpdfEndPage(pdf);
    ASSERT_TRUE(rbpdfFlattenForm(pdf)) << pdf.TakeErrors();
    ASSERT_TRUE(rbpdfCloseFile(pdf)) << pdf.TakeErrors();
  }

  // Each new field lies below the one before.
  double nextY() { return y_ -= 25; }
  int32_t text(const char* name, int32_t parent = -1) {
    return rbpdfCreateTextField(pdf, name, parent, false, 0, 50, nextY(), 300, 20);
  }
  int32_t box(const char* name, const char* value, bool checked, int32_t parent = -1) {
    return rbpdfCreateCheckBox(pdf, name, value, checked, parent, 50, nextY(), 20, 20);
  }
  // Returns the group. The tests reach its first button as the handle after it.
  int32_t radio(const char* name, const char* value, bool checked) {
    return rbpdfCreateRadioButton(pdf, name, value, checked, -1, 50, nextY(), 20, 20);
  }
  int32_t combo(const char* name) { return rbpdfCreateComboBox(pdf, name, false, -1, 50, nextY(), 100, 20); }
  int32_t list(const char* name) { return rbpdfCreateListBox(pdf, name, false, -1, 50, nextY(), 100, 20); }

  Vidudi::TPDFField record(int32_t handle) {
    Vidudi::TPDFField field{};
    EXPECT_TRUE(rbpdfGetField(pdf, handle, &field));
    return field;
  }
  // ";name=value" for each field, as another program reads the file.
  std::string values() {
    return OutputOf(
        "pdftk " + path +
        " dump_data_fields_utf8 | sed -n 's/^FieldName: \\(.*\\)/;\\1/p; s/^FieldValue: /=/p' | tr -d '\\n'");
  }

  // All objects, without white space, as another program reads them.
  std::string objects() {
    // Blanks inside strings are lost as well, so what is searched for must be written without any:
    // "/Ff 1" is found as "/Ff1".
    return OutputOf("qpdf --qdf --object-streams=disable " + path + " - | tr -d ' \\n\\000'");
  }

  const std::string path = TestFile("form.pdf");
  Engine pdf;

 private:
  // The first field lands at 800. start() doesn't set this back, so fields of a second document
  // continue further down.
  double y_ = 825;
};
