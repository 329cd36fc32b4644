// Fonts that only an imported page has.
#include <gtest/gtest.h>

#include "document/life.h"
#include "import/engine/input.h"
#include "import/engine/whole_file.h"
#include "interpreter/scene.h"
#include "interpreter/standards/standards.h"
#include "support/engine.h"
#include "support/pdf_check.h"
#include "support/small_pdf.h"

namespace Vidudi {
namespace {

// /T draws a red square for "a", and says that it is 500 wide; /C is composite and knows no characters,
// and /V is a vertical one that knows the "A".
std::string fileWith(const std::string& content, int glyphWidth = 500) {
  // Objects count from 1 in this order: 6 is the glyph of /T and 10 the ToUnicode map of /V. The
  // parameter glyphWidth changes what the glyph says of itself in d0, while /Widths stays 500, so
  // that a test can make the two disagree.
  return SmallPdf({
      "<</Pages 2 0 R>>",
      "<</Kids[3 0 R]/Count 1>>",
      "<</MediaBox[0 0 99 99]/Contents 4 0 R/Resources<</Font<</T 5 0 R/C 7 0 R/N 8 0 R/V 9 0 R>>>>>>",
      StreamOf(content),
      "<</Type/Font/Subtype/Type3/FontBBox[0 0 500 500]/FontMatrix[.002 0 0 .002 0 0]/FirstChar 97/LastChar "
      "97"
      "/Widths[500]/Encoding<</Differences[97/a]>>/CharProcs<</a 6 0 R>>>>",
      StreamOf(std::to_string(glyphWidth) + " 0 d0 1 0 0 rg 0 0 500 500 re f"),
      "<</Type/Font/Subtype/Type0/BaseFont/X/Encoding/Identity-H/DescendantFonts[<</Type/Font/Subtype/"
      "CIDFontType2"
      "/BaseFont/X/DW 400/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>"
      "/FontDescriptor<</FontName/X/Flags 4>>>>]>>",
      "<</Type/Font/Subtype/TrueType/BaseFont/ABCDEF+Plain,Bold/FirstChar 97/LastChar 98/Widths[500 "
      "500]/Encoding<</Differences[97/f_f_i/T_h.alt]>>/FontDescriptor<</FontName/ABCDEF+Plain,Bold/Flags "
      "32>>>>",
      "<</Type/Font/Subtype/Type0/BaseFont/X/Encoding/Identity-V/ToUnicode 10 0 "
      "R/DescendantFonts[<</Type/Font/Subtype/CIDFontType2"
      "/BaseFont/X/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>"
      "/FontDescriptor<</FontName/X/Flags 4>>>>]>>",
      StreamOf("begincmap\n/CMapName /My Fonts - X.otf def\n1 begincodespacerange <0000> <FFFF> "
               "endcodespacerange\n"
               "1 beginbfchar <0001> % a comment\n <0041> endbfchar endcmap"),
  });
}

// The page is open for editing on return. Errors of the steps before are checked here, so that
// later checks of TakeErrors see just what the test itself has caused.
void openFirstPage(Engine& pdf, const std::string& file) {
  rbpdfCreateNewPDFWfile(pdf, nullptr);
  rbpdfSetImportFlags(pdf, ifImportAll | ifImportAsPage);
  rbpdfOpenImportBuffer(pdf, file.data(), static_cast<uint32_t>(file.size()), ptOpen, "");
  rbpdfImportPDFFile(pdf, 1, 1, 1);
  rbpdfEditPage(pdf, 1);
  EXPECT_EQ(pdf.TakeErrors(), "");
}

TEST(ImportedFonts, GlyphsOfAType3FontAreContent) {
  Engine pdf;
  openFirstPage(pdf, fileWith("BT /T 10 Tf (aa)Tj ET"));
  TPDFStack stack;
  rbpdfInitStack(pdf, &stack);
  ASSERT_TRUE(rbpdfGetPageText(pdf, &stack));
  // A glyph is 500 * .002 * 10 = 10 wide, and there are two.
  EXPECT_FLOAT_EQ(stack.TextWidth, 20);
  // The content sets no colour itself; the red comes from the "rg" inside the glyph. The
  // conversion must therefore reach into the font as well.
  EXPECT_EQ(rbpdfIsColorPage(pdf, false), 1);
  rbpdfConvertColors(pdf, ccfRGB_To_Gray);
  EXPECT_EQ(rbpdfIsColorPage(pdf, false), 0);
  EXPECT_EQ(pdf.TakeErrors(), "");
}

TEST(ImportedFonts, GlyphsOfOtherPagesKeepTheirColours) {
  // The file stays in a variable because it is imported a second time below.
  const std::string file = fileWith("BT /T 10 Tf (a)Tj ET");
  Engine pdf;
  openFirstPage(pdf, file);
  EXPECT_TRUE(rbpdfConvertColors(pdf, ccfRGB_To_Gray) && rbpdfEndPage(pdf));
  // The same source page comes in again as page 2. It must still be red, so the conversion of page
  // 1 may not have touched glyphs that this import uses.
  rbpdfImportPDFFile(pdf, 2, 1, 1);
  rbpdfEditPage(pdf, 2);
  EXPECT_EQ(rbpdfIsColorPage(pdf, false), 1);
  EXPECT_EQ(pdf.TakeErrors(), "");
}

// A form without /Resources, opened by itself: its text is found, and both the old and the new are shown.
TEST(ImportedForms, KeepTheFontsThatTheyHaveBorrowed) {
  const std::string path = TestFile("borrowed.pdf");
  const std::string file =
      SmallPdf({"<</Pages 2 0 R>>", "<</Kids[3 0 R]/Count 1>>",
                "<</MediaBox[0 0 99 99]/Contents 4 0 R/Resources<</XObject<</X 5 0 R>>/Font<</F 6 0 R>>>>>>",
                StreamOf("/X Do"),
                StreamOf("BT /F 9 Tf 9 9 Td (Dear )Tj (Miller)Tj ET", "/Subtype/Form/BBox[0 0 99 99]"),
                "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"});
  Engine pdf;
  rbpdfCreateNewPDFWfile(pdf, path.c_str());
  rbpdfSetImportFlags(pdf, ifImportAll | ifImportAsPage);
  rbpdfOpenImportBuffer(pdf, file.data(), static_cast<uint32_t>(file.size()), ptOpen, "");
  rbpdfImportPDFFile(pdf, 1, 1, 1);
  // The form is opened on its own, without the page whose resources name its font /F.
  ASSERT_TRUE(rbpdfEditTemplate2(pdf, 0));
  rbpdfSetFontA(pdf, "Courier", fsNone, 9, false, cp1252);
  TPDFStack stack;
  rbpdfInitStack(pdf, &stack);
  // The first call gives "Dear " and the second "Miller", which is the text that gets replaced.
  ASSERT_TRUE(rbpdfGetPageText(pdf, &stack) && rbpdfGetPageText(pdf, &stack));
  EXPECT_TRUE(rbpdfReplacePageTextExA(pdf, "Jones", &stack) && rbpdfFlushPageContent(pdf, &stack));
  EXPECT_TRUE(rbpdfEndTemplate(pdf) && rbpdfCloseFile(pdf));
  EXPECT_EQ(pdf.TakeErrors(), "");
  // The text is read from the closed file, so this covers what was written and not just the state
  // in memory. "Dear " can still be read only if /F is found.
  EXPECT_EQ(TextOf(path), "Dear Jones\n\f");
}

TEST(ImportedFonts, CompositeTextCanBeDeletedButNotReplacedByCodes) {
  Engine pdf;
  openFirstPage(pdf, fileWith("BT /C 10 Tf <00050006>Tj ET"));
  EXPECT_EQ(rbpdfIsEmptyPage(pdf), 0);
  TPDFStack stack;
  rbpdfInitStack(pdf, &stack);
  ASSERT_TRUE(rbpdfGetPageText(pdf, &stack));
  EXPECT_TRUE(stack.CIDFont);
  // Codes have two bytes, so there are two glyphs, each of the default width 400: 2 * .4 * 10 = 8.
  EXPECT_FLOAT_EQ(stack.TextWidth, 8);
  // A refused replacement must leave the stack usable, as the deletion below goes on with it.
  EXPECT_FALSE(rbpdfReplacePageText(pdf, "x", &stack));
  EXPECT_EQ(pdf.TakeErrors(),
            "ReplacePageText: Multibyte strings cannot be replaced with ReplacePageText()!\n");
  // A null text deletes the string. What remains, the font and the text object, does not count as
  // content.
  EXPECT_TRUE(rbpdfReplacePageText(pdf, nullptr, &stack) && rbpdfFlushPageContent(pdf, &stack));
  EXPECT_EQ(rbpdfIsEmptyPage(pdf), 1);
}

TEST(ImportedFonts, VerticalTextRunsDownItsColumn) {
  Engine pdf;
  openFirstPage(pdf, fileWith("BT /V 10 Tf 50 90 Td <00010001>Tj [500<0001>]TJ ET"));
  TPDFStack stack;
  rbpdfInitStack(pdf, &stack);
  ASSERT_TRUE(rbpdfGetPageText(pdf, &stack) && rbpdfGetPageText(pdf, &stack));
  // Without /DW2 a glyph moves down by 1000 units, here 10. The two glyphs of the first string
  // lead from 90 to 70. The second string is said to begin there, and its leading adjustment of
  // 500, worth 5, counts into its width: 5 + 10 = 15.
  EXPECT_EQ(std::pair(stack.tm.e, stack.tm.f), std::pair(50.0, 70.0));
  EXPECT_FLOAT_EQ(stack.TextWidth, 15);
  TPDFRect box;
  ASSERT_EQ(rbpdfComputeBBox(pdf, &box, cbfNone), 1);
  // The column is one em wide and centred on x = 50, hence 45 to 55. It ends at 70 - 15 = 55.
  EXPECT_EQ(std::tuple(box.Left, box.Bottom, box.Right, box.Top), std::tuple(45, 55, 55, 90));
}

TEST(ImportedFonts, AreDescribedByTheirNames) {
  Engine pdf;
  openFirstPage(pdf, fileWith("/N 10 Tf"));
  // It is static so that the lambda can use it without a capture.
  static std::string heard;
  TPDFParseInterface on;
  on.SetFont = [](const void*, const void*, int32_t, bool embedded, const char* name, uint32_t style, double,
                  const void*) {
    heard = name + std::to_string(DRV_FONT::weightOf(style)) + (embedded ? "+" : "");
  };
  EXPECT_TRUE(rbpdfParseContent(pdf, nullptr, &on, pfNone));
  // The subset tag "ABCDEF+" is dropped, and ",Bold" becomes the weight 700. No "+" follows, since
  // the descriptor has no font file.
  EXPECT_EQ(heard, "Plain700");
}

TEST(ImportedFonts, LigaturesGiveAllTheirLetters) {
  Engine pdf;
  openFirstPage(pdf, fileWith("BT /N 10 Tf (ab!)Tj ET"));
  TPDFStack stack;
  rbpdfInitStack(pdf, &stack);
  ASSERT_TRUE(rbpdfGetPageText(pdf, &stack));
  // Underscores part the letters of a glyph name, and what follows a dot is left out: f_f_i gives
  // "ffi" and T_h.alt gives "Th". The "!" is not among the differences and keeps its usual
  // meaning.
  EXPECT_EQ(std::u16string(stack.Kerning->Text, stack.Kerning->Length), u"ffiTh!");
}

TEST(ImportedFonts, BlanksInTheNameOfACMapCostNoText) {
  Engine pdf;
  openFirstPage(pdf, fileWith("BT /V 10 Tf <0001>Tj ET"));
  TPDFStack stack;
  rbpdfInitStack(pdf, &stack);
  ASSERT_TRUE(rbpdfGetPageText(pdf, &stack));
  // The blanks turn the rest of the name into stray words, and a comment stands between code and
  // value. The mapping from 0001 to "A" must survive both.
  EXPECT_EQ(std::u16string(stack.Kerning->Text, stack.Kerning->Length), u"A");
}

// In a column a glyph moves by -10 + 1 = -9, because Tc is added to a negative step, and Tz has no
// effect. Deleting all parts leaves a gap of 9 + .7 + 9 + .3 = 19, which is 1900 thousandths of
// size 10. If the first glyph stays, .7 + 9 + .3 = 10 remain, hence 1000. Without this number
// <0003> would move up.
TEST(ImportedFonts, TheRestOfAColumnKeepsItsPlace) {
  for (const auto& [kept, expected] : {std::pair{0, "[1900]TJ"}, {1, "[<0001>1000]TJ"}}) {
    Engine pdf;
    openFirstPage(pdf, fileWith("BT /V 10 Tf 1 Tc 50 Tz [<0001>70<0002>30]TJ <0003>Tj ET"));
    TPDFStack stack;
    rbpdfInitStack(pdf, &stack);
    ASSERT_TRUE(rbpdfGetPageText(pdf, &stack));
    // The number is the index of the first part to delete: 0 removes the whole array, 1 spares
    // <0001>.
    stack.DeleteKerningAt = kept;
    EXPECT_TRUE(rbpdfReplacePageText(pdf, "", &stack));
    EXPECT_TRUE(rbpdfFlushPageContent(pdf, &stack));
    const std::string content = textOf(static_cast<const CPDFPage*>(stack.Page)->content);
    EXPECT_NE(content.find(expected), std::string::npos) << content;
  }
}

TEST(ImportedFonts, Type3WidthsAreHeldAgainstTheGlyphs) {
  // A glyph that says 502 against the 500 in /Widths is still accepted, and 510 is not. The font
  // has no glyph for "b".
  const std::tuple<const char*, int, int32_t> cases[] = {
      {"aa", 502, 0}, {"a", 510, kInconsistentWidths}, {"b", 500, kMissingGlyph}};
  for (const auto& [text, width, result] : cases) {
    Instance instance;
    Context context(instance, "Test");
    createDocument(context, nullptr);
    const std::string file = fileWith("BT /T 10 Tf (" + std::string(text) + ")Tj ET", width);
    context.settings.import->flags = ifImportAll | ifImportAsPage;
    openImportBuffer(context, {reinterpret_cast<const uint8_t*>(file.data()), file.size()}, ptOpen, "");
    importPDFFile(context, 1, 1, 1);
    // Both readings share this object, so the second can meet contents that are known already. It
    // must report the same result and not pass them as good.
    KnownContents known;
    for (const char* reading : {"first", "second"})
      EXPECT_EQ(normalizeContent(*context.doc.pages.at(0), 0, &known), result) << reading;
  }
}

}  // namespace
}  // namespace Vidudi
