/*
 * Checks that a packed colour becomes the shortest fill or stroke operator, gray where the
 * components allow it.
 */
#include "objects/color/color_operator.h"

#include <gtest/gtest.h>

#include "public/constants.h"

using namespace Vidudi;

TEST(ColorOperator, IsAsShortAsItCanBe) {
  // Red is the lowest byte of RGB, black the lowest of CMYK: 0x33 there gives 51 / 255 = 0.2.
  const struct {
    uint32_t color;
    int32_t space;
    const char* fill;
  } kCases[] = {
      {0xFFFFFF, esDeviceRGB, "1 g"},      {0, esDeviceRGB, "0 g"},
      {0x0000FF, esDeviceRGB, "1 0 0 rg"}, {0, esDeviceCMYK, "1 g"},
      {0xFFFFFFFF, esDeviceCMYK, "0 g"},   {0xFF000033, esDeviceCMYK, "1 0 0 0.2 k"},
      {0x80, esDeviceGray, "0.50196 g"},
  };
  for (const auto& c : kCases) EXPECT_EQ(ColorOperator(c.color, c.space, Paint::Fill), c.fill);
  EXPECT_EQ(ColorOperator(0x00FF00, esDeviceRGB, Paint::Stroke), "0 1 0 RG");
}
