/*
 * Checks FormatStr and the converters that write a single number. Most cases go through print,
 * which formats once with ample room and then again with each smaller room, so an expected text
 * also tests how output is cut. The converters are called directly where the returned length or
 * the bytes left in the buffer matter.
 */
#include "foundation/syntax/format.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <limits>
#include <string>

using namespace DEDIRO;
using namespace std::string_literals;

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();

// Writes with every length of the area: what does not fit is cut or left out, and nothing is written behind
// the terminating zero.
template <class... Arguments>
std::string print(const char* format, Arguments... arguments) {
  char full[600];
  // The second pointer is the last byte that may be written, and it is kept for the terminating
  // zero. A room of 599 therefore means 599 characters in 600 bytes.
  const int32_t length = FormatStr(full, full + 599, format, arguments...);
  for (int32_t room = 0; room <= length; ++room) {
    char area[600];
    std::memset(area, '!', sizeof area);
    const int32_t written = FormatStr(area, area + room, format, arguments...);
    EXPECT_LE(written, room) << format;
    // The returned count can be smaller than the room when a piece is left out, so the zero is
    // looked for at the count.
    EXPECT_EQ(area[written], 0) << format;
    // With room 0 the zero goes to area[0] and area[1] must still hold its mark. This read also
    // needs every printed text to stay below 599 characters.
    EXPECT_EQ(area[room + 1], '!') << format;
  }
  EXPECT_EQ(std::strlen(full), static_cast<size_t>(length));
  return full;
}

}  // namespace

TEST(Format, RealNumbers) {
  struct Case {
    const char* format;
    double value;
    const char* text;
  };
  // Without a precision there are at most five decimals, and zeros at the end are dropped. Halves
  // go away from zero, so 2.5 gives 3 and 0.25 gives 0.3. A negative value that rounds to zero
  // keeps its sign, but -0.0 has none. Too large values are held at 9200000000000000000, while
  // infinity and NaN give 0.
  const Case cases[] = {
      {"%f", 1.5, "1.5"},
      {"%f", 2, "2"},
      {"%f", 100, "100"},
      {"%f", -0.5, "-0.5"},
      {"%f", 0.1, "0.1"},
      {"%f", 0.05, "0.05"},
      {"%f", 0.000004, "0"},
      {"%f", 0.000005, "0.00001"},
      {"%f", 3.14159265, "3.14159"},
      {"%f", 2.9999999, "3"},
      {"%f", 1.999999, "2"},
      {"%f", -0.9999999, "-1"},
      {"%f", -0.000001, "-0"},
      {"%f", -0.0, "0"},
      {"%.2f", 12.345, "12.35"},
      {"%.0f", 2.5, "3"},
      {"%.1f", 0.25, "0.3"},
      {"%.9f", 0.5, "0.5"},
      {"%.9f", 0.000000001, "0.000000001"},
      {"%f", 2147483648.5, "2147483648.5"},
      {"%f", -1e15, "-1000000000000000"},
      {"%f", 1e300, "9200000000000000000"},
      {"%f", -kInfinity, "0"},
      {"%f", std::nan(""), "0"},
  };
  for (const Case& c : cases) EXPECT_EQ(print(c.format, c.value), c.text) << c.format << " " << c.value;
}

TEST(Format, RealNumbersAreRoundedToTheNearest) {
  uint64_t state = 1;
  for (int i = 0; i < 100'000; ++i) {
    // The multiplication wraps modulo 2^64, and the fixed start value makes each run test the same
    // numbers.
    state = state * 6364136223846793005 + 1442695040888963407;
    // The shift leaves 44 signed bits, so the values reach about 87960 on both sides of zero and
    // have eight decimals, three more than are printed.
    const double value = static_cast<double>(static_cast<int64_t>(state) >> 20) / 1e8;
    char text[40];
    const int32_t length = RealToStr(text, value);
    // Half a unit of the fifth decimal is 0.5e-5; the small extra covers the inexact binary
    // values.
    ASSERT_NEAR(std::strtod(text, nullptr), value, 0.5001e-5) << text;
    ASSERT_TRUE(!std::strchr(text, '.') || text[length - 1] != '0') << text;
  }
}

TEST(Format, WholeNumbers) {
  EXPECT_EQ(print("%d %d %d", -45, 0, INT32_MIN), "-45 0 -2147483648");
  EXPECT_EQ(print("%ld %ld", INT64_MIN, int64_t{9'999'999'999}), "-9223372036854775808 9999999999");
  EXPECT_EQ(print("%u %lu", UINT32_MAX, UINT64_MAX), "4294967295 18446744073709551615");
  // The precision is an exact number of digits: 12345 is cut on the left to 2345, and 1AB is
  // filled up to 000001ab. Without a precision, or with 0, two digits are written.
  EXPECT_EQ(print("%.4X %X %.8x %.0X %.9x", 0x12345, 0x1AB, 0x1AB, 5, 0xABCDEF01),
            "2345 AB 000001ab 00 0abcdef01");
}

TEST(Format, Texts) {
  const char* none = nullptr;
  const char16_t* noneW = nullptr;
  EXPECT_EQ(print("%s %n %N", none, none, noneW), "NULL /Null NULL");
  // The name's own leading slash stays, while later special characters become # and two hex
  // digits. The conversion adds no slash, so the next case has it in the format.
  EXPECT_EQ(print("%n gs", "/A B#("), "/A#20B#23#28 gs");
  EXPECT_EQ(print("/%n", "A\x80\x85\xE9"), "/A\x80#83#E9");
  EXPECT_EQ(print("%N", u"/Arial Bold(\u00E9"), "/ArialBold#28\xE9");
  EXPECT_EQ(print("%n|%N|%s", "", u"", ""), "||");
}

TEST(Format, OddFormats) {
  // The first percent sign is written and the second still opens a conversion, so the argument is
  // used. An unknown letter behind a percent sign is written without the sign.
  EXPECT_EQ(print("%%s", "Text"), "%Text");
  EXPECT_EQ(print("%%EOF"), "%EOF");
  EXPECT_EQ(print("%q%5d", 7), "q5d");
  // These formats break off within or right behind a conversion. No text is expected here; the
  // checks inside print do the work.
  for (const char* format : {"%", "%.", "%.3", "%l", "%%", "100%%%"}) print(format);
}

TEST(Format, NumbersAlone) {
  char text[40];
  EXPECT_EQ(IntToStr(text, -120), 4);
  EXPECT_STREQ(text, "-120");
  EXPECT_EQ(IntToHex(text, 0xABCDE, 4), 4);
  EXPECT_STREQ(text, "BCDE");
  EXPECT_EQ(IntToHex(nullptr, 1, 2), 0);
  EXPECT_EQ(RealToStr(text, -0.125, 2), 5);
  EXPECT_STREQ(text, "-0.13");
}

// The third argument is the digit count that the previous call returned for the same field.
// Passing it back lets 42 replace 1234567890 by clearing the eight digits in front. Zero counts as
// no digits, because a cleared field already shows it.
TEST(Format, PaddedNumbersClearWhatTheLastOneLeft) {
  char field[] = "0000000000 00000 n";
  int32_t digits = UIntToStrPadded(field, 1234567890, 0);
  EXPECT_EQ(digits, 10);
  digits = UIntToStrPadded(field, 42, digits);
  EXPECT_EQ(digits, 2);
  EXPECT_STREQ(field, "0000000042 00000 n");
  EXPECT_EQ(UIntToStrPadded(field, 0, digits), 0);
  EXPECT_STREQ(field, "0000000000 00000 n");
}
