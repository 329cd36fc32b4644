/*
 * Loads pictures from raw pixels, from files made by command line tools and from metafile bitmaps,
 * and checks what CImage makes of them: size on the page, size in pixels, transparency, palette
 * and compression. A size given for the page asks for 150 / 72 pixels per unit, so 200 becomes
 * 417. Options go in through the constructor and scale factors through fields, both before
 * loading, because loading already scales and reduces the picture.
 */
#include "images/image.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <filesystem>

#include "images/codec_support.h"
#include "images/formats/image_dib.h"
#include "images/formats/image_raw.h"

namespace DEDIRO {
namespace {

// Black pixels.
void loadRaw(CImage& image, uint32_t width, uint32_t height, uint32_t bits, const PlacedSize& size) {
  // Rows are padded to 32 bits, and the vector starts out as zeros.
  const std::vector<uint8_t> pixels(pixelBytes(width, height, bits, 32));
  image.SetRawImage({pixels, bits, 0, width, height}, size, esDeviceRGB);
}

TEST(Image, SizeOnThePage) {
  CImage image;
  loadRaw(image, 200, 100, 24, {});
  // A zero side follows the other one in the ratio 2 : 1 and takes its sign, so 0, -60 gives -120,
  // -60. With -1 the image's own size is used, two zeros stay zero, and two other values are taken
  // as they are.
  const struct {
    double width, height, outWidth, outHeight;
  } cases[] = {{-1, -1, 200, 100}, {0, 0, 0, 0},        {0, 50, 100, 50},  {0, -1, 200, 100},
               {80, 0, 80, 40},    {0, -60, -120, -60}, {-200, 9, -200, 9}};
  for (const auto& c : cases) {
    image.SetOutputSize(c.width, c.height);
    EXPECT_EQ(image.GetOutputWidth(), c.outWidth);
    EXPECT_EQ(image.GetOutputHeight(), c.outHeight);
  }
}

TEST(Image, IsScaledDownWhenThatIsWorthIt) {
  const struct {
    uint32_t width, height, bits;
    PlacedSize size;
    // Multiplies the size before pixels are counted: 400 at 0.5 gives the same 417 as 200 at 1. A
    // factor as tiny as 0.0005 counts as 1.
    double scale;
    // A small gain is passed over: 440 stays although 417 would do. Images of 1 and 2 bits keep
    // their size, a negative size counts by its amount, and a side stops at 1 pixel below and at
    // 65500 above.
    uint32_t newWidth, newHeight;
  } cases[] = {
      {1000, 500, 24, {200, 0}, 1, 417, 208},      {1000, 500, 24, {-200, 0}, 1, 417, 208},
      {440, 220, 24, {200, 0}, 1, 440, 220},       {1000, 500, 24, {-1, -1}, 1, 1000, 500},
      {1000, 500, 24, {-1, 50}, 1, 2083, 104},  // one side grows while the other shrinks
      {403, 301, 24, {100, 500}, 1, 208, 1042},    {403, 301, 8, {1, 1e9}, 1, 2, 65500},
      {1000, 500, 24, {200, 0}, 0.0005, 417, 208}, {1000, 500, 24, {400, 0}, 0.5, 417, 208},
      {1000, 500, 24, {0.01, 0}, 1, 1, 1},         {1000, 500, 1, {200, 0}, 1, 1000, 500},
      {1000, 500, 2, {200, 0}, 1, 1000, 500},      {1000, 500, 4, {200, 0}, 1, 417, 208},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.width << " " << c.bits << " " << c.size.width << " " << c.scale);
    CImage image;
    // Must come before loadRaw, where the new size is decided.
    image.scaleX = image.scaleY = c.scale;
    loadRaw(image, c.width, c.height, c.bits, c.size);
    EXPECT_EQ(image.GetWidth(), c.newWidth);
    EXPECT_EQ(image.GetHeight(), c.newHeight);
    EXPECT_TRUE(image.IsFitFor(c.size));
  }
}

TEST(Image, DeflatedColoursCanBeReduced) {
  CImage image({.compression = cfFlate, .defBitsPerPixel = 8});
  loadRaw(image, 400, 400, 24, {50, 50});
  EXPECT_EQ(image.buffer.bitsPerPixel, 8);
  // The palette has all its 256 entries although the picture holds nothing but black.
  EXPECT_EQ(image.buffer.paletteCount(), 256u);
}

// The transparent colour of a GIF holds unless the caller names another one.
TEST(Image, TransparentColourOfAGif) {
  const Workshop shop;
  shop.run("ppmmake rgb:10/20/30 9 9 | ppmtogif > opaque.gif");
  shop.run("ppmmake rgb:10/20/30 9 9 | ppmtogif -transparent rgb:10/20/30 > clear.gif");
  // Loads the file anew for each question. The key is a pair of the lowest and highest transparent
  // index, so 0, 0 means index 0 alone.
  const auto keyOf = [&](const char* name, uint32_t color) {
    CStream file;
    EXPECT_TRUE(file.Open(shop.path(name).c_str(), "rb"));
    CImage image({.compression = cfFlate, .transparentColor = color});
    image.LoadFromStream(file, 1, {}, esDeviceRGB);
    return image.GetColorKey();
  };
  EXPECT_EQ(keyOf("clear.gif", NO_COLOR), (std::vector{0, 0}));
  EXPECT_EQ(keyOf("opaque.gif", NO_COLOR), std::vector<int32_t>());
  EXPECT_EQ(keyOf("opaque.gif", PackRGB(0x10, 0x20, 0x30)), (std::vector{0, 0}));
  EXPECT_EQ(keyOf("clear.gif", 0xFFFFFF), (std::vector{0, 0})) << "laid on white, which is transparent";
}

// Black drawing on a clear ground that is black too, half of each.
TEST(Image, OnlyTheClearPixelsOfAGifAreClearWhenItIsScaled) {
  const Workshop shop;
  // One step of blue is enough to give the clear half an index of its own, while to the eye both
  // halves are the same black.
  shop.run(
      "ppmmake rgb:00/00/01 200 400 > a; ppmmake rgb:00/00/00 200 400 > b; "
      "pnmcat -lr a b | ppmtogif -transparent=rgb:00/00/01 > x");
  CStream file;
  ASSERT_TRUE(file.Open(shop.path("x").c_str(), "rb"));
  CImage image({.compression = cfFlate, .transparentColor = NO_COLOR});
  image.LoadFromStream(file, 1, {.width = 50, .height = 50}, esDeviceRGB);
  EXPECT_EQ(image.GetWidth(), 104u);
  // After scaling, a colour could no longer tell the clear half from the drawing, so a mask takes
  // the place of the key.
  EXPECT_EQ(image.GetColorKey(), std::vector<int32_t>());
  // The mask keeps the size of the file: 400 pixels of 1 bit are 50 bytes, 25 for each half, and
  // row 200 exists although the picture has shrunk.
  const auto row = image.transparentPixels.row(200);
  EXPECT_EQ(std::ranges::count(row, 0xFF), 25);
  EXPECT_EQ(std::ranges::count(row, 0), 25);
}

TEST(Image, QuestionsAboutFiles) {
  const Workshop shop;
  // ppmtogif gives up on more than 256 colours; pnmquant then reduces the picture to 50 first.
  shop.run(
      "convert src.ppm src.ppm src.ppm tiff:three; convert -density 300 src.ppm jpg:photo; "
      "ppmtogif src.ppm > palette || pnmquant 50 src.ppm | ppmtogif > palette");
  // Opens a new stream each time, so that no question starts where another one stopped reading.
  const auto ask = [&](const char* name, auto question) {
    CStream file;
    EXPECT_TRUE(file.Open(shop.path(name).c_str(), "rb"));
    return question(file);
  };
  EXPECT_EQ(ask("three", GetImagePageCount), 3);
  EXPECT_EQ(ask("photo", GetImagePageCount), 1);
  // The error code comes back in place of a count.
  EXPECT_EQ(ask("errors.txt", GetImagePageCount), kImageFormatUnsupported);
  ImageFormatInfo info;
  EXPECT_EQ(ask("photo", [&](CStream& file) { return ReadImageFormat(file, 1, info); }), 0);
  EXPECT_EQ(info.width, 61);
  EXPECT_EQ(info.bitsPerPixel, 24);
  EXPECT_FALSE(info.useZip);
  EXPECT_EQ(ask("palette", [&](CStream& file) { return ReadImageFormat(file, 1, info); }), 0);
  EXPECT_TRUE(info.useZip);
  uint32_t x = 0, y = 0;
  EXPECT_EQ(ask("photo", [&](CStream& file) { return ReadImageResolution(file, 1, x, y); }), 0);
  EXPECT_EQ(x, 300u);
}

TEST(Image, TheNumberOfAJpegDoesNotChangeItsInks) {
  const Workshop shop;
  shop.run("convert -size 20x20 xc:white -colorspace CMYK jpg:x");
  for (const int32_t index : {-1, 0, 1}) {
    CStream file;
    ASSERT_TRUE(file.Open(shop.path("x").c_str(), "rb"));
    std::unique_ptr<IDecoder> decoder;
    int32_t own = index;
    OpenDecoder(file, decoder, own);
    ASSERT_EQ(decoder->Decode(file, own), 0);
    // Samples read the other way round would be near 255 here; up to 2 allows for the losses of
    // JPEG.
    EXPECT_LE(decoder->Image().row(0)[0], 2) << index;  // no ink on white paper
  }
}

TEST(Image, TheFormatIsThatOfThePictureInABitmap) {
  const Workshop shop;
  shop.run("cjpeg src.ppm > x");
  const auto jpeg = shop.read("x");
  const uint32_t header[10] = {40, 1, 1, 1, 4};  // one plane, no depth, a JPEG in place of rows
  std::vector<uint8_t> bitmap(sizeof header);
  std::memcpy(bitmap.data(), header, sizeof header);
  bitmap.insert(bitmap.end(), jpeg.begin(), jpeg.end());
  CStream stream(1);
  stream.SetBuffer(bitmap.data(), std::ssize(bitmap));
  ImageFormatInfo info;
  ASSERT_EQ(ReadImageFormat(stream, 1, info), 0);
  // The header says 1 x 1 without a depth, so 61 and 24 come from the JPEG behind it.
  EXPECT_EQ(info.width, 61);
  EXPECT_EQ(info.bitsPerPixel, 24);
  EXPECT_FALSE(info.useZip);
}

// A bitmap of 32 x 2 pixels: the top row is 1, the other one 0. `white` is the sample that is white.
std::vector<uint8_t> makeDIB(int white) {
  // 40 bytes of header, two palette entries of 4 bytes and two rows of 4 bytes.
  std::vector<uint8_t> dib(56);
  // The last word holds the number of planes in its low half and the bits per pixel in its high
  // half.
  const uint32_t header[] = {40, 32, 2, 1 | 1 << 16};
  std::memcpy(dib.data(), header, sizeof header);
  for (size_t i = 0; i < 3; ++i) dib[40 + 4 * static_cast<size_t>(white) + i] = 0xFF;
  // Rows are stored from the bottom up, which makes the last 4 bytes the top row.
  std::fill(dib.end() - 4, dib.end(), 0xFF);
  return dib;
}

TEST(Image, BitmapsOfMetafiles) {
  constexpr uint32_t kRed = 0x0000FF, kBlue = 0xFF0000, kWhite = 0xFFFFFF, kCopy = 0xCC0020;
  // Red and blue give a blit a palette of two colours and make the colour of the ones transparent.
  // Black and white need no palette, and nothing is transparent where they contradict the bitmap's
  // own palette, as in the first case. Alpha blending and stretching pass over the colours of the
  // record.
  const struct {
    int32_t kind;
    uint32_t one, zero;
    int white;
    uint32_t colors;  // of the palette
    bool isTransparent;
    uint32_t transparent;
  } cases[] = {
      {bkBitBlt, 0, kWhite, 1, 0, false, kWhite},        {bkBitBlt, 0, kWhite, 0, 0, true, kWhite},
      {bkBitBlt, kWhite, 0, 1, 0, true, kWhite},         {bkBitBlt, kRed, kBlue, 1, 2, true, kRed},
      {bkMonoBrush, kWhite, 0, 1, 2, true, kWhite},      {bkAlphaBlend, kRed, kBlue, 1, 0, true, kWhite},
      {bkStretchDIBits, kRed, kRed, 1, 0, true, kWhite},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.kind << " " << c.one << " " << c.white);
    const std::vector<uint8_t> dib = makeDIB(c.white);
    CImage image;
    image.LoadFromDIBRecord({.kind = c.kind,
                             .colorOne = c.one,
                             .colorZero = c.zero,
                             .rasterOperation = kCopy,
                             .bitmap = dib,
                             .width = 32,
                             .height = 2},
                            150, esDeviceRGB, nullptr);
    EXPECT_EQ(image.buffer.paletteCount(), c.colors);
    EXPECT_EQ(image.hasTransparentColor, c.isTransparent);
    EXPECT_EQ(image.transparentColor, c.transparent);
    // Without a palette the picture is plain black and white, which CCITT can hold; two other
    // colours go with Flate.
    EXPECT_EQ(image.compression, c.colors > 0 ? cfFlate : cfCCITT4);
  }
}

}  // namespace
}  // namespace DEDIRO
