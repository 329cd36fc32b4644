/*
 * Checks the smallest box around everything that is not white, at depths from 1 to 32 bits. Images
 * start out uniformly white, must give an empty box, and then get two content pixels whose columns
 * and rows set the four sides. Other tests cover images without any white, a byte that carries no
 * colour, and combinations for which no box is returned.
 */
#include "images/pixels/content_box.h"

#include <gtest/gtest.h>

#include <tuple>

namespace DEDIRO {
namespace {

using Row = std::vector<uint8_t>;

TImageBuffer filled(uint16_t bits, uint32_t width, uint32_t height, uint8_t value) {
  TImageBuffer image;
  image.Allocate(width, height, bits);
  for (uint8_t& byte : image.writableData()) byte = value;
  return image;
}

// Columns and rows are counted from 0, and the maxima belong to the box: content in column 8 gives
// maxColumn 8.
auto sides(const TContentBox& box) {
  return std::tuple(box.minColumn, box.minRow, box.maxColumn, box.maxRow);
}

TEST(ContentBox, FindsThePictureAtEveryDepth) {
  // Column 3 of row 7 and column 8 of row 2 have content.
  struct {
    // The pairs sit on both sides of the limit for white: 253 still counts as white and 252 as
    // content, while for CMYK an ink value of 2 is white and 3 is content. The first palette entry
    // is nearly white, the second black.
    uint16_t bits;
    bool cmyk, indexed, inverted;
    uint8_t white, content;
  } const cases[] = {{1, false, false, false, 0xFF, 0},   {1, false, false, true, 0, 0xFF},
                     {2, false, true, false, 0, 1},       {4, false, true, false, 0, 1},
                     {8, false, false, false, 253, 252},  {8, false, true, false, 0, 1},
                     {24, false, false, false, 253, 252}, {32, false, false, false, 255, 252},
                     {32, true, false, false, 2, 3}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.bits);
    TImageBuffer image = filled(c.bits, 10, 10, c.white);
    image.cmyk = c.cmyk;
    image.inverted = c.inverted;
    if (c.indexed) image.palette = {255, 254, 253, 0, 0, 0};
    const int32_t kind = c.cmyk ? esDeviceCMYK : c.indexed ? esDeviceRGB : esDeviceGray;
    auto box = ProbeContentBox(image, kind);
    ASSERT_TRUE(box);
    EXPECT_TRUE(box->empty());
    // An empty box has its minima at the width and height and its maxima at 0, so the first
    // content pixel moves all four.
    EXPECT_EQ(sides(*box), std::tuple(10, 10, 0, 0));

    for (const auto& [x, y] : {std::pair(3u, 7u), {8u, 2u}}) {
      const uint32_t bit = x * c.bits;
      uint8_t& byte = image.writableRow(y)[bit / 8];
      if (c.bits >= 8) {
        // From 8 bits on, just the first channel of the pixel changes, and that has to be enough.
        byte = c.content;
      } else {
        // The leftmost pixel sits in the highest bits. Column 3 at 2 bits starts at bit 6, so the
        // shift is 8 - 2 - 6 = 0 and the mask 3; column 8 at 1 bit is in the second byte with
        // shift 7.
        const uint32_t shift = 8 - c.bits - bit % 8, mask = (1u << c.bits) - 1;
        byte = static_cast<uint8_t>((byte & ~(mask << shift)) | (c.content & mask) << shift);
      }
    }
    box = ProbeContentBox(image, kind);
    ASSERT_TRUE(box);
    EXPECT_EQ(sides(*box), std::tuple(3, 2, 8, 7));
  }
}

TEST(ContentBox, TheFourthByteOfRgbIsIgnored) {
  TImageBuffer image = filled(32, 4, 4, 255);
  // Sixteen pixels of 4 bytes make 64, and every fourth byte is set to 0. Read as a colour, it
  // would turn all pixels into content.
  for (size_t i = 3; i < 64; i += 4) image.writableData()[i] = 0;
  EXPECT_TRUE(ProbeContentBox(image, esDeviceRGB)->empty());
}

TEST(ContentBox, TwoDarkColoursFillTheImage) {
  // 0x55 alternates the two entries, so neither is white. Nine pixels fill one byte and one bit,
  // and the box must end at column 8 in spite of the unused bits.
  TImageBuffer image = filled(1, 9, 3, 0x55);
  image.palette = {0, 0, 0, 40, 40, 40};
  EXPECT_EQ(sides(*ProbeContentBox(image, esDeviceRGB)), std::tuple(0, 0, 8, 2));
  // At 16 bits even samples with all bits set are expected to give the whole image.
  EXPECT_EQ(sides(*ProbeContentBox(filled(16, 9, 3, 0xFF), esDeviceRGB)), std::tuple(0, 0, 8, 2));
}

TEST(ContentBox, RefusesWhatItCannotJudge) {
  // Four bits without a palette give no box, nor does a palette together with CMYK.
  EXPECT_FALSE(ProbeContentBox(filled(4, 2, 2, 0), esDeviceGray));
  TImageBuffer image = filled(8, 2, 2, 0);
  image.palette = {255, 255, 255};
  EXPECT_FALSE(ProbeContentBox(image, esDeviceCMYK));
  // The colour kind is RGB again for this check, so the depth of 12 bits is what has to be
  // refused.
  image.bitsPerPixel = 12;
  EXPECT_FALSE(ProbeContentBox(image, esDeviceRGB));
}

}  // namespace
}  // namespace DEDIRO
