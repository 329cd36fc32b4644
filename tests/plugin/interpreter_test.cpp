// Page content as a script reads it.
#include <gtest/gtest.h>

#include "host/script.h"
#include "support/pdf_check.h"

namespace {

using script::Arguments;
using script::Host;
using script::Value;

// Writes content to a page, then reads it again in two ways: parse() sends events to the handlers
// of a parse interface, and GetPageText steps through the texts with a stack object. parse() makes
// the interface for a single call and returns the answer of ParseContent. Several tests free the
// document in between, which shows what values live on and what calls then fail. TearDown drops
// pdf before it counts the living references.
class ScriptReading : public testing::Test {
 protected:
  void SetUp() override {
    pdf = host.create("VaveraZuri", {{"Error", [this](auto& a) {
                                        errors += a[1].text() + "\n";
                                        return 0;
                                      }}});
    pdf.call("CreateNewPDF", Value());
    pdf.call("Append");
    pdf.call("SetFont", "Helvetica", 0, 10.0, false, 2);
  }
  void TearDown() override {
    pdf = Value();
    EXPECT_EQ(Host::living(), 0u) << "references that nobody released";
  }
  bool parse(script::Handlers handlers) {
    return pdf.call("ParseContent", host.create("VidudiParseInterfaceVeva", std::move(handlers)), 2)
        .boolean();
  }

  Host host{PLUGIN_LIBRARY, 2011.0};
  Value pdf;
  std::string errors;
};

TEST_F(ScriptReading, EventsCarryTheirValues) {
  pdf.call("SetFillColor", 0x0000FF);
  pdf.call("WriteText", 50.0, 700.0, "Ä€");
  pdf.call("SetLineDashPattern", "3 2", 1);
  pdf.call("Rectangle", 1.0, 2.0, 3.0, 4.0, 4);

  std::map<std::string, Arguments> heard;
  script::Handlers handlers;
  for (const char* event : {"SetFillColor", "SetFont", "ShowTextArrayW", "SetLineDashPattern", "Rectangle"}) {
    // event is captured by value because it changes with the loop; the copied arguments are read
    // after FreePDF below.
    handlers.emplace(event, [&heard, event](Arguments& values) {
      heard[event] = values;
      return 0;
    });
  }
  ASSERT_TRUE(parse(handlers));
  pdf.call("FreePDF");
  // 0x0000FF is red, held in the lowest byte, and arrives as three components, 1 0 0.
  EXPECT_EQ(heard["SetFillColor"], (Arguments{0, 3, 1.0, 0.0, 0.0, 0.0, 0, 0}));
  EXPECT_EQ(heard["Rectangle"], (Arguments{0, 1.0, 2.0, 3.0, 4.0}));
  EXPECT_EQ(heard["SetFont"].at(3), Value("Helvetica"));
  EXPECT_EQ(heard["SetLineDashPattern"].at(2), Value(2));
  const Arguments& text = heard["ShowTextArrayW"];
  // The raw text keeps its single-byte codes, C4 for Ä and 80 for the euro sign; the third
  // argument has it decoded.
  EXPECT_EQ(text.at(0).list().at(0).get("Text").bytes(), "\xC4\x80");
  EXPECT_EQ(text.at(1).get("y"), Value(700.0));
  EXPECT_EQ(text.at(2).list().at(0).get("Text").text(), "Ä€");
  // Helvetica has 667 for Ä and 556 for the euro sign: 1223 / 1000 * 10 = 12.23.
  EXPECT_NEAR(text.at(2).list().at(0).get("Width").number(), 12.23, 0.001);
}

TEST_F(ScriptReading, AHandlerMayDiscardTheDocument) {
  pdf.call("Rectangle", 1.0, 2.0, 3.0, 4.0, 3);
  pdf.call("Rectangle", 1.0, 2.0, 3.0, 4.0, 3);
  int calls = 0;
  EXPECT_FALSE(parse({{"Rectangle", [&](Arguments&) {
                         pdf.call("FreePDF");
                         // The first call returns 0, as the handlers of a full run do, so it is
                         // the missing document that ends the parsing before the second rectangle.
                         return calls++;
                       }}}));
  EXPECT_EQ(calls, 1);
}

TEST_F(ScriptReading, AnImageIsWrittenToAFileDuringItsEvent) {
  pdf.call("SetCompressionFilter", 0);
  // Four by two pixels of one byte each. Over 72 points, one inch, the four columns give a
  // resolution of 4.
  pdf.call("InsertImageFromBuffer", 0.0, 0.0, 72.0, 36.0, "P5 4 2 255 abcdefgh", 1);
  Value kept;
  EXPECT_TRUE(parse({{"InsertImage", [&](Arguments& values) {
                        kept = values[0];
                        EXPECT_EQ(kept.get("Width"), Value(4));
                        EXPECT_EQ(kept.get("ResolutionX"), Value(4.0));
                        EXPECT_EQ(kept.call("BufferString").bytes().substr(0, 1), "a");
                        // Others may look at the image in between.
                        pdf.call("ComputeBBox", 0xFF);
                        parse({{"InsertImage", [](Arguments&) {}}});
                        pdf.call("CreateImage", Value(), host.constant("VaveraZuri", "kifmPNG"));
                        pdf.call("AddImage", 0, 0, kept);
                        pdf.call("CloseImage");
                      }}}));
  EXPECT_EQ(pdf.call("GetImageBuffer").bytes().substr(1, 3), "PNG");
  EXPECT_EQ(errors, "");
  // The image is valid only during its event; a reference kept longer throws.
  EXPECT_THROW(kept.get("Width"), script::Exception);
}

TEST_F(ScriptReading, AStackOutlastsItsDocument) {
  EXPECT_TRUE(pdf.call("IsEmptyPage").boolean());
  EXPECT_TRUE(pdf.call("ComputeBBox", 0).isNil());
  pdf.call("WriteText", 50.0, 700.0, "old");
  EXPECT_EQ(pdf.call("ComputeBBox", 0).get("Top"), Value(710.0));

  Value stack;
  ASSERT_TRUE(pdf.call("InitStack", script::ref(stack)).boolean());
  ASSERT_TRUE(pdf.call("GetPageText", stack).boolean());
  // Replaces the text that GetPageText has just found. After FlushPageContent the same stack finds
  // the new text on the page.
  EXPECT_TRUE(pdf.call("ReplacePageText", "né", stack).boolean());
  EXPECT_FALSE(pdf.call("GetPageText", stack).boolean());
  EXPECT_TRUE(pdf.call("FlushPageContent", stack).boolean());
  ASSERT_TRUE(pdf.call("GetPageText", stack).boolean());
  EXPECT_EQ(host.callShared("VaveraZuri", "TranslateString", stack, 0).text(), "né");
  EXPECT_FALSE(pdf.call("GetPageText", Value()).boolean());
  EXPECT_EQ(errors, "");

  pdf.call("FreePDF");
  // Without a document the calls give false, but the stack still has its last text and matrix.
  EXPECT_FALSE(pdf.call("GetPageText", stack).boolean());
  EXPECT_FALSE(pdf.call("IsEmptyPage").boolean());
  EXPECT_EQ(stack.get("Text").bytes(), "n\xE9");
  EXPECT_EQ(stack.call("KerningText", 0).text(), "né");
  EXPECT_EQ(stack.get("tm").get("x"), Value(50.0));
  EXPECT_THROW(stack.call("KerningLength", -1), script::Exception);
}

}  // namespace
