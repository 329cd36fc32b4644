// Where the caller's points land on the page.
#include "drawn_page.h"

namespace {

// Moves, scales, skews, turns or crops the coordinate system and checks where the caller's points
// end up. Each Case prepares the canvas, then one test body draws the same short line and compares
// the operators written for it. TurnedPage instead closes the file, has it rendered and looks at
// the colours of single points in the picture.
struct Case {
  const char* name;
  void (*prepare)(IPDF*);
  const char* line;  // from (0, 0) to (10, 5)
  int32_t modeAfter = pcBottomUp;
};

void crop(IPDF* pdf) {
  rbpdfSetBBox(pdf, pbCropBox, 10, 20, 150, 180);
  rbpdfSetUseVisibleCoords(pdf, true);
}

const Case kCases[] = {
    {"Translated", [](IPDF* pdf) { rbpdfTranslateCoords(pdf, 30, 40); }, "30 40 m\n40 45 l"},
    {"ScaledWithTheOrigin",
     [](IPDF* pdf) {
       rbpdfTranslateCoords(pdf, 30, 40);
       // The scale also multiplies the earlier shift: x runs from 2 * (0 + 30) = 60 to 2 * (10 +
       // 30) = 80, and y ends at 3 * (5 + 40) = 135.
       rbpdfScaleCoords(pdf, 2, 3);
     },
     "60 120 m\n80 135 l"},
    {"Skewed", [](IPDF* pdf) { rbpdfSkewCoords(pdf, 45, 0, 1, 2); }, "1 2 m\n11 17 l"},
    {"RotatedFromTopDown",
     [](IPDF* pdf) {
       rbpdfSetPageCoords(pdf, pcTopDown);
       // The centre lies at 200 - 30 = 170 from the bottom. The rotation ends top-down mode, so
       // the line goes up to 170 + 10 = 180.
       rbpdfRotateCoords(pdf, 90, 100, 30);
     },
     "100 170 m\n95 180 l"},
    {"RotatedInRealTopDown",
     [](IPDF* pdf) {
       rbpdfSetGStateFlags(pdf, gfRealTopDownCoords, false);
       rbpdfSetPageCoords(pdf, pcTopDown);
       // With the flag set, y keeps counting downwards: the line ends at 170 - 10 = 160 and the
       // mode survives.
       rbpdfRotateCoords(pdf, 90, 100, 30);
     },
     "100 170 m\n95 160 l", pcTopDown},
    {"MatricesAddUp",
     [](IPDF* pdf) {
       const Vidudi::TPDFMatrix twice = {2, 0, 0, 2, 1, 0};
       rbpdfSetMatrix(pdf, &twice);
       // The second matrix works on top of the first: 2 * (2 * 10 + 1) + 1 = 43.
       rbpdfSetMatrix(pdf, &twice);
     },
     "3 0 m\n43 20 l"},
    {"Restored",
     [](IPDF* pdf) {
       rbpdfSaveGraphicState(pdf);
       rbpdfTranslateCoords(pdf, 30, 40);
       rbpdfRestoreGraphicState(pdf);
     },
     "0 0 m\n10 5 l"},
    {"VisibleTopDown",
     [](IPDF* pdf) {
       crop(pdf);
       rbpdfSetPageCoords(pdf, pcTopDown);
     },
     "10 180 m\n20 175 l", pcTopDown},
    {"TheCropBoxCountsOnce",
     [](IPDF* pdf) {
       crop(pdf);
       rbpdfTranslateCoords(pdf, 50, 50);
       // 10 + 50 + 50 = 110. Adding the crop box with each call would give 120.
       rbpdfTranslateCoords(pdf, 50, 50);
     },
     "110 120 m\n120 125 l"},
    {"RefusedChangesDoNothing",
     [](IPDF* pdf) {
       EXPECT_FALSE(rbpdfScaleCoords(pdf, 0, 1));
       EXPECT_FALSE(rbpdfSkewCoords(pdf, -90, 10, 0, 0));
       EXPECT_FALSE(rbpdfSetMatrix(pdf, nullptr));
     },
     "0 0 m\n10 5 l"},
};

class Coordinates : public DrawnPage, public testing::WithParamInterface<Case> {};
TEST_P(Coordinates, LeadToThePage) {
  GetParam().prepare(pdf);
  rbpdfMoveTo(pdf, 0, 0);
  rbpdfLineTo(pdf, 10, 5);
  rbpdfStrokePath(pdf);
  // The leading "w\n" lets no operator slip in between the line width and the path.
  EXPECT_TRUE(Operators().ends_with(std::string("w\n") + GetParam().line + "\nS\n")) << Operators();
  EXPECT_EQ(rbpdfGetPageCoords(pdf), GetParam().modeAfter);
}
INSTANTIATE_TEST_SUITE_P(All, Coordinates, testing::ValuesIn(kCases),
                         [](const auto& info) { return info.param.name; });

class TurnedPage : public DrawnPage, public testing::WithParamInterface<int32_t> {};
TEST_P(TurnedPage, IsDrawnAsItIsSeen) {
  // In C++ -90 % 180 is -90, which counts as true, so quarter turns in both directions swap the
  // sides of the 140 by 160 crop box.
  const int width = GetParam() % 180 ? 160 : 140, height = 300 - width;
  rbpdfSetBBox(pdf, pbCropBox, 10, 20, 150, 180);
  rbpdfSetPageCoords(pdf, pcTopDown);
  ASSERT_TRUE(rbpdfSetOrientationEx(pdf, GetParam()));
  EXPECT_EQ(rbpdfGetPageWidth(pdf), width);
  Fill(kRed, 0, 0, 30, 5);
  Close();
  // Shows counts y from the bottom: height - 2 lies within the 5 units at the top edge, height - 8
  // below them.
  EXPECT_TRUE(Shows(kRed, 1, height - 2));
  EXPECT_TRUE(Shows(kRed, 28, height - 4));
  EXPECT_TRUE(Shows(kWhite, 32, height - 2));
  EXPECT_TRUE(Shows(kWhite, 1, height - 8));
}

// The last orientation counts, and the crop box is told as the page is seen.
TEST_P(TurnedPage, MayBeTurnedAgainAndCroppedThen) {
  rbpdfSetPageHeight(pdf, 300);
  rbpdfSaveGraphicState(pdf);
  for (const int angle : {90, 0, GetParam(), GetParam()}) ASSERT_TRUE(rbpdfSetOrientationEx(pdf, angle));
  // The orientation has to outlive this restore.
  rbpdfRestoreGraphicState(pdf);
  const double width = rbpdfGetPageWidth(pdf);
  EXPECT_EQ(width, GetParam() % 180 ? 300 : 200);
  Fill(kGreen, 20, 30, 10, 10);
  rbpdfSetBBox(pdf, pbCropBox, 20, 30, width - 5, 190);
  Fill(kRed, 30, 0, 30, 5);
  Close();
  EXPECT_TRUE(Shows(kGreen, 1, 1));
  // Drawing now starts at the corner of the crop box, so red covers x from 30 to 60.
  EXPECT_TRUE(Shows(kRed, 58, 2));
  EXPECT_TRUE(Shows(kWhite, 62, 2));
}
INSTANTIATE_TEST_SUITE_P(All, TurnedPage, testing::Values(90, 180, -90));

}  // namespace
