/*
 * Converts small metafiles, built record by record, into a PDF page and checks the operators
 * written or the colours seen. A Sheet holds the engine and the file: pictures are inserted while
 * its page is open, and it has to be closed before the file is read. One helper returns the whole
 * file as text to search, another renders the page and reduces it to four letters. Most tests are
 * tables that pair a picture with the text or letters expected of it; the others look at messages,
 * sizes and limits.
 */
#include <cmath>
#include <string>
#include <vector>

#include "gtest/gtest.h"
#include "metafile/metafile_builder.h"
#include "support/engine.h"
#include "support/pdf_check.h"

namespace Vidudi {
namespace {

using namespace emf_test;

// Red is in the lowest byte of a colour. The codes below say how source and destination are
// combined: copied, by AND or by OR.
constexpr int64_t kRed = 0x0000FF, kGreen = 0x00FF00, kBlue = 0xFF0000, kWhite = 0xFFFFFF;
constexpr int64_t kCopy = 0xCC0020, kAnd = 0x8800C6, kPaint = 0xEE0086;
enum RegionMode { kRgnAnd = 1, kRgnOr, kRgnXor, kRgnDiff, kRgnCopy };

bool has(const std::string& text, const std::string& part) { return text.find(part) != std::string::npos; }

// The search goes on one character behind the last match, so overlapping matches are counted too.
size_t countOf(const std::string& text, const std::string& part) {
  size_t count = 0;
  for (size_t at = text.find(part); at != std::string::npos; at = text.find(part, at + 1)) ++count;
  return count;
}

// A document with an open page of 100 by 100 points.
class Sheet {
 public:
  Sheet() {
    rbpdfCreateNewPDFWfile(pdf, path.c_str());
    // Without compression the operators stand readable in the file, which the searches for them
    // depend on.
    rbpdfSetCompressionLevel(pdf, clNone);
    rbpdfSetCompressionFilter(pdf, cfFlate);
    // One unit of the page is one pixel of the default picture, so with the default box
    // coordinates carry over apart from the direction of y.
    rbpdfSetPageWidth(pdf, 100);
    rbpdfSetPageHeight(pdf, 100);
    rbpdfAppend(pdf);
  }

  bool Insert(const Metafile& picture, double x = 0, double y = 0, double width = 100, double height = 100) {
    const std::string bytes = picture.Bytes();
    return rbpdfInsertMetafileEx(pdf, bytes.data(), bytes.size(), x, y, width, height);
  }
  // The whole file, with blanks for its line feeds.
  std::string Close() {
    // Fails the test when a message is waiting, so a test that expects messages has to take them
    // before it closes the sheet.
    rbpdfEndPage(pdf);
    EXPECT_TRUE(rbpdfCloseFile(pdf));
    EXPECT_EQ(pdf.TakeErrors(), "");
    std::string file = ReadFile(path);
    // The expected texts then run across the ends of lines. This changes the copy in memory and
    // not the file.
    std::replace(file.begin(), file.end(), '\n', ' ');
    return file;
  }

  Engine pdf;
  const std::string path = TestFile("metafile.pdf");
};

std::string converted(const Metafile& picture, uint32_t flags = mfDefault) {
  Sheet sheet;
  rbpdfSetMetaConvFlags(sheet.pdf, flags);
  EXPECT_TRUE(sheet.Insert(picture));
  return sheet.Close();
}

// The colours in the middles of the four quarters of the page, from the top left, as the letters of Red,
// Green, Blue, White, blacK.
std::string quarters(const Metafile& picture, int32_t orientation = 0) {
  // The orientation is set before the picture is inserted, as it has to be known when the patterns
  // are placed.
  Sheet sheet;
  rbpdfSetOrientationEx(sheet.pdf, orientation);
  EXPECT_TRUE(sheet.Insert(picture));
  sheet.Close();
  // At 72 dots per inch a pixel is a point, and without a name for the output the image comes on
  // the standard output.
  const std::string image = OutputOf("pdftoppm -r 72 " + sheet.path);
  constexpr std::string_view kHeader = "P6\n100 100\n255\n";
  // Anything but an image of this size, such as an error message, is returned itself and so
  // appears in the failed comparison.
  if (!image.starts_with(kHeader)) return image.substr(0, 200);
  std::string letters;
  // Pixel numbers in rows of 100: 25 * 100 + 25 = 2525 is the middle of the upper left quarter.
  // The order is upper left, upper right, lower left, lower right.
  for (const size_t pixel : {2525, 2575, 7525, 7575}) {
    // The top bit of a channel, so values from 128 count as on, moved to 1 for red, 2 for green
    // and 4 for blue. Pure blue gives 4 and the letter B, white 7 and W; other mixtures give a
    // question mark.
    const auto bit = [&](size_t i) {
      return static_cast<uint8_t>(image.at(kHeader.size() + 3 * pixel + i)) >> 7 << i;
    };
    letters += "KRG?B??W"[bit(0) | bit(1) | bit(2)];
  }
  return letters;
}

// Changes the picture it is given. With the null pen the rectangle has no outline that could
// disturb the colours.
Metafile& paintAll(Metafile& picture, int64_t color = kRed) {
  return picture.Brush(color).Add(kSelect, {kNullPen}).Add(kRectangle, {0, 0, 100, 100});
}

struct Case {
  const char* name;
  Metafile picture;
  std::string expected;
};

// The picture is 200 by 50 pixels and 40 wide, so the scale is 0.2, and the height of 0 is worked
// out as 10. Its left edge lands at 0.2 * 10 + 8 = 10. Its top at 20 lands at 44 - 4 = 40, which
// is 30 + 10 from below, or at 74 - 4 = 70, which is 30 from above.
TEST(Metafile, LandsUprightInItsBoxInBothCoordinateModes) {
  for (const auto& [coordinates, matrix] :
       {std::pair{pcBottomUp, "q 0.2 0 0 -0.2 8 44 cm Q"}, {pcTopDown, "q 0.2 0 0 -0.2 8 74 cm Q"}}) {
    Sheet sheet;
    rbpdfSetPageCoords(sheet.pdf, coordinates);
    sheet.Insert(Metafile({10, 20, 210, 70}, {0, 0, 5000, 1250}), 10, 30, 40, 0);
    EXPECT_PRED2(has, sheet.Close(), matrix);
  }
}

// A picture of 50 pixels on 100 points has the scale 2. With mfFullScale this goes into the
// coordinates and the line width instead of a matrix: (10, 20) becomes 20 60. Record 200 is
// unknown and must be skipped without harm to what follows.
TEST(Metafile, FlagsClipScaleAndComment) {
  Metafile picture(50, 50);
  picture.Add(kExcludeClip, {0, 0, 9, 9}).Add(200).Points(kPolyline, {0, 0, 10, 20});
  EXPECT_PRED2(has, converted(picture, mfClipView), "q 0 0 100 100 re W n 2 0 0 -2 0 100 cm");
  EXPECT_PRED2(has, converted(picture, mfClipRclBounds), "cm q 0 0 50 50 re W n");
  EXPECT_PRED2(has, converted(picture, mfFullScale), "2 w 0 100 m 20 60 l S Q");
  EXPECT_PRED2(has, converted(picture, mfDebug), "%ExcludeClipRect32 %Unknown record! %Polyline32");
}

TEST(Metafile, BoundsComeFromTheHeader) {
  const struct {
    uint32_t flags;
    Words drawn, frame, expected;
  } cases[] = {
      {mfDefault, {0, 0, 99, 51}, {0, 0, 2500, 1250}, {0, 0, 99, 51}},
      {mfDefault, {0, 0, 10, 10}, {0, 0, 2500, 1250}, {0, 0, 100, 50}},
      {mfDefault, {5, 0, 120, 10}, {0, 0, 2500, 1250}, {5, 0, 120, 50}},
      {mfDefault, {-4000, 0, -3990, 10}, {-100000, 0, -99000, 1250}, {-4000, 0, -3960, 50}},
      {mfDefault, {1, -60, 99, 2}, {0, 0, 2500, 1250}, {1, -60, 99, 2}},
      {mfDefault, {0, 0, -1, -1}, {2500, 0, 5000, 1250}, {100, 0, 200, 50}},
      {mfRclFrameEx, {5, 0, 120, 10}, {0, 0, 2500, 1250}, {0, 0, 100, 50}},
      {mfUseRclBounds, {1, 2, 3, 4}, {0, 0, 2500, 1250}, {1, 2, 3, 4}},
      {mfUseRclFrame, {1, 2, 3, 4}, {-254, 0, 2540, INT32_MAX}, {-10, 0, 100, 84546600}},
  };
  Engine pdf;
  for (const auto& one : cases) {
    const std::string header = Metafile(one.drawn, one.frame).Bytes();
    TIntRect r{};
    rbpdfSetMetaConvFlags(pdf, one.flags);
    // The header record is exactly 100 bytes long and is enough for this call.
    EXPECT_TRUE(rbpdfGetLogMetafileSizeEx(pdf, header.data(), 100, &r));
    EXPECT_EQ((Words{r.Left, r.Top, r.Right, r.Bottom}), one.expected);
  }
}

// Each call fails for a reason of its own, and the messages come in the order of the calls.
// Invalid settings are turned down as a whole, so the defaults of 4 and 2400 are still in force at
// the end.
TEST(Metafile, RefusesWhatIsNoneAndKeepsItsSettings) {
  Engine pdf;
  std::string bytes = Metafile().Bytes();
  TIntRect r;
  EXPECT_FALSE(rbpdfInsertMetafileEx(pdf, bytes.data(), bytes.size(), 0, 0, 0, 0));
  EXPECT_FALSE(rbpdfGetLogMetafileSizeEx(pdf, bytes.data(), 99, &r));
  // Changes the signature, which begins at byte 40.
  bytes[41] = 'W';
  EXPECT_FALSE(rbpdfGetLogMetafileSizeEx(pdf, bytes.data(), bytes.size(), &r));
  EXPECT_FALSE(rbpdfGetLogMetafileSize(pdf, "/nowhere.emf", &r));
  EXPECT_FALSE(rbpdfInsertMetafileFromHandle(pdf, 1, 0, 0, 0, 0));
  EXPECT_FALSE(rbpdfSetEMFPatternDistance(pdf, 1));
  EXPECT_FALSE(rbpdfSetWMFPixelPerInch(pdf, 3001));
  EXPECT_FALSE(rbpdfSetEMFFrameDPI(pdf, 0, 96));
  EXPECT_EQ(pdf.TakeErrors(),
            "InsertMetafileEx: No open page!\n"
            "GetLogMetafileSizeEx: Buffer length is shorter than expected!\n"
            "GetLogMetafileSizeEx: Unknown metafile format!\n"
            "GetLogMetafileSize: Cannot open file!\n"
            "InsertMetafileFromHandle: This function is supported under Windows only!\n"
            "SetEMFPatternDistance: Invalid value!\n"
            "SetWMFPixelPerInch: Invalid value!\n"
            "SetEMFFrameDPI: Invalid value!\n");
  EXPECT_EQ(rbpdfGetEMFPatternDistance(pdf), 4);
  EXPECT_EQ(rbpdfGetWMFPixelPerInch(pdf), 2400);
}

TEST(Metafile, RecordsBecomeOperators) {
  // Takes the picture by value, so the one passed in stays as it was. All the cases that use it
  // draw the same line from 0 0 to 10 20.
  const auto line = [](Metafile picture) { return picture.Points(kPolyline, {0, 0, 10, 20}); };
  // From 100 by 100 to 200 by 50 the factors are 2 and 0.5, so the line ends at 20 10. The
  // isotropic mode uses the smaller factor for both, 5 10, and mode 1 ignores the extents.
  const auto extents = [](int64_t mode) {
    return Metafile().Add(kMapMode, {mode}).Add(kWindowExt, {100, 100}).Add(kViewportExt, {200, 50});
  };
  // Mode 2 shifts before it doubles, (0 + 10) * 2 = 20; mode 3 shifts afterwards, 0 * 2 + 10 = 10.
  const auto doubled = Metafile().Add(kWorld, {real(2), 0, 0, real(2), 0, 0});
  const Words shift = {real(1), 0, 0, real(1), real(10), 0};
  // A pen two units wide, so the patterns are multiples of 2: the flat dashes are 6 and 2 long.
  // Its own dash lengths follow their count at the end.
  const auto widePen = [](int64_t style, const Words& dashes = {}) {
    return Metafile().Use(kExtPen,
                          Words{0, 0, 0, 0, 0x10000 | style, 2, 0, kRed, 0, std::ssize(dashes)} + dashes);
  };
  // The count 0x20000001 in the last case would wrap in 32 bits: times 8 bytes it gives 8, exactly
  // what the record holds, so the check needs more bits. In the arcs 4.477 is 10 - 5.523, the
  // control distance for a quarter circle of radius 10. Short points have x in the lower half of
  // the word. Selecting the deleted brush leaves the red one in place, and scaling a window by 1/0
  // is ignored. A restore further back than there are saves still brings the mode back.
  const Case cases[] = {
      {"anisotropic", line(extents(8)), "0 0 m 20 10 l"},
      {"isotropic", line(extents(7)), "0 0 m 5 10 l"},
      {"extents without a mode", line(extents(1)), "0 0 m 10 20 l"},
      {"metric", line(Metafile().Add(kMapMode, {2})), "0 0 m 4 -8 l"},
      {"division by 0", line(extents(8).Add(kScaleWindow, {1, 0, 1, 1})), "0 0 m 20 10 l"},
      {"left multiply", line(Metafile(doubled).Add(kModifyWorld, shift + Words{2})), "20 0 m 40 40 l"},
      {"right multiply", line(Metafile(doubled).Add(kModifyWorld, shift + Words{3})), "10 0 m 30 40 l"},
      {"small scale", line(Metafile().Add(kWorld, {real(0.005f), 0, 0, real(0.005f), 0, 0})), "0.05 0.1 l"},
      {"restore", line(extents(8).Add(kSaveDC).Add(kSaveDC).Add(kMapMode, {1}).Add(kRestoreDC, {-9})),
       "20 10 l"},
      {"runs", Metafile().Points(kPolyline, {0, 0, 10, 0, 20, 0, 20, 10, 20, 20}),
       "0 0 m 20 0 l 20 10 l 20 20 l S"},
      {"short points", Metafile().Add(kPolyline16, {0, 0, 0, 0, 2, 0x20001, 0xFFFFFFFE}), "1 2 m -2 -1 l S"},
      {"the position follows",
       Metafile().Add(kMoveTo, {1, 1}).Points(kPolylineTo, {2, 3, 4, 7}).Add(kLineTo, {9, 9}),
       "1 1 m 2 3 l 4 7 l S 4 7 m 9 9 l S"},
      {"curves", Metafile().Points(kPolyBezier, {0, 0, 0, 0, 1, 2, 3, 4, 5, 6, 7, 8, 7, 8, 9, 9}),
       "0 0 m 1 2 3 4 v 5 6 7 8 y S"},
      {"every polygon is closed",
       Metafile().Add(kPolyPolygon, {0, 0, 0, 0, 2, 6, 3, 3, 0, 0, 5, 1, 1, 5, 9, 9, 7, 8, 8, 6}),
       "0 0 m 5 1 l 1 5 l h 9 9 m 7 8 l 8 6 l b*"},
      {"draw", Metafile().Add(kPolyDraw, {0, 0, 0, 0, 3, 1, 1, 5, 2, 2, 5, 0x030206}),
       "1 1 m 5 2 l 2 5 l h S"},
      {"a shape in a path",
       Metafile().Add(kBeginPath).Points(kPolygon, {0, 0, 5, 1, 1, 5}).Add(kEndPath).Add(kStrokePath),
       "1 5 l h S"},
      {"every figure of a path is closed",
       Metafile()
           .Add(kBeginPath)
           .Points(kPolyline, {0, 0, 5, 1, 1, 5})
           .Points(kPolyline, {9, 9, 7, 8, 8, 6})
           .Add(kEndPath)
           .Add(kStrokeAndFillPath),
       "1 5 l h 9 9 m 7 8 l 8 6 l b*"},
      {"widened", line(Metafile().Add(kBeginPath)).Add(kEndPath).Add(kWidenPath).Add(kFillPath), "10 20 l S"},
      {"rectangle", Metafile().Add(kSelect, {kNullBrush}).Add(kMiterLimit, {4}).Add(kRectangle, {1, 2, 5, 9}),
       "0 J 0 j 1 w 4 M 1 2 4 7 re s"},
      {"quarter pie", Metafile().Add(kPie, {0, 0, 20, 21, 30, 10, 10, 0}),
       "10 10 m 20 10 l 20 4.477 15.523 0 10 0 c b*"},
      {"clockwise", Metafile().Add(kArcDirection, {2}).Add(kArc, {0, 0, 20, 21, 30, 10, 10, 30}),
       "20 10 m 20 15.523 15.523 20 10 20 c S"},
      {"corners fit the box", Metafile().Add(kRoundRect, {0, 0, 20, 20, 90, 90}),
       "20 10 m 20 4.477 15.523 0 10 0 c"},
      {"dots", line(Metafile().Use(kPen, {2, 1, 0, kRed})), "[1 3]0 d 1 0 0 RG"},
      {"wide pens are solid", line(Metafile().Use(kPen, {1, 3, 0, 0x1000007})),
       "[]0 d 0.75294 0.75294 0.75294 RG 1 J 1 j 3 w"},
      {"flat dashes", line(widePen(0x2201)), "[6 2]0 d 1 0 0 RG 0 J 0 j 2 w"},
      {"round dots", line(widePen(2)), "[0 4]0 d"},
      {"own dashes", line(widePen(7, {5, 1})), "[5 1]0 d"},
      {"dashes of nothing", line(widePen(7, {0, 0})), "[]0 d"},
      {"a deleted brush",
       Metafile()
           .Brush(kRed)
           .Add(kBrush, {2, 0, kBlue, 0})
           .Add(kDelete, {2})
           .Add(kSelect, {2})
           .Add(kEllipse, {0, 0, 9, 9}),
       "1 0 0 rg"},
      {"counts beyond the record",
       line(Metafile().Add(kPolyline, {0, 0, 0, 0, 0x20000001, 7, 7}).Add(kArc, {0})),
       "1 w 0 0 m 10 20 l S Q"},
  };
  for (const Case& one : cases) EXPECT_PRED2(has, converted(one.picture), one.expected) << one.name;
}

// Lines that continue each other share a path, which is stroked three times in all instead of 500
// times, and the pen is written once.
TEST(Metafile, WritesOnlyWhatChanges) {
  Metafile picture;
  picture.Add(kMoveTo, {0, 0});
  for (int64_t i = 1; i <= 500; ++i) picture.Add(kLineTo, {i, i % 7});
  const std::string content = converted(picture);
  EXPECT_EQ(countOf(content, " l S "), 3u);
  EXPECT_EQ(countOf(content, " w "), 1u);
}

// Red becomes 0 1 1 0 or the gray 54 / 255 = 0.21176. The hatched brush makes sure that colours
// within a pattern are converted as well.
TEST(Metafile, ColoursFollowTheFillColourSpace) {
  for (const auto& [space, expected] : {std::pair{csDeviceCMYK, "0 1 1 0 k"}, {csDeviceGray, "0.21176 g"}}) {
    Sheet sheet;
    Metafile picture;
    rbpdfSetColorSpace(sheet.pdf, space);
    sheet.Insert(
        paintAll(picture).Add(kBkColor, {kBlue}).Use(kBrush, {2, kGreen, 0}).Add(kEllipse, {0, 0, 9, 9}));
    const std::string file = sheet.Close();
    EXPECT_PRED2(has, file, expected);
    EXPECT_FALSE(has(file, " rg ") || has(file, " RG ")) << "in the hatching";
  }
}

// Mode 2 fills by winding number. An inner figure that runs like the outer rectangle is filled
// with it; turned the other way the two cancel out to 1 - 1 = 0 and leave a hole, which shows in
// the upper left quarter.
TEST(Metafile, DirectionsOfFiguresDecideWhatIsAHole) {
  const Words small = {0, 0, 50, 50};
  const std::pair<Type, Words> figures[] = {
      {kRectangle, small}, {kEllipse, small}, {kRoundRect, small + Words{9, 9}}};
  for (const auto& [type, words] : figures) {
    for (const auto& [direction, expected] : {std::pair{1, "RRRR"}, {2, "WRRR"}}) {
      Metafile picture;
      picture.Brush(kRed).Add(kFillMode, {2}).Add(kBeginPath).Add(kRectangle, {0, 0, 100, 100});
      picture.Add(kArcDirection, {direction}).Add(type, words).Add(kEndPath).Add(kFillPath);
      EXPECT_EQ(quarters(picture), expected) << type;
    }
  }
}

// A coordinate that is no number or a scale of 1e-11 can't be written as a matrix. The refusal
// comes before anything is on the page, so no cm is found.
TEST(Metafile, RefusesAPlaceThatCannotBeWritten) {
  Sheet sheet;
  EXPECT_FALSE(sheet.Insert(Metafile(), NAN, 0));
  EXPECT_FALSE(sheet.Insert(Metafile(), 0, 0, 1e-9, 50));
  EXPECT_EQ(countOf(sheet.pdf.TakeErrors(), "InsertMetafileEx"), 2u);
  EXPECT_FALSE(has(sheet.Close(), " cm "));
}

TEST(Metafile, Clips) {
  const Words left = {0, 0, 50, 100}, top = {0, 0, 100, 50}, right = {50, 0, 100, 100};
  const auto leftHalf = Metafile().Add(kIntersectClip, left);
  // Combines the left half with the rectangles. For the upper half, xor leaves the upper right and
  // the lower left quarter, and diff the lower left one.
  const auto with = [&](int64_t mode, const Words& rectangles) {
    return Metafile(leftHalf).ClipRegion(mode, rectangles);
  };
  Case cases[] = {
      {"and", with(kRgnAnd, top), "RWWW"},
      {"or", with(kRgnOr, top), "RRRW"},
      {"xor", with(kRgnXor, top), "WRRW"},
      {"diff", with(kRgnDiff, top), "WWRW"},
      {"open to the right and down", Metafile().Add(kIntersectClip, {50, 50, INT32_MAX, INT32_MAX}), "WWWR"},
      {"open on all sides", Metafile().Add(kIntersectClip, {INT32_MIN, -1, INT32_MAX, INT32_MAX}), "RRRR"},
      {"or after and", with(kRgnAnd, top).ClipRegion(kRgnOr, right), "RRWR"},
      {"apart", with(kRgnAnd, {60, 0, 100, 100}), "WWWW"},
      {"an empty rectangle among others", with(kRgnCopy, top + Words{5, 5, 5, 5}), "RRWW"},
      {"diff without a clip", Metafile().ClipRegion(kRgnDiff, top), "WWRR"},
      {"replaced after a save", Metafile(leftHalf).Add(kSaveDC).ClipRegion(kRgnCopy, right), "WRWR"},
      {"restored after removal",
       Metafile(leftHalf).Add(kSaveDC).Add(kClipRgn, {0, kRgnCopy}).Add(kRestoreDC, {-1}), "RWRW"},
      {"restored", Metafile(leftHalf).Add(kSaveDC).Add(kIntersectClip, top).Add(kRestoreDC, {-1}), "RWRW"},
      {"meta region", Metafile(leftHalf).Add(kMetaRgn).ClipRegion(kRgnCopy, top), "RWWW"},
      {"offset", Metafile(leftHalf).Add(kOffsetClip, {50, 0}), "WRWR"},
      {"ring",
       Metafile()
           .Add(kBeginPath)
           .Add(kRectangle, {0, 0, 100, 100})
           .Add(kEllipse, {0, 0, 50, 50})
           .Add(kEndPath)
           .Add(kClipPath, {kRgnCopy}),
       "WRRR"},
      {"text",
       Metafile()
           .Font(u"Arial", -100)
           .Add(kTextAlign, {24})
           .Add(kBeginPath)
           .Text(11, 55, u"I")
           .Add(kEndPath)
           .Add(kClipPath, {kRgnCopy}),
       "RWWW"},
  };
  for (Case& one : cases) EXPECT_EQ(quarters(paintAll(one.picture)), one.expected) << one.name;
}

// Two by two pixels, the lower row first: red, green over blue, black; and a mask that is black on the left.
const Words kPicture = {40, 2, 2, 0x200001, 0, 0, 0, 0, 0, 0, 0x0000FF, 0, 0xFF0000, 0x00FF00};
// White and clear below, red and green above, with an opacity each.
const Words kBlended = {40, 2, 2, 0x200001, 0, 0, 0, 0, 0, 0, 0xFFFFFFFF, 0, 0xFFFF0000, 0xFF00FF00};
// The first bit of a row is the left pixel: 0x40 has the bits 01, black and then white. Rows are
// filled up to four bytes.
const Words kMask = {40, 2, 2, 0x010001, 0, 0, 0, 0, 0, 0, 0, kWhite, 0x40, 0x40};
// The same mask with eight bits to the pixel; and the picture's first row in indexes of the default palette.
const Words kGrayMask = {40, 2, 2, 0x080001, 0, 0, 0, 0, 2, 0, 0, kWhite, 0x0100, 0x0100};
// Three entries in 8 bytes of table, so each takes two bytes instead of four. The lower row has
// the pixels 0 and 1, the upper one 2 and 0, which the test sees as blue and red over red and
// green.
const Words kIndexed = {40, 2, 2, 0x080001, 0, 0, 0, 0, 3, 0, 249 | 250 << 16, 252, 0x0100, 0x0002};
const Words kSame = {real(1), 0, 0, real(1), 0, 0};

// The four words that lead to a bitmap at this offset.
Words pointersTo(const Words& bitmap, int64_t at) {
  // The header has 40 bytes, and below 32 bits to the pixel a table of 8 bytes follows. For the
  // picture of 56 bytes at 80 this gives 80, 40, 120, 16: where header and pixels begin and how
  // long they are.
  const int64_t info = bitmap[3] >> 16 == 32 ? 40 : 48;
  return {at, info, at + info, 4 * std::ssize(bitmap) - info};
}
// The bitmap begins at 80, behind 8 bytes of type and size and 18 words. The source is x, y, width
// and height; a negative width mirrors.
Words stretched(const Words& bitmap, int64_t operation, const Words& source = {0, 0, 2, 2}) {
  return Words{0, 0, 0, 0, 0, 0} + source + pointersTo(bitmap, 80) + Words{0, operation, 100, 100} + bitmap;
}
// 25 words come before the bitmap, so it begins at 8 + 100 = 108. The operation is also the place
// for the transparent colour or the opacity, depending on the type of record.
Words blitted(const Words& bitmap, int64_t operation, const Words& size = {2, 2}) {
  return Words{0, 0, 0, 0, 0, 0, 100, 100, operation, 0, 0} + kSame + Words{0, 0} + pointersTo(bitmap, 108) +
         size + bitmap;
}

// A brush of 512 by 512 pixels, painting in one colour after the other.
Metafile paintedInColors(int64_t count) {
  const int64_t side = 512, rows = side * side / 8;
  // One bit to the pixel makes 512 * 512 / 8 = 32768 bytes. They are all zero, and the picture
  // carries them once.
  Words bitmap = {40, side, side, 0x010001, 0, 0, 0, 0, 0, 0, 0, kWhite};
  bitmap.resize(bitmap.size() + static_cast<size_t>(rows / 4));
  Metafile picture;
  picture.Use(kMonoBrush, Words{0, 32, 48, 80, rows} + bitmap);
  // A brush of one bit paints in the text colour, so each round asks for another pattern from the
  // same pixels.
  for (int64_t i = 0; i < count; ++i) picture.Add(kTextColor, {i}).Add(kRectangle, {0, 0, 50, 50});
  return picture;
}

// A colour costs 36 bytes of records but 32768 bytes of pixels if each pattern is stored by
// itself. That makes about 3 million bytes for 100 colours, which is allowed, and 65 million for
// 2000, which is not.
TEST(Metafile, StoresABrushInAsManyColorsAsTheSizeOfTheFileExplains) {
  Sheet sheet;
  EXPECT_TRUE(sheet.Insert(paintedInColors(100)));
  EXPECT_FALSE(sheet.Insert(paintedInColors(2000)));
  EXPECT_PRED2(has, sheet.pdf.TakeErrors(), "Out of memory!");
}

TEST(Metafile, AnEntangledClipCostsThePictureAndNotTheDocument) {
  Words star;
  // Jumps between the heights 0 and 30000 at scattered places, so that a large part of the 3000
  // edges cross each other.
  for (int64_t i = 0; i < 3000; ++i) star.insert(star.end(), {i * i * 7919 % 30011, i % 2 * 30000});
  Metafile picture;
  // The rectangle is needed first: combining the star with an existing clip is what calls for the
  // polygon clipper.
  picture.Add(kIntersectClip, {0, 0, 50, 50}).Add(kBeginPath).Points(kPolygon, star).Add(kEndPath);
  Sheet sheet;
  EXPECT_FALSE(sheet.Insert(picture.Add(kClipPath, {kRgnAnd})));
  EXPECT_NE(sheet.pdf.TakeErrors().find("Out of memory!"), std::string::npos);
  // The picture fails alone; the same page accepts another one afterwards.
  EXPECT_TRUE(sheet.Insert(Metafile()));
  sheet.Close();
}

TEST(Metafile, AClipThatComesBackTooOftenCostsThePictureAndNotTheDocument) {
  constexpr int64_t kParts = 1500;
  Words parts;
  // Squares in a diagonal row that touch at their corners only, so they can't be joined into
  // fewer.
  for (int64_t i = 0; i < kParts; ++i) parts = parts + Words{i, i, i + 1, i + 1};
  Metafile picture;
  picture.ClipRegion(kRgnCopy, parts);
  // Each round removes the clip and brings it back. Writing all of it each time would take 1500 *
  // 1500 = 2.25 million rectangles.
  for (int64_t i = 0; i < kParts; ++i)
    picture.Add(kSaveDC).Add(kClipRgn, {0, kRgnCopy}).Add(kRestoreDC, {-1});
  Sheet sheet;
  EXPECT_FALSE(sheet.Insert(picture));
  EXPECT_NE(sheet.pdf.TakeErrors(), "");
  sheet.Close();
}

// Inserting succeeds in all four cases; the question is whether there is a message. A picture
// without content is passed over silently. One that has nothing but a comment of this kind, or
// draws beyond its 100 pixels, gets the message.
TEST(Metafile, SaysWhenNothingCanBeSeen) {
  constexpr int64_t kPlusRecords = 0x2B464D45;
  const auto plus = Metafile().Add(kComment, {4, kPlusRecords});
  const std::pair<Metafile, bool> cases[] = {{Metafile(), true},
                                             {plus, false},
                                             {Metafile(plus).Add(kRectangle, {0, 0, 9, 9}), true},
                                             {Metafile().Add(kRectangle, {200, 0, 300, 9}), false}};
  for (const auto& [picture, isSilent] : cases) {
    Sheet sheet;
    EXPECT_TRUE(sheet.Insert(picture));
    EXPECT_EQ(sheet.pdf.TakeErrors(),
              isSilent ? "" : "InsertMetafileEx: Nothing can be seen of the metafile!\n");
  }
}

TEST(Metafile, PlacesBitmapsAndPaintsRegions) {
  Metafile onBlue;
  paintAll(onBlue, kBlue);
  const Words noBitmap = kSame + Words{0, 0, 0, 0, 0, 0};
  // A mask and the picture after it are shown as one masked picture. With AND first, the picture
  // appears where the mask is black, on the left; with OR first, where it is white. The colour set
  // between the two must not separate them. An opacity of 0x40 is a quarter, so blue still
  // prevails. The turned picture gets its upper left corner at 100 0, so red is on the upper
  // right. The last frame goes around the inner corner at 30 70, which is why the pixel at 25 75
  // is black although no edge runs straight past it.
  const Case cases[] = {
      {"upright", Metafile().Add(kStretchDIBits, stretched(kPicture, kCopy)), "RGBK"},
      {"the lower row", Metafile().Add(kStretchDIBits, stretched(kPicture, kCopy, {0, 0, 2, 1})), "BKBK"},
      {"the upper row", Metafile().Add(kStretchBlt, blitted(kPicture, kCopy, {2, 1})), "RGRG"},
      {"mirrored", Metafile().Add(kStretchDIBits, stretched(kPicture, kCopy, {2, 0, -2, 2})), "GRKB"},
      {"one bit", Metafile(onBlue).Add(kStretchDIBits, stretched(kMask, kCopy)), "KWKW"},
      {"stencil", Metafile(onBlue).Add(kStretchDIBits, stretched(kMask, kAnd)), "KBKB"},
      {"transparent colour", Metafile(onBlue).Add(kTransparentBlt, blitted(kPicture, kGreen)), "RBBK"},
      {"mask, then picture",
       Metafile()
           .Add(kStretchBlt, blitted(kMask, kAnd))
           .Add(kTextColor, {0})
           .Add(kStretchBlt, blitted(kPicture, kPaint)),
       "RWBW"},
      {"inverse mask, then picture",
       Metafile()
           .Add(kStretchDIBits, stretched(kMask, kPaint))
           .Add(kStretchDIBits, stretched(kPicture, kAnd)),
       "WGWK"},
      {"gray mask, then picture",
       Metafile(onBlue)
           .Add(kStretchDIBits, stretched(kGrayMask, kPaint))
           .Add(kStretchDIBits, stretched(kPicture, kAnd)),
       "BGBK"},
      {"inverse gray mask, then picture",
       Metafile(onBlue)
           .Add(kStretchDIBits, stretched(kGrayMask, kAnd))
           .Add(kStretchDIBits, stretched(kPicture, kPaint)),
       "RBBB"},
      {"one opacity for all", Metafile(onBlue).Add(kAlphaBlend, blitted(kPicture, 0x400000)), "BBBB"},
      {"an opacity for each pixel", Metafile(onBlue).Add(kAlphaBlend, blitted(kBlended, 0x1FF0000)), "RGWB"},
      {"indexes", Metafile().Add(kStretchDIBits, stretched(kIndexed, kCopy)), "BRRG"},
      {"masked",
       Metafile()
           .Add(kWorld, {real(50), 0, 0, real(50), 0, 0})
           .Add(kMaskBlt, Words{0, 0, 0, 0, 0, 0, 2, 2, 0xAACC0020, 0, 0} + kSame + Words{0, 0} +
                              pointersTo(kPicture, 128) + Words{0, 0, 0} + pointersTo(kMask, 184) + kPicture +
                              kMask),
       "WGWK"},
      {"turned",
       Metafile().Add(kPlgBlt, Words{0, 0, 0, 0, 100, 0, 100, 100, 0, 0, 0, 0, 2, 2} + kSame + Words{0, 0} +
                                   pointersTo(kPicture, 140) + Words(7) + kPicture),
       "BRKG"},
      {"blackness",
       Metafile()
           .Add(kSelect, {kNullBrush})
           .Add(kBitBlt, Words{0, 0, 0, 0, 0, 0, 50, 50, 0x42, 0, 0} + noBitmap),
       "KWWW"},
      {"region", Metafile().Add(kFillRgn, Words{0, 0, 0, 0, 48, kStock + 4} + region({50, 50, 100, 100})),
       "WWWK"},
      {"frame",
       Metafile().Add(kFrameRgn, Words{0, 0, 0, 0, 48, kStock + 4, 10, 10} + region({20, 20, 120, 120})),
       "KKKW"},
      {"frame around a corner",
       Metafile().Add(kFrameRgn,
                      Words{0, 0, 0, 0, 64, kStock + 4, 10, 10} + region({0, 0, 30, 70, 0, 70, 100, 100})),
       "KWKK"},
      {"gradient",
       Metafile().Add(kGradient, {0, 0, 0, 0, 2, 1, 0, 0, 0, 0xFF00, 0, 100, 100, 0, 0xFF00, 0, 1}), "RBRB"},
  };
  for (const Case& one : cases) EXPECT_EQ(quarters(one.picture), one.expected) << one.name;
}

// The brush is one tile as large as the picture, so a pattern that didn't follow the turned page
// would show its colours in other quarters.
TEST(Metafile, BrushesTurnWithThePage) {
  Metafile picture(2, 2);
  picture.Use(kPatternBrush, Words{0} + pointersTo(kPicture, 32) + kPicture);
  picture.Add(kSelect, {kNullPen}).Add(kRectangle, {0, 0, 2, 2});
  for (const int32_t orientation : {0, 90, 180, 270})
    EXPECT_EQ(quarters(picture, orientation), "RGBK") << orientation;
}

// As office programs cut a gradient out of its box: XOR, the shape in black, XOR.
TEST(Metafile, ShowsWhatWasCutOutByMixing) {
  enum Mode { kXor = 7, kPlain = 13 };
  // Paints red above and green below by XOR and then goes back to plain painting.
  const auto bands = [](Metafile& picture, bool setsModeTwice) {
    picture.Add(kMixing, {kXor}).Brush(kRed).Add(kRectangle, {0, 0, 100, 50});
    picture.Brush(kGreen).Add(kRectangle, {0, 50, 100, 100});
    if (setsModeTwice) picture.Add(kMixing, {kXor});
    picture.Add(kMixing, {kPlain});
  };
  // Outside the shape the second pass cancels the first and white returns; inside it the bands
  // fall on black and appear in their own colours. The blue rectangle at the end shows that
  // painting goes on normally. With a blue shape the pattern isn't recognized and the bands stay
  // whole.
  const auto cut = [&](int64_t shape, bool setsModeTwice = false) {
    Metafile picture;
    bands(picture.Add(kSelect, {kNullPen}), setsModeTwice);
    bands(picture.Brush(shape).Points(kPolygon, {0, 0, 50, 0, 50, 100, 0, 100}), setsModeTwice);
    return picture.Brush(kBlue).Add(kRectangle, {50, 50, 100, 100});
  };
  EXPECT_EQ(quarters(cut(0)), "RWGB");
  EXPECT_EQ(quarters(cut(0, true)), "RWGB") << "the mode is set again before it changes";
  EXPECT_EQ(quarters(cut(kBlue)), "RRGB") << "no cut-out";
  // The mode changes but nothing is painted in between, so the black shape is no part of a cut-out
  // and has to stay.
  Metafile unmixed;
  unmixed.Add(kSelect, {kNullPen}).Add(kMixing, {kXor}).Add(kMixing, {kPlain});
  unmixed.Brush(0).Add(kRectangle, {0, 0, 50, 100}).Add(kMixing, {kXor});
  EXPECT_EQ(quarters(unmixed), "KWKW") << "nothing was mixed";
}

// Each kind of brush is drawn once and the picture is inserted twice, yet the counts stay at
// three.
TEST(Metafile, StoresBitmapsAndPatternsOnce) {
  Metafile picture;
  picture.Add(kStretchDIBits, stretched(kPicture, kCopy));
  picture.Use(kPatternBrush, Words{0} + pointersTo(kPicture, 32) + kPicture).Add(kRectangle, {0, 0, 30, 30});
  picture.Use(kMonoBrush, Words{0} + pointersTo(kMask, 32) + kMask).Add(kRectangle, {30, 0, 60, 30});
  picture.Use(kBrush, {2, kRed, 5})
      .Add(kRectangle, {60, 0, 90, 30})
      .Add(kBkMode, {1})
      .Add(kEllipse, {0, 50, 40, 90});
  Sheet sheet;
  sheet.Insert(picture);
  // With a scale of 4, a box of 25 covers the same 100 points as the first one, so the patterns
  // fit both pictures.
  rbpdfScaleCoords(sheet.pdf, 4, 4);
  sheet.Insert(picture, 0, 0, 25, 25);
  const std::string file = sheet.Close();
  EXPECT_EQ(countOf(file, "/Subtype/Image"), 3u);
  EXPECT_EQ(countOf(file, "/PatternType"), 3u);
  EXPECT_TRUE(IsValidPdf(sheet.path));
  EXPECT_FALSE(has(converted(picture, mfNoImages | mfNoStdPatterns | mfNoBmpPatterns), "/Type/XObject"));
}

TEST(Metafile, Text) {
  const auto courier = Metafile().Add(kBkMode, {1}).Add(kTextAlign, {24}).Font(u"Courier New", -10);
  // Hands out a fresh copy, as the builder's calls change the picture they are made on.
  const auto in = [&] { return courier; };
  const auto upwards = in().Add(kMapMode, {8}).Add(kWindowExt, {100, -100});
  // A letter is 6 wide at this size. An advance of 8 adds 2, written as -200 thousandths of 10;
  // with letters narrowed to half, the same 2 take -400. Two centred letters begin at 50 - 6 = 44,
  // and text that moves the position on goes from 5 to 17. Three letters are 18 wide and need a
  // clip at 10, while one fits without. Where y grows upwards the letters must not be turned over.
  // Small text packs a character in a byte: 0x6968 is "hi".
  const Case cases[] = {
      {"one text object", in().Text(1, 2, u"a").Text(3, 4, u"b"),
       "10 Tf 1 0 0 -1 1 2 Tm [(a)]TJ 1 0 0 -1 3 4 Tm [(b)]TJ ET"},
      {"advances", in().Text(0, 0, u"abc", {6, 8, 6}), "[(ab)-200(c)]TJ"},
      {"pairs", in().Text(0, 0, u"abc", {6, 0, 8, 0, 6, 0}), "[(ab)-200(c)]TJ"},
      {"advances of narrow letters",
       in().Use(kFont, Words{-10, 3, 0, 0, 400, 0, 0} + utf16(u"Courier New", 32)).Text(0, 0, u"ab", {5, 5}),
       "[(a)-400(b)]TJ"},
      {"advances that contradict the width of the font",
       in().Use(kFont, Words{-10, 3, 0, 0, 400, 0, 0} + utf16(u"Courier New", 32)).Text(0, 0, u"ab", {6, 6}),
       "[(ab)]TJ"},
      {"centred", in().Add(kTextAlign, {30}).Text(50, 9, u"ab"), "44 9 Tm"},
      {"goes on", in().Add(kTextAlign, {25}).Add(kMoveTo, {5, 9}).Text(0, 0, u"ab").Text(0, 0, u"c"),
       "17 9 Tm [(c)"},
      {"turned", in().Font(u"Courier New", -10, 900).Text(5, 9, u"a"), "0 -1 -1 0 5 9 Tm"},
      {"upright where y grows upwards", Metafile(upwards).Text(5, -9, u"a"), "1 0 0 -1 5 9 Tm"},
      {"upright in a flipped world",
       in().Add(kWorld, {real(1), 0, 0, real(-1), 0, 0})
           .Add(kSmallText, {5, -9, 1, 0x300, 1, real(25), real(-25), 'a'}),
       "1 0 0 -1 5 9 Tm"},
      {"size from the bounds", in().Font(u"Courier New", 0).Text(0, 0, u"a"), "17.5 Tf"},
      {"no name", in().Font(u"", 20).Text(0, 0, u"a"), "16.8 Tf"},
      {"underlined blank", in().Font(u"Courier New", -10, 0, 0x100).Text(0, 9, u" ", {8}), "0 10 m 8 10 l S"},
      {"background", in().Add(kBkColor, {kRed}).Text(0, 0, u"", {}, 2, {1, 2, 5, 9}),
       "1 0 0 rg 1 2 4 7 re f"},
      {"cut", in().Text(0, 9, u"abc", {}, 4, {0, 0, 10, 20}), "q 0 0 10 20 re W n BT"},
      {"fits", in().Text(0, 9, u"a", {}, 4, {0, 0, 10, 20}), "cm BT"},
      {"small", in().Add(kSmallText, {1, 2, 2, 0x300, 2, 0, 0, 0x6968}), "1 2 Tm [(hi)]TJ"},
      {"outlined", in().Add(kBeginPath).Text(0, 9, u"a").Add(kEndPath).Add(kStrokePath), "1 w 1 Tr"},
      {"symbols", in().Font(u"Symbol", -10, 0, 0x2000000).Text(0, 9, u"\xF061\x00B7"), "[(a\xB7)]TJ"},
  };
  for (const Case& one : cases) EXPECT_PRED2(has, converted(one.picture), one.expected) << one.name;
  // With mfNoText there must not even be an empty text object.
  EXPECT_FALSE(has(converted(in().Text(0, 9, u"a"), mfNoText), "BT"));
}

// The codes of the symbol font are translated to the characters they show, so the text can still
// be found. The missing font is reported once for both insertions.
TEST(Metafile, TicksStayTicksWithoutWingdings) {
  Sheet sheet;
  const auto picture = Metafile().Font(u"Wingdings", -10, 0, 0x2000000).Text(0, 9, u"\xF0FC\xF0FB\xF0D8");
  for (int i = 0; i < 2; ++i) EXPECT_TRUE(sheet.Insert(picture));
  EXPECT_EQ(sheet.pdf.TakeErrors(), "InsertMetafileEx: Font \"Wingdings\" not found!\n");
  sheet.Close();
  EXPECT_PRED2(has, TextOf(sheet.path), "✔✘➢");
}

// Needs the fonts in these two directories. Arial is replaced by one that has the letters, and all
// three texts have to be found again when the file is read.
TEST(Metafile, TextOfOtherScriptsFindsAFont) {
  Sheet sheet;
  rbpdfAddFontSearchPath(sheet.pdf, "/usr/share/fonts/truetype/liberation", false);
  rbpdfAddFontSearchPath(sheet.pdf, "/usr/share/fonts/truetype/dejavu", false);
  Metafile picture;
  picture.Font(u"Arial", -10).Text(5, 5, u"Größe").Text(5, 30, u"Размер");
  sheet.Insert(picture.Font(u"Liberation Sans", -10).Text(5, 60, u"✓"));
  EXPECT_PRED2(has, sheet.Close(), "LiberationSans");
  EXPECT_PRED2(has, TextOf(sheet.path), "✓");
  EXPECT_TRUE(IsValidPdf(sheet.path));
  EXPECT_PRED2(has, TextOf(sheet.path), "Größe");
  EXPECT_PRED2(has, TextOf(sheet.path), "Размер");
}

// The font name holds a percent sign and parts of a path. It has to come back unchanged in the
// message and must not be taken as a format, and the second insertion gives no second message.
TEST(Metafile, LeavesTheCallersFontAloneAndWarnsOnceOfAFontFile) {
  Sheet sheet;
  rbpdfSetFontA(sheet.pdf, "Helvetica", fsUnderlined, 7, false, cp1252);
  const double width = rbpdfGetTextWidthA(sheet.pdf, "abc", 3);
  const auto picture = Metafile().Font(u"../%s.ttf", -30).Text(0, 0, u"a");
  EXPECT_TRUE(sheet.Insert(picture));
  EXPECT_TRUE(sheet.Insert(picture));
  EXPECT_EQ(sheet.pdf.TakeErrors(), "InsertMetafileEx: Required font: \"../%s.ttf\" not found!\n");
  // The width depends on font and size, so it shows that the caller's font is active again.
  EXPECT_EQ(rbpdfGetTextWidthA(sheet.pdf, "abc", 3), width);
}

TEST(Metafile, NonsenseGivesAValidPage) {
  // Neither the bounds nor the frame have any extent, so a size can't be taken from them by
  // division.
  Metafile picture({5, 5, 5, 5}, {0, 0, 0, 0});
  picture.Add(kAngleArc, {0, 0, 9, real(1e30f), real(-1e9f)}).Add(kPie, {0, 0, 20, 21, 10, 10, 10, 10});
  picture.Add(kCloseFigure).Add(kFillPath).Add(kRestoreDC, {-1});
  // The smallest integer has no positive counterpart in 32 bits, so turning the height round needs
  // care.
  picture.Font(u"Arial", INT32_MIN).Text(0, 9, u"a").Font(u"Arial", -10);
  picture.Use(kExtPen, {0, 0, 0, 0, 0x10007, 1, 0, 0, 0, 2, 10, -2}).Add(kEllipse, {1, 1, 9, 9});
  for (int i = 0; i < 40; ++i) picture.Add(kIntersectClip, {0, 0, 100 - i, 100});
  // Twelve factors of 1e30 make 1e360, more than a double can hold, so the later rounds draw with
  // a matrix that isn't finite. Figures, text and bitmaps then have to be left out or limited, as
  // the page must still be valid.
  for (int i = 0; i < 12; ++i) {
    picture.Add(kModifyWorld, {real(1e30f), 0, 0, real(1e30f), 0, 0, 2})
        .Add(kEllipse, {1, 1, 9, 9})
        .Text(1, 1, u"a");
    picture.Add(kStretchDIBits, stretched(kPicture, kCopy));
  }
  Sheet sheet;
  EXPECT_TRUE(sheet.Insert(picture));
  sheet.Close();
  EXPECT_TRUE(IsValidPdf(sheet.path));
}

}  // namespace
}  // namespace Vidudi
