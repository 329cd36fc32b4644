// What drawing calls leave in the content of a page.
#include <cmath>

#include "support/engine.h"
#include "support/pdf_check.h"

namespace {

// Pins down the operators that drawing calls leave in a page. Each Drawing runs on a fresh open
// page; the shared test then ends the page, closes the file and compares the content with the
// expected text, so a repeated operator fails as surely as a missing one. The tests after the
// table cover refused calls, arcs with extreme angles, and text, which is judged by the file or by
// the errors of the engine.
struct Drawing {
  const char* name;
  void (*draw)(IPDF*);
  const char* content;
};

class Drawings : public testing::TestWithParam<Drawing> {};
TEST_P(Drawings, WriteTheirOperatorsOnce) {
  Engine pdf;
  const std::string path = TestFile("drawing.pdf");
  rbpdfCreateNewPDFWfile(pdf, path.c_str());
  rbpdfAppend(pdf);
  GetParam().draw(pdf);
  ASSERT_TRUE(rbpdfEndPage(pdf));
  ASSERT_TRUE(rbpdfCloseFile(pdf));
  EXPECT_TRUE(IsValidPdf(path));
  EXPECT_EQ(ContentOf(path), GetParam().content);
}

INSTANTIATE_TEST_SUITE_P(
    All, Drawings,
    testing::Values(Drawing{"OnlyTheLastMoveCounts",
                            [](IPDF* pdf) {
                              rbpdfMoveTo(pdf, 1, 1);
                              rbpdfMoveTo(pdf, 10, 20);
                              // Coordinates are rounded to two decimals, so 10.125 becomes 10.13.
                              // Colour and width stand before the path, because PDF allows no
                              // state operators between building a path and painting it.
                              rbpdfLineTo(pdf, 10.125, 0.5);
                              rbpdfStrokePath(pdf);
                            },
                            "0 G\n1 w\n10 20 m\n10.13 0.5 l\nS\n"},
                    Drawing{"StateIsWrittenWhenItChanges",
                            [](IPDF* pdf) {
                              rbpdfSetFillColor(pdf, 0x0000FF);
                              // The negative width is turned round: x starts at 10 - 5 = 5 and the
                              // width becomes 5.
                              rbpdfRectangle(pdf, 10, 10, -5, 5, 3);
                              rbpdfRectangle(pdf, 20, 10, 5, 5, 3);
                              rbpdfSetLineDashPattern(pdf, "3 2", 1);
                              // The first stroke brings out dash, colour and width together; the
                              // next one writes just the dash, which has changed.
                              rbpdfRectangle(pdf, 30, 10, 5, 5, 4);
                              rbpdfSetLineDashPattern(pdf, "", 0);
                              rbpdfRectangle(pdf, 40, 10, 5, 5, 4);
                            },
                            "1 0 0 rg\n5 10 5 5 re\nf\n20 10 5 5 re\nf\n"
                            "[3 2]1 d\n0 G\n1 w\n30 10 5 5 re\ns\n[]0 d\n40 10 5 5 re\ns\n"},
                    Drawing{"WhatReadersRefuseIsNotWritten",
                            [](IPDF* pdf) {
                              // The cap and join styles leave no trace in the content, while the
                              // negative width below is written as 0.
                              rbpdfSetLineCapStyle(pdf, 7);
                              rbpdfSetLineJoinStyle(pdf, -1);
                              rbpdfSetLineWidth(pdf, -2);
                              EXPECT_FALSE(rbpdfSetLineDashPattern(pdf, "0 0", 0));
                              // Rounded to two decimals this would be the same 0 0 that is refused
                              // above.
                              EXPECT_FALSE(rbpdfSetLineDashPattern(pdf, "0.000001 0", 0));
                              EXPECT_FALSE(rbpdfSetPageWidth(pdf, HUGE_VAL));
                              rbpdfRectangle(pdf, 10, 10, 5, 5, 4);
                            },
                            "0 G\n0 w\n10 10 5 5 re\ns\n"},
                    Drawing{"AnArcWithoutAnglesIsNoPath",
                            [](IPDF* pdf) {
                              // An infinite angle must not leave half a path behind, or it would
                              // be painted along with the rectangle that follows.
                              rbpdfDrawPie(pdf, 50, 50, 20, 20, 0, HUGE_VAL, 3);
                              rbpdfDrawChord(pdf, 50, 50, 20, 20, 0, HUGE_VAL, 11);
                              rbpdfRectangle(pdf, 10, 10, 5, 5, 3);
                            },
                            "0 g\n10 10 5 5 re\nf\n"},
                    Drawing{"TextOriginFollowsTheCoordinates",
                            [](IPDF* pdf) {
                              rbpdfSetPageCoords(pdf, 1);
                              EXPECT_EQ(rbpdfGetFontOrigin(pdf), 1);
                              EXPECT_FALSE(rbpdfSetPageCoords(pdf, 2));
                              rbpdfEndPage(pdf);
                              // The test body ends the page itself, so a case that ends one has to
                              // open another. Top-down mode and the text origin carry over to the
                              // new page.
                              rbpdfAppend(pdf);
                              EXPECT_EQ(rbpdfGetPageCoords(pdf), 1);
                              EXPECT_EQ(rbpdfGetFontOrigin(pdf), 1);
                            },
                            ""},
                    Drawing{"OneSegmentIsStrokedNotFilled",
                            [](IPDF* pdf) {
                              rbpdfMoveTo(pdf, 0, 0);
                              rbpdfLineTo(pdf, 9, 9);
                              // A single segment encloses no area, so mode 3, which fills the
                              // rectangles of other cases, ends in S here.
                              rbpdfClosePath(pdf, 3);
                            },
                            "0 G\n1 w\n0 0 m\n9 9 l\nS\n"},
                    Drawing{"TopDownCoordinates",
                            [](IPDF* pdf) {
                              rbpdfSetPageCoords(pdf, 1);
                              // PDF counts from the bottom to the lower edge of the rectangle: 842
                              // - 10 - 5 = 827, with 842 as the height of a new page.
                              rbpdfRectangle(pdf, 10, 10, 5, 5, 3);
                            },
                            "0 g\n10 827 5 5 re\nf\n"},
                    Drawing{"AClipWithNothingUnderItLeavesNoTrace",
                            [](IPDF* pdf) {
                              rbpdfSaveGraphicState(pdf);
                              rbpdfRectangle(pdf, 10, 10, 5, 5, 11);
                              // Mode 11 leaves the rectangle unpainted for ClipPath to take. The q
                              // and the clip are held back until something is drawn under them, so
                              // this restore can drop both.
                              rbpdfClipPath(pdf, 1, 10);
                              rbpdfRestoreGraphicState(pdf);
                            },
                            ""},
                    Drawing{"ARestoreEndsEveryClipOfItsLevel",
                            [](IPDF* pdf) {
                              rbpdfSetFillColor(pdf, 0x0000FF);
                              rbpdfSaveGraphicState(pdf);
                              // Each round opens a q of its own, so the one restore has to write
                              // two Q. The red is first written inside the outer q and is lost
                              // with its Q; it must be written again for the last rectangle
                              // although the caller set it once.
                              for (int i = 0; i < 2; ++i) {
                                rbpdfRectangle(pdf, 10, 10, 5, 5, 11);
                                rbpdfClipPath(pdf, 1, 10);
                                rbpdfRectangle(pdf, 0, 0, 9, 9, 3);
                              }
                              rbpdfRestoreGraphicState(pdf);
                              rbpdfRectangle(pdf, 0, 0, 9, 9, 3);
                            },
                            "q\n10 10 5 5 re\nW n\n1 0 0 rg\n0 0 9 9 re\nf\n"
                            "q\n10 10 5 5 re\nW n\n0 0 9 9 re\nf\nQ\nQ\n1 0 0 rg\n0 0 9 9 re\nf\n"},
                    Drawing{"ARestoreEndsItsClipAndKeepsTheOneAround",
                            [](IPDF* pdf) {
                              rbpdfRectangle(pdf, 10, 10, 50, 50, 11);
                              // This clip was made before the save, so the restore closes the
                              // inner q alone and the outer Q follows at the end of the page. The
                              // black written under the inner clip is gone by then, hence the
                              // second 0 g.
                              rbpdfClipPath(pdf, 1, 10);
                              rbpdfSaveGraphicState(pdf);
                              rbpdfRectangle(pdf, 20, 20, 5, 5, 11);
                              rbpdfClipPath(pdf, 1, 10);
                              rbpdfRectangle(pdf, 0, 0, 99, 99, 3);
                              rbpdfRestoreGraphicState(pdf);
                              rbpdfRectangle(pdf, 0, 0, 99, 99, 3);
                            },
                            "q\n10 10 50 50 re\nW n\nq\n20 20 5 5 re\nW n\n0 g\n0 0 99 99 re\nf\nQ\n"
                            "0 g\n0 0 99 99 re\nf\nQ\n"},
                    Drawing{"APaintingClipIsPaintedAlsoWithNothingUnderIt",
                            [](IPDF* pdf) {
                              rbpdfSaveGraphicState(pdf);
                              rbpdfRectangle(pdf, 10, 10, 5, 5, 11);
                              // With mode 3 the path is filled as well as used for clipping, so it
                              // is visible by itself and cannot be dropped like one that ends in W
                              // n.
                              rbpdfClipPath(pdf, 1, 3);
                              rbpdfRestoreGraphicState(pdf);
                            },
                            "q\n0 g\n10 10 5 5 re\nW f\nQ\n"}),
    [](const auto& info) { return info.param.name; });

TEST(Paths, NeedAStart) {
  Engine pdf;
  rbpdfCreateNewPDFWfile(pdf, "");
  rbpdfAppend(pdf);
  // There is no current point before a MoveTo, and the refused LineTo does not create one, so the
  // next two calls find nothing to paint. ClosePath with mode 10 succeeds all the same.
  EXPECT_FALSE(rbpdfLineTo(pdf, 1, 1));
  EXPECT_FALSE(rbpdfStrokePath(pdf));
  EXPECT_FALSE(rbpdfClosePath(pdf, 3));
  EXPECT_TRUE(rbpdfClosePath(pdf, 10));
  EXPECT_FALSE(rbpdfDrawCircle(pdf, 1, 1, 0, 3));
  // The radius may reach half of the side: 10 / 2 = 5 passes, 5.01 does not.
  EXPECT_FALSE(rbpdfRoundRect(pdf, 0, 0, 10, 10, 5.01, 3));
  EXPECT_TRUE(rbpdfRoundRect(pdf, 0, 0, 10, 10, 5, 3));
  EXPECT_FALSE(rbpdfRestoreGraphicState(pdf));
}

TEST(Arcs, TakeAnyAngle) {
  Engine pdf;
  const std::string path = TestFile("arcs.pdf");
  rbpdfCreateNewPDFWfile(pdf, path.c_str());
  rbpdfAppend(pdf);
  // Besides plain angles these are two full turns, a huge value, infinity and NaN. The loop has to
  // end for each of them in both directions, and the file must stay valid.
  for (double angle : {0.0, 45.0, 720.0, -1e300, 1.0 / 0.0, 0.0 / 0.0}) {
    for (int direction : {0, 1}) {
      rbpdfSetDrawDirection(pdf, direction);
      rbpdfDrawPie(pdf, 300, 400, 200, 100, 10, angle, 5);
    }
  }
  rbpdfEndPage(pdf);
  ASSERT_TRUE(rbpdfCloseFile(pdf));
  EXPECT_TRUE(IsValidPdf(path));
}

TEST(Text, ComesBackAsItWasWritten) {
  Engine pdf;
  const std::string path = TestFile("text.pdf");
  rbpdfCreateNewPDFWfile(pdf, path.c_str());
  rbpdfAppend(pdf);
  std::string expected;
  rbpdfSetLeading(pdf, 20);
  for (const char* font : {"Helvetica", "Times", "Courier"}) {
    for (uint32_t style : {0, 1, 2, 3, 4, 12}) {
      ASSERT_GE(rbpdfSetFontA(pdf, font, style, 12, false, 2), 0);
      // The string is empty in the first round alone, so the block begins once and its 18 lines
      // run on through all changes of font and style. With a leading of 20 the last one stands at
      // 800 - 17 * 20 = 460, still on the page.
      if (expected.empty()) rbpdfBeginContinueText(pdf, 50, 800);
      // Parentheses and the backslash have a meaning of their own in PDF strings, and the umlaut,
      // the Euro sign, the dash and the quotes lie outside ASCII, so both escaping and encoding
      // are put to the test.
      rbpdfAddContinueTextW(pdf, u"Größe (10 €) – »\\«");
      expected += "Größe (10 €) – »\\«\n";
    }
  }
  rbpdfEndPage(pdf);
  ASSERT_TRUE(rbpdfCloseFile(pdf));
  EXPECT_TRUE(IsValidPdf(path));
  // grep drops the blank lines and the form feed of pdftotext, which depend on layout and not on
  // the text.
  EXPECT_EQ(OutputOf("pdftotext '" + path + "' - | grep '[^[:space:]]'"), expected);
  EXPECT_EQ(pdf.TakeErrors(), "");
}

TEST(Text, OnOneBaselineContinuesTheArray) {
  Engine pdf;
  const std::string path = TestFile("line.pdf");
  rbpdfCreateNewPDFWfile(pdf, path.c_str());
  rbpdfAppend(pdf);
  rbpdfSetFontA(pdf, "Courier", 0, 10, false, 2);
  // A Courier glyph is 600 thousandths wide, 6 units at size 10. So "ab" ends at 112, where "cd"
  // joins without a gap. That ends at 124, and the 6 units up to 130 become -600, since TJ
  // subtracts its numbers.
  rbpdfWriteTextA(pdf, 100, 100, "ab", 2);
  rbpdfWriteTextA(pdf, 112, 100, "cd", 2);
  rbpdfWriteTextA(pdf, 130, 100, "ef", 2);
  rbpdfEndPage(pdf);
  rbpdfCloseFile(pdf);
  EXPECT_NE(ContentOf(path).find("1 0 0 1 100 100 Tm\n[(abcd)-600(ef)]TJ\nET\n"), std::string::npos)
      << ContentOf(path);
}

TEST(Text, ReportsMissingGlyphsOnceAndWritesTheRest) {
  Engine pdf;
  rbpdfCreateNewPDFWfile(pdf, "");
  rbpdfAppend(pdf);
  EXPECT_FALSE(rbpdfWriteTextA(pdf, 1, 1, "x", 1));
  EXPECT_EQ(pdf.TakeErrors(), "WriteText: No active font!\n");
  rbpdfSetFontA(pdf, "Helvetica", 0, 10, false, 2);
  // A missing glyph is a warning and no failure: the call still returns true.
  EXPECT_TRUE(rbpdfWriteTextW(pdf, 1, 1, u"a\u4E00b", 3));
  EXPECT_EQ(pdf.TakeErrors(), "WriteText: Font: \"Helvetica\" 1 Glyphs not found!\n");
  // The same glyph of the same font has been reported already, so this call stays silent.
  EXPECT_TRUE(rbpdfWriteTextW(pdf, 1, 1, u"\u4E00", 1));
  EXPECT_EQ(pdf.TakeErrors(), "");
}

}  // namespace
