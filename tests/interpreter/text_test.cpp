// Reading the text of a page one operator at a time, and replacing it.
#include <gtest/gtest.h>

#include <cstring>
#include <map>

#include "interpreter/parser/base_adaptor.h"
#include "interpreter/scene.h"
#include "interpreter/text/page_text.h"
#include "support/engine.h"
#include "support/pdf_check.h"

namespace Vidudi {
namespace {

// Goes by the length and not by a closing zero, and makes a copy that outlives the next call to
// fill the stack.
std::string codesOf(const TPDFStack& stack) { return {stack.Text, stack.TextLen}; }

// Text inside the form is passed over, so the first answer is the A on the page. Its blank is
// 0.278 of the size wide, which gives 2.78 at size 10.
TEST(PageText, ComesWithItsState) {
  Scene scene("2 0 0 2 0 0 cm /X Do BT /F1 10 Tf 1 0 0 rg (A)Tj ()Tj 8 Tr [(A)-500(B)]TJ ET");
  scene.AddForm("/X", "BT /F1 9 Tf (in a form)Tj ET");
  TPDFStack stack;
  ASSERT_EQ(initStack(scene.context, stack), 0);
  stack.ConvColors = false;
  ASSERT_EQ(getPageText(scene.context, stack), kAnswerKnown);
  EXPECT_EQ(codesOf(stack), "A");
  EXPECT_EQ(stack.ctm.a, 2);
  EXPECT_EQ(stack.FontSize, 10);
  EXPECT_FLOAT_EQ(stack.SpaceWidth, 2.78f);
  EXPECT_EQ(std::pair(stack.FillCS, stack.FillColor), std::pair(0, 255u));
  EXPECT_EQ(stack.StrokeCS, esDeviceGray);

  // The empty string gives no answer of its own; the call runs on to the 8 Tr, which is no valid
  // mode. The next call takes up the work behind it.
  EXPECT_EQ(getPageText(scene.context, stack), kInvalidOperators) << "and it goes on behind that";
  stack.ConvColors = true;
  stack.DestSpace = esDeviceCMYK;
  ASSERT_EQ(getPageText(scene.context, stack), kAnswerKnown);
  // The A is 0.667 of the size wide, so the second text starts at 6.67. Its width is two letters
  // and the gap between them: 6.67 + 5 + 6.67 = 18.34. The gap stands in Advance with the sign of
  // the TJ number, scaled to the size: -500 / 1000 * 10 = -5.
  EXPECT_NEAR(stack.tm.e, 6.67, 1e-4);
  ASSERT_EQ(stack.KerningCount, 2u);
  EXPECT_EQ(stack.Kerning[1].Advance, -5);
  EXPECT_EQ(stack.Kerning[1].Text[0], u'B');
  EXPECT_FLOAT_EQ(stack.TextWidth, 18.34f);
  EXPECT_EQ(stack.FillColor, DEDIRO::ConvertColor(esDeviceRGB, esDeviceCMYK, 255));
  EXPECT_EQ(getPageText(scene.context, stack), 0);

  // A stack belongs to the page it was initialized for and can't be carried on to the next.
  scene.AddPage("");
  EXPECT_EQ(getPageText(scene.context, stack), kStackNotInitialized);
}

TEST(PageText, IsReplaced) {
  struct Case {
    const char *content, *text;
    // Goes into DeleteKerningAt: so many entries of the TJ array stay in front of the new text,
    // and 0 replaces the whole text. When all three stay, nothing changes.
    int32_t kept;
    const char* changed;
  };
  // What follows must not move, so a number makes up for lost width: "AB" cut to "A" leaves -667
  // for the B, and after "[(A)-33(B)]" has lost its B, 33 + 667 give -700. An operator that also
  // sets spacing or goes to the next line leaves these effects behind as Tw, Tc and T*. Brackets
  // and backslashes in new text are escaped.
  const Case cases[] = {
      {"(A)Tj ET", "H(\\", 0, "\n(H\\(\\\\)Tj\nET"},
      {"[ (A) 5 (B) ] TJ", "", 0, "\n"},
      {"(A)' ET", "", 0, "\nT*\nET"},
      {"1 2(A)\" ET", "B", 0, "\n1 Tw\n2 Tc\nT*\n(B)Tj\nET"},
      {"T* (A)Tj ET", "B", 0, "\n(B)Tj\nET"},
      {"[(A)5(B)(C)]TJ ET", "", 1, "[(A)]TJ\nET"},
      {"[(A)5(B)(C)]TJ ET", "", 3, "[(A)5(B)(C)]TJ ET"},
      // What follows on the line stays where it was.
      {"(AB)Tj 1 g (C)Tj", "A", 0, "\n[(A)-667]TJ\n1 g (C)Tj"},
      {"(A)Tj (C)Tj", "", 0, "\n[-667]TJ\n(C)Tj"},
      {"[(A)-33(B)]TJ (C)Tj", "", 1, "[(A)-700]TJ\n(C)Tj"},
      {"[-500(AB)]TJ (C)Tj", "A", 0, "\n[-500(A)-667]TJ\n(C)Tj"},
      // What the marks around it say in its place goes too.
      {"/A<</E(x)>>BDC /B<</ActualText<41>/MCID 0/#41lt(A)>>BDC /C BMC (A)Tj EMC EMC /D<</E(y)>>BDC", "B", 0,
       "/A<<>>BDC /B<</MCID 0>>BDC /C BMC \n(B)Tj\nEMC EMC /D<</E(y)>>BDC"},
  };
  const std::string start = "BT /F1 10 Tf ";
  for (const Case& c : cases) {
    Scene scene(start + c.content);
    TPDFStack stack;
    initStack(scene.context, stack);
    getPageText(scene.context, stack);
    stack.DeleteKerningAt = c.kept;
    EXPECT_EQ(replacePageText(scene.context, c.text, stack), 0);
    // The request holds for one replacement; left standing it would cut into the next text.
    EXPECT_EQ(stack.DeleteKerningAt, 0);
    EXPECT_EQ(scene.Content(), start + c.content) << "before the flush";
    // Replacements are collected and reach the content only here, so the positions of what is
    // still to be read stay valid until then.
    EXPECT_EQ(flushPageContent(scene.context, stack), 0);
    EXPECT_EQ(scene.Content(), start + c.changed);
  }
}

// A replacement needs the stack as the last getPageText left it. An older copy is refused, and so
// is a second try after a success.
TEST(PageText, OnlyTheLastTextCanBeChangedAndOnlyOnce) {
  Scene scene("BT /F1 10 Tf (A)Tj (B)Tj (C)Tj ET");
  TPDFStack stack;
  initStack(scene.context, stack);
  getPageText(scene.context, stack);
  TPDFStack older = stack;
  getPageText(scene.context, stack);
  EXPECT_EQ(replacePageText(scene.context, "x", older), kStackNotInitialized);
  EXPECT_EQ(replacePageText(scene.context, "x", stack), 0);
  EXPECT_EQ(replacePageText(scene.context, "x", stack), kStackNotInitialized);
  getPageText(scene.context, stack);
  // New content makes the position in the stack meaningless, even though the text was just read.
  EXPECT_GE(replaceContent(scene.context, scene.Page(), {}), 0);
  EXPECT_EQ(replacePageText(scene.context, "x", stack), kStackNotInitialized);
}

// Clips, layers and transparency that hold there hold for the new text too, and the caller's state is his
// own.
TEST(PageText, NewTextStandsBetweenTheOperatorsAroundTheOld) {
  // The old text begins at 5 + 2 = 7, and the -500 moves its B by another 5 to 12, where X is
  // expected. Behind the insertion the position is set again by Tm to 7 5, and -1167 stands for
  // the gap of 500 and the lost B of 667.
  const std::string before = "q 9 9 9 9 re W n BT /F1 10 Tf 3 Tr 5 5 Td (A)Tj 2 0 Td ";
  Scene scene(before + "[-500(B)]TJ (C)Tj ET Q");
  TPDFStack stack;
  initStack(scene.context, stack);
  getPageText(scene.context, stack);
  getPageText(scene.context, stack);
  EXPECT_EQ(replacePageTextEx(scene.context, std::string_view("X"), stack), 0);
  // The page draws with mode 3 at this place; the document's own graphics state must not take that
  // over.
  EXPECT_EQ(scene.context.doc.gState.textDrawMode, dmNormal);
  EXPECT_EQ(flushPageContent(scene.context, stack), 0);
  const std::string content = scene.Content();
  EXPECT_TRUE(content.starts_with(before + "\nET\nq\n")) << content;
  EXPECT_TRUE(content.ends_with("ET\nQ\nBT\n1 0 0 1 7 5 Tm\n[-1167]TJ\n(C)Tj ET Q")) << content;
  // Ends at the new text, or at the end of the page if it is missing, which the check of the
  // position then shows.
  while (getPageText(scene.context, stack) == kAnswerKnown && codesOf(stack) != "X") {
  }
  EXPECT_EQ(std::pair(stack.tm.e, stack.DrawMode), std::pair(12.0, int32_t{dmInvisible}));
}

// Mode 7 adds the text to the clip, so taking it away would uncover what is painted later under
// that clip. It may go when a Q ends the clip first or when nothing visible follows.
TEST(PageText, StaysWhereSomethingIsPaintedThroughIt) {
  struct Case {
    const char* behind;
    int32_t answer;
  };
  const Case cases[] = {
      {"ET 0 0 9 9 re f Q", kCannotReplaceMultibyte},
      {"ET q BT 0 Tr (B)Tj ET Q Q", kCannotReplaceMultibyte},
      {"ET Q 0 0 9 9 re f", 0},
      {"ET BT (hidden, too)Tj ET", 0},
  };
  // The one entry that would stay is an empty string, which clips nothing, so this counts as
  // removing the text.
  Scene beginsEmpty("BT /F1 10 Tf 7 Tr [()5(A)]TJ ET 0 0 9 9 re f");
  TPDFStack first;
  initStack(beginsEmpty.context, first);
  getPageText(beginsEmpty.context, first);
  first.DeleteKerningAt = 1;
  EXPECT_EQ(replacePageText(beginsEmpty.context, "", first), kCannotReplaceMultibyte);

  for (const Case& c : cases) {
    Scene scene(std::string("q BT /F1 10 Tf 7 Tr (A)Tj ") + c.behind);
    TPDFStack stack;
    initStack(scene.context, stack);
    getPageText(scene.context, stack);
    // A refusal must not use up the text: this copy is turned down for the empty string and still
    // accepted for a new one.
    TPDFStack same = stack;
    EXPECT_EQ(replacePageTextEx(scene.context, std::string_view("X"), stack), c.answer) << c.behind;
    if (c.answer == 0) continue;
    EXPECT_EQ(replacePageText(scene.context, "", same), c.answer) << c.behind;
    EXPECT_EQ(replacePageText(scene.context, "X", same), 0) << "the new text clips in its place";
  }
}

// The answer for one text is used again for others.
TEST(PageText, EachClipIsJudgedByWhatIsPaintedThroughIt) {
  // The first clip lasts until the rectangle is painted. The one between q and Q ends before that,
  // and the last texts have nothing painted behind them. Each text names the answer that it should
  // get.
  Scene scene(
      "BT /F1 9 Tf 7 Tr (needed)Tj (needed)Tj ET q BT (free)Tj (free)Tj ET Q BT (needed)Tj ET "
      "0 0 9 9 re f BT (free)Tj (free)Tj ET");
  TPDFStack stack;
  initStack(scene.context, stack);
  while (getPageText(scene.context, stack) == kAnswerKnown) {
    const int32_t expected = codesOf(stack) == "needed" ? int32_t{kCannotReplaceMultibyte} : 0;
    EXPECT_EQ(replacePageText(scene.context, "", stack), expected) << codesOf(stack);
  }
}

// The alternate text of a tag would still give away the old word, so it has to go with it. The tag
// of the second word was not touched and keeps its own.
TEST(PageText, IsNoLongerReadAloudWhenItHasBeenReplaced) {
  const std::string path = TestFile("tagged.pdf");
  Engine pdf;
  rbpdfCreateNewPDFWfile(pdf, path.c_str());
  rbpdfCreateStructureTree(pdf);
  rbpdfAppend(pdf);
  rbpdfSetFontA(pdf, "Times", fsNone, 20, false, cp1252);
  for (const char* name : {"Miller", "Smith"}) {
    rbpdfOpenTagA(pdf, btSpan, nullptr, name, nullptr);
    rbpdfWriteTextA(pdf, 80, 500, name, static_cast<uint32_t>(std::strlen(name)));
    rbpdfCloseTag(pdf);
  }
  TPDFStack stack;
  rbpdfInitStack(pdf, &stack);
  EXPECT_TRUE(rbpdfGetPageText(pdf, &stack) && rbpdfReplacePageText(pdf, "Jones", &stack));
  EXPECT_TRUE(rbpdfFlushPageContent(pdf, &stack) && rbpdfEndPage(pdf) && rbpdfCloseFile(pdf));
  const std::string file = ReadFile(path);
  EXPECT_EQ(file.find("Miller"), file.npos);
  EXPECT_NE(file.find("/Alt(Smith)"), file.npos);
}

// Where pdftotext finds a word.
std::string placeOf(const std::string& path, const std::string& word) {
  // Cutting at the quotation marks leaves the second and fourth field, the left and the upper edge
  // of the word. The result is empty when the word isn't found. The word goes to grep as a pattern
  // and has to be free of special characters.
  return OutputOf("pdftotext -bbox '" + path + "' - | grep '>" + word + "<' | cut -d'\"' -f2,4");
}

TEST(PageText, NewTextTakesThePlaceOfTheOld) {
  // Writes the same page twice, once with replacements and once without, so that the places can be
  // compared. The lines stand at 150, 200 and 250 from the top.
  const auto write = [](const std::string& path, bool replaces) {
    Engine pdf;
    rbpdfCreateNewPDFWfile(pdf, path.c_str());
    rbpdfSetPageCoords(pdf, pcTopDown);
    rbpdfAppend(pdf);
    rbpdfSetFontA(pdf, "Times", fsNone, 20, false, cp1252);
    double y = 100;
    for (const std::string word : {"first", "second", "third"}) {
      rbpdfWriteTextA(pdf, 80, y += 50, word.c_str(), static_cast<uint32_t>(word.size()));
    }
    TPDFStack stack;
    rbpdfInitStack(pdf, &stack);
    // Without replacements the loop isn't entered at all. Both ways of replacing are used, and
    // "third" is read but left alone.
    while (replaces && rbpdfGetPageText(pdf, &stack)) {
      if (codesOf(stack) == "first") rbpdfReplacePageText(pdf, "one", &stack);
      if (codesOf(stack) == "second") rbpdfReplacePageTextExW(pdf, u"two", &stack);
    }
    rbpdfFlushPageContent(pdf, &stack);
    // Written behind the flush, so it shows whether the page can go on normally after its content
    // was changed.
    rbpdfWriteTextA(pdf, 80, 400, "later", 5);
    rbpdfEndPage(pdf);
    rbpdfCloseFile(pdf);
    EXPECT_EQ(pdf.TakeErrors(), "");
    EXPECT_TRUE(IsValidPdf(path));
  };
  const std::string before = TestFile("before.pdf"), after = TestFile("after.pdf");
  write(before, false);
  write(after, true);
  // Pairs of the old word and the one that has to stand in its place; words that weren't replaced
  // are paired with themselves.
  for (const auto& [old, now] : std::map<std::string, std::string>{
           {"first", "one"}, {"second", "two"}, {"third", "third"}, {"later", "later"}}) {
    EXPECT_NE(placeOf(before, old), "");
    EXPECT_EQ(placeOf(after, now), placeOf(before, old)) << now;
  }
  EXPECT_EQ(placeOf(after, "second"), "");
}

}  // namespace
}  // namespace Vidudi
