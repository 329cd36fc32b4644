// Pages and the properties of a document as a script sees them.
#include <gtest/gtest.h>

#include <string>

#include "host/script.h"
#include "support/pdf_check.h"

namespace {

using script::Host;
using script::ref;
using script::Value;

// Gives a test a document without an output file and ignores its errors. TearDown runs when the
// locals of the test are gone and releases `pdf` first, so whatever is still living then is a
// reference that was lost.
class ScriptDocument : public testing::Test {
 protected:
  void SetUp() override {
    pdf = host.create("VaveraZuri", {{"Error", [](auto&) { return 0; }}});
    pdf.call("CreateNewPDF", Value());
  }
  void TearDown() override {
    pdf = Value();
    EXPECT_EQ(Host::living(), 0u) << "references that nobody released";
  }

  Host host{PLUGIN_LIBRARY, 2011.0};
  Value pdf;
};

TEST_F(ScriptDocument, Pages) {
  EXPECT_EQ(pdf.call("EditPage", 2), Value(true));
  EXPECT_EQ(pdf.call("GetPageNum"), Value(2));
  // The edges go in as left, bottom, right, top, so 2 comes back as Bottom and 40 as Top. A box
  // that was not set reads as nil.
  pdf.call("SetBBox", 3, 1.0, 2.0, 30.0, 40.0);
  const Value box = pdf.call("GetBBox", 3);
  EXPECT_EQ(box.get("Bottom"), Value(2.0));
  EXPECT_EQ(box.get("Top"), Value(40.0));
  EXPECT_TRUE(pdf.call("GetBBox", 0).isNil());
  // No page 3 was made, so there is nothing to delete.
  EXPECT_EQ(pdf.call("DeletePage", 3), Value(false));
  EXPECT_EQ(pdf.call("DeletePage", 2), Value(true));
  EXPECT_EQ(pdf.call("DeletePage", 1), Value(true));  // although none is left

  const std::string path = TestFile("out.pdf");
  // The document began without a file; here it gets one just before it is closed.
  pdf.call("OpenOutputFile", script::file(path));
  EXPECT_EQ(pdf.call("CloseFile"), Value(true));
  EXPECT_TRUE(IsValidPdf(path));
}

TEST_F(ScriptDocument, Information) {
  pdf.call("SetDocInfoAnsi", 5, "Café");
  pdf.call("SetDocInfoEx", 8, "Key", "値");
  EXPECT_EQ(pdf.call("GetDocInfo", 5).text(), "Café");
  // The variables start with other contents, so that a value left unwritten would show.
  Value kind = 0, key = "old", value = "old";
  EXPECT_EQ(pdf.call("GetDocInfoEx", 2, ref(kind), ref(key), ref(value)), Value(1));
  EXPECT_EQ(kind, Value(8));
  EXPECT_EQ(key.text(), "Key");
  EXPECT_EQ(value.text(), "値");
  pdf.call("GetDocInfoEx", 1, ref(kind), ref(key), ref(value));
  // This entry has no key of its own. The key must become empty and not stay at "Key" from the
  // call before.
  EXPECT_EQ(key.text(), "");
  EXPECT_EQ(value.text(), "Café");
  // There are two entries, so 3 is out of range: the result is negative and the old value is
  // cleared.
  EXPECT_LT(pdf.call("GetDocInfoEx", 3, ref(kind), ref(key), ref(value)).integer(), 0);
  EXPECT_EQ(value.text(), "");
}

TEST_F(ScriptDocument, RecordsOutliveTheDocument) {
  pdf.call("AddPageLabel", 3, 2, "章-", 7);
  // Ranges are pairs: 1 to 3 and 5 to 9. The odd 11 has no partner and is dropped, which leaves a
  // count of 2 and the indices 0 to 3.
  pdf.call("SetPrintSettings", 2, 1, 4, 1, script::list({1, 3, 5, 9, 11}));
  Value label, other;
  EXPECT_EQ(pdf.call("GetPageLabel", 1, ref(label)), Value(true));
  // Both variables now hold the same record. The failing call sets `other` to nil and must leave
  // the record itself alone, as `label` is read further down.
  other = label;
  EXPECT_EQ(pdf.call("GetPageLabel", 2, ref(other)), Value(false));
  EXPECT_TRUE(other.isNil());
  const Value settings = pdf.call("GetPrintSettings");
  pdf.call("FreePDF");

  EXPECT_EQ(label.get("StartRange"), Value(3));
  EXPECT_EQ(label.get("FirstPageNum"), Value(7));
  EXPECT_EQ(label.get("Prefix").text(), "章-");
  EXPECT_EQ(label.get("PrefixUni"), Value(true));
  EXPECT_EQ(settings.get("NumCopies"), Value(4));
  EXPECT_EQ(settings.get("PrintRangesCount"), Value(2));
  EXPECT_EQ(settings.call("PrintRanges", 3), Value(9));
  EXPECT_THROW(settings.call("PrintRanges", 4), script::Exception);
  EXPECT_THROW(settings.call("PrintRanges", -1), script::Exception);
}

}  // namespace
