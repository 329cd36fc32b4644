/*
 * Checks the curve flatteners, the colour conversions and two system helpers against values worked
 * out by hand. A flattener is first initialised with its control points and then asked for points
 * until it returns 2. The colour tests pin exact packed integers; RGB values carry red in the
 * lowest byte, and CMYK values carry black there. The clock test changes the time zone of the
 * whole process and removes the setting at its end.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <vector>

#include "foundation/clock.h"
#include "foundation/math/bezier.h"
#include "foundation/math/color.h"
#include "foundation/math/color_cie.h"

using namespace DEDIRO;

namespace {

// Drains an initialised flattener. The call that returns 2 adds no point, so the end of the curve
// has to come with an earlier call.
std::vector<TBezierFlattener::Point> pointsOf(TBezierFlattener& flattener) {
  std::vector<TBezierFlattener::Point> points;
  TBezierFlattener::Point point;
  while (NextBezierPoint(flattener, point.x, point.y) != 2) points.push_back(point);
  return points;
}

}  // namespace

TEST(Bezier, PointsFollowTheCurve) {
  TBezierFlattener flattener;
  InitBezierFlattener(flattener, 0, 0, 20, 0, 60, 0, 100, 0);
  const auto line = pointsOf(flattener);
  // The start point is counted too: 26 points bound 25 segments.
  ASSERT_EQ(line.size(), 26u);
  EXPECT_EQ(line.front().x, 0);
  EXPECT_EQ(line.back().x, 100);

  // This variant is given the number of segments, 4, in place of working it out.
  InitBezierFlattenerN(flattener, 4, 0, 0, 0, 40, 80, 40, 80, 0);
  const auto curve = pointsOf(flattener);
  ASSERT_EQ(curve.size(), 5u);
  for (size_t i = 0; i < 5; ++i) {
    const double t = static_cast<double>(i) / 4;
    // The cubic with x = 0, 0, 80, 80 and y = 0, 40, 40, 0, multiplied out. At t = 1/2 it gives
    // (40, 30).
    EXPECT_NEAR(curve[i].x, 80 * (3 * t * t - 2 * t * t * t), 1e-9);
    EXPECT_NEAR(curve[i].y, 120 * t * (1 - t), 1e-9);
  }
}

TEST(Bezier, TheNumberOfSegmentsHasLimits) {
  TBezierFlattener flattener;
  InitBezierFlattener(flattener, 0, 0, 1, 0, 1, 1, 0, 1);
  EXPECT_EQ(flattener.segments, 2);
  // Control points this far apart have to end at the upper limit, not in an overflowing count.
  InitBezierFlattener(flattener, 0, 0, 1e300, 0, -1e300, 1, 0, 1);
  EXPECT_EQ(flattener.segments, 65536);
}

TEST(Bezier, OutlinesHaveFourSegments) {
  TBezierFlattener4 flattener;
  InitBezierFlattener4(flattener, 0, 0, 100, 0, 200, 0, 300, 7);
  std::vector<int32_t> xs;
  int32_t x = 0, y = 0;
  while (NextBezierPoint4(flattener, x, y) != 2) xs.push_back(x);
  // The control points are 100 apart in x, so equal steps of t are equal steps of 300 / 4 = 75.
  EXPECT_EQ(xs, (std::vector<int32_t>{0, 75, 150, 225, 300}));
  EXPECT_EQ(y, 7);
  // A finished flattener keeps answering 2.
  EXPECT_EQ(NextBezierPoint4(flattener, x, y), 2);
}

TEST(Color, Conversions) {
  struct Case {
    int32_t from, to;
    uint32_t color, expected;
  };
  // Pure red becomes full magenta and yellow, while black goes to the black ink alone. Grey 0x40
  // becomes 255 - 64 = 0xBF of black, and a conversion to Lab hands the value back unchanged.
  const Case cases[] = {
      {esDeviceRGB, esDeviceCMYK, 0x000000FF, 0x00FFFF00},
      {esDeviceRGB, esDeviceCMYK, 0xFFFFFF, 0},
      {esDeviceRGB, esDeviceCMYK, 0, 0x000000FF},
      {esDeviceRGB, esDeviceGray, 0xFFFFFF, 255},
      {esDeviceRGB, esDeviceGray, 0x0000FF, 54},
      {esDeviceGray, esDeviceRGB, 0x80, 0x808080},
      {esDeviceGray, esDeviceCMYK, 0x40, 0xBF},
      {esDeviceCMYK, esDeviceRGB, 0xFF, 0x201F23},
      {esDeviceCMYK, esDeviceGray, 0, 255},
      {esDeviceRGB, esLab, 0x123456, 0x123456},
  };
  for (const Case& c : cases)
    EXPECT_EQ(ConvertColor(c.from, c.to, c.color), c.expected) << std::hex << c.color;
}

TEST(Color, PackColor) {
  // The length of the array tells the source space: one value is grey, three are RGB, four are
  // CMYK, and two fit none and give 0. Values are clamped to 0..1, so 1.5 and -1 count as 1 and 0;
  // 0.5 * 255 = 127.5 is cut to 0x7F.
  const double gray[] = {0.5}, red[] = {1.5, -1, 0}, ink[] = {0, 0, 0, 1}, two[] = {0, 1};
  EXPECT_EQ(PackColor(gray, esDeviceRGB), 0x7F7F7Fu);
  EXPECT_EQ(PackColor(gray, esDeviceCMYK), 0x7Fu);
  EXPECT_EQ(PackColor(red, esDeviceRGB), 0xFFu);
  EXPECT_EQ(PackColor(red, esDeviceCMYK), 0x00FFFF00u);
  EXPECT_EQ(PackColor(ink, esDeviceCMYK), 0xFFu);
  EXPECT_EQ(PackColor(ink, esDeviceRGB), 0x201F23u);
  EXPECT_EQ(PackColor(two, esDeviceRGB), 0u);
  EXPECT_EQ(PackColor(gray, esLab), 0u);
}

// Each byte loses 0x20 by itself and stops at 0: 0x10 and 0x20 become 0, 0x30 becomes 0x10 and
// 0x40 becomes 0x20.
TEST(Color, DarkenColor) { EXPECT_EQ(DarkenColor(0x10203040, 0x20), 0x00001020u); }

TEST(Color, LabIsShownWithItsWhitePoint) {
  const CCIEConverter d50({0.9642f, 1, 0.8249f});
  EXPECT_EQ(d50.LabToRGB(0, 0, 0), 0u);
  // A lightness above 100 has to end as white, not wrap around.
  const uint32_t white = d50.LabToRGB(150, 0, 0);
  for (int shift : {0, 8, 16}) EXPECT_GE(white >> shift & 255, 254u);
  const uint32_t red = d50.LabToRGB(53, 80, 67);
  EXPECT_GT(red & 255, 230u);
  EXPECT_LT(red >> 8 & 255, 60u);
}

TEST(Clock, ZoneHasHoursAndMinutes) {
  struct Case {
    const char* zone;
    int32_t expected;
    int hour;
  };
  // 1970-01-01 12:00 UTC.
  for (const Case& c : {Case{"AAA-2", 7200, 14}, Case{"AAA-5:30", 5 * 3600 + 30, 17},
                        Case{"AAA3:30", -(3 * 3600 + 30), 8}, Case{"AAA0", 0, 12}}) {
    // POSIX zones count westwards, so "AAA-2" lies two hours east of Greenwich and noon there is
    // 14:00.
    setenv("TZ", c.zone, 1);
    tzset();
    std::tm local;
    // Starts at a value that no case expects, so that the 0 of "AAA0" proves that the call sets
    // it.
    int32_t zone = 1;
    EXPECT_TRUE(GetLocalTimeEx(local, 43200, zone));
    EXPECT_EQ(zone, c.expected) << c.zone;
    EXPECT_EQ(local.tm_hour, c.hour) << c.zone;
  }
  unsetenv("TZ");
  tzset();
}

TEST(Clock, FileExists) {
  EXPECT_TRUE(FileExists("/dev/null"));
  // /dev/null is no directory, so nothing can exist below it.
  EXPECT_FALSE(FileExists("/dev/null/none"));
}
