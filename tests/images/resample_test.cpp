/*
 * Scales tiny images and compares the bytes, first along one axis at a time, then together with
 * colour conversion, extreme factors and refused input. Resample works in place and writes the
 * colour kind it is asked for, except that gray pictures come out as 8 bit gray when RGB or CMYK
 * is asked for.
 */
#include "images/pixels/resample.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "images/pixel_support.h"

namespace DEDIRO {
namespace {

// Reads the memory itself, so padding or rows stored from the bottom up would make a comparison
// fail.
Row pixelsOf(const TImageBuffer& image) { return {image.data().begin(), image.data().end()}; }

TEST(Resample, WeighsPixelsAlongBothAxes) {
  struct {
    Row from;
    uint32_t size;
    // Enlarging reads pixel i at i * old / new and holds the last pixel: 10, 20 brought to 4 is
    // read at 0, 0.5, 1 and 1.5, which gives 10, 15, 20, 20. In shrinking, near pixels weigh more:
    // 188 agrees with (100 + 2 * 200 + 255) / 4 without its fraction.
    Row to;
  } const cases[] = {{{0, 100, 200, 255}, 2, {50, 188}},
                     {{10, 20}, 4, {10, 15, 20, 20}},
                     {{0, 255}, 6, {0, 85, 170, 255, 255, 255}},
                     {{7, 8, 9}, 3, {7, 8, 9}}};
  for (const auto& c : cases) {
    const auto length = static_cast<uint32_t>(c.from.size());
    TImageBuffer row = makeImage(8, length, 1, c.from);
    Resample(row, c.size, 1, esDeviceRGB);
    EXPECT_EQ(pixelsOf(row), c.to);
    EXPECT_EQ(row.bitsPerPixel, 8) << "gray stays gray";
    // The same numbers upright must give the same result, so both axes follow one rule.
    TImageBuffer column = makeImage(8, 1, length, c.from);
    Resample(column, 1, c.size, esDeviceGray);
    EXPECT_EQ(pixelsOf(column), c.to);
  }
}

TEST(Resample, WritesTheColourKind) {
  struct {
    uint16_t bits;
    bool bgr, cmyk;
    Row from;
    int32_t kind;
    // The size stays 1 x 1, which leaves the conversion alone to change the bytes.
    Row to;
  } const cases[] = {{24, false, false, {255, 128, 0}, esDeviceCMYK, {0, 127, 255, 0}},
                     {24, true, false, {0, 255, 0}, esDeviceGray, {182}},
                     {32, true, false, {1, 2, 3, 4}, esDeviceRGB, {3, 2, 1}},
                     {32, false, true, {128, 0, 0, 128}, esDeviceRGB, {63, 127, 127}},
                     {32, true, true, {1, 2, 3, 4}, esDeviceCMYK, {4, 3, 2, 1}},
                     {16, false, false, {0xFF, 0x7F}, esDeviceRGB, {255, 255, 255}}};
  for (const auto& c : cases) {
    TImageBuffer image = makeImage(c.bits, 1, 1, c.from);
    image.bgr = c.bgr;
    image.cmyk = c.cmyk;
    Resample(image, 1, 1, c.kind);
    EXPECT_EQ(pixelsOf(image), c.to);
    EXPECT_EQ(image.cmyk, c.kind == esDeviceCMYK);
  }
}

TEST(Resample, AveragesColoursNotIndexes) {
  TImageBuffer image = makeImage(8, 2, 1, {0, 1});
  image.palette = {255, 255, 255, 0, 0, 0};
  Resample(image, 2, 1, esDeviceCMYK);
  EXPECT_EQ(pixelsOf(image), (Row{255, 0})) << "black and white is gray";
  EXPECT_EQ(image.paletteCount(), 0u);

  image = makeImage(8, 2, 1, {0, 1});
  // One step away from black is enough to get RGB instead of gray.
  image.palette = {255, 255, 255, 1, 1, 1};
  Resample(image, 2, 1, esDeviceRGB);
  EXPECT_EQ(pixelsOf(image), (Row{255, 255, 255, 1, 1, 1}));

  image = makeImage(4, 3, 1, {0x0F, 0x10});
  Resample(image, 3, 1, esDeviceRGB);
  EXPECT_EQ(pixelsOf(image), (Row{0, 255, 17})) << "gray levels of 4 bits";
}

TEST(Resample, ExtremeShrinkingKeepsThePicture) {
  TImageBuffer image = makeImage(8, 6000, 1, Row(6000, 200));
  Resample(image, 8, 1, esDeviceGray);
  EXPECT_EQ(pixelsOf(image), Row(8, 200));
  // Each row weighs 1/3000000 here. Weights kept in steps of 1/65536 would all round to 0.
  image = makeImage(24, 1, 3000000, Row(9000000, 200));
  Resample(image, 1, 1, esDeviceRGB);
  EXPECT_EQ(pixelsOf(image), Row(3, 200));
}

TEST(Resample, RefusesWhatItCannotScale) {
  TImageBuffer image = makeImage(2, 2, 2, {0, 0});
  EXPECT_EQ(codeOf([&] { Resample(image, 1, 1, esDeviceRGB); }), kInvalidColorSpace);
  image = makeImage(24, 1, 1, {1, 2, 3});
  EXPECT_EQ(codeOf([&] { Resample(image, 1, 1, 3); }), kInvalidColorSpace);
  // 30000000000 bytes are far above the limit of 0x7FFFFFFF. The pixels must survive the failure.
  EXPECT_EQ(codeOf([&] { Resample(image, 100000, 100000, esDeviceRGB); }), kImageTooLarge);
  EXPECT_EQ(pixelsOf(image), (Row{1, 2, 3}));
}

}  // namespace
}  // namespace DEDIRO
