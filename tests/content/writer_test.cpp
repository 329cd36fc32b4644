// What the content writer believes to be in effect is in effect.
#include <cmath>
#include <functional>
#include <random>
#include <set>
#include <sstream>
#include <vector>

#include "content/enclose.h"
#include "content/writer/content_writer.h"
#include "drawn_page.h"

namespace {

using Writer = DrawnPage;

// Pages of random calls. Many of them fail, which must do no harm either.
class RandomDrawing {
 public:
  // Creates the resources before the first page, since the random calls refer to them by number.
  // The side of a tile is the only thing that differs between two drawings.
  RandomDrawing(const std::string& path, double tileSide) {
    rbpdfCreateNewPDFWfile(pdf_, path.c_str());
    makeResources(tileSide);
  }

  void Draw(int pages) {
    constexpr int kCalls = 40;
    for (int page = 0; page < pages; ++page) {
      rbpdfSetPageCoords(pdf_, pick(2));
      rbpdfAppend(pdf_);
      rbpdfSetFontA(pdf_, "Helvetica", 0, 10, false, cp1252);
      // One number decides the kind of call and further ones its arguments. Results are ignored,
      // so a failed call leaves later ones the same in every run.
      for (int call = 0; call < kCalls; ++call) pick(2) ? changeState() : paint();
      rbpdfEndPage(pdf_);
    }
    // The document must still close after all the calls that failed in it.
    ASSERT_TRUE(rbpdfCloseFile(pdf_));
  }

 private:
  // Takes the plain remainder, because the sequence of mt19937 is fixed by the standard while that
  // of uniform_int_distribution may differ between libraries. The count must not be 0.
  int pick(int count) { return static_cast<int>(random_() % static_cast<unsigned>(count)); }

  // The order here sets the handles used later: two extended colour spaces, two patterns, one
  // template and two graphics states, each kind counted from 0. Whoever adds or removes one must
  // adapt the ranges in changeState and paint.
  void makeResources(double tileSide) {
    const float white[] = {0.95f, 1, 1.09f};
    rbpdfCreateCIEColorSpace(pdf_, esCalRGB, white, nullptr, nullptr, nullptr);
    rbpdfCreateSeparationCS(pdf_, "Gold", esDeviceRGB, 0, 0x00C0F0);
    for (const int32_t type : {ptColored, ptUnColored}) {
      rbpdfBeginPattern(pdf_, type, ttNoDistortion, tileSide, tileSide);
      rbpdfRectangle(pdf_, 0, 0, 5, 5, fmFill);
      rbpdfEndPattern(pdf_);
    }
    rbpdfBeginTemplate(pdf_, 10, 10);
    rbpdfRectangle(pdf_, 1, 1, 8, 8, fmFillStroke);
    rbpdfEndTemplate(pdf_);
    // Handle 0 is half transparent and handle 1 opaque. changeState picks with value % 2 from the
    // values 0, 1 and 2, so handle 0 comes up twice as often.
    for (const float alpha : {0.5f, 1.f}) {
      const Vidudi::TPDFExtGState state = {.FillAlpha = alpha};
      rbpdfCreateExtGState(pdf_, &state);
    }
  }

  void changeState() {
    constexpr uint32_t kColors[] = {kBlack, kRed, kWhite};
    constexpr uint32_t kStyles[] = {0, fsUnderlined, fsBlack};
    // Drawn before the change is chosen and shared by all entries, so it has to be valid for each
    // of them: 0, 1 or 2.
    const int value = pick(3);
    // Saving and restoring stand here twice to come up twice as often as the others. They are not
    // kept in balance, so a restore may find nothing saved. The text mode is 0 to 2, and in one of
    // eight cases 4 to 6, which also adds the text to the clip. A new entry changes everything
    // drawn after it, as it shifts the choice.
    const std::function<void()> changes[] = {
        [&] { rbpdfSetFillColor(pdf_, kColors[value]); },
        [&] { rbpdfSetStrokeColor(pdf_, kColors[value]); },
        [&] { rbpdfSetColorSpace(pdf_, value); },
        [&] { rbpdfSetExtColorSpace(pdf_, value % 2); },
        [&] { rbpdfApplyPattern(pdf_, pick(2), value, kRed); },
        [&] { rbpdfSetExtGState(pdf_, value % 2); },
        [&] { rbpdfSetLineWidth(pdf_, value + 1); },
        [&] { rbpdfSetLineCapStyle(pdf_, value); },
        [&] { rbpdfSetLineJoinStyle(pdf_, value); },
        [&] { rbpdfSetMiterLimit(pdf_, 9 + value); },
        [&] { rbpdfSetLineDashPattern(pdf_, value ? "3 2" : "", value); },
        [&] { rbpdfScaleCoords(pdf_, 0.5 + value / 2.0, 0.5 + value / 2.0); },
        [&] { rbpdfSetCharacterSpacing(pdf_, value); },
        [&] { rbpdfSetWordSpacing(pdf_, value); },
        [&] { rbpdfSetTextScaling(pdf_, 100 + 10 * value); },
        [&] { rbpdfSetTextDrawMode(pdf_, value + 4 * (pick(8) == 0)); },
        [&] {
          rbpdfSetFontA(pdf_, pick(2) ? "Helvetica" : "Courier", kStyles[value], 10 + pick(2), 0, cp1252);
        },
        [&] { rbpdfSaveGraphicState(pdf_); },
        [&] { rbpdfSaveGraphicState(pdf_); },
        [&] { rbpdfRestoreGraphicState(pdf_); },
        [&] { rbpdfRestoreGraphicState(pdf_); },
    };
    changes[pick(std::ssize(changes))]();
  }

  // Of the eight kinds, 0 to 2 draw a rectangle, 3 the template, 4 and 5 text, and 6 and 7 set a
  // clip.
  void paint() {
    const double x = 100 + pick(100), y = 100 + pick(3);
    const int kind = pick(8), mode = fmFill + pick(3);
    if (kind < 3) rbpdfRectangle(pdf_, x, y, 20, 20, mode);
    if (kind == 3) rbpdfPlaceTemplate(pdf_, 0, x, y, 0, 0);
    if (kind == 4 || kind == 5) rbpdfWriteTextA(pdf_, x, y, "a b", 3);
    if (kind < 6) return;
    // The clip starts at the origin and is 400 to 499 wide and 400 high, while shapes reach at
    // most 219 and 122. Without a change of scale in between it therefore hides none of them, and
    // pages do not end up blank.
    rbpdfRectangle(pdf_, 0, 0, 300 + x, 400, fmNoFill);
    // Kind 6 only clips, whereas kind 7 also paints the path with the random mode.
    rbpdfClipPath(pdf_, cmWinding, kind == 6 ? fmNoFill : mode);
  }

  Engine pdf_;
  // The fixed seed makes every object repeat the same calls. The comparison of two files below
  // rests on this.
  std::mt19937 random_{11};
};

// What a reader does for each page. It may join runs of text or not, so each glyph and each piece of a path
// becomes a line of its own, with all that it is painted with.
std::vector<std::set<std::string>> traceOf(const std::string& path) {
  // One set for each page: the order of the lines and their repetitions are lost, so only what is
  // painted counts, not how often or when.
  std::vector<std::set<std::string>> pages;
  std::istringstream trace(OutputOf("mutool draw -D -q -F trace '" + path + "'"));
  std::string painting, font;
  for (std::string line; std::getline(trace, line);) {
    // Cuts off the indentation. A line without "<" gives npos, for which substr would throw, so
    // the size is taken instead and the element becomes empty.
    const std::string element = line.substr(std::min(line.find('<'), line.size()));
    if (element.starts_with("<page ")) pages.emplace_back();
    if (element.starts_with("<span ")) {
      font = element;
    } else if (element.starts_with("<g ")) {
      // A glyph carries the last painting element and the last span before it, so a glyph in
      // another colour or font becomes a different line.
      pages.back().insert(painting + font + element);
    } else if (element.starts_with("<moveto ")) {
      // Only the start of each part of a path is kept, together with the element that paints it.
      pages.back().insert(painting + element);
    } else if (element.find("_path ") != std::string::npos || element.find("_text ") != std::string::npos) {
      painting = element;
    }
  }
  return pages;
}

TEST(RandomPages, LookTheSameWhenEveryValueIsWrittenEveryTime) {
  constexpr int kPages = 200;
  constexpr double kOneTile = 50000;  // so that the trace does not depend on how many a reader draws
  const std::string lean = TestFile("lean.pdf"), full = TestFile("full.pdf");
  RandomDrawing(lean, kOneTile).Draw(kPages);
  // The switch is static and so holds for every writer in the process. It must be reset below, or
  // later tests would run with it too. A failed ASSERT inside Draw only leaves Draw, so the reset
  // is still reached.
  Vidudi::CContentWriter::forgetsState = true;
  RandomDrawing(full, kOneTile).Draw(kPages);
  Vidudi::CContentWriter::forgetsState = false;
  // Shows that the switch had an effect. With two equal files the comparison below would prove
  // nothing.
  EXPECT_LT(ReadFile(lean).size(), ReadFile(full).size());
  const auto leanPages = traceOf(lean), fullPages = traceOf(full);
  // Both sizes must be right before the loop uses one index for the two lists.
  ASSERT_EQ(leanPages.size(), kPages);
  ASSERT_EQ(fullPages.size(), kPages);
  for (size_t i = 0; i < leanPages.size(); ++i) {
    std::string differences;
    // Compares in both directions, as a line may be missing on either side. Each one found is
    // added to the text, so a failure shows what differs.
    for (const auto& [some, others] :
         {std::pair(&leanPages[i], &fullPages[i]), {&fullPages[i], &leanPages[i]}}) {
      for (const std::string& line : *some) differences += others->contains(line) ? "" : line + "\n";
    }
    EXPECT_EQ(differences, "") << "page " << i + 1;
  }
}

TEST(RandomPages, PassAStrictReader) {
  const std::string path = TestFile("random.pdf");
  // The tiles may be small here, since only the validity of the file is checked and no trace is
  // compared.
  RandomDrawing(path, 20).Draw(100);
  EXPECT_TRUE(IsValidPdf(path));
}

TEST_F(Writer, DrawsWholeEllipsesInBothDirections) {
  rbpdfDrawPie(pdf, 30, 30, 50, 30, 360, 0, fmFill);
  // Negative sizes extend to the left and down from the corner: 115 - 30 and 55 - 50 give 85 to
  // 115 by 5 to 55, with the centre at 100, 30 that is checked below.
  rbpdfEllipse(pdf, 115, 55, -30, -50, fmFill);
  rbpdfSetDrawDirection(pdf, ddClockwise);
  rbpdfDrawPie(pdf, 30, 100, 50, 30, 0, 360, fmFill);
  rbpdfDrawChord(pdf, 100, 100, 50, 30, 0, 360, fmFill);
  rbpdfEllipse(pdf, 185, 125, -30, -50, fmFill);
  // Clockwise from 0 to 90 degrees covers 270 degrees and leaves out the upper right quarter. So
  // 110, 175 stays white while 90, 175 is black.
  rbpdfDrawPie(pdf, 100, 165, 60, 60, 0, 90, fmFill);  // the long way
  Close();
  for (const auto& [x, y] : {std::pair(30, 30), {100, 30}, {30, 100}, {100, 100}, {170, 100}}) {
    // Two points on opposite sides of each centre, so that half an ellipse would not pass.
    for (const int dx : {-8, 8}) EXPECT_TRUE(Shows(kBlack, x + dx, y + dx)) << x << " " << y;
  }
  EXPECT_TRUE(Shows(kWhite, 110, 175));
  EXPECT_TRUE(Shows(kBlack, 90, 175));
}

TEST_F(Writer, EndsATextClipWithTheLevelOfItsText) {
  rbpdfSetFontA(pdf, "Helvetica", fsBold, 150, false, cp1252);
  rbpdfSaveGraphicState(pdf);
  // Mode 6 paints the text and adds it to the clip. The restore must end that clip, or the green
  // bar below would be cut away.
  rbpdfSetTextDrawMode(pdf, 6);
  rbpdfWriteTextA(pdf, 150, 150, "I", 1);
  rbpdfRestoreGraphicState(pdf);
  Fill(kGreen, 0, 0, 200, 20);
  rbpdfSetTextDrawMode(pdf, 7);
  rbpdfWriteTextA(pdf, 0, 50, "I", 1);
  // This clip was set outside any saved level, so it must outlast both pairs. If the first restore
  // ended it, the second red rectangle would cover the whole page, the green bar included.
  for (int pair = 0; pair < 2; ++pair) {
    rbpdfSaveGraphicState(pdf);
    Fill(kRed, 0, 0, 200, 200);
    rbpdfRestoreGraphicState(pdf);
  }
  Close();
  EXPECT_TRUE(Shows(kGreen, 100, 10));
  EXPECT_TRUE(Shows(kRed, 20, 100));
  EXPECT_TRUE(Shows(kWhite, 100, 100));
}

TEST_F(Writer, PaintsTextInsideATextClipForGhostscriptToo) {
  rbpdfSetFontA(pdf, "Helvetica", 0, 50, false, cp1252);
  rbpdfSetTextDrawMode(pdf, 7);
  rbpdfWriteTextA(pdf, 10, 50, "Clip", 4);
  Fill(kWhite, 0, 0, 200, 200);
  rbpdfSetTextDrawMode(pdf, 0);
  rbpdfSetFillColor(pdf, kRed);
  rbpdfWriteTextA(pdf, 10, 50, "Clip", 4);
  Close();
  // Writes the pixels to standard output as three bytes each, at 36 dpi, which is one pixel for
  // two points.
  const std::string pixels = OutputOf("gs -q -sDEVICE=ppmraw -r36 -o - '" + path + "'");
  // The length is given because the string holds zero bytes, at the first of which it would
  // otherwise end.
  EXPECT_NE(pixels.find(std::string("\xFF\0\0", 3)), pixels.npos);
}

TEST_F(Writer, ScalesLinesAndUnderlinesOnce) {
  rbpdfRectangle(pdf, 1, 1, 1, 1, fmStroke);
  rbpdfScaleCoords(pdf, 4, 4);
  rbpdfRectangle(pdf, 1, 1, 1, 1, fmStroke);
  rbpdfSetFontA(pdf, "Courier", fsUnderlined, 10, false, cp1252);
  rbpdfWriteTextA(pdf, 10, 10, "a", 1);
  const std::string content = Operators();
  // The width of 1 becomes 4 after scaling by 4. Applied twice, the scale would give 16.
  EXPECT_TRUE(content.starts_with("0 G\n1 w\n1 1 1 1 re\ns\n4 w\n4 4 4 4 re\ns\n")) << content;
  // The underline follows the end of the text as a line of its own: 0.5 wide at this font size,
  // times 4 gives 2.
  EXPECT_NE(content.find("ET\n2 w\n"), std::string::npos) << content;
}

TEST_F(Writer, RefusesWhatIsNoNumberAndLimitsWhatIsHuge) {
  rbpdfSetFontA(pdf, "Courier", 0, 10, false, cp1252);
  EXPECT_FALSE(rbpdfMoveTo(pdf, NAN, 0));
  EXPECT_EQ(pdf.TakeErrors(), "MoveTo: Floating point error: value is not a number!\n");
  EXPECT_FALSE(rbpdfRectangle(pdf, 0, 0, NAN, 1, fmFill));
  EXPECT_FALSE(rbpdfDrawArc(pdf, 0, 0, 1, 0, INFINITY));
  EXPECT_FALSE(rbpdfWriteTextA(pdf, 0, NAN, "a", 1));
  EXPECT_FALSE(rbpdfSetLineWidth(pdf, NAN));
  EXPECT_FALSE(rbpdfTranslateCoords(pdf, NAN, 0));
  EXPECT_FALSE(rbpdfRotateCoords(pdf, NAN, 0, 0));
  // Drops the messages of the calls above, so that the next comparison sees those of ClipPath
  // alone.
  pdf.TakeErrors();
  EXPECT_FALSE(rbpdfClipPath(pdf, 2, fmNoFill));
  EXPECT_FALSE(rbpdfClipPath(pdf, cmWinding, 12));
  EXPECT_EQ(pdf.TakeErrors(),
            "ClipPath: Clipping mode does not exist!\nClipPath: Fill mode does not exist!\n");
  // A refused call must leave nothing behind, not even the colour that it would have painted with.
  EXPECT_EQ(Operators(), "");
  rbpdfRectangle(pdf, 0, 0, 1e300, 10, fmFill);
  // A finite number is not refused but cut to 2147483647, the largest 32-bit signed integer.
  EXPECT_EQ(Operators(), "0 g\n0 0 2147483647 10 re\nf\n");
  rbpdfWriteTextA(pdf, 1e300, -1e300, "a", 1);
  Close();
}

TEST_F(Writer, ForgetsAShapeOfAnUnknownFillMode) {
  // No "1 1 5 5 re" may turn up later: a path left behind would be painted by the next fill.
  rbpdfRectangle(pdf, 1, 1, 5, 5, fmClose + 1);
  Fill(kBlack, 2, 2, 5, 5);
  EXPECT_EQ(Operators(), "0 g\n2 2 5 5 re\nf\n");
}

TEST_F(Writer, LimitsTheNumbersOfTemplatesAndGraphicsStates) {
  const int32_t form = rbpdfBeginTemplate(pdf, 1e300, 1e300);
  Fill(kRed, 0, 0, 50, 50);
  rbpdfEndTemplate(pdf);
  Vidudi::TPDFExtGState values;
  rbpdfInitExtGState(&values);
  values.OverPrintMode = 77;
  values.FillAlpha = 50;
  rbpdfSetExtGState(pdf, rbpdfCreateExtGState(pdf, &values));
  rbpdfPlaceTemplate(pdf, form, 0, 0, 0, 0);
  Close();
  EXPECT_NE(Objects().find("/BBox[0 0 2147483647 2147483647]"), std::string::npos);
  // The opacity of 50 is cut to 1, the upper end of its range.
  EXPECT_NE(Objects().find("/ca 1"), std::string::npos);
}

TEST_F(Writer, EndsATransparencyWithTheSaveLevelInWhichItWasSet) {
  const Vidudi::TPDFExtGState half = {.FillAlpha = 0.5};
  const int32_t handle = rbpdfCreateExtGState(pdf, &half);
  // Equal values give the same handle instead of a second state.
  EXPECT_EQ(rbpdfCreateExtGState(pdf, &half), handle);
  const Vidudi::TPDFExtGState full = {.FillAlpha = 1};
  const int32_t opaque = rbpdfCreateExtGState(pdf, &full);
  rbpdfSaveGraphicState(pdf);
  rbpdfRectangle(pdf, 0, 0, 50, 50, fmNoFill);
  rbpdfClipPath(pdf, cmWinding, fmNoFill);
  rbpdfSetExtGState(pdf, handle);
  Fill(kBlack, 0, 0, 50, 50);
  rbpdfRestoreGraphicState(pdf);
  Fill(kBlack, 50, 0, 50, 50);
  rbpdfSaveGraphicState(pdf);
  // Taken after the save. As the restore adds no Q either, the q cannot have been written yet: a
  // level is only written once something needs it.
  const std::string before = Operators();
  rbpdfSetExtGState(pdf, handle);
  rbpdfRestoreGraphicState(pdf);
  EXPECT_EQ(Operators(), before) << "nothing was drawn with it";
  rbpdfSaveGraphicState(pdf);
  // Ends with i = 39, which sets the half transparent state. The restore has to undo this for the
  // last square to be fully black.
  for (int i = 0; i < 40; ++i) {  // readers allow 28 levels
    rbpdfSetExtGState(pdf, i % 2 ? handle : opaque);
    Fill(kBlack, 0, 100, 50, 50);
  }
  rbpdfRestoreGraphicState(pdf);
  Fill(kBlack, 100, 0, 50, 50);
  const Vidudi::TPDFExtGState nothing;
  EXPECT_LT(rbpdfCreateExtGState(pdf, &nothing), 0);
  EXPECT_EQ(pdf.TakeErrors(), "CreateExtGState: No graphics state values are set!\n");
  Close();
  EXPECT_TRUE(Shows(0x808080, 25, 25));
  EXPECT_TRUE(Shows(kBlack, 75, 25));
  EXPECT_TRUE(Shows(kBlack, 125, 25));
}

TEST_F(Writer, KeepsATransparencyWhenAnotherGraphicsStateFollows) {
  const Vidudi::TPDFExtGState half = {.FillAlpha = 0.5}, intent = {.RenderingIntent = Vidudi::riPerceptual};
  rbpdfSetExtGState(pdf, rbpdfCreateExtGState(pdf, &half));
  // The second state sets only the rendering intent, so the opacity of the first must stay in
  // force.
  rbpdfSetExtGState(pdf, rbpdfCreateExtGState(pdf, &intent));
  Fill(kBlack, 0, 0, 50, 50);
  Close();
  EXPECT_TRUE(Shows(0x808080, 25, 25));
}

// Not also all the mixtures of them.
TEST_F(Writer, StoresTheGraphicsStatesThatWereSet) {
  constexpr int kStates = 20;
  for (int i = 0; i < 200; ++i) {
    Vidudi::TPDFExtGState state;
    // The squares repeat in an irregular order, so states return with others in between. For i = 5
    // the remainder is 5, which is odd and sets an opacity of 6/21; for i = 2 it is 4 and sets a
    // flatness of 5/21.
    const int next = i * i % kStates;
    (next % 2 ? state.FillAlpha : state.FlatnessTol) = static_cast<float>(next + 1) / (kStates + 1);
    rbpdfSetExtGState(pdf, rbpdfCreateExtGState(pdf, &state));
    Fill(kBlack, 0, 0, 50, 50);
  }
  Close();
  const std::string file = ReadFile(path);
  int count = 0;
  for (size_t at = 0; (at = file.find("/Type/ExtGState", at)) != file.npos; ++at) ++count;
  EXPECT_LE(count, kStates);
}

TEST_F(Writer, StartsAnewAfterTheContentIsReplaced) {
  rbpdfRectangle(pdf, 0, 0, 5, 5, fmNoFill);
  rbpdfClipPath(pdf, cmWinding, fmNoFill);
  Fill(kRed, 0, 0, 9, 9);
  rbpdfSaveGraphicState(pdf);
  // What the writer noted about the old content goes with it. The same red is written again below,
  // because the new content has not set it.
  ASSERT_TRUE(rbpdfSetContent(pdf, "0 1 0 rg", 8));
  EXPECT_EQ(Operators(), "0 1 0 rg");
  rbpdfRectangle(pdf, 0, 0, 7, 7, fmNoFill);
  rbpdfClipPath(pdf, cmWinding, fmNoFill);
  Fill(kRed, 0, 0, 9, 9);
  rbpdfRestoreGraphicState(pdf);
  EXPECT_EQ(Operators(), "0 1 0 rg\nq\n0 0 7 7 re\nW n\n1 0 0 rg\n0 0 9 9 re\nf\nQ\n");
  Close();
}

TEST_F(Writer, EnclosesWhatAReopenedPageHoldsWithoutPilingUpLevels) {
  for (int round = 0; round < 2; ++round) {
    rbpdfSetLineDashPattern(pdf, "3 2", 0);
    rbpdfRectangle(pdf, 1, 1, 9, 9, fmStroke);
    for (int again = 0; again < 2; ++again) {
      rbpdfEndPage(pdf);
      rbpdfEditPage(pdf, 1);
    }
  }
  const std::string dashed = "q\n[3 2]0 d\n0 G\n1 w\n1 1 9 9 re\ns\nQ\n";
  // Four reopenings leave two pairs of q and Q, one for each drawing. The second drawing writes
  // dash, colour and width again, as the Q of the first has ended them.
  EXPECT_EQ(Operators(), dashed + dashed);
}

TEST(EncloseFrom, LeavesOutWhatIsEnclosedAlready) {
  // A balanced start is left alone and the q goes before the first operator outside it. A surplus
  // Q gets a q of its own in front, a missing Q is added at the end. Content that breaks off has
  // its strings, arrays, dictionaries, text and paths closed, from the inside out; an image
  // without an end is dropped. After a final backslash comes a line break, or it would escape the
  // closing bracket.
  const struct {
    std::string before, after;
  } cases[] = {
      {"1 w", "q\n1 w\nQ\n"},
      {"q 1 w Q\nq q Q Q\n", "q 1 w Q\nq q Q Q\n"},
      {"q 1 w Q 2 w q Q\n", "q 1 w Q q\n2 w q Q\nQ\n"},
      {"q Q\nQ 1 w", "q Q\nq\nq\nQ 1 w\nQ\n"},
      {"q Q\nq 1 w", "q Q\nq\nq 1 w\nQ\nQ\n"},
      {"q /A BMC Q\nEMC\n", "q\nq /A BMC Q\nEMC\nQ\n"},
      {"q Q", "q\nq Q\nQ\n"},  // the next operator would stick to it
      // Cut off.
      {"BT (a(b\\", "q\nBT (a(b\\\n))\nET\nQ\n"},
      {"[<41>-5<4", "q\n[<41>-5<4\n>]\nQ\n"},
      {"/P<</A[(b)", "q\n/P<</A[(b)\n]>>\nQ\n"},
      {"1 w BI/W 9 ID abc", "q\n1 w \nQ\n"},
      {"BI/W 1 ID aEI 0 0 m", "q\nBI/W 1 ID aEI 0 0 m\nn\nQ\n"},
      {"BI/W 1 ID a EI q BI/W 1 ID bEI q BI/W 1 ID cEI",
       "q\nBI/W 1 ID a EI q BI/W 1 ID bEI q BI/W 1 ID cEI\nQ\nQ\nQ\n"},
  };
  for (const auto& [before, after] : cases) {
    DEDIRO::CStream content(64);
    content.Write(before);
    EXPECT_EQ(Vidudi::encloseFrom(content, 0), 0);
    EXPECT_EQ(std::string(content.Contents().begin(), content.Contents().end()), after);
  }
}

// Each data holds an "EI" by chance or ends without white space, and another image follows.
TEST(EncloseFrom, KnowsWhereTheDataOfAnImageEnds) {
  using namespace std::string_literals;
  // The suffix s keeps the zero bytes, at which a plain literal would end. Some literals are split
  // before "EI", since the E would otherwise count as a further digit of the hexadecimal escape.
  const std::string images[] = {
      "BI/W 9/H 1/BPC 8/CS/G ID a EI Q bcEI",
      "BI/Width 3/Height 1/BitsPerComponent 8/ColorSpace/DeviceRGB ID a EI Q bc EI",
      "BI/W 9/H 1/BPC 8/CS[/I/RGB 1<ffffff000000>] ID a EI Q bcEI",
      "BI/W 4/H 1/BPC 8/CS/Own ID a EI Q bcdefEI",
      "BI/IM true/W 8/H 9/D[1 0] ID a EI Q bcEI",
      "BI/W 2/H 2/BPC 8/CS/G ID ab\xFF\0EI"s,
      "BI/W 2/H 2/BPC 8/CS/G ID ab\xFF"
      "EI",  // a byte short
      "BI/W 9/H 1/BPC 8/F/A85 ID ab EI Q bc~>EI",
      "BI/W 9/H 1/BPC 8/F[/AHx] ID 6162>EI",
      "BI/W 9/H 1/BPC 8/F/RL ID \x08"
      "a EI Q bc\x80"
      "EI",
      "BI/W 2/H 1/BPC 8/F/Fl ID\r\n\x78\x9C\x4B\x64\x04\0\0\xC5\0\x63"
      "EI"s,
      "BI/W 1/H 1/BPC 8/F/DCT ID \xFF\xD8\xFF\xFE\0\x0A EI Q ab\xFF\xD9"
      "EI"s,
      "BI/W 8/H 1/F/CCF/DP<</K -1>> ID \x26\xA0\xFF"
      "EI",
  };
  // Without a filter the dictionary gives the length: 9 pixels of 8 bits are the 9 bytes "a EI Q
  // bc". With a filter the data must tell, as "~>" does for A85. The colour space Own is defined
  // elsewhere, so its number of components is not known here.
  for (const std::string& image : images) {
    // All this is enclosed already and must come back unchanged. If an image ended at the chance
    // "EI", the "Q" after it would count as an operator and upset the balance.
    const std::string enclosed = "q " + image + " Q q (EI) Tj BI/W 1/H 1/BPC 8 ID a EI Q\n";
    DEDIRO::CStream content(64);
    content.Write(enclosed);
    EXPECT_EQ(Vidudi::encloseFrom(content, 0), 0);
    EXPECT_EQ(std::string(content.Contents().begin(), content.Contents().end()), enclosed);
  }
}

TEST(ResourceNames, AreUniqueWithinADictionaryOfThePage) {
  using DEDIRO::ResourceKind;
  Vidudi::CPDFPage page, form(512, ResourceKind::Template), twin(512, ResourceKind::Template);
  Vidudi::CPDFPage other(512, ResourceKind::PostScript), nameless(512, ResourceKind::Template);
  // Three resources of two kinds ask for the same name, and the fourth has none.
  for (auto* resource : {&form, &twin, &other}) resource->SetResName("/X1");
  std::set<std::string> names;
  for (int round = 0; round < 2; ++round) {
    for (auto* resource : {&form, &twin, &other, &nameless}) {
      const std::string name = page.MakeResName(*resource);
      EXPECT_EQ(page.FindResourceByName(resource->GetResType(), name), resource);
      names.insert(name);
    }
  }
  // Eight calls give four names, so a resource keeps its name when it is asked for again.
  EXPECT_EQ(names.size(), 4);
  // The first to ask keeps the name it wished for; only the later ones get another.
  EXPECT_EQ(page.MakeResName(form), "/X1");
}

}  // namespace
