// A script makes annotations, bookmarks, actions and attachments, and reads them back.
#include <gtest/gtest.h>

#include <fstream>
#include <vector>

#include "host/script.h"
#include "public/constants.h"
#include "support/pdf_check.h"
#include "support/small_pdf.h"

namespace {

using script::ref;
using script::Value;
using namespace Vidudi;

// A fresh document with one open page and a small file whose name has accents are ready for each
// test, which calls methods by name and compares the records, handles and texts that come back.
// The error handler gathers texts in errors, but there is no check at the end: a test that expects
// none has to compare errors itself. host and pdf are built from the members above them, so their
// order counts.
class ScriptInteractive : public testing::Test {
 protected:
  void SetUp() override {
    pdf.call("SetUseSystemFonts", false);
    pdf.call("CreateNewPDF", script::file(TestFile("out.pdf")));
    pdf.call("Append");
    // The temporary stream is closed at the end of the statement, so the file is whole when a test
    // attaches it.
    std::ofstream(source) << "bytes";
  }

  const std::string source = TestFile("Größe");
  std::string errors;
  script::Handlers handlers = {{"Error", [this](auto& arguments) {
                                  errors += arguments[1].text() + "\n";
                                  return 0;
                                }}};
  script::Host host{PLUGIN_LIBRARY, 2011.0};
  Value pdf = host.create("VaveraZuri", handlers);
};

TEST_F(ScriptInteractive, AttachedBytesAreNamedWithoutTheirFolder) {
  const Value handle =
      pdf.call("AttachFileEx", "bytes", script::file(testing::TempDir() + "table.csv"), "", true);
  Value file;
  ASSERT_TRUE(pdf.call("GetEmbeddedFile", handle, ref(file), true).boolean());
  EXPECT_EQ(file.get("FileName").text(), "table.csv");
}

TEST_F(ScriptInteractive, RecordsOutliveTheDocument) {
  EXPECT_TRUE(pdf.call("FileAttachAnnot", 0.0, 0.0, 0, "Zoë", "", script::file(source), true).boolean());
  const Value note = pdf.call("TextAnnot", 10.0, 20.0, 100.0, 50.0, "Ωμέγα", "text", 3, true);
  const Value attached = pdf.call("GetAnnotEx", 0), plain = pdf.call("GetAnnot", note);
  // The note brings a popup of its own, the third annotation of the page, whose Parent is the
  // note.
  const Value popup = pdf.call("GetPageAnnotEx", 2);
  const Value bookmark = pdf.call("GetBookmark", pdf.call("AddBookmarkAnsi", "Größe", -1, 4, true));
  Value file;
  EXPECT_TRUE(pdf.call("GetEmbeddedFile", attached.get("EmbeddedFileHandle"), ref(file), true).boolean());
  // From here the records answer alone, with the document gone.
  pdf.call("FreePDF");
  EXPECT_EQ(errors, "");

  EXPECT_EQ(attached.get("Author").text(), "Zoë");
  EXPECT_EQ(attached.get("AnnotFlags").integer(), 4);
  EXPECT_EQ(plain.get("Author").text(), "Ωμέγα");
  // 44 is 20 plus 24: the note's own box does not take the height of 50 from the call.
  EXPECT_EQ(plain.get("BBox").get("Top").number(), 44);
  EXPECT_EQ(plain.get("BackColor").integer(), -15);
  EXPECT_TRUE(popup.get("Open").boolean());
  EXPECT_EQ(popup.get("Parent"), note);
  EXPECT_EQ(bookmark.get("Title").text(), "Größe");
  EXPECT_EQ(bookmark.get("DestPage").integer(), 4);
  EXPECT_EQ(file.get("Buffer").bytes(), "bytes");
  EXPECT_TRUE(file.get("UnicodeFileName").text().ends_with("Größe"));
  // Sixteen raw bytes, not 32 hex digits.
  EXPECT_EQ(file.get("Checksum").bytes().size(), 16u);
}

TEST_F(ScriptInteractive, ReadsScriptsBack) {
  pdf.call("AddJavaScript", "name", "alert('Ω')");
  EXPECT_EQ(pdf.call("GetJavaScriptEx", "name").text(), "alert('Ω')");
  EXPECT_EQ(pdf.call("GetJavaScriptName", 0).text(), "name");
  pdf.call("AddActionToObj", int{otPage}, int{oeOnClose}, pdf.call("CreateJSActionAnsi", "é()"), 1);
  Value event = 0;
  EXPECT_EQ(pdf.call("GetJavaScriptAction", int{otPage}, 1, 0, ref(event)).text(), "é()");
  EXPECT_EQ(event.integer(), oeOnClose);
  const Value layers = script::list({pdf.call("CreateOCG", "layer", true, true, 1)});
  // The empty list in the middle has to be accepted beside the filled ones.
  EXPECT_EQ(pdf.call("CreateSetOCGStateAction", layers, script::list({}), layers, true).integer(), 1);
  EXPECT_EQ(errors, "");
}

TEST_F(ScriptInteractive, ColumnsOfACollectionHaveKeysOfTheirOwn) {
  EXPECT_EQ(pdf.call("CreateCollectionField", cisCustomNumber, 0, "Price", "key", true, true), 0);
  // Type and title differ, but the key is taken, so the call is refused.
  EXPECT_LT(pdf.call("CreateCollectionField", cisCustomDate, 1, "Day", "key", true, true).integer(), 0);
  EXPECT_EQ(errors, "CreateCollectionField: Duplicate value!\n");
}

TEST_F(ScriptInteractive, FieldsKeepAccentsAndHighlightModes) {
  const Value button = pdf.call("CreateButton", "Größe", "", -1, 0.0, 0.0, 50.0, 20.0);
  EXPECT_EQ(pdf.call("GetFieldName", button), "Größe");
  EXPECT_EQ(pdf.call("SetFieldHighlightMode", button, hmPush), true);
  EXPECT_EQ(pdf.call("GetFieldHighlightMode", button), hmPush);
}

TEST_F(ScriptInteractive, FindsAFileLinkByTheNameThatItReads) {
  const Value link = pdf.call("FileLink", 0.0, 0.0, 9.0, 9.0, script::file(source));
  EXPECT_EQ(pdf.call("GetAnnotLink", link).text(), source);
  EXPECT_EQ(pdf.call("GetAnnotEx", link).get("DestFile").text(), source);
  // The search takes the path in the form that GetAnnotLink returns, and gives back the number of
  // the link.
  EXPECT_EQ(pdf.call("FindLinkAnnot", source), link);

  // Also when it comes back from the file.
  pdf.call("EndPage");
  pdf.call("CloseFile");
  // The finished file is read into a new document without a file of its own, so the link must
  // survive writing and parsing.
  pdf.call("CreateNewPDF", Value());
  pdf.call("SetImportFlags", ifImportAll | ifImportAsPage);
  pdf.call("OpenImportFile", script::file(TestFile("out.pdf")), ptOpen, "");
  pdf.call("ImportPDFFile", 1, 1.0, 1.0);
  EXPECT_EQ(pdf.call("GetAnnotEx", 0).get("Type"), atFileLink);
  EXPECT_EQ(pdf.call("GetAnnotEx", 0).get("DestFile").text(), source);
  EXPECT_EQ(errors, "");
}

// Texts are in PDFDocEncoding, where \240 is the euro sign, or in UTF-16; names are in UTF-8.
TEST_F(ScriptInteractive, ReadsTheTextsOfAnotherProgram) {
  const std::string place = "/Rect[9 9 99 30]";
  const std::string widget = "<</Subtype/Widget" + place;
  // Objects are numbered by position, from 1 for the catalog to 10 for the attached stream, and
  // the references rely on it. The doubled backslash leaves \240 in the PDF, #E2#82#AC is the euro
  // sign in UTF-8, FEFF03A9 is Ω in UTF-16. In Opt the export value comes first, so the choice
  // exports Ω and shows the euro sign.
  const std::string file = SmallPdf(
      {"<</Pages 2 0 R/Outlines<</First 8 0 R>>/AcroForm<</Fields[4 0 R 5 0 R 6 0 R]>>/Names<</EmbeddedFiles"
       "<</Names[(a)9 0 R]>>/JavaScript<</Names[(a)<</S/JavaScript/JS(\\240)>>]>>>>>>",
       "<</Type/Pages/Kids[3 0 R]/Count 1>>",
       "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[4 0 R 5 0 R 6 0 R 7 0 R]>>",
       widget + "/FT/Tx/T(\\240)/V(\\240)/DV(\\240)/TU(\\240)/TM(\\240)/NM(\\240)>>",
       widget + "/FT/Btn/T<FEFF03A9>/AS/#E2#82#AC>>",
       widget + "/FT/Ch/Ff 131072/T(c)/Opt[[<FEFF03A9>(\\240)]]/V<FEFF03A9>>>",
       "<</Subtype/Stamp/Name/#E2#82#AC/T(\\240)/Subj(\\240)/Contents(\\240)/NM(\\240)" + place + ">>",
       "<</Title(\\240)/Dest[3 0 R/Fit]>>", "<</F(a)/UF(\\240)/Desc(\\240)/EF<</F 10 0 R>>>>",
       StreamOf("bytes")});
  // The open page is ended first, and the import starts at page 2.
  pdf.call("EndPage");
  pdf.call("SetImportFlags", ifImportAll | ifImportAsPage);
  pdf.call("OpenImportBuffer", script::string(file, plugin::kBytes), ptOpen, "");
  pdf.call("ImportPDFFile", 2, 1.0, 1.0);
  const auto expectEuros = [](const Value& record, std::initializer_list<const char*> properties) {
    for (const char* property : properties) EXPECT_EQ(record.get(property).text(), "€") << property;
  };
  const Value text = pdf.call("FindField", "€"), box = pdf.call("FindField", "Ω");
  const Value combo = pdf.call("FindField", "c");
  expectEuros(pdf.call("GetField", text), {"FieldName", "Value", "ToolTip"});
  expectEuros(pdf.call("GetFieldEx", text), {"DefValue", "MapName", "UniqueName"});
  expectEuros(pdf.call("GetField", box), {"Value"});
  expectEuros(pdf.call("GetFieldEx", box), {"ExpValue"});
  expectEuros(pdf.call("GetFieldChoiceValue", combo, 0), {"Value"});
  // The widgets come first in Annots but count as fields here, so the stamp is annotation 0.
  expectEuros(pdf.call("GetAnnotEx", 0), {"StampName", "Author", "Subject", "Content", "Name"});
  expectEuros(pdf.call("GetBookmark", 0), {"Title"});
  Value attachment, shown = "", exported = "", selected = false;
  ASSERT_TRUE(pdf.call("GetEmbeddedFile", 0, ref(attachment), true).boolean());
  expectEuros(attachment, {"UnicodeFileName", "Description"});
  EXPECT_EQ(pdf.call("GetJavaScriptEx", "a").text(), "€");
  EXPECT_EQ(pdf.call("FindBookmark", 0, "€"), 0);
  EXPECT_EQ(pdf.call("GetFieldName", box).text(), "Ω");
  // The box exports its state, the combo box the first half of its Opt pair.
  EXPECT_EQ(pdf.call("GetFieldExpValue", box).text() + pdf.call("GetFieldExpValue", combo).text(), "€Ω");
  pdf.call("GetFieldExpValueEx", box, 0, ref(shown), ref(exported), ref(selected));
  EXPECT_EQ(shown.text() + exported.text(), "€€");
  EXPECT_EQ(errors, "");
}

TEST_F(ScriptInteractive, FailuresAreNoSuccess) {
  EXPECT_FALSE(pdf.call("FileAttachAnnot", 0.0, 0.0, 0, "", "", script::file("/missing"), true).boolean());
  // The failed call above has left no annotation behind.
  EXPECT_TRUE(pdf.call("GetAnnot", 0).isNil());
  EXPECT_TRUE(pdf.call("GetBookmark", -1).isNil());
  const Value model = pdf.call("Create3DAnnot", 0.0, 0.0, 50.0, 50.0, "", "", source, "");
  const auto view = [&](size_t bytes) {
    const Value matrix = script::memory(std::vector<uint8_t>(bytes));
    return pdf.call("Create3DView", model, "view", false, matrix, 1.0, 0, 0).integer();
  };
  // The matrix is twelve doubles of 8 bytes, 96 in all: one byte less is refused with 0.
  EXPECT_EQ(view(95), 0);
  EXPECT_EQ(view(96), 1);
}

}  // namespace
