// The pages of a document: their size, their order, and opening them again.
#include <gtest/gtest.h>

#include <array>
#include <string>

#include "support/engine.h"
#include "support/pdf_check.h"

namespace {

using namespace Vidudi;

// Gives each test its own engine with a document already open on out.pdf. A test draws, may check
// the answers and the recorded error texts, and then reads the finished file back through outside
// tools. Errors that a test wants must be taken out with TakeErrors before close(), which expects
// none to be left.
class Pages : public testing::Test {
 protected:
  void SetUp() override { ASSERT_TRUE(rbpdfCreateNewPDFWfile(pdf, path.c_str())); }
  // The font is chosen anew for each text, so this works on any page or template that has just
  // been opened.
  void write(const std::string& text, double y = 700) {
    rbpdfSetFontA(pdf, "Helvetica", 0, 20, false, cp1252);
    rbpdfWriteTextA(pdf, 50, y, text.c_str(), static_cast<uint32_t>(text.size()));
  }
  // One page for each letter.
  void addPages(std::string_view letters) {
    for (const char letter : letters) {
      rbpdfAppend(pdf);
      write({letter});
      rbpdfEndPage(pdf);
    }
  }
  // The letters of the finished file, with "|" behind each page.
  std::string close() {
    // Closing comes first, since the tools below need the finished file on disk.
    EXPECT_TRUE(rbpdfCloseFile(pdf));
    EXPECT_EQ(pdf.TakeErrors(), "");
    EXPECT_TRUE(IsValidPdf(path));
    // pdftotext ends each page with a form feed. Blanks and line ends are dropped before it
    // becomes "|", so an empty page shows as a "|" with nothing before it.
    return OutputOf("pdftotext '" + path + "' - | tr -d ' \\n' | tr '\\f' '|'");
  }
  std::array<double, 4> box(int32_t kind) {
    // Starts with ones, so that zeros in the answer must have been written by the call.
    TPDFRect rect{1, 1, 1, 1};
    rbpdfGetBBox(pdf, kind, &rect);
    return {rect.Left, rect.Bottom, rect.Right, rect.Top};
  }

  Engine pdf;
  const std::string path = TestFile("out.pdf");
};

TEST_F(Pages, AreMovedExchangedAndDeleted) {
  addPages("ABCDEF");
  EXPECT_TRUE(rbpdfMovePage(pdf, 1, 4));       // BCDAEF
  EXPECT_TRUE(rbpdfMovePage(pdf, 6, 2));       // BFCDAE
  EXPECT_TRUE(rbpdfExchangePages(pdf, 1, 6));  // EFCDAB
  // Exchanging a page with itself is allowed and changes nothing.
  EXPECT_TRUE(rbpdfExchangePages(pdf, 3, 3));
  // The answer is the number of pages that remain. EFCDAB loses its F and becomes ECDAB.
  EXPECT_EQ(rbpdfDeletePage(pdf, 2), 5);
  // Opening a finished page again and closing it must not change its place.
  rbpdfEditPage(pdf, 4);
  EXPECT_EQ(rbpdfGetPageNum(pdf), 4);
  rbpdfEndPage(pdf);
  EXPECT_EQ(close(), "E|C|D|A|B|");
}

TEST_F(Pages, AreAddedUpToTheOneThatIsAskedFor) {
  addPages("AB");
  // The target may lie behind the last page: two empty pages are added first, so A, B becomes B,
  // empty, empty, A. EditPage then adds pages 5 and 6 in the same way.
  EXPECT_TRUE(rbpdfMovePage(pdf, 1, 4));
  EXPECT_TRUE(rbpdfEditPage(pdf, 6));
  write("Z");
  rbpdfEndPage(pdf);
  EXPECT_EQ(close(), "B|||A||Z|");
}

TEST_F(Pages, ThatAreAddedOnTheWayGetTheAutoTemplates) {
  const int32_t letterhead = rbpdfBeginTemplate(pdf, 595, 842);
  write("T");
  rbpdfEndTemplate(pdf);
  rbpdfAutoTemplate(pdf, letterhead, 0, 0, 595, 842);
  // The first round creates pages 1 and 2, the second opens page 2 again. If the template were
  // placed once more then, the result would be "T|TT|".
  for (int round = 0; round < 2; ++round) {
    rbpdfEditPage(pdf, 2);
    rbpdfEndPage(pdf);
  }
  EXPECT_EQ(close(), "T|T|");
}

TEST_F(Pages, MayBeDeletedWhileTheyAreOpen) {
  addPages("AB");
  rbpdfAppend(pdf);
  // The open page is left with a saved graphics state and an unfinished path, which deleting must
  // cope with.
  rbpdfSaveGraphicState(pdf);
  rbpdfMoveTo(pdf, 1, 1);
  rbpdfLineTo(pdf, 9, 9);
  // Deleting a page in front of the open one moves it from number 3 to 2, and it stays open.
  EXPECT_EQ(rbpdfDeletePage(pdf, 1), 2);
  EXPECT_EQ(rbpdfGetPageNum(pdf), 2);
  // Now the open page itself goes, while a template is being drawn. Both are closed by that, so
  // EndPage finds nothing to end and a new page can be added.
  rbpdfBeginTemplate(pdf, 10, 10);
  EXPECT_EQ(rbpdfDeletePage(pdf, 2), 1);
  EXPECT_FALSE(rbpdfEndPage(pdf));
  EXPECT_EQ(pdf.TakeErrors(), "EndPage: No open page!\n");
  addPages("C");
  EXPECT_EQ(close(), "B|C|");
}

// What the first drawing left in effect does not reach the second one.
TEST_F(Pages, AreContinuedFromTheInitialState) {
  rbpdfSetUseSwapFile(pdf, true, 1);
  rbpdfAppend(pdf);
  // Red is the lowest byte of a colour value, so this is the ff 00 00 that is expected below.
  rbpdfSetFillColor(pdf, 0x0000FF);
  for (int i = 0; i < 100; ++i) rbpdfRectangle(pdf, i, 0, 2, 100, fmFill);
  rbpdfEndPage(pdf);
  addPages("B");
  rbpdfEditPage(pdf, 1);
  rbpdfRectangle(pdf, 0, 100, 100, 100, fmFill);
  rbpdfEndPage(pdf);
  close();
  // At 72 dpi one pixel is one unit. Image rows count from the top of the 842 units high page, so
  // y = 50 is row 792. The last three bytes of the picture are the red, green and blue of that
  // pixel.
  const auto pixelAt = [&](int y) {
    return OutputOf("pdftoppm -l 1 -r 72 -x 50 -W 1 -H 1 -y " + std::to_string(842 - y) + " '" + path +
                    "' | tail -c 3 | od -An -tx1");
  };
  EXPECT_EQ(pixelAt(50), " ff 00 00\n");
  // The second drawing sets no colour and must come out in the initial black.
  EXPECT_EQ(pixelAt(150), " 00 00 00\n");
}

TEST_F(Pages, RefuseWrongNumbers) {
  addPages("AB");
  EXPECT_LT(rbpdfDeletePage(pdf, 0), 0);
  EXPECT_LT(rbpdfDeletePage(pdf, 3), 0);
  // The page to be moved must exist, whereas a target behind the end would only add pages.
  EXPECT_FALSE(rbpdfMovePage(pdf, 3, 1));
  EXPECT_FALSE(rbpdfMovePage(pdf, 1, -1));
  EXPECT_FALSE(rbpdfExchangePages(pdf, 1, 3));
  EXPECT_FALSE(rbpdfEditPage(pdf, 0));
  // Refused at once, instead of adding pages up to that number.
  EXPECT_FALSE(rbpdfEditPage(pdf, INT32_MAX));
  EXPECT_EQ(pdf.TakeErrors(),
            "DeletePage: Page does not exist!\nDeletePage: Page does not exist!\n"
            "MovePage: Page does not exist!\nMovePage: Page does not exist!\n"
            "ExchangePages: Page does not exist!\n"
            "EditPage: Invalid page number!\nEditPage: Invalid page number!\n");
  // While a page is open, the order of the pages is locked.
  rbpdfEditPage(pdf, 1);
  EXPECT_FALSE(rbpdfMovePage(pdf, 1, 2));
  EXPECT_FALSE(rbpdfExchangePages(pdf, 1, 2));
  EXPECT_NE(pdf.TakeErrors().find("ExchangePages: Open page detected!"), std::string::npos);
  rbpdfEndPage(pdf);
  EXPECT_EQ(close(), "A|B|");
}

TEST_F(Pages, HaveBoxes) {
  EXPECT_FALSE(rbpdfSetBBox(pdf, pbTrimBox, 0, 0, 10, 10));
  EXPECT_EQ(pdf.TakeErrors(), "SetBBox: No open page!\n");
  // Media and crop box can be set before there is a page and then apply to the next one; the trim
  // box above needs an open page.
  rbpdfSetBBox(pdf, pbMediaBox, 0, 0, 400, 300);
  rbpdfSetBBox(pdf, pbCropBox, 10, 20, 110, 220);
  rbpdfAppend(pdf);
  // A box that was never set is reported as four zeros.
  EXPECT_EQ(box(pbArtBox), (std::array<double, 4>{}));
  rbpdfSetBBox(pdf, pbArtBox, 30, 30, 60, 70);
  EXPECT_EQ(box(pbArtBox), (std::array<double, 4>{30, 30, 60, 70}));
  EXPECT_EQ(rbpdfGetPageWidth(pdf), 400);
  EXPECT_EQ(box(pbCropBox), (std::array<double, 4>{10, 20, 110, 220}));
  rbpdfSetBBox(pdf, pbCropBox, 0, 0, 0.5, 100);
  rbpdfEndPage(pdf);
  rbpdfSetBBox(pdf, pbMediaBox, 0, 0, 0, 0);  // no reader would show such a page
  addPages("B");
  close();
  // The second page must have a crop box as large as the media box: neither crop box of page 1 is
  // carried over, and the empty media box was not taken. Runs of blanks are squeezed so that the
  // search texts match.
  const std::string boxes = OutputOf("pdfinfo -box -l 2 '" + path + "' | tr -s ' '");
  EXPECT_NE(boxes.find("1 ArtBox: 30.00 30.00 60.00 70.00"), std::string::npos) << boxes;
  EXPECT_NE(boxes.find("2 CropBox: 0.00 0.00 400.00 300.00"), std::string::npos) << boxes;
}

TEST_F(Pages, KeepTheirCornerWhenTheirSizeIsSet) {
  rbpdfSetBBox(pdf, pbMediaBox, 200, 300, 500, 700);
  rbpdfAppend(pdf);
  // The box is 300 wide and 400 high. Setting the width to its own value must change nothing, and
  // the height of 350 moves the top edge to 300 + 350 = 650.
  rbpdfSetPageWidth(pdf, rbpdfGetPageWidth(pdf));
  rbpdfSetPageHeight(pdf, 350);
  EXPECT_EQ(box(pbMediaBox), (std::array<double, 4>{200, 300, 500, 650}));
  rbpdfEndPage(pdf);
  rbpdfAppend(pdf);
  // The next page takes over the size but starts at the origin.
  EXPECT_EQ(box(pbMediaBox), (std::array<double, 4>{0, 0, 300, 350}));
}

TEST_F(Pages, AreTurned) {
  EXPECT_FALSE(rbpdfSetOrientation(pdf, 45));
  EXPECT_EQ(pdf.TakeErrors(), "SetOrientation: Orientation must be a multiple of 90!\n");
  rbpdfAppend(pdf);
  rbpdfSetOrientation(pdf, 450);
  // An open page reports its own angle, reduced to one turn: 450 - 360 = 90. Without an open page
  // the setting comes back as it was given, and closing the file resets it to 0.
  EXPECT_EQ(rbpdfGetOrientation(pdf), 90);
  rbpdfEndPage(pdf);
  EXPECT_EQ(rbpdfGetOrientation(pdf), 450);
  close();
  EXPECT_EQ(OutputOf("pdfinfo '" + path + "' | grep rot | tr -s ' '"), "Page rot: 90\n");
  EXPECT_EQ(rbpdfGetOrientation(pdf), 0);
}

}  // namespace
