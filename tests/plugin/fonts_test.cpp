// A script chooses fonts of the machine and asks about them.
#include <gtest/gtest.h>

#include <filesystem>

#include "host/script.h"
#include "support/pdf_check.h"
#include "support/small_pdf.h"

namespace {

using script::file;
using script::Value;

// The last argument of SetFont where the texts go beyond ASCII.
constexpr int kUnicode = 39;

// Gives a test a document whose fonts come from two known folders, with the system fonts switched
// off. If a folder is missing, the test is skipped before a document is made. As errors have to be
// empty at the end, expected ones must be taken out.
class ScriptFonts : public testing::Test {
 protected:
  void SetUp() override {
    for (const char* folder : {"/usr/share/fonts/opentype/urw-base35", "/usr/share/fonts/truetype/droid"}) {
      if (!std::filesystem::exists(folder)) GTEST_SKIP() << "no fonts in " << folder;
      pdf.call("AddFontSearchPath", file(folder), true);
    }
    pdf.call("SetUseSystemFonts", false);
    pdf.call("CreateNewPDF", file(path));
    pdf.call("Append");
  }
  void TearDown() override { EXPECT_EQ(errors, ""); }

  const std::string path = TestFile("fonts.pdf");
  std::string errors;
  // Both enumerations append here, so a test that uses one after the other has to clear it in
  // between.
  std::vector<script::Arguments> seen;  // of the enumerations
  // The comma makes the handlers return the number after it: 0 for an error, 1 for a font. With 1
  // an enumeration goes on to its end.
  script::Handlers handlers = {
      {"Error", [this](auto& a) { return errors += a[1].text() + "\n", 0; }},
      {"EnumHostFontEx", [this](auto& a) { return seen.push_back(a), 1; }},
      {"EnumDocFont", [this](auto& a) { return seen.push_back(a), 1; }},
  };
  script::Host host{PLUGIN_LIBRARY, 2011.0};
  Value pdf = host.create("VaveraZuri", handlers);
};

TEST_F(ScriptFonts, WriteABookInThreeLanguages) {
  const struct {
    const char* font;
    const char* text;
  } lines[] = {
      {"Nimbus Roman", "Zwölf Boxkämpfer jagen Viktor quer über den großen Sylter Deich"},
      {"Nimbus Roman", "Съешь ещё этих мягких французских булок, да выпей же чаю"},
      {"Droid Sans Fallback", "吾輩は猫である。名前はまだ無い。"},
  };
  std::string text;
  double y = 800;
  for (const auto& line : lines) {
    ASSERT_GE(pdf.call("SetFont", line.font, 0, 12.0, true, kUnicode).integer(), 0) << line.font;
    // The position is lowered before it is used: the lines stand at 780, 760 and 740.
    pdf.call("WriteText", 50.0, y -= 20, line.text);
    text += std::string(line.text) + "\n";
  }
  pdf.call("EndPage");
  EXPECT_EQ(pdf.call("CloseFile"), true);
  EXPECT_TRUE(IsValidPdf(path));
  // The extracted text must equal what was written, so the characters have to be found again from
  // the glyphs. The form feed ends the page.
  EXPECT_EQ(TextOf(path), text + "\f");
}

TEST_F(ScriptFonts, WriteThroughAMatrix) {
  pdf.call("SetFont", "Nimbus Roman", 0, 12.0, true, kUnicode);
  const Value matrix = host.create("VidudiMatrixVeva");
  for (const char* scale : {"a", "d"}) matrix.set(scale, 2.0);
  matrix.set("x", 50.0);
  EXPECT_EQ(pdf.call("WriteTextMatrix", matrix, "Ω"), true);
  // The matrix doubles the width and starts at 50: a text 9 wide would end at 68.
  EXPECT_EQ(pdf.call("GetLastTextPosX").number(), 50 + 2 * pdf.call("GetTextWidth", "Ω").number());
  EXPECT_EQ(pdf.call("WriteTextMatrix", Value(), "Ω"), false);
  EXPECT_EQ(std::exchange(errors, ""), "WriteTextMatrix: Pointer cannot be NULL!\n");
  Value edges[4] = {0.0, 0.0, 0.0, 0.0};
  pdf.call("SetTextRect", 10.0, 700.0, 300.0, 0.0);
  EXPECT_EQ(pdf.call("GetTextRect", script::ref(edges[0]), script::ref(edges[1]), script::ref(edges[2]),
                     script::ref(edges[3])),
            true);
  // The 700 that went in as the second number comes back as the last, the upper edge.
  EXPECT_EQ(edges[3], 700.0);
}

TEST_F(ScriptFonts, DescribeThemselves) {
  const int64_t count = pdf.call("EnumHostFontsExCount").integer();
  // Counting alone raises no event. The enumeration that follows has to deliver just as many fonts
  // as were counted.
  EXPECT_TRUE(seen.empty());
  EXPECT_EQ(pdf.call("EnumHostFontsEx").integer(), count);
  ASSERT_EQ(std::ssize(seen), count);
  EXPECT_EQ(seen.front()[0], "Droid Sans Fallback");
  EXPECT_TRUE(std::filesystem::exists(seen.front()[5].text()));

  seen.clear();
  const Value handle = pdf.call("SetFont", "C059", 0, 12.0, true, 2);
  pdf.call("WriteText", 50.0, 700.0, "A");
  EXPECT_EQ(pdf.call("EnumDocFonts"), 1);
  // The first argument of the event is the address of the font, which the shared methods take in
  // place of an object.
  const Value address = seen.at(0)[0];
  const Value font = host.callShared("VaveraZuri", "GetFont", address);
  EXPECT_EQ(font.get("FontFamily"), "C059");
  EXPECT_EQ(font.call("Encoding", 65), "A");
  // The same width by two ways, through the address and through the handle from SetFont. The index
  // is a character code, so 255 is the last that is allowed.
  EXPECT_EQ(font.call("Widths", 65), pdf.call("GetFontEx", handle).call("Widths", 65));
  EXPECT_THROW(font.call("Encoding", 256), script::Exception);
  EXPECT_THROW(font.call("Widths", -1), script::Exception);
  EXPECT_EQ(host.callShared("VaveraZuri", "TranslateString", address, "ABC", 0), "ABC");
  Value width = 0.0, decoded = false;
  EXPECT_EQ(host.callShared("VaveraZuri", "TranslateRawCode", address, "AB", script::ref(width),
                            script::ref(decoded), 0.0, 0.0, 100.0),
            "A");
  EXPECT_EQ(decoded, true);

  // Ends the document and its engine. The record still answers, while the address has become stale
  // and must give nil.
  pdf = Value();
  EXPECT_EQ(font.get("BaseFont"), "C059-Roman") << "a copy";
  EXPECT_EQ(host.callShared("VaveraZuri", "GetFont", address), Value());
  EXPECT_EQ(host.callShared("VaveraZuri", "TranslateString", address, "ABC", 0), Value());
}

TEST_F(ScriptFonts, OfImportedPagesTellTheirFamily) {
  // The strings are the objects 1 to 5 in turn, as their references show. The font has a name and
  // an empty descriptor, so the family and style can come from "Sample,Bold" alone.
  const std::string input = SmallPdf(
      {"<</Pages 2 0 R>>", "<</Kids[3 0 R]/Count 1>>",
       "<</MediaBox[0 0 99 99]/Contents 5 0 R/Resources<</Font<</F 4 0 R>>>>>>",
       "<</Subtype/Type1/BaseFont/Sample,Bold/FirstChar 65/LastChar 65/Widths[500]/FontDescriptor<<>>>>",
       "<</Length 17>>stream\nBT/F 9 Tf(A)Tj ET\nendstream"});
  pdf.call("OpenImportBuffer", input, 0, "");
  pdf.call("ImportPage", 1);
  ASSERT_EQ(pdf.call("EnumDocFonts"), 1);
  Value name = "", style = 0;
  const auto build = [&](const Value& font) {
    return host.callShared("VaveraZuri", "BuildFamilyNameAndStyle", font, script::ref(name),
                           script::ref(style));
  };
  EXPECT_EQ(build(seen.at(0)[0]), true);
  EXPECT_EQ(name, "Sample");
  // The weight stands in the bits from 20 up: bold is 700, and 700 << 20 is 734003200.
  EXPECT_EQ(style, 700 << 20);
  // 0 is no font. The call fails and also resets the style, which still held the bold of the call
  // before.
  EXPECT_EQ(build(0), false);
  EXPECT_EQ(style, 0);
}

TEST_F(ScriptFonts, AreSearchedInOrder) {
  EXPECT_EQ(pdf.call("GetFontSearchOrder"), script::list({0, 2, 1, 3}));
  // A shorter list replaces the whole order. The two places not given read back as 4 and do not
  // keep their former 1 and 3.
  pdf.call("SetFontSearchOrder", script::list({3, 2}));
  EXPECT_EQ(pdf.call("GetFontSearchOrder"), script::list({3, 2, 4, 4}));
}

TEST_F(ScriptFonts, TellOfCMaps) {
  const std::string folder = "/usr/share/poppler/cMap/Adobe-Japan1";
  if (!std::filesystem::exists(folder)) GTEST_SKIP() << "no CMaps";
  const Value count = pdf.call("SetCMapDir", folder, false);
  EXPECT_EQ(pdf.call("GetCMapCount"), count);
  const Value cmap = pdf.call("GetCMap", 0);
  // The record is read after the document is gone, so it must not depend on it.
  pdf = Value();
  EXPECT_EQ(cmap.get("Ordering"), "Japan1");
  EXPECT_EQ(cmap.get("FilePath"), folder + "/" + cmap.get("FileName").text());
}

}  // namespace
