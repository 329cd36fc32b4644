// Pictures that come again: when one image serves several places, and when it must not.
#include <fstream>
#include <set>

#include "content/image_support.h"
#include "document/image_list.h"
#include "drawn_page.h"

namespace {

// Inserts the same pictures repeatedly and checks which insertions give an old handle, which give
// a new one, and what of them is stored and shown. The fixture makes pictures of one pixel and
// counts the objects of the finished file, so handles are compared while the document is open and
// objects and colours after Close. The tests without the fixture look at what a picture or a file
// is recognised by. The last ones check which colour is left out of a picture as transparent.
class PlacedImages : public DrawnPage {
 protected:
  // One colour, blue first as a bitmap has it.
  int32_t Insert(uint32_t color, double x, double side) {
    // The fourth byte is padding: the rows of a bitmap fill multiples of four bytes, and one pixel
    // of 24 bits takes three.
    const uint8_t pixel[] = {static_cast<uint8_t>(color >> 16), static_cast<uint8_t>(color >> 8),
                             static_cast<uint8_t>(color), 0};
    return rbpdfInsertRawImage(pdf, pixel, sizeof pixel, 24, 0, 1, 1, x, 0, side, side);
  }
  int Count(const std::string& kind) {
    const std::string objects = Objects();
    int count = 0;
    // Stepping on by one keeps the search from finding the same place again.
    for (size_t at = 0; (at = objects.find("/Subtype/" + kind, at)) != std::string::npos; ++at) ++count;
    return count;
  }
};

TEST_F(PlacedImages, ShareTheirPixelsButNotTheirLayer) {
  const int32_t visible = Insert(kRed, 0, 40), hidden = Insert(kRed, 50, 45);
  const int32_t layer = rbpdfCreateOCGA(pdf, "Off", true, false, oiView);
  EXPECT_TRUE(rbpdfAddObjectToLayer(pdf, layer, ooImage, hidden));
  rbpdfPlaceImage(pdf, hidden, 100, 100, 40, 40);
  // Pixels and size equal those of the first picture, yet the handle must be new. The layer is
  // given by handle afterwards, so a shared one would hide the first picture too.
  const int32_t later = Insert(kRed, 60, 40);
  EXPECT_NE(later, visible);
  EXPECT_TRUE(rbpdfAddObjectToLayer(pdf, layer, ooImage, later));
  const int32_t again = Insert(kRed, 110, 45);
  EXPECT_NE(again, hidden);
  EXPECT_TRUE(rbpdfAddObjectToLayer(pdf, rbpdfCreateOCGA(pdf, "On", true, true, oiView), ooImage, again));
  Close();
  // Four insertions and one more placement store their pixels once.
  EXPECT_EQ(Count("Image"), 1);
  EXPECT_EQ(Count("Form"), 2);  // one for each layer
  // The sizes 40 and 45 tell the pictures apart. At 55, 42 lies the hidden one alone, since the
  // later one starts at 60 and ends at a height of 40. At 120, 120 the second placement must be
  // hidden with its picture, and at 130, 43 the last one shows on its visible layer.
  for (const auto& [x, y, color] :
       {std::tuple(20, 20, kRed), {55, 42, kWhite}, {80, 20, kWhite}, {120, 120, kWhite}, {130, 43, kRed}}) {
    EXPECT_TRUE(Shows(color, x, y)) << x;
  }
}

// Nothing that the pixels depend on is left out of what a picture is found again by.
TEST(PlacedAgain, APictureFollowsTheSettings) {
  // The picture has more pixels than the page needs at each resolution used below, so the
  // resolution decides how many are kept.
  const std::string file = MakeImage("convert $S -resize 1000x500! png:$F");
  ImageDocument pdf;
  const auto insert = [&] { return rbpdfInsertImage(pdf, 0, 0, 100, 0, file.c_str()); };
  EXPECT_EQ(insert(), 0);
  const struct {
    const char* name;
    void (*change)(IPDF*);
    void (*undo)(IPDF*);
  } settings[] = {
      {"resolution", [](IPDF* p) { rbpdfSetResolution(p, 300); },
       [](IPDF* p) { rbpdfSetResolution(p, 150); }},
      {"scale", [](IPDF* p) { rbpdfScaleCoords(p, 4, 4); }, [](IPDF* p) { rbpdfScaleCoords(p, 0.25, 0.25); }},
      {"filter", [](IPDF* p) { rbpdfSetCompressionFilter(p, cfFlate); },
       [](IPDF* p) { rbpdfSetCompressionFilter(p, cfJPEG); }},
      {"quality", [](IPDF* p) { rbpdfSetJPEGQuality(p, 10); }, [](IPDF* p) { rbpdfSetJPEGQuality(p, 70); }},
      {"depth", [](IPDF* p) { rbpdfSetDefBitsPerPixel(p, 8); },
       [](IPDF* p) { rbpdfSetDefBitsPerPixel(p, 24); }},
      {"colour", [](IPDF* p) { rbpdfSetTransparentColor(p, kRed); },
       [](IPDF* p) { rbpdfSetTransparentColor(p, kWhite); }},
      {"sampling", [](IPDF* p) { rbpdfSetSaveNewImageFormat(p, false); },
       [](IPDF* p) { rbpdfSetSaveNewImageFormat(p, true); }},
  };
  // Each changed setting must give the next new handle, and undoing it must lead back to picture
  // 0. An incomplete undo would spoil the settings that follow.
  int32_t next = 1;
  for (const auto& setting : settings) {
    setting.change(pdf);
    EXPECT_EQ(insert(), next++) << setting.name;
    setting.undo(pdf);
    EXPECT_EQ(insert(), 0) << setting.name;
  }
  // A width of 100 points at 150 pixels per inch is 100 / 72 * 150 = 208 pixels. At 300 it is 417,
  // and coordinates scaled by 4 at 150 make it 833.
  EXPECT_EQ(rbpdfGetImageWidth(pdf, 0), 208);
  EXPECT_EQ(rbpdfGetImageWidth(pdf, 1), 417);
  EXPECT_EQ(rbpdfGetImageWidth(pdf, 2), 833);
  EXPECT_EQ(pdf.Finish(), "");
}

// Many systems give both times of the file as one.
TEST(PlacedAgain, AFileIsToldFromWhatItWasAMomentAgo) {
  const std::string path = TestFile("label");
  Vidudi::ImageList images;
  std::set<Vidudi::ImageList::Key> keys;
  for (int label = 0; label < 100; ++label) {
    // The numbers run from 100 to 199, so the length of the file stays at three bytes and cannot
    // tell one state from the next. The temporary stream is closed at the end of this statement,
    // before the key is taken.
    std::ofstream(path) << label + 100;
    keys.insert(images.KeyOfFile(path));
    EXPECT_EQ(images.KeyOfFile(path), images.KeyOfFile(path));
  }
  EXPECT_EQ(keys.size(), 100u);
}

// The compression would smear the colour into its surroundings.
TEST_F(PlacedImages, AreExactlyTransparentAsJpeg) {
  constexpr int kCells = 8, kCell = kSide / kCells;
  std::vector<uint32_t> pixels;
  // A chessboard: i / kCells is the row, and adding it shifts every second row by one. Pixel 8
  // starts row 1 and gives 8 + 1, which is odd and therefore white.
  for (int i = 0; i < kCells * kCells; ++i) pixels.push_back((i + i / kCells) % 2 ? 0xFFFFFF : 0x2040C0);
  Fill(kGreen, 0, 0, kSide, kSide);
  // With another filter the test would pass without touching what it is about.
  ASSERT_EQ(rbpdfGetCompressionFilter(pdf), cfJPEG);
  rbpdfInsertRawImage(pdf, pixels.data(), 4 * pixels.size(), 32, 0, kCells, kCells, 0, 0, kSide, kSide);
  Close();
  for (int i = 0; i < kCells * kCells; ++i) {
    const int x = i % kCells, y = i / kCells;
    EXPECT_EQ(bool(Shows(kGreen, x * kCell + kCell / 2, y * kCell + kCell / 2)), (x + y) % 2 == 1) << x << y;
  }
}

TEST_F(PlacedImages, FindWhiteTransparentInEverySpace) {
  constexpr float kD50[] = {0.9642f, 1, 0.8249f};
  rbpdfSetCompressionFilter(pdf, cfFlate);
  const int32_t spaces[] = {
      rbpdfCreateSeparationCS(pdf, "Gold", esDeviceCMYK, -1, 0x00208000),
      rbpdfCreateCIEColorSpace(pdf, esLab, kD50, nullptr, nullptr, nullptr),
      rbpdfCreateCIEColorSpace(pdf, esCalGray, kD50, nullptr, nullptr, nullptr),
      rbpdfCreateICCBasedColorSpace(pdf, "/usr/share/color/icc/ghostscript/default_cmyk.icc")};
  for (const int32_t space : spaces) {
    rbpdfSaveGraphicState(pdf);
    ASSERT_TRUE(rbpdfSetExtColorSpace(pdf, space));
    rbpdfRestoreGraphicState(pdf);
    EXPECT_EQ(rbpdfGetTransparentColor(pdf), kWhite) << space;
  }
  // A hatch is drawn in colours of its own; the caller's choice stays.
  rbpdfSetTransparentColor(pdf, kRed);
  rbpdfCreateStdPattern(pdf, spCross, 1, 10, kBlue, NO_COLOR);
  EXPECT_EQ(rbpdfGetTransparentColor(pdf), kRed);
  Fill(kGreen, 0, 0, kSide, kSide);
  Insert(kBlack, 0, 50);
  Insert(kRed, 50, 50);
  // Choosing a colour space makes white the transparent colour again. The red picture at 100
  // therefore shows, while the red one at 50 was left out, and the white one at 150 lets the green
  // through.
  rbpdfSetColorSpace(pdf, esDeviceRGB);
  Insert(kRed, 100, 50);
  Insert(kWhite, 150, 50);
  Close();
  for (int i = 0; const uint32_t seen : {kBlack, kGreen, kRed, kGreen}) {
    EXPECT_TRUE(Shows(seen, 50 * i++ + 25, 25));
  }
}

}  // namespace
