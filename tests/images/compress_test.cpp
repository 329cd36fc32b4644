/*
 * Compresses small uniform images and checks which filter is really used for the one asked for.
 * CompressImage reports its choice through the same variable that carried the wish, and the first
 * output byte shows whether the data matches it. Success must release the pixels, while failure
 * must keep them.
 */
#include "images/compress.h"

#include <gtest/gtest.h>

namespace DEDIRO {
namespace {

// The palette gets the given number of black entries; 0 means an image without a palette. Images
// of 32 bits count as CMYK.
TImageBuffer makeImage(uint16_t bits, size_t colors, uint32_t width = 8) {
  TImageBuffer image;
  image.Allocate(width, 4, bits);
  for (uint8_t& byte : image.writableData()) byte = 0x55;
  image.palette.resize(3 * colors);
  image.cmyk = bits == 32;
  return image;
}

TEST(CompressImage, TakesTheFilterThatFitsThePixels) {
  // The palette size decides at 8 bits: with JPEG wanted, 64 colours go to Flate and 65 to JPEG.
  // One bit without a palette turns JPEG into CCITT4, but with two palette entries even CCITT4
  // becomes Flate.
  struct {
    uint16_t bits;
    size_t colors;
    int32_t wanted, applied;
  } const cases[] = {
      {1, 0, cfFlate, cfFlate},   {1, 0, cfCCITT3, cfCCITT3}, {1, 0, cfJPEG, cfCCITT4},
      {1, 0, cfJP2K, cfCCITT4},   {1, 2, cfCCITT4, cfFlate},  {4, 0, cfJPEG, cfFlate},
      {4, 16, cfJPEG, cfFlate},   {8, 0, cfJPEG, cfJPEG},     {8, 0, cfJP2K, cfJP2K},
      {8, 0, cfCCITT4, cfFlate},  {8, 64, cfJPEG, cfFlate},   {8, 65, cfJPEG, cfJPEG},
      {8, 65, cfFlateBW, cfJPEG}, {8, 65, cfFlate, cfFlate},  {16, 0, cfJPEG, cfFlate},
      {24, 0, cfCCITT4, cfFlate}, {24, 0, cfJPEG, cfJPEG},    {32, 0, cfJPEG, cfJPEG},
      {32, 0, cfJP2K, cfJP2K},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.bits << " bits, " << c.colors << " colours, " << c.wanted);
    TImageBuffer image = makeImage(c.bits, c.colors);
    CStream out(4096);
    int32_t filter = c.wanted;
    CompressImage(image, out, esDeviceRGB, filter, 0, 80);
    EXPECT_EQ(filter, c.applied);
    // The pixels are gone after success, yet the size remains readable.
    EXPECT_FALSE(image.hasPixels());
    EXPECT_EQ(image.width, 8u);
    ASSERT_GT(out.GetMemSize(), 8);
    // A zlib stream with the usual window starts with 0x78 and a JPEG file with 0xFF. Comparing
    // two truth values also demands that other filters do not start with these bytes.
    EXPECT_EQ(out.GetBuffer()[0] == 0x78, filter == cfFlate);
    EXPECT_EQ(out.GetBuffer()[0] == 0xFF, filter == cfJPEG);
  }
}

// JPEG's 16-bit size field could hold 65501, so the limit tested is a lower one. Nothing is
// compressed here; EffectiveFilter just gives the choice.
TEST(CompressImage, AnImageTooWideForJPEGIsDeflated) {
  TImageBuffer image = makeImage(8, 0, 65501);
  EXPECT_EQ(EffectiveFilter(image, cfJPEG), cfFlate);
  EXPECT_EQ(EffectiveFilter(image, cfJP2K), cfJP2K);
}

// The pixels must survive the exception, so that the image can still be compressed with another
// filter.
TEST(CompressImage, LeavesThePixelsWhenThereIsNoEncoder) {
  TImageBuffer image = makeImage(24, 0);
  CStream out(4096);
  int32_t filter = cfLZW;
  EXPECT_THROW(CompressImage(image, out, esDeviceRGB, filter, 1, 80), CDrvException);
  EXPECT_TRUE(image.hasPixels());
}

}  // namespace
}  // namespace DEDIRO
