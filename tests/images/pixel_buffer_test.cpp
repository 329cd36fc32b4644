/*
 * Checks the size arithmetic and the buffer under the pixel operations: how rows are found, when
 * foreign memory is copied, and how palettes are searched and filled. Borrow describes memory that
 * belongs to the caller, and the first request for a writable row replaces it by a copy. Refused
 * arguments show up as the codes that codeOf catches.
 */
#include "images/pixels/pixel_buffer.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "images/pixel_support.h"

namespace DEDIRO {
namespace {

TEST(PixelBytes, RefusesSizesThatWrapOrExceedTheLimit) {
  EXPECT_EQ(pixelBytes(3, 2, 24), 18u);
  EXPECT_EQ(pixelBytes(3, 2, 24, 32), 24u);
  // 9 pixels of 1 bit take 2 bytes, times 5 rows.
  EXPECT_EQ(pixelBytes(9, 5, 1), 10u);
  EXPECT_EQ(pixelBytes(0x7FFFFFFF, 1, 8), 0x7FFFFFFFu);
  // A side of zero is a read error, while sizes above 0x7FFFFFFF are too large. 2^61 pixels of 8
  // bits make 2^64 bits, which is 0 in 64 bits, so the product alone would not reveal it.
  struct {
    uint64_t width, height;
    uint32_t bits;
    int32_t code;
  } const cases[] = {
      {0, 5, 8, kImageReadError},
      {5, 0, 8, kImageReadError},
      {65536, 65536, 32, kImageTooLarge},  // 2^34, which is 0 in 32 bits
      {0x80000000, 1, 8, kImageTooLarge},
      {UINT64_MAX, UINT64_MAX, UINT32_MAX, kImageTooLarge},
      {uint64_t{1} << 61, 1, 8, kImageTooLarge},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(codeOf([&] { pixelBytes(c.width, c.height, c.bits); }), c.code) << c.width << " x " << c.height;
  }
}

TEST(TImageBuffer, RowsAreCountedFromTheTopInEitherDirection) {
  const uint8_t rows[] = {1, 2, 0, 3,
                          4, 0, 5, 6};  // two pixels and a byte of padding; none behind the last row
  TImageBuffer image;
  // Two strides of 3 and a last row of 2 bytes need exactly these 8; with 7 the call is refused
  // below.
  image.Borrow(rows, 2, 3, 3, 8);
  EXPECT_EQ(image.row(0)[0], 1);
  EXPECT_EQ(image.row(2)[1], 6);
  image.FlipRows();
  EXPECT_EQ(image.row(0)[0], 5);
  EXPECT_EQ(codeOf([&] { image.Borrow(std::span(rows, 7), 2, 3, 3, 8); }), kShortBuffer);
  // 3 + 4 bytes would fit into the 8, but a row of 4 is wider than the stride.
  EXPECT_EQ(codeOf([&] { image.Borrow(rows, 4, 2, 3, 8); }), kShortBuffer);
  // This value has no positive counterpart in 64 bits, so turning its sign would overflow.
  EXPECT_EQ(codeOf([&] { image.Borrow(rows, 2, 3, INT64_MIN, 8); }), kShortBuffer);
}

TEST(TImageBuffer, BorrowedPixelsAreNeverChanged) {
  const uint8_t rows[] = {1, 2, 3, 4};
  TImageBuffer image;
  image.Borrow(rows, 2, 2, 2, 8);
  image.writableRow(0)[0] = 9;
  EXPECT_EQ(rows[0], 1);
  EXPECT_FALSE(image.dataBorrowed());
  // The copy holds the whole image, not just the row that was asked for.
  EXPECT_EQ(image.row(1)[1], 4);
  const Bytes taken = image.DetachData();
  EXPECT_EQ(taken.size(), 4u);
  EXPECT_FALSE(image.hasPixels());
}

TEST(TImageBuffer, FindsPaletteColoursAsTheyArePacked) {
  TImageBuffer image;
  EXPECT_EQ(image.FindPaletteIndex(esDeviceRGB, 0), -1);
  image.bitsPerPixel = 8;
  image.palette = {1, 2, 3, 10, 20, 30};
  EXPECT_EQ(image.FindPaletteIndex(esDeviceRGB, PackRGB(10, 20, 30)), 1);
  EXPECT_EQ(image.FindPaletteIndex(esDeviceCMYK, PackRGB(10, 20, 30)), -1);
  EXPECT_EQ(image.FindPaletteIndex(esCalGray, 0), -1);
  // The same bytes 10, 20, 30 now read as blue, green, red.
  image.bgr = true;
  EXPECT_EQ(image.FindPaletteIndex(esDeviceRGB, PackRGB(30, 20, 10)), 1);
  image.bgr = false;
  image.palette = {0, 0, 0, 0, 10, 20, 30, 40};
  image.paletteEntrySize = 4;
  EXPECT_EQ(image.FindPaletteIndex(esDeviceCMYK, PackCMYK(10, 20, 30, 40)), 1);
  image.palette = {0, 128, 255};
  image.paletteEntrySize = 1;
  EXPECT_EQ(image.FindPaletteIndex(esDeviceGray, 255), 2);
  image.bitsPerPixel = 16;
  // The palette bytes are still there, but pixels of 16 bits are no indexes.
  EXPECT_EQ(image.paletteCount(), 0u);
}

TEST(TImageBuffer, MonoPaletteHoldsTheColourOfZeroFirst) {
  TImageBuffer image;
  image.bitsPerPixel = 1;
  image.SetMonoPalette(esDeviceGray, PackRGB(1, 2, 3), PackRGB(4, 5, 6));
  // Even for gray the entries have three bytes, and the last argument comes first.
  EXPECT_EQ(image.palette, (std::vector<uint8_t>{4, 5, 6, 1, 2, 3}));
  image.SetMonoPalette(esDeviceCMYK, PackRGB(255, 0, 0), PackRGB(255, 255, 255));
  EXPECT_EQ(image.palette, (std::vector<uint8_t>{0, 0, 0, 0, 0, 255, 255, 0}));
  EXPECT_TRUE(image.cmyk);
  EXPECT_EQ(codeOf([&] { image.SetMonoPalette(esCalGray, 0, 0); }), kUnknownConstant);
  // The refused kind has left the palette as it was.
  EXPECT_EQ(image.paletteCount(), 2u);
}

}  // namespace
}  // namespace DEDIRO
