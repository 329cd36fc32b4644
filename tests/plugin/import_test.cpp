// Inputs as a script opens, questions and imports them.
#include <gtest/gtest.h>

#include "host/script.h"
#include "support/pdf_check.h"
#include "support/small_pdf.h"

namespace {

using script::Value;

// Builds a small PDF in memory, asks about it as the open input, imports its page into a new
// document, and opens the written file again as the next input. Two questions come before there is
// an input, and the answers are false and nil. An inner block ends the life of pdf and the values
// before the living references are counted, while the host still exists.
TEST(ScriptImport, QuestionsAndImportsAnInput) {
  script::Host host(PLUGIN_LIBRARY, 2011.0);
  {
    const std::string path = TestFile("script.pdf");
    // The strings become objects 1 to 4 in this order, which the references in them rely on.
    const std::string input =
        SmallPdf({"<</Pages 2 0 R/Dests<</Top[3 0 R/FitH 70]>>/ViewerPreferences<</NumCopies 2>>>>",
                  "<</Kids[3 0 R]/Count 1>>", "<</MediaBox[0 0 99 88]>>", "<</Title<FEFF4E2D>/Own(text)>>"},
                 "/Info 4 0 R");
    Value pdf = host.create("VaveraZuri", {{"Error", [](auto&) { return 0; }}});
    pdf.call("CreateNewPDF", script::file(path));
    EXPECT_FALSE(pdf.call("GetInIsEncrypted").boolean()) << "without an input";
    EXPECT_TRUE(pdf.call("GetInBBox", 1, 4).isNil());

    EXPECT_EQ(pdf.call("OpenImportBuffer", input, 0, "").integer(), 0);
    EXPECT_EQ(pdf.call("GetInBBox", 1, 4).get("Right").number(), 99);
    EXPECT_EQ(pdf.call("GetInPrintSettings").get("NumCopies").integer(), 2);
    Value kind = 0, key = "", text = "";
    pdf.call("GetInDocInfo", 5, script::ref(text));
    EXPECT_EQ(text.text(), "中");
    pdf.call("GetInDocInfoEx", 1, script::ref(kind), script::ref(key), script::ref(text));
    EXPECT_EQ(key.text() + text.text(), "Owntext");
    const Value dest = pdf.call("GetInNamedDest", 0);

    EXPECT_EQ(pdf.call("ImportPDFFile", 1, 1.0, 1.0).integer(), 1);
    EXPECT_TRUE(pdf.call("CloseFile").boolean());
    EXPECT_TRUE(IsValidPdf(path));
    EXPECT_EQ(dest.get("Name").text(), "Top") << "the object outlives the input";
    EXPECT_EQ(dest.get("DestPos").get("Left").number(), 70);
    EXPECT_EQ(pdf.call("OpenImportFile", script::file(path), 0, "").integer(), 0);
    // No page was appended here, so the imported one is the only page.
    EXPECT_EQ(pdf.call("GetInPageCount").integer(), 1);
  }
  EXPECT_EQ(script::Host::living(), 0u);
}

}  // namespace
