/*
 * Reduces generated 24-bit pictures to 256 colours and judges the result against the original.
 * ReduceColors changes its image in place, so tests that compare keep a second, untouched
 * gradient. worstError then checks both the choice of palette entry for each pixel and the quality
 * of the palette as a whole. Further tests cover tiny pictures, a plain background, a palette
 * without samples and layouts that must be refused.
 */
#include "images/pixels/color_reduction.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

namespace DEDIRO {
namespace {

// A picture with soft colours everywhere.
TImageBuffer gradient(uint32_t width, uint32_t height) {
  TImageBuffer image;
  image.Allocate(width, height, 24);
  for (uint32_t y = 0; y < height; ++y) {
    // The pointer is taken anew for each row, so padding at the end of a row would do no harm.
    uint8_t* to = image.writableRow(y).data();
    for (uint32_t x = 0; x < width; ++x) {
      *to++ = static_cast<uint8_t>(x * 255 / width);
      *to++ = static_cast<uint8_t>(y * 255 / height);
      *to++ = static_cast<uint8_t>((x + y) * 255 / (width + height));
    }
  }
  return image;
}

// The sum over three channels, from 0 to 765.
int distance(const uint8_t* a, const uint8_t* b) {
  return std::abs(a[0] - b[0]) + std::abs(a[1] - b[1]) + std::abs(a[2] - b[2]);
}

// The largest distance of a pixel from its colour in the original. Each pixel must have the nearest entry.
int worstError(const TImageBuffer& reduced, const TImageBuffer& original) {
  int worst = 0;
  for (uint32_t y = 0; y < original.height; ++y) {
    for (uint32_t x = 0; x < original.width; ++x) {
      const uint8_t* pixel = &original.row(y)[x * size_t{3}];
      const int error = distance(pixel, &reduced.palette[reduced.row(y)[x] * size_t{3}]);
      int nearest = error;
      // All 256 entries of 3 bytes are tried. The search starts from the chosen entry's error, so
      // it can only find an equal or a smaller one; a smaller one means the wrong index was
      // written.
      for (size_t i = 0; i < 768; i += 3) nearest = std::min(nearest, distance(pixel, &reduced.palette[i]));
      EXPECT_EQ(error, nearest) << x << ", " << y;
      worst = std::max(worst, error);
    }
  }
  return worst;
}

TEST(ColorReduction, KeepsThePictureInEitherDirection) {
  const TImageBuffer original = gradient(300, 200);
  for (bool bottomUp : {false, true}) {
    TImageBuffer image = gradient(300, 200);
    if (bottomUp) {
      // The same picture, stored from the bottom row on.
      for (uint32_t y = 0; y < 200; ++y) {
        std::copy(original.row(y).begin(), original.row(y).end(), image.writableRow(199 - y).begin());
      }
      // Rows were stored in reverse, so after the flip row(0) has to be the one written as row
      // 199. Comparing by row number with the original would show a picture reduced upside down.
      image.FlipRows();
    }
    ReduceColors(image);
    EXPECT_EQ(image.bitsPerPixel, 8);
    EXPECT_EQ(image.paletteCount(), 256u);
    // One byte per pixel, no padding, and a positive stride for both directions.
    EXPECT_EQ(image.stride, 300);
    EXPECT_LE(worstError(image, original), 60);
  }
}

// The steps between the samples are longer than the data of a small picture.
TEST(ColorReduction, SmallPictures) {
  // The data runs from 3 bytes for one pixel to 1452 for 22 by 22. The limit is 150 here instead
  // of 60.
  for (uint32_t size : {1u, 2u, 5u, 10u, 22u}) {
    const TImageBuffer original = gradient(size, size);
    TImageBuffer image = gradient(size, size);
    ReduceColors(image);
    EXPECT_LE(worstError(image, original), 150) << size;  // little to learn from
  }
}

// The transparent colour of a picture is written as one index.
TEST(ColorReduction, APlainBackgroundHasOneIndex) {
  TImageBuffer image = gradient(300, 200);
  for (uint32_t y = 0; y < 200; ++y) {
    const auto row = image.writableRow(y);
    // The first 50 rows become white throughout, the others from byte 150, which is pixel 50. The
    // gradient itself stays below 255 (299 * 255 / 300 is 254), so white comes from this fill
    // alone.
    std::fill(row.begin() + (y < 50 ? 0 : 150), row.end(), uint8_t{255});
  }
  ReduceColors(image);
  const int32_t white = image.FindPaletteIndex(esDeviceRGB, 0xFFFFFF);
  ASSERT_GE(white, 0);
  // Expects 15000 + 37500 = 52500. The count is off if a white pixel got another index, and also
  // if another colour got this one.
  EXPECT_EQ(std::count(image.data().begin(), image.data().end(), white), 50 * 300 + 150 * 250);
}

TEST(ColorReduction, NothingLearntIsAGrayRamp) {
  std::vector<uint8_t> palette(768);
  NeuQuantize({}, {}, palette);
  // The three bytes of entry n are all n: bytes 3 to 5 hold 1, and the last entry is 255.
  for (size_t i = 0; i < palette.size(); ++i) EXPECT_EQ(palette[i], i / 3);
}

TEST(ColorReduction, RefusesOtherLayouts) {
  const std::vector<uint8_t> pixels(64);
  TImageBuffer image;
  // True only for the expected code; a call that goes through gives false.
  const auto refused = [&] {
    try {
      ReduceColors(image);
    } catch (const CDrvException& failure) {
      return failure.code() == kInvalidColorSpace;
    }
    return false;
  };
  // Three pixels of 3 bytes need 9, so a stride of 12 leaves 3 bytes of padding. In the last case
  // 4 bytes per pixel fill the 12 exactly, which leaves the depth as a reason.
  image.Borrow(pixels, 3, 3, 12, 24);
  EXPECT_TRUE(refused()) << "padded rows";
  image.Borrow(pixels, 3, 3, 9, 24);
  image.bgr = true;
  EXPECT_TRUE(refused());
  image.Borrow(pixels, 3, 3, 12, 32);
  EXPECT_TRUE(refused());
}

}  // namespace
}  // namespace DEDIRO
