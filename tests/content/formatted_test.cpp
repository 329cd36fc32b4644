// Formatted text: where its words land, what its commands do, and how it goes on from page to page.
#include <cmath>
#include <ctime>
#include <functional>
#include <map>
#include <regex>
#include <sstream>
#include <string>
#include <vector>

#include "content/formatted/commands.h"
#include "support/engine.h"
#include "support/pdf_check.h"

using namespace Vidudi;

namespace {

// A row gives a text and the token read from its front, so what follows the token is not looked
// at: of "\re#x" four characters are taken and the x stays. A command that is broken or out of
// range is no error but text, and its length tells how far it is passed over: "\FS[0]" goes as a
// whole, while "\FS[12" without its end and the number of eleven digits go with their first four
// characters.
TEST(FormattedTextCommands, AreReadWithTheirArguments) {
  const struct {
    std::u16string_view text;
    FTextToken::Kind kind;
    size_t length;
    // What fills the three values depends on the command. "\LI[5 , 1003, 2]" puts 5 into number,
    // 1003 into integer and 2 into distance; where the last two are left out or out of range, as
    // 300 and -1 are, they become 159 and 10. For "\FT" the integer is the handle of the font, or
    // -1 where a name stands.
    int32_t integer = 0;
    double number = 0;
    double distance = 0;
  } cases[] = {
      {u"\\re#x", FTextToken::kCommand, 4, taRight},
      {u"\\\\ul#", FTextToken::kEscape, 5},
      {u"\\\\x", FTextToken::kText, 2},
      {u"\\UL#", FTextToken::kText, 1},
      {u"\\", FTextToken::kText, 1},
      {u"\\FS[12.5pt]", FTextToken::kCommand, 11, 0, 12.5},
      {u"\\FS[0]", FTextToken::kText, 6},
      {u"\\FS[]", FTextToken::kText, 5},
      {u"\\FS[12", FTextToken::kText, 4},
      {u"\\FS[12345678901]", FTextToken::kText, 4},
      {u"\\TL[256]", FTextToken::kText, 8},
      {u"\\CS[-100]", FTextToken::kText, 9},
      {u"\\FT[3]", FTextToken::kCommand, 6, 3},
      {u"\\FT[Arial]", FTextToken::kCommand, 10, -1},
      {u"\\LI[5]", FTextToken::kCommand, 6, 159, 5, 10},
      {u"\\LI[5 , 1003, 2]", FTextToken::kCommand, 16, 1003, 5, 2},
      {u"\\LI[5,300,-1]", FTextToken::kCommand, 13, 159, 5, 10},
      {u"\\LI[,65]", FTextToken::kText, 8},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(std::string(each.text.begin(), each.text.end()));
    const FTextToken token = readFTextToken(each.text);
    EXPECT_EQ(std::tie(token.kind, token.length, token.integer, token.number, token.distance),
              std::tie(each.kind, each.length, each.integer, each.number, each.distance));
  }
}

// Courier at 10 has characters that are 6 wide: the rectangle takes 4 lines of 10.
class FormattedText : public testing::Test {
 protected:
  // The members path and pdf are made before this body runs, so a test begins with an open page, a
  // font and a rectangle.
  FormattedText() { start(); }

  // Tests with several cases call this again after close() or words(). The file keeps its name, so
  // whatever a test wants from the last document must be read before. Courier becomes font 0 of
  // the document, which some tests rely on.
  void start() {
    rbpdfCreateNewPDFWfile(pdf, path.c_str());
    rbpdfAppend(pdf);
    rbpdfSetFontA(pdf, "Courier", 0, 10, false, cp1252);
    // Ten characters fill a line, and baselines of size 10 lie 10, 20, 30 and 40 below the upper
    // edge at 700.
    rbpdfSetTextRect(pdf, 100, 700, 60, 40);
  }
  void close() {
    rbpdfEndPage(pdf);
    // A failure leaves only this helper, not the test that called it.
    ASSERT_TRUE(rbpdfCloseFile(pdf)) << pdf.TakeErrors();
  }
  void selectUnicodeFont(const char* family) {
    rbpdfAddFontSearchPath(pdf, "/usr/share/fonts/truetype/dejavu", false);
    rbpdfAddFontSearchPath(pdf, "/usr/share/fonts/truetype/droid", false);
    // Handles count from 0, so a negative one is the failure. Characters of these fonts are seldom
    // 6 wide, so words() tends to give them as single pieces.
    ASSERT_GE(rbpdfSetFontA(pdf, family, 0, 10, true, cpUnicode), 0);
  }

  // Each word as "text@x,y", from the upper left corner of the rectangle; "|" between pages.
  std::string words() {
    // mutool needs the finished file. A test that wants to write more afterwards has to call
    // start().
    close();
    // A match is either a page, which leaves the three groups unset, or a character with its text,
    // x and y.
    const std::regex glyph(R"re(<page |<g unicode="([^"]*)" glyph="[^"]*" x="([^"]*)" y="([^"]*)")re");
    const std::string trace = OutputOf("mutool trace " + path);
    std::ostringstream out;
    std::string place;
    double end = 0;
    double baseline = 0;
    int pages = 0;
    for (std::sregex_iterator it(trace.begin(), trace.end(), glyph), last; it != last; ++it) {
      const bool isPage = !(*it)[1].matched;
      // A page gets the place -1, where no character of these tests stands, so that it ends the
      // word before it.
      const double x = isPage ? -1 : std::stod((*it)[2]) - 100;
      const double y = isPage ? -1 : 700 - std::stod((*it)[3]);
      // A word goes on while the next character begins 6 behind the last one on the same baseline.
      // Its place is held back until the word is over, because it is printed behind the text: "ab"
      // at 0,10 gives a, b and then "@0,10 ". Character spacing therefore splits a word into
      // single characters.
      if (std::abs(x - end) > 0.1 || y != baseline) {
        out << place;
        place =
            isPage ? "" : "@" + std::to_string(std::lround(x)) + "," + std::to_string(std::lround(y)) + " ";
      }
      out << (isPage ? (pages++ > 0 ? "| " : "") : (*it)[1].str());
      end = x + 6;
      baseline = y;
    }
    // Nothing follows that would end the last word, so its place is still waiting.
    return out.str() + place;
  }

  // The engine takes a plain function and a data pointer; the pointer leads back to the handler of
  // the test.
  static int32_t onPageBreak(const void* data, double x, double y, int32_t isCommand) {
    return (*static_cast<const std::function<int32_t(double, double, bool)>*>(data))(x, y, isCommand);
  }
  // The engine gets the address of the member, since the argument is gone when this returns. A
  // later call puts another handler at the same address.
  void atPageBreak(std::function<int32_t(double, double, bool)> handler) {
    handler_ = std::move(handler);
    rbpdfSetOnPageBreakProc(pdf, &handler_, &onPageBreak);
  }

  const std::string path = TestFile("formatted.pdf");
  Engine pdf;

 private:
  std::function<int32_t(double, double, bool)> handler_;
};

// Lines are placed without the blank at their end: "one two" is 42 wide and begins at 18 when set
// right, "ab" at (60 - 12) / 2 = 24 when centred. In a justified line the free width goes to the
// blanks: "a b c" takes 30, so its two blanks grow by 15 each, b stands at 6 + 6 + 15 = 27 and c
// at 54. The last line is not spread. A word longer than a line starts on a new one and is cut
// after ten characters.
TEST_F(FormattedText, PutsEachWordInItsPlace) {
  // "\TR[5]" raises a by 5, so the baseline sinks to 15 and a stands at 10; b, 3 below the
  // baseline, is at 18, and the next line counts from there, to 28. A line with x would end at 40,
  // but y of size 14 makes it end at 44, so all of it moves to the next page. A tab is 3 blanks
  // wide unless "\TL" changes it, and a width set at size 10 stays 18 at size 12.
  const struct {
    // The flag 0x10000000 beside the alignment turns commands into plain text.
    int32_t align;
    // With a spacing of 4.75, six characters take 6 * 6 + 5 * 4.75 = 59.75 and fit into 60; a
    // sixth spacing would push f to the next line. Five tabs behind a open no line either, and
    // empty lines behind the fourth open no page by themselves. The 5 that follows them does, and
    // it stands at the top without them.
    const char* text;
    const char* words;
  } cases[] = {
      {taLeft, "one two three", "one@0,10 two@24,10 three@0,20 "},
      {taRight, "one two three ", "one@18,10 two@42,10 three@30,20 "},
      {taCenter, "ab\r\ncd\n\nef", "ab@24,10 cd@24,20 ef@24,40 "},
      {taJustify, "a b c three x", "a@0,10 b@27,10 c@54,10 three@0,20 x@36,20 "},
      {taJustify, "a  b three5", "a@0,10 b@54,10 three5@0,20 "},
      {taLeft, "ab well-known", "ab@0,10 well-@18,10 known@0,20 "},
      {taLeft, "a 0123456789abc d", "a@0,10 0123456789@0,20 abc@0,30 d@24,30 "},
      {taLeft, "a\tb\\TL[1]\tc", "a@0,10 b@24,10 c@36,10 "},
      {taLeft, "a\\re#b", "a@0,10 b@54,20 "},
      {taLeft, "\\TR[5]a \\TR[-3]b\\TR[0]\nc", "a@0,10 b@12,18 c@0,28 "},
      {taLeft, "a\\LD[25]\nb", "a@0,10 b@0,35 "},
      {taLeft, "a\\\\ul#b \\FS[0]", "a\\ul#b@0,10 \\FS[0]@0,20 "},
      {taLeft | 0x10000000, "\\np#\\ul#", "\\np#\\ul#@0,10 "},
      {taLeft, "a\\LI[6,1003,6]bb cc\\EL#d", "a@0,10 3.@6,20 bb@24,20 cc@42,20 d@0,30 "},
      {taLeft, "a\\np#b", "a@0,10 | b@0,10 "},
      {taLeft, "1\n2\n3\nfour fifth5\n6", "1@0,10 2@0,20 3@0,30 four@0,40 | fifth5@0,10 6@0,20 "},
      {taLeft, "1\n2\n\\LI[0,1001,0]\\LI[0,1002,0]x", "1@0,10 2@0,20 1.@0,40 | 2.x@12,10 "},
      // Lines are as high as what stands on them.
      {taLeft, "a\n\\LD[20]\\FS[12]b", "a@0,10 b@0,22 "},
      {taLeft, "a\nb cde fgh \\FS[16]i", "a@0,10 b@0,20 cde@12,20 fgh@36,20 i@0,36 "},
      {taLeft, "a\\LI[0,1004,6]b\\TR[4]c", "a@0,10 4.@0,24 b@18,24 c@24,20 "},
      {taLeft, "1\n2\n3\\LI[0,1004,6]\\FS[14]x", "1@0,10 2@0,20 3@0,30 | 4.@0,14 x@18,14 "},
      {taLeft, "\\TR[4]\\LI[0,1004,6]b", "4.@0,20 b@18,20 "},
      // A line is judged when a word stands on it, and goes to the next page as a whole.
      {taLeft, "1\n2\n3\\LI[0,1004,6]x \\FS[14]y\\EL#z",
       "1@0,10 2@0,20 3@0,30 | 4.@0,14 x@18,14 y@30,14 z@0,28 "},
      {taLeft, "1\n2\n3\n4 \\FS[14]5\\np#6", "1@0,10 2@0,20 3@0,30 | 4@0,14 5@12,14 | 6@0,14 "},
      {taLeft, "\\FS[12]1\n2\n3\\re#\\FS[4]x", "1@0,12 2@0,24 3@0,36 x@58,40 "},
      {taLeft, "\\TL[3]\\FS[12]1\n2\n3\n\t\\FS[4]x", "1@0,12 2@0,24 3@0,36 x@18,40 "},
      {taLeft, "1\n2\n3\\LI[0,1004,6]x\\EL#\\LI[0,1005,6]y",
       "1@0,10 2@0,20 3@0,30 4.@0,40 x@18,40 | 5.@0,10 y@18,10 "},
      // The space behind the last character of a line is not seen.
      {taLeft, "\\CS[4.75]abcdef", "a@0,10 b@11,10 c@22,10 d@32,10 e@43,10 f@54,10 "},
      {taRight, "\\CS[4]ab", "a@44,10 b@54,10 "},
      // Blanks at the end of a line or of the text count for nothing.
      {taJustify, "a b                ", "a@0,10 b@12,10 "},
      {taLeft, "\\TL[3]a\t\t\t\t\t\nb\t\t\t\tc", "a@0,10 b@0,20 c@18,30 "},
      {taLeft, "abcd efgh.  ijk", "abcd@0,10 efgh.@30,10 ijk@0,20 "},
      {taLeft, "1\n2\n3\n4\n \n\\ul#\n", "1@0,10 2@0,20 3@0,30 4@0,40 "},
      {taLeft, "1\n2\n3\n4\n\n5", "1@0,10 2@0,20 3@0,30 4@0,40 | 5@0,10 "},
  };
  for (const auto& each : cases) {
    EXPECT_TRUE(rbpdfWriteFTextA(pdf, each.align, each.text));
    EXPECT_EQ(words(), each.words) << each.text;
    // Taken after words(), so that errors from ending the page and closing the file count as well.
    EXPECT_EQ(pdf.TakeErrors(), "");
    start();
  }
}

// The b begins at 100 + 2 * 6 = 112 and c ends at 130, with the blank between them under the same
// stroke. The d is red, which is 255, and so gets a stroke of its own from 130 to 136.
TEST_F(FormattedText, UnderlinesAcrossSpacesAndInTheColourOfEachWord) {
  rbpdfWriteFTextA(pdf, taLeft, "a \\ul#b c\\FC[255]d\\ul#e");
  close();
  EXPECT_TRUE(IsValidPdf(path));
  const std::regex lines(R"(112 689 m\n130 689 l\nS\n1 0 0 RG\n130 689 m\n136 689 l\nS\n)");
  // The exact distance from the baseline at 690 does not matter, so heights from 688 up to 690 are
  // all written as 689.
  const std::string content = std::regex_replace(ContentOf(path), std::regex(R"(68[89]\.\d+)"), "689");
  EXPECT_TRUE(std::regex_search(content, lines)) << content;
}

// "efghijkl" has no room behind "ab cd", so the first line is spread from 100 to 160. Its
// underline is one stroke that ends with the d; the blank behind it must not make it longer.
TEST_F(FormattedText, EndsUnderlinesOfFullLinesWithTheirText) {
  rbpdfWriteFTextA(pdf, taJustify, "\\ul#ab cd \\FC[255]\\FS[10]efghijkl");
  close();
  EXPECT_TRUE(std::regex_search(ContentOf(path), std::regex(R"(\n100 68\S+ m\n160 68\S+ l\nS\n)")))
      << ContentOf(path);
}

// The outline counts from the top of a page that is 842 high: the second line begins at 700 - 10 =
// 690, which gives 152. The 5 of size 20 would end at 30 + 20 = 50, below the rectangle, so it
// goes to the next page and takes its bookmark to the upper edge there, 842 - 700 = 142.
TEST_F(FormattedText, LeadsBookmarksToTheLineOfTheirHeading) {
  selectUnicodeFont("DejaVu Sans");
  // Byte strings are read in the code page of the font, and in cp1250 the byte \x8A is Š.
  rbpdfSetFontA(pdf, "DejaVu Sans", 0, 10, true, cp1250);
  rbpdfWriteFTextA(pdf, taLeft, "1\n2\\BM[\x8A]3\n4\n\\BM[Next]\\FS[20]5\\BM[End]");
  close();
  const std::string outline = OutputOf("mutool show " + path + " outline");
  const std::regex entries(R"("Š"\s+#page=1&\S*?,152\D[^]*"Next"\s+#page=2&\S*?,142\D[^]*"End"\s+#page=2&)");
  EXPECT_TRUE(std::regex_search(outline, entries)) << outline;
}

// Five characters fill the width of 50, but a full stop may not begin a line, so the 文 before it
// moves down as well. The bookmark stands in front of that 文 and has to follow: the second line
// begins at 690, and 842 - 690 is 152.
TEST_F(FormattedText, TakesBookmarksAlongWithTheirWord) {
  selectUnicodeFont("Droid Sans Fallback");
  rbpdfWriteFTextExW(pdf, 100, 700, 50, -1, taLeft, u"中文字中\\BM[Here]文\\ul#。");
  close();
  const std::string outline = OutputOf("mutool show " + path + " outline");
  EXPECT_NE(outline.find(",152"), std::string::npos) << outline;  // on the second line
}

// Coordinates count from the corner of the crop box at 20, 300, so the 400 of the text is 700 on
// the page. The bookmark leads to the left edge of the box, 20.
TEST_F(FormattedText, LeadsBookmarksToWhereTheReaderSeesTheirHeading) {
  rbpdfSetBBox(pdf, pbCropBox, 20, 300, 595, 842);
  rbpdfSetUseVisibleCoords(pdf, true);
  rbpdfWriteFTextExA(pdf, 100, 400, 60, -1, taLeft, "\\BM[Rent]Rent");
  close();
  EXPECT_NE(OutputOf("mutool show " + path + " grep").find("/XYZ 20 700 "), std::string::npos);
}

// The colour has to take the place of the pattern: a is still painted after scn, b after "1 0 0
// rg".
TEST_F(FormattedText, EndsPatternsWithAColour) {
  const int32_t hatch = rbpdfCreateStdPattern(pdf, spHorizontal, 1, 10, PDF_BLUE, PDF_YELLOW);
  rbpdfApplyPattern(pdf, hatch, cmFill, 0);
  rbpdfWriteFTextA(pdf, taLeft, "a\\FC[255]b");
  close();
  EXPECT_TRUE(std::regex_search(ContentOf(path), std::regex(R"( scn\n[^]*\(a\)[^]*\n1 0 0 rg\n[^]*\(b\))")))
      << ContentOf(path);
}

// Losing text gives a warning but is no failure, so the functions return true.
TEST_F(FormattedText, TellsOfTextThatHasNoRoom) {
  const std::string warning = "WriteFText: There is no room for the text; the rest of it is left out!\n";
  EXPECT_TRUE(rbpdfWriteFTextExA(pdf, 100, 700, 0, 100, taLeft, "a"));
  EXPECT_EQ(pdf.TakeErrors(), warning);
  // Two nested levels with an indent of 30 each use up the width of 60.
  EXPECT_TRUE(rbpdfWriteFTextExA(pdf, 100, 700, 60, 100, taLeft, "\\LI[30,1001]a\\LI[30,1002]b"));
  EXPECT_EQ(pdf.TakeErrors(), warning);
  // A template has no next page on which the text could go on.
  rbpdfBeginTemplate(pdf, 60, 40);
  rbpdfSetFontA(pdf, "Courier", 0, 10, false, cp1252);
  // The fourth line leaves the rectangle of 30 but still lies inside the template, which is 40
  // high.
  EXPECT_TRUE(rbpdfWriteFTextExA(pdf, 0, 40, 60, 30, taLeft, "1\n2\n3\n4"));
  EXPECT_EQ(pdf.TakeErrors(), "") << "it can be seen";
  EXPECT_TRUE(rbpdfWriteFTextExA(pdf, 0, 40, 60, 40, taLeft, "1\n2\n3\n4\n\n \xA0\n\t\\ul#\n"));
  EXPECT_EQ(pdf.TakeErrors(), "") << "nothing is lost";
  // The fifth line falls out of the template. From 42 it reaches from 2 down to -8, so a strip of
  // it lies inside, and it still counts as lost.
  for (const int top : {40, 42}) {
    EXPECT_TRUE(rbpdfWriteFTextExA(pdf, 0, top, 60, 40, taLeft, "1\n2\n3\n4\n5\n"));
    EXPECT_EQ(pdf.TakeErrors(), warning);
  }
}

// The blanks change neither the place of a word nor the underlines.
TEST_F(FormattedText, HoldsItsBlanksWhenItIsTagged) {
  const char* text =
      "one \\ul#two\\ul# three-four\tfive\nsix eight nine\\ul# ten\\BM[Here] eleven\\re#"
      "\\LI[0,1007]seven\\EL#\\LI[0,102]x";
  // The first round only leaves its checksum, the second must draw the very same picture.
  std::string plainLines;
  for (const bool isTagged : {false, true}) {
    if (isTagged) rbpdfCreateStructureTree(pdf);
    const int32_t signs = rbpdfSetFontA(pdf, "DejaVu Sans", 0, 10, true, cpGlyphIndexes);  // without a blank
    rbpdfSetListFont(pdf, static_cast<uint32_t>(signs));
    rbpdfSetFontA(pdf, "Courier", 0, 10, false, cp1252);
    rbpdfWriteFTextExA(pdf, 100, 700, 100, -1, taJustify, text);
    rbpdfEndPage(pdf);
    ASSERT_TRUE(rbpdfCloseFile(pdf)) << pdf.TakeErrors();
    const std::string drawn = OutputOf("mutool draw -q -o - -F pgm " + path + " | md5sum");
    EXPECT_TRUE(plainLines.empty() || drawn == plainLines);
    plainLines = drawn;
    // The tagged file must stay for pdfinfo, and start() would replace it.
    if (!isTagged) start();
  }
  const std::string read = OutputOf("pdfinfo -struct-text " + path + " 2>/dev/null");
  // The tab, the ends of lines and the gap behind the list sign have to be read as blanks too.
  EXPECT_NE(read.find("one two three-four five six eight nine ten eleven 7. seven"), std::string::npos)
      << read;
}

// Measuring reads the same commands but must leave font, spacing and outline as they were. Writing
// keeps the font, the spacing and the colour for the caller and puts the leading back.
TEST_F(FormattedText, KeepsSomeOfWhatCommandsSetAndMeasuringNothing) {
  const char* text = "a\\CS[2]\\LD[30]\\FS[14]\\FC[255]\\FT[Helvetica-Bold]\\BM[Here]b";
  rbpdfSetPageCoords(pdf, pcTopDown);
  // "three four" has exactly ten characters, so two lines are enough.
  EXPECT_DOUBLE_EQ(rbpdfGetFTextHeightExA(pdf, 60, taLeft, "one two three four"), 20);
  EXPECT_DOUBLE_EQ(rbpdfGetFTextHeightA(pdf, taLeft, "1\n2\n3\n4\n5\n6"), 40) << "as much as fits";
  rbpdfGetFTextHeightA(pdf, taLeft, text);
  EXPECT_EQ(rbpdfGetActiveFont(pdf), 0);
  EXPECT_EQ(rbpdfGetCharacterSpacing(pdf), 0);

  rbpdfWriteFTextA(pdf, taLeft, text);
  EXPECT_EQ(rbpdfGetActiveFont(pdf), 1);
  EXPECT_EQ(rbpdfGetCharacterSpacing(pdf), 2);
  EXPECT_EQ(rbpdfGetFillColor(pdf), 255u);
  EXPECT_EQ(rbpdfGetLeading(pdf), 0);
  EXPECT_EQ(rbpdfGetPageCoords(pdf), pcTopDown);
  EXPECT_EQ(rbpdfGetFontSelMode(pdf), smFamilyName);
  close();
  const std::string outline = OutputOf("mutool show " + path + " outline");
  EXPECT_NE(outline.find("Here"), outline.npos);
  // The first and the last find are the same place: writing made one bookmark and measuring none.
  EXPECT_EQ(outline.find("Here"), outline.rfind("Here"));
  EXPECT_EQ(pdf.TakeErrors(), "");
}

// The first call comes from "\np#". The second comes from c, whose line would end at 20 in a
// rectangle of 15, and the third from d, where -1 ends the writing.
TEST_F(FormattedText, AsksTheCallerForTheNextPlace) {
  std::vector<std::tuple<double, double, bool>> calls;
  atPageBreak([&](double x, double y, bool isCommand) -> int32_t {
    calls.emplace_back(x, y, isCommand);
    if (calls.size() == 3) return -1;
    if (calls.size() == 2) {
      rbpdfEndPage(pdf);
      rbpdfAppend(pdf);
    }
    rbpdfSetTextRect(pdf, 200, 700, 60, 15);
    // The new alignment holds until another is given, and 0 leaves it alone: b and c both stand at
    // 200 + 60 - 6 = 254, which words() gives as 154.
    return calls.size() == 1 ? NEW_ALIGN_RIGHT : 0;
  });
  EXPECT_FALSE(rbpdfWriteFTextA(pdf, taLeft, "a\\np#b\\FC[0]\nc\nd"));
  EXPECT_EQ(pdf.TakeErrors(), "WriteFText: Operation canceled!\n");
  ASSERT_EQ(calls.size(), 3u);
  // The handler is told where the text has ended: behind the a, at 106, on its baseline.
  EXPECT_EQ(calls[0], std::tuple(106.0, 690.0, true));
  EXPECT_FALSE(std::get<bool>(calls[1]));
  EXPECT_EQ(words(), "a@0,10 b@154,10 | c@154,10 ");
}

// A tall word takes its line along.
TEST_F(FormattedText, BreaksALineAnewForANarrowerColumn) {
  // Multiplying by 0 gives the answer that leaves the alignment as it is.
  atPageBreak([&](double, double, bool) { return rbpdfSetTextRect(pdf, 100, 600, 60, 100) * 0; });
  // The second line has room until x joins it, since 10 + 16 is more than 20. All of it then goes
  // to the column at 600, which is 60 wide, and is broken and spread anew: ship ends at 60 and so
  // begins at 36. The bookmark follows its word to the second line there, at 590, and 842 - 590 is
  // 252.
  rbpdfSetTextRect(pdf, 100, 700, 120, 20);
  rbpdfWriteFTextA(pdf, taJustify, "1\nwe ship \\BM[All]all \\FS[16]x\\FS[10] okay");
  EXPECT_EQ(words(), "1@0,10 we@0,110 ship@36,110 all@0,126 x@50,126 okay@0,136 ");
  EXPECT_NE(OutputOf("mutool show " + path + " outline").find(",252"), std::string::npos);
}

// After the handler returns, writing must notice that there is no page, or that the document is
// another one. The second has an open page, yet b must not land on it, so words() finds nothing.
TEST_F(FormattedText, SurvivesACallerWhoLeavesNoPageOrNoDocument) {
  atPageBreak([&](double, double, bool) { return rbpdfEndPage(pdf) * 0; });
  EXPECT_FALSE(rbpdfWriteFTextA(pdf, taLeft, "a\\np#b"));
  EXPECT_EQ(pdf.TakeErrors(), "WriteFText: No open page!\n");
  rbpdfFreePDF(pdf);
  start();
  atPageBreak([&](double, double, bool) {
    rbpdfFreePDF(pdf);
    start();
    return 0;
  });
  EXPECT_FALSE(rbpdfWriteFTextA(pdf, taLeft, "a\\np#b"));
  EXPECT_EQ(words(), "");
}

// A line of size 90 never fits into 40, so a page has to take one line all the same, or the search
// for room would not end.
TEST_F(FormattedText, EndsWhateverDoesNotFit) {
  EXPECT_TRUE(rbpdfWriteFTextA(pdf, taLeft, "\\FS[90]a b c"));
  EXPECT_EQ(rbpdfGetPageCount(pdf), 3) << "one line a page";
  EXPECT_TRUE(rbpdfWriteFTextA(pdf, taLeft, "\\FS[999999999]too wide"));
  EXPECT_TRUE(rbpdfWriteFTextExA(pdf, 1e300, 1e300, 1e300, 1e300, taJustify, "far\naway"));
  EXPECT_FALSE(rbpdfWriteFTextExA(pdf, NAN, 10, 100, 100, taLeft, "nowhere"));
  rbpdfSetCharacterSpacing(pdf, NAN);
  rbpdfWriteFTextA(pdf, taJustify, "no number at all");
  // Three pages are there from the first text; the calls after it may add two at most.
  EXPECT_LE(rbpdfGetPageCount(pdf), 5);
  close();
  EXPECT_TRUE(IsValidPdf(path));
}

// Reading the rest again at each of the 500'000 line ends would take about 125 billion steps.
// std::clock() counts processor time, so waiting for other programs does not matter.
TEST_F(FormattedText, PassesOverEmptyLinesAtTheEndAsFastAsItReadsThem) {
  const std::clock_t start = std::clock();
  EXPECT_TRUE(rbpdfWriteFTextA(pdf, taLeft, ("a" + std::string(500'000, '\n')).c_str()));
  EXPECT_LT(std::clock() - start, 10 * CLOCKS_PER_SEC);
  EXPECT_EQ(rbpdfGetPageCount(pdf), 1);
}

TEST_F(FormattedText, GoesOnAfterAFontOrAListLevelThatItCannotHave) {
  // Six signs of 12 need more width than the usual 60.
  rbpdfSetTextRect(pdf, 100, 700, 400, 400);
  std::string text = "\\FT[Nothing]";
  for (int level = 0; level < 7; ++level) text += "\\LI[0,1001,0]";
  EXPECT_TRUE(rbpdfWriteFTextA(pdf, taLeft, (text + "\ndeep").c_str()));
  const std::string errors = pdf.TakeErrors();
  EXPECT_TRUE(errors.starts_with("SetFont: Font \"Nothing\" not found!")) << errors;
  EXPECT_TRUE(errors.ends_with("WriteFText: Number of nested list levels exceeded\n")) << errors;
  // Six levels lead to 6 * 12 = 72. The seventh is refused and moves nothing, and the text goes on
  // in Courier.
  EXPECT_TRUE(words().ends_with("deep@72,90 "));
}

// An item begins on a new line, so its baseline is 20 below the given height, and its text stands
// 10 behind the sign: the dot of Courier is 6 wide, which puts a at 16.
TEST_F(FormattedText, TakesBulletsFromTheListFontOrElseFromItsOwn) {
  const auto item = [&](double y, const char* text) {
    rbpdfWriteFTextExA(pdf, 100, y, 60, -1, taLeft, text);
  };
  item(700, "\\LI[0]a");
  selectUnicodeFont("DejaVu Sans");
  item(680, "\\LI[0]b");
  rbpdfSetFontA(pdf, "DejaVu Sans", 0, 10, true, cp8859_2);  // which has no dot
  item(660, "\\LI[0]c");
  // Messages about the earlier items are dropped, so the next check hears of the list font alone.
  pdf.TakeErrors();
  // The list font is selected at 30, but the sign takes the size of the text: λ is about 5 wide at
  // size 10, so d stands at 15.
  rbpdfSetListFont(pdf, static_cast<uint32_t>(rbpdfSetFontA(pdf, "Symbol", 0, 30, false, cpSymbol)));
  rbpdfSetFontA(pdf, "Courier", 0, 10, false, cp1252);
  item(640, "\\LI[0,108]d");
  EXPECT_EQ(pdf.TakeErrors(), "");
  EXPECT_EQ(words(), "•@0,20 a@16,20 •@0,40 b@16,40 -@0,60 c@14,60 λ@0,80 d@15,80 ");
}

// The callback itself draws bottom-up, with text on its baseline.
TEST_F(FormattedText, AppendsPagesWithTheirTemplatesInTheCallersCoordinates) {
  // The first round leaves the new page to the engine, in the second the handler appends it. The
  // header must be there both times.
  for (const bool hasCallback : {false, true}) {
    rbpdfSetPageCoords(pdf, pcTopDown);
    const int32_t header = rbpdfBeginTemplate(pdf, 100, 20);
    rbpdfSetFontA(pdf, "Courier", 0, 10, false, cp1252);
    rbpdfWriteTextA(pdf, 0, 0, "head", 4);
    rbpdfEndTemplate(pdf);
    rbpdfAutoTemplate(pdf, header, 100, 30, 0, 0);
    if (hasCallback) {
      atPageBreak([&](double, double, bool) {
        rbpdfWriteTextA(pdf, 100, 20, "foot", 4);
        rbpdfEndPage(pdf);
        rbpdfAppend(pdf);
        return 0;
      });
    }
    rbpdfWriteFTextA(pdf, taLeft, "a\\np#b");
    EXPECT_EQ(rbpdfGetPageCoords(pdf), pcTopDown);
    EXPECT_EQ(rbpdfGetFontOrigin(pdf), orTopLeft);
    close();
    // Reads just the upper 50 units of the second page, where the template lies.
    EXPECT_EQ(OutputOf("pdftotext -f 2 -y 0 -H 50 -W 600 " + path + " -"), "head\n\n\f");
    EXPECT_EQ(ContentOf(path).find("100 20 Tm") != std::string::npos, hasCallback) << ContentOf(path);
    start();
  }
}

// Layers, tags, transparency and outlines of text: what the caller has set for it holds on every page.
TEST_F(FormattedText, LooksTheSameOnTheNextPage) {
  TPDFExtGState transparency;
  transparency.StrokeAlpha = 0.5;
  for (const bool hasCallback : {false, true}) {
    if (hasCallback) {
      atPageBreak([&](double, double, bool) {
        // This width must not reach the text of the next page, which has to be drawn with the 3 of
        // the caller.
        rbpdfSetLineWidth(pdf, 7);
        rbpdfEndPage(pdf);
        rbpdfAppend(pdf);
        return 0;
      });
    }
    rbpdfCreateStructureTree(pdf);
    rbpdfSaveGraphicState(pdf);
    rbpdfSetExtGState(pdf, rbpdfCreateExtGState(pdf, &transparency));
    rbpdfSetTextDrawMode(pdf, dmStroke);
    rbpdfSetLineWidth(pdf, 3);
    rbpdfSetLineCapStyle(pdf, csRoundCap);
    rbpdfBeginLayer(pdf, rbpdfCreateOCGA(pdf, "Internal", true, false, oiView));
    rbpdfOpenTagA(pdf, btP, nullptr, nullptr, nullptr);
    // The fifth line needs a second page while the saved state, the layer and the tag are still
    // open.
    EXPECT_TRUE(rbpdfWriteFTextA(pdf, taLeft, "1\n2\n3\n4\n5"));
    EXPECT_EQ(rbpdfGetLineWidth(pdf), 3);
    EXPECT_EQ(rbpdfGetLineCapStyle(pdf), csRoundCap);
    EXPECT_TRUE(rbpdfCloseTag(pdf));
    EXPECT_TRUE(rbpdfEndLayer(pdf));
    EXPECT_TRUE(rbpdfRestoreGraphicState(pdf));
    EXPECT_EQ(rbpdfGetLineWidth(pdf), 1);
    close();
    EXPECT_TRUE(IsValidPdf(path));
    // A page opens state, layer and tag in the order in which the caller did, and its marked
    // content counts from 0 again. They may be closed in either of two orders.
    const std::regex marked(
        R"(^q\n/\w+ gs\n/OC/\w+ BDC\n/P<</MCID 0>>BDC\n[^]*\n3 w\n[^]*1 Tr\n[^]*\nET\n(EMC\nEMC\nQ|Q\nEMC\nEMC)\n$)");
    for (const int page : {1, 2})
      EXPECT_TRUE(std::regex_search(ContentOf(path, page), marked)) << ContentOf(path, page);
    // The marked content of both pages belongs to a single element.
    EXPECT_EQ(OutputOf("mutool show -g " + path + " grep | grep -c '/S/P[/>]'"), "1\n") << "one paragraph";
    start();
  }
}

TEST_F(FormattedText, FitsIntoTheHeightThatItMeasures) {
  // 12.3 has no exact binary form, so a strict comparison could refuse the very height that was
  // measured. A height that is smaller by 0.1 is still too little.
  rbpdfSetLeading(pdf, 12.3);
  const double height = rbpdfGetFTextHeightExA(pdf, 60, taLeft, "a");
  EXPECT_TRUE(rbpdfWriteFTextExA(pdf, 100, 700, 60, height, taLeft, "a")) << pdf.TakeErrors();
  EXPECT_TRUE(rbpdfWriteFTextExA(pdf, 100, 600, 60, 12.3, taLeft, "a")) << pdf.TakeErrors();
  EXPECT_FALSE(rbpdfWriteFTextExA(pdf, 100, 500, 60, 12.2, taLeft, "a"));
}

TEST_F(FormattedText, GoesOnOnPagesThatAreTurnedAlike) {
  rbpdfSetOrientationEx(pdf, 90);
  rbpdfWriteFTextExA(pdf, 700, 500, 100, 40, taLeft, "a\\np#b\\np#c");
  EXPECT_EQ(rbpdfGetOrientation(pdf), 90);
  close();
  // The same window is read on all three pages; a page that was not turned would have its letter
  // elsewhere.
  EXPECT_EQ(OutputOf("pdftotext -x 690 -y 90 -W 30 -H 30 " + path + " -"), "a\n\n\fb\n\n\fc\n\n\f");
}

// The last line of a justified paragraph is not spread. Read from right to left it begins at the
// right, so both alignments must give the same places.
TEST_F(FormattedText, BeginsTheLastLineOfAHebrewParagraphAtTheRight) {
  std::string ends;
  for (const int32_t align : {taRight, taJustify}) {
    selectUnicodeFont("DejaVu Sans");
    rbpdfSetBidiMode(pdf, bmRightToLeft);
    rbpdfWriteFTextExW(pdf, 100, 700, 50, -1, align, u"אב גד");
    const std::string placed = words();
    EXPECT_TRUE(ends.empty() || placed == ends) << placed << ends;
    ends = placed;
    start();
  }
}

// The lines stay in the order of reading; each of them is turned round by itself.
TEST_F(FormattedText, OrdersHebrewLineByLine) {
  selectUnicodeFont("DejaVu Sans");
  rbpdfSetBidiMode(pdf, bmRightToLeft);
  rbpdfWriteFTextExW(pdf, 100, 700, 50, -1, taLeft, u"אב \\ul#גד\\ul# (הו) זח 12 ab cd טי");
  std::map<int, std::string> lines;  // without their gaps, from left to right
  std::istringstream pieces(words());
  // A bar between pages has no comma and would make std::stoi throw, so the text has to stay on
  // one page.
  for (std::string piece; pieces >> piece;) {
    lines[std::stoi(piece.substr(piece.find(',') + 1))] += piece.substr(0, piece.find('@'));
  }
  EXPECT_EQ(lines, (std::map<int, std::string>{{10, "(וה)דגבא"}, {20, "ab12חז"}, {30, "יטcd"}}));
}

// Two characters of 25 take 50 of the 60, so the third goes down although there is no blank to
// break at. Each of them is two bytes long.
TEST_F(FormattedText, SplitsChineseBetweenCharactersOfAnyEncoding) {
  selectUnicodeFont("Droid Sans Fallback");
  rbpdfSetFontA(pdf, "Droid Sans Fallback", 0, 25, true, cpCJK_GBK_Uni);
  rbpdfWriteFTextExA(pdf, 100, 700, 60, -1, taLeft, "\xD6\xD0\xCE\xC4\xD7\xD6");
  EXPECT_EQ(words(), "中@0,25 文@25,25 字@0,50 ");
  EXPECT_EQ(pdf.TakeErrors(), "");
}

// Where a command stands between the characters as well. Words of other scripts move to the next line as a
// whole, and a mark stays with what it belongs to.
TEST_F(FormattedText, FillsLinesWithChinese) {
  using Lines = std::map<int, std::string>;
  // Five characters fill a line. An opening bracket may not end one, so 「 moves down with its 文
  // and leaves the fifth place free. The narrower ฿ fits eight times.
  const struct {
    const char16_t* text;
    Lines lines;
  } cases[] = {
      {u"中文\\ul#字中文字中中฿฿฿中", {{10, "中文字中文"}, {20, "字中"}, {30, "中฿฿฿中"}}},
      {u"中文字中文。", {{10, "中文字中"}, {20, "文。"}}},
      {u"中文字中，฿฿中", {{10, "中文字中，"}, {20, "฿฿中"}}},
      {u"中文字中「文」", {{10, "中文字中"}, {20, "「文」"}}},
      {u"中文字中データ", {{10, "中文字中"}, {20, "データ"}}},
      {u"中文字（\\ul#中\\ul#）、", {{10, "中文字"}, {20, "（中）、"}}},
      {u"฿฿฿฿฿฿฿฿฿。", {{10, "฿฿฿฿฿฿฿฿"}, {20, "฿。"}}},
      // Rows of marks that are longer than a line fill it.
      {u"中・・・・・・・・・・・", {{10, "中・・・・"}, {20, "・・・・・"}, {30, "・・"}}},
      {u"中文\\ul#・・・・・・", {{10, "中"}, {20, "文・・・・"}, {30, "・・"}}},
      {u"가 《가》가", {{10, "가"}, {20, "《가》가"}}},
  };
  for (const auto& each : cases) {
    selectUnicodeFont("Droid Sans Fallback");
    rbpdfWriteFTextExW(pdf, 100, 700, 50, -1, taLeft, each.text);
    Lines lines;
    std::istringstream pieces(words());
    for (std::string piece; pieces >> piece;) {
      lines[std::stoi(piece.substr(piece.find(',') + 1))] += piece.substr(0, piece.find('@'));
    }
    EXPECT_EQ(lines, each.lines);
    start();
  }
}

// Code page 932 has a yen sign in the place of the backslash. Its second bytes may be backslashes as well.
TEST_F(FormattedText, ReadsBytesInTheCodePageOfTheirFont) {
  selectUnicodeFont("Droid Sans Fallback");
  const int32_t japanese = rbpdfSetFontA(pdf, "Droid Sans Fallback", 0, 10, true, cpCJK_932_Uni);
  // Selected last, so the text begins in cp1252. There \xE9 is é, while in code page 932 it is the
  // first half of a character.
  const int32_t latin = rbpdfSetFontA(pdf, "Courier", 0, 10, false, cp1252);
  ASSERT_GE(japanese, 0) << pdf.TakeErrors();
  // The second byte of 表 is \x5C, a backslash, and must not begin a command; the real command
  // right behind it must still be found.
  const std::string text = "\xE9\\FT[" + std::to_string(japanese) + "]\x95\x5C\\TR[0]\x93\xFA\x95\x5C\\FT[" +
                           std::to_string(latin) + "]\xE9";
  rbpdfWriteFTextA(pdf, taLeft, text.c_str());
  close();
  EXPECT_EQ(pdf.TakeErrors(), "");
  EXPECT_EQ(TextOf(path), "é表日表é\n\f");
}

TEST_F(FormattedText, ConvertsCodePages) {
  IPDF* engine = pdf;
  // The literal is split so that the A is not taken for another digit of \x80.
  EXPECT_EQ(std::u16string(engine->CodePageToUnicode("\x80"
                                                     "A\n",
                                                     cp1252)),
            u"€A\n");
  // In cp862 80 is alef and 81 is bet; the result has them turned round, with bet first.
  EXPECT_EQ(std::u16string(engine->CodePageToUnicode("\x80\x81", cp862)), u"בא");
  EXPECT_EQ(std::u16string(engine->CodePageToUnicode("A", cpSymbol)), u"\uF041");
  EXPECT_EQ(std::u16string(engine->CodePageToUnicode("A", cpDingbats)), u"\u2721");
  EXPECT_EQ(std::u16string(engine->CodePageToUnicode("\xD6\xD0", cpCJK_GBK_Uni)), u"中");
  // Text that is Unicode already has no bytes to convert, so the answer is null.
  EXPECT_EQ(engine->CodePageToUnicode("A", cpUnicode), nullptr);
  EXPECT_EQ(std::u32string(engine->ConvUtf16ToUtf32(u"a\U0001F600")), U"a\U0001F600");
}

}  // namespace
