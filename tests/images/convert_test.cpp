/*
 * Runs small images, written out as bytes, through colour conversion, dithering, cropping,
 * swapping of red and blue, and inverting, and compares the bytes that come out. The operations
 * change a TImageBuffer in place, so a test builds one, sets its palette and flags such as bgr or
 * cmyk, calls the operation and reads the rows back with pixelsOf. The table of sources feeds a
 * single test that sends each row to RGB, CMYK and gray.
 */
#include "images/pixels/convert.h"

#include <gtest/gtest.h>

#include "images/pixel_support.h"

namespace DEDIRO {
namespace {

// Goes through row(), so an image whose rows were flipped still comes out with its top row first.
Row pixelsOf(const TImageBuffer& image) {
  Row all;
  for (uint32_t y = 0; y < image.height; ++y) all.insert(all.end(), image.row(y).begin(), image.row(y).end());
  return all;
}

struct Source {
  const char* name;
  uint16_t bits;
  uint32_t width;
  Row pixels;
  // An index behind the end takes the last entry: 0x1B at 2 bits is 0, 1, 2, 3, and with three
  // colours 3 shows the same green as 2.
  Row palette;
  uint8_t entrySize;
  // Inverting turns plain samples round but leaves palette indexes alone. With inks, bgr means
  // that black comes first: 128, 10, 20, 30 is read as 30, 20, 10, 128.
  bool bgr, cmyk, inverted;
  // Black ink is the smallest complement, taken out of the other three: 3, 2, 1 has the
  // complements 252, 253, 254 and gives 0, 1, 2, 252. Gray weighs red, green and blue at about
  // 0.21, 0.72 and 0.07 and drops the fraction, so 255, 128, 0 gives 145.
  Row rgb, cmykResult, gray;
};

// Each source is one row; the results are those of the three conversions.
// clang-format off
const Source kSources[] = {
    {"1 bit", 1, 2, {0x40}, {}, 3, false, false, false,
     {0, 0, 0, 255, 255, 255}, {0, 0, 0, 255, 0, 0, 0, 0}, {0, 255}},
    {"1 bit inverted", 1, 2, {0x40}, {}, 3, false, false, true,
     {255, 255, 255, 0, 0, 0}, {0, 0, 0, 0, 0, 0, 0, 255}, {255, 0}},
    {"1 bit with palette", 1, 2, {0x40}, {255, 0, 0, 0, 255, 0}, 3, false, false, true,
     {255, 0, 0, 0, 255, 0}, {0, 255, 255, 0, 255, 0, 255, 0}, {54, 182}},
    {"1 bit with a single colour", 1, 2, {0x40}, {255, 0, 0}, 3, false, false, false,
     {255, 0, 0, 255, 0, 0}, {0, 255, 255, 0, 0, 255, 255, 0}, {54, 54}},
    {"1 bit with inks, never reversed", 1, 2, {0x40}, {0, 0, 0, 255, 128, 0, 0, 128}, 4, true, true, false,
     {0, 0, 0, 63, 127, 127}, {0, 0, 0, 255, 128, 0, 0, 128}, {0, 113}},
    {"2 bits", 2, 4, {0x1B}, {0, 0, 0, 255, 0, 0, 0, 255, 0}, 3, false, false, false,
     {0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 255, 0},
     {0, 0, 0, 255, 0, 255, 255, 0, 255, 0, 255, 0, 255, 0, 255, 0}, {0, 54, 182, 182}},
    {"4 bits, blue first", 4, 3, {0x01, 0x90}, {0, 0, 255, 1, 2, 3}, 3, true, false, false,
     {255, 0, 0, 3, 2, 1, 3, 2, 1}, {0, 255, 255, 0, 0, 1, 2, 252, 0, 1, 2, 252}, {54, 2, 2}},
    {"8 bits with inks", 8, 2, {0, 1}, {0, 0, 0, 0, 128, 0, 0, 128}, 4, false, true, false,
     {255, 255, 255, 63, 127, 127}, {0, 0, 0, 0, 128, 0, 0, 128}, {255, 113}},
    {"8 bits with gray entries, index behind the end", 8, 2, {1, 200}, {0, 77}, 1, false, false, false,
     {77, 77, 77, 77, 77, 77}, {0, 0, 0, 178, 0, 0, 0, 178}, {77, 77}},
    {"16 bits", 16, 2, {0xFF, 0x7F, 0x00, 0xC0}, {}, 3, false, false, false,
     {255, 255, 255, 132, 0, 0}, {0, 0, 0, 0, 0, 132, 132, 123}, {255, 28}},
    {"24 bits", 24, 1, {255, 128, 0}, {}, 3, false, false, false, {255, 128, 0}, {0, 127, 255, 0}, {145}},
    {"24 bits, blue first", 24, 1, {0, 128, 255}, {}, 3, true, false, false, {255, 128, 0}, {0, 127, 255, 0}, {145}},
    {"32 bits", 32, 1, {255, 0, 0, 99}, {}, 3, false, false, false, {255, 0, 0}, {0, 255, 255, 0}, {54}},
    {"32 bits, blue first", 32, 1, {0, 0, 255, 99}, {}, 3, true, false, false, {255, 0, 0}, {0, 255, 255, 0}, {54}},
    {"inks", 32, 1, {128, 0, 0, 128}, {}, 3, false, true, false, {63, 127, 127}, {128, 0, 0, 128}, {113}},
    {"inks, black first", 32, 1, {128, 10, 20, 30}, {}, 3, true, true, false, {112, 117, 122}, {30, 20, 10, 128}, {116}},
};
// clang-format on

TEST(Convert, EveryDepthToEveryKind) {
  for (const Source& source : kSources) {
    SCOPED_TRACE(source.name);
    // Indexed by kind below, so the order must follow the values of the constants: 0 for RGB, 1
    // for CMYK, 2 for gray.
    const Row* expected[] = {&source.rgb, &source.cmykResult, &source.gray};
    for (int32_t kind : {esDeviceRGB, esDeviceCMYK, esDeviceGray}) {
      // A fresh image for each kind, because the conversion before has already replaced the pixels
      // and flags.
      TImageBuffer image = makeImage(source.bits, source.width, 1, source.pixels);
      image.palette = source.palette;
      image.paletteEntrySize = source.entrySize;
      image.bgr = source.bgr;
      image.cmyk = source.cmyk;
      image.inverted = source.inverted;
      ConvertToKind(image, kind);
      EXPECT_EQ(pixelsOf(image), *expected[kind]);
      EXPECT_EQ(image.bitsPerPixel, kind == esDeviceRGB ? 24 : kind == esDeviceCMYK ? 32 : 8);
      EXPECT_EQ(image.cmyk, kind == esDeviceCMYK);
      // A flag or palette left behind would make the next reader apply it a second time.
      EXPECT_FALSE(image.bgr || image.inverted || image.paletteCount());
    }
  }
}

TEST(Convert, GrayImagesStayButAreReadScaled) {
  TImageBuffer image = makeImage(4, 2, 1, {0x1F});
  ConvertToRGB(image);
  ConvertToGray(image);
  EXPECT_EQ(image.bitsPerPixel, 4);
  EXPECT_EQ(pixelsOf(image), Row{0x1F});
  Row row(6);
  // The reader stretches the levels by 255 / 15 = 17, so 1 becomes 17 and 15 becomes 255, while
  // the stored pixels stay packed.
  RowReader(image, esDeviceRGB).read(0, row.data());
  EXPECT_EQ(row, (Row{17, 17, 17, 255, 255, 255}));
}

TEST(Convert, PaletteFollowsTheColourKind) {
  TImageBuffer image = makeImage(8, 2, 1, {0, 1});
  image.palette = {0, 0, 255, 255, 255, 255};
  image.bgr = true;
  ConvertIndexed(image, esDeviceRGB);
  EXPECT_EQ(image.palette, (Row{255, 0, 0, 255, 255, 255}));
  // Builds on the call before, which has put the entries in the order red, green, blue. Red turns
  // into full magenta and yellow, white into no ink.
  ConvertIndexed(image, esDeviceCMYK);
  EXPECT_EQ(image.palette, (Row{0, 255, 255, 0, 0, 0, 0, 0}));
  EXPECT_EQ(image.paletteEntrySize, 4);
  EXPECT_TRUE(image.cmyk);
  EXPECT_EQ(pixelsOf(image), (Row{0, 1}));
  EXPECT_EQ(codeOf([&] { ConvertPalette(image, 5); }), kUnknownError);
  // Gray does without a palette: the indexes 0 and 1 give way to the levels 54 and 255.
  ConvertIndexed(image, esDeviceGray);
  EXPECT_EQ(image.paletteCount(), 0u);
  EXPECT_EQ(pixelsOf(image), (Row{54, 255}));
}

TEST(Convert, RowsAreBroughtTopDownAndAligned) {
  TImageBuffer image = makeImage(24, 1, 2, {1, 2, 3, 4, 5, 6});
  // The address tells whether rows that are already top down and packed were left where they are.
  const uint8_t* before = image.data().data();
  NormalizeRows(image);
  EXPECT_EQ(image.data().data(), before) << "nothing to do";
  image.FlipRows();
  NormalizeRows(image, 32);
  // Compares the memory itself, which shows the order of the rows and the zero byte that pads each
  // from 3 bytes to 4.
  EXPECT_EQ(Row(image.data().begin(), image.data().end()), (Row{4, 5, 6, 0, 1, 2, 3, 0}));
  EXPECT_EQ(image.stride, 4);
  EXPECT_EQ(codeOf([&] { NormalizeRows(image, 7); }), kInvalidValue);
  image.bitsPerPixel = 12;
  EXPECT_EQ(codeOf([&] { NormalizeRows(image); }), kWrongColorCount);
}

TEST(Dither, CarriesTheErrorInSerpentines) {
  TImageBuffer image = makeImage(8, 2, 1, {100, 141});
  DitherTo1Bit(image);
  // 141 is white and takes 114 too much: 7/16 of it leave 51 of the 100.
  EXPECT_EQ(image.bitsPerPixel, 1);
  // Two pixels take the upper two bits; the rest of the byte is padding.
  EXPECT_EQ(pixelsOf(image)[0] & 0xC0, 0x40);
  // 140 turns black and passes on 7/16 of itself, about 61, which lifts 100 to 161 and makes it
  // white. A row walked from left to right would give 0x40 here.
  image = makeImage(8, 2, 1, {100, 140});
  DitherTo1Bit(image);
  EXPECT_EQ(pixelsOf(image)[0] & 0xC0, 0x80);
}

TEST(Dither, KeepsTheBrightness) {
  for (int level : {0, 64, 128, 191, 255}) {
    TImageBuffer image = makeImage(8, 64, 64, Row(64 * 64, static_cast<uint8_t>(level)));
    DitherTo1Bit(image);
    int white = 0;
    for (uint8_t byte : pixelsOf(image)) white += __builtin_popcount(byte);
    // Allows a drift of about 3% of the 4096 pixels, but none at 0 and 255, where level % 255 is 0
    // and no error arises.
    EXPECT_NEAR(white, 64 * 64 * level / 255, level % 255 ? 120 : 0);
  }
}

TEST(Dither, TakesGrayOfAnyDepth) {
  TImageBuffer image = makeImage(4, 4, 1, {0xF0, 0xF0});
  DitherTo1Bit(image);
  // The levels 15, 0, 15, 0 become white, black, white, black, which are the bits 1010.
  EXPECT_EQ(pixelsOf(image)[0] & 0xF0, 0xA0);
}

TEST(Crop, CountsRowsFromTheBottom) {
  TImageBuffer image = makeImage(8, 2, 3, {1, 2, 3, 4, 5, 6});
  // Left, bottom, right and top, the last two not included, so this is the lowest row.
  CropImage(image, {0, 0, 2, 1});
  EXPECT_EQ(pixelsOf(image), (Row{5, 6}));
  image = makeImage(8, 2, 3, {1, 2, 3, 4, 5, 6});
  image.FlipRows();
  // The flip has put 5, 6 on top. Rows 1 and 2 from the bottom keep their right pixel: 6, then 4.
  CropImage(image, {1, 1, 2, 3});
  EXPECT_EQ(pixelsOf(image), (Row{6, 4}));
}

TEST(Crop, CutsInsideBytes) {
  struct {
    uint16_t bits;
    uint32_t width;
    TCropRect rect;
    Row from, to;
    // The bits of the last byte that belong to pixels. Columns 5 to 8 leave three of them, hence
    // 0xE0; the others are not compared.
    uint8_t lastMask;
  } const cases[] = {
      {1, 16, {3, 0, 13, 1}, {0b10110011, 0b01011100}, {0b10011010, 0b11000000}, 0xC0},
      {1, 8, {5, 0, 8, 1}, {0b10110011}, {0b01100000}, 0xE0},
      {2, 6, {1, 0, 6, 1}, {0x1B, 0x10}, {0x6C, 0x40}, 0xC0},
      {4, 3, {1, 0, 3, 1}, {0x12, 0x30}, {0x23}, 0xFF},
      {24, 2, {1, 0, 2, 1}, {1, 2, 3, 4, 5, 6}, {4, 5, 6}, 0xFF},
  };
  for (const auto& c : cases) {
    TImageBuffer image = makeImage(c.bits, c.width, 1, c.from);
    CropImage(image, c.rect);
    Row pixels = pixelsOf(image);
    pixels.back() &= c.lastMask;
    EXPECT_EQ(pixels, c.to) << c.bits << " bits";
  }
}

TEST(Crop, LeavesTheImageForARectangleThatDoesNotFit) {
  // In turn the whole image, one too wide, one that begins left of the image, an empty one, and
  // one whose top is below its bottom. None of them throws.
  for (const TCropRect& rect :
       {TCropRect{0, 0, 2, 2}, {0, 0, 3, 1}, {-1, 0, 1, 1}, {1, 0, 1, 1}, {0, 2, 2, 1}}) {
    TImageBuffer image = makeImage(8, 2, 2, {1, 2, 3, 4});
    CropImage(image, rect);
    EXPECT_EQ(pixelsOf(image), (Row{1, 2, 3, 4}));
  }
}

TEST(Swap, LeavesTheFourthByteAndInks) {
  TImageBuffer image = makeImage(32, 1, 1, {1, 2, 3, 4});
  SwapRedBlue(image);
  EXPECT_EQ(pixelsOf(image), (Row{3, 2, 1, 4}));
  // With inks the first and third bytes are cyan and yellow, which must keep their places.
  image.cmyk = true;
  SwapRedBlue(image);
  EXPECT_EQ(pixelsOf(image), (Row{3, 2, 1, 4}));
}

TEST(Invert, CopiesBorrowedPixels) {
  const uint8_t pixels[] = {0x0F, 0xFF};
  TImageBuffer image;
  image.Borrow(pixels, 2, 1, 2, 8);
  InvertPixels(image);
  EXPECT_EQ(pixelsOf(image), (Row{0xF0, 0}));
  EXPECT_TRUE(image.inverted);
  EXPECT_EQ(pixels[0], 0x0F);
}

}  // namespace
}  // namespace DEDIRO
