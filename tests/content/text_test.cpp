// Where text stands and ends, and what scripts ask about it.
#include <cmath>

#include "support/engine.h"
#include "support/pdf_check.h"

namespace {

// Writes short texts in Courier and checks the reported position, the operators in the file and
// the answers to queries about text. The constructor opens a page and sets a font of known width,
// so the expected numbers can be worked out by hand. A test asks for positions and errors while
// the page is open, then calls contentOfPage() to finish the file and read it back.
class TextOutput : public testing::Test {
 protected:
  TextOutput() {
    rbpdfCreateNewPDFWfile(pdf, path.c_str());
    rbpdfAppend(pdf);
    rbpdfSetFontA(pdf, "Courier", 0, 10, false, 2);  // its characters are 6 wide
  }
  // Closes the document, so it can be called once, and calls that need a page fail after it.
  std::string contentOfPage() {
    rbpdfEndPage(pdf);
    EXPECT_TRUE(rbpdfCloseFile(pdf));
    EXPECT_TRUE(IsValidPdf(path));
    return ContentOf(path);
  }
  std::pair<double, double> lastPosition() { return {rbpdfGetLastTextPosX(pdf), rbpdfGetLastTextPosY(pdf)}; }
  using Position = std::pair<double, double>;

  const std::string path = TestFile("text.pdf");
  Engine pdf;
};

TEST_F(TextOutput, StandsAtAPointAMatrixOrAnAngle) {
  rbpdfWriteTextA(pdf, 10, 700, "ab", 2);
  // Two characters of 6 behind 10 give 22. The matrix below doubles the same 12, which ends at
  // 124.
  EXPECT_EQ(lastPosition(), Position(22, 700));
  const Vidudi::TPDFMatrix doubled = {2, 0, 0, 2, 100, 600};
  rbpdfWriteTextMatrixA(pdf, &doubled, "cd", 2);
  EXPECT_EQ(lastPosition(), Position(124, 600));
  rbpdfWriteAngleTextA(pdf, "ef", 90, 200, 500, 5, 1);
  // At 90 degrees the offset 5 goes up and 1 goes to the left, so the text starts at 199, 505 and
  // ends 12 higher.
  EXPECT_EQ(lastPosition(), Position(199, 517)) << "on the page";
  rbpdfWriteAngleTextW(pdf, u"gh", 90, 200, 500, 17, 1);
  // Here the end is given in the turned system, 17 + 12 = 29. As 17 is where the text before
  // ended, both are joined to one string in the file.
  EXPECT_EQ(lastPosition(), Position(29, 1)) << "more can follow from there";
  rbpdfWriteTextA(pdf, 10, 400, "ij", 2);
  const std::string content = contentOfPage();
  for (const char* part :
       {"2 0 0 2 100 600 Tm\n[(cd)]TJ", "0 1 -1 0 199 505 Tm\n[(efgh)]TJ", "1 0 0 1 10 400 Tm\n[(ij)]TJ"}) {
    EXPECT_NE(content.find(part), content.npos) << part << " in\n" << content;
  }
}

// All texts in Courier share one font.
TEST_F(TextOutput, HasTheSizeAndTheStyleOfItsGraphicsState) {
  const auto use = [&](uint32_t style, double size) {
    return rbpdfSetFontA(pdf, "Courier", style, size, false, 2);
  };
  const auto width = [&] { return rbpdfGetTextWidthA(pdf, "a", 1); };
  const int32_t courier = use(0, 10);
  rbpdfSaveGraphicState(pdf);
  // The same handle comes back, because size and underline belong to the graphics state and not to
  // the font. Restoring the state therefore brings back the width of 6.
  EXPECT_EQ(use(Vidudi::fsUnderlined, 30), courier);
  EXPECT_EQ(width(), 18);
  rbpdfRestoreGraphicState(pdf);
  EXPECT_EQ(width(), 6);
  rbpdfWriteTextA(pdf, 10, 700, "plain", 5);

  rbpdfSetFontA(pdf, "Helvetica", 0, 20, false, 2);
  rbpdfChangeFont(pdf, courier);
  // Courier takes the 20 of Helvetica: 0.6 * 20 = 12.
  EXPECT_EQ(width(), 12) << "another font takes over the size";
  rbpdfChangeFontSize(pdf, 40);
  rbpdfEndPage(pdf);
  rbpdfAppend(pdf);
  rbpdfChangeFont(pdf, courier);
  EXPECT_EQ(width(), 24) << "on a new page it comes back as it was left";
  const std::string content = contentOfPage();
  // No line may be stroked: the underline was gone before the text was written.
  EXPECT_EQ(content.find("\nS\n"), content.npos) << content;
}

// One position that is no number costs that text its place, not the texts behind it.
TEST_F(TextOutput, FindsItsPlaceAgainAfterANaN) {
  rbpdfWriteTextA(pdf, std::nan(""), 700, "lost", 4);
  rbpdfWriteTextA(pdf, 10, 600, "found", 5);
  // The full matrix matters. A move relative to the text before would stay NaN, as arithmetic with
  // a NaN does.
  EXPECT_NE(contentOfPage().find("1 0 0 1 10 600 Tm\n[(found)]TJ"), std::string::npos);
}

TEST_F(TextOutput, HidesTextInAModeThatPDFDoesNotHave) {
  rbpdfSetTextDrawMode(pdf, -1);
  rbpdfWriteTextA(pdf, 10, 700, "none", 4);
  // Mode 3 of PDF neither fills nor strokes the text.
  EXPECT_NE(contentOfPage().find("\n3 Tr\n"), std::string::npos);
}

TEST_F(TextOutput, TurnsTheSameWayInBothCoordinateModes) {
  rbpdfSetPageCoords(pdf, 1);
  rbpdfSetFontOrigin(pdf, 0);
  rbpdfWriteAngleTextA(pdf, "a", 90, 200, 342, 5, 0);
  // The page is 842 high, so 342 from the top is 500 from the bottom, and the offset of 5 still
  // goes up. The matrix turns counterclockwise as it does from the bottom.
  EXPECT_NE(contentOfPage().find("0 1 -1 0 200 505 Tm"), std::string::npos);
}

TEST_F(TextOutput, ReportsWhatItCannotWrite) {
  // An empty text succeeds before the matrix is looked at.
  EXPECT_TRUE(rbpdfWriteTextMatrixA(pdf, nullptr, "", 0));
  EXPECT_FALSE(rbpdfWriteTextMatrixW(pdf, nullptr, u"a", 1));
  EXPECT_EQ(pdf.TakeErrors(), "WriteTextMatrix: Pointer cannot be NULL!\n");
  rbpdfMoveTo(pdf, 1, 1);
  rbpdfLineTo(pdf, 9, 9);
  // The open path is reported and dropped, but the text is still written.
  EXPECT_TRUE(rbpdfWriteAngleTextA(pdf, "a", 45, 100, 100, 0, 0));
  EXPECT_TRUE(pdf.TakeErrors().starts_with("WriteAngleText: Open path found!"));
  EXPECT_EQ(contentOfPage().find(" l\n"), std::string::npos);
  EXPECT_EQ(rbpdfGetLastTextPosX(pdf), -67108964.0);
  EXPECT_EQ(pdf.TakeErrors(), "GetLastTextPosX: No open page!\n");
}

TEST_F(TextOutput, KeepsTheAreaOfFormattedText) {
  double left = 9, bottom = 9, right = 9, top = 9;
  const auto read = [&] { return rbpdfGetTextRect(pdf, &left, &bottom, &right, &top); };
  EXPECT_TRUE(read());
  EXPECT_EQ(top, 0);
  EXPECT_TRUE(rbpdfSetTextRect(pdf, 0, 0, -5, 0));
  EXPECT_TRUE(read());
  // A width of -5 is taken as 1, and a height of 0 lets the area run down to -1e8.
  EXPECT_NEAR(right, 1, 1e-6);
  EXPECT_EQ(bottom, -1e8);
  rbpdfSetLeading(pdf, 12);
  // The height of 11 is less than one line of 12.
  EXPECT_FALSE(rbpdfSetTextRect(pdf, 1, 2, 3, 11));
  EXPECT_TRUE(pdf.TakeErrors().starts_with("SetTextRect: The height must be"));
  rbpdfSetPageCoords(pdf, 1);
  EXPECT_TRUE(rbpdfSetTextRect(pdf, 50, 42, 100, 200));
  EXPECT_TRUE(read());
  // 842 - 42 = 800 for the top, and 200 less for the bottom.
  EXPECT_EQ(top, 800);
  EXPECT_NEAR(bottom, 600, 1e-6);
}

TEST_F(TextOutput, AnswersScripts) {
  EXPECT_EQ(rbpdfGetTabLen(pdf), 3);
  // Lengths from 1 to 256 are accepted.
  EXPECT_FALSE(rbpdfSetTabLen(pdf, 0));
  EXPECT_FALSE(rbpdfSetTabLen(pdf, 257));
  EXPECT_TRUE(rbpdfSetTabLen(pdf, 256));
  EXPECT_EQ(rbpdfGetTabLen(pdf), 256);
  EXPECT_EQ(rbpdfIsBidiText(pdf, nullptr), -1);
  EXPECT_EQ(rbpdfIsBidiText(pdf, u"abc"), -1);
  // The result is the index of the first right-to-left character, here the mark behind a and b, or
  // -1 if there is none.
  EXPECT_EQ(rbpdfIsBidiText(pdf, u"ab\u200Fc"), 2);
  EXPECT_EQ(rbpdfIsBidiText(pdf, u"שלום"), 0);
}

}  // namespace
