#include "fontdriver/text/glyph_names.h"

#include <gtest/gtest.h>

using namespace DRV_FONT;

TEST(GlyphNames, ReadsNamesWithSuffixesAndCodes) {
  const struct {
    std::string_view name;
    uint16_t lenient, strict;
  } cases[] = {
      {"A", 0x41, 0x41},
      {"A.sc", 0x41, 0},
      {"f_f", 0x66, 0},
      {"uni20AC", 0x20AC, 0x20AC},
      {"u20AC", 0x20AC, 0},
      {"uni20AC20AD", 0x20AC, 0x20AC},
      {"uni20A", 0, 0},
      {"uni20ac", 0, 0},
      {"u1F600", 0, 0},
      {"uni0041.alt", 0, 0},
      {".notdef", 0, 0},
      {"", 0, 0},
      {"zukatakana", 0x30BA, 0x30BA},
      {"dalethatafpatah", 0x05D3, 0x05D3},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(GlyphNameToUnicode(c.name), c.lenient) << c.name;
    EXPECT_EQ(GlyphNameToUnicodeStrict(c.name), c.strict) << c.name;
  }
}

TEST(GlyphNames, NamesCodesOfTheFixedOrders) {
  EXPECT_EQ(UnicodeToGlyphName(0x20AC), "Euro");
  EXPECT_EQ(UnicodeToGlyphName(0x0041), "A");
  EXPECT_EQ(UnicodeToGlyphName(0xFFFE), "");
  EXPECT_EQ(StdEncodingGlyphName(0x27), "quoteright");
  EXPECT_EQ(StdEncodingGlyphName(0x60), "quoteleft");
  EXPECT_EQ(StdEncodingGlyphName(0x80), "");
  EXPECT_EQ(MacGlyphName(1), ".notdef");
  EXPECT_EQ(MacGlyphName(3), "space");
  EXPECT_EQ(MacGlyphName(159), "Ohm");
  EXPECT_EQ(MacGlyphName(258), "");
  EXPECT_EQ(GlyphNameByIndex(1), "A");
  EXPECT_EQ(GlyphNameByIndex(4282), "");
  EXPECT_EQ(ZapfDingbatsNameToCode("a89"), 0x80);
  EXPECT_EQ(ZapfDingbatsNameToCode("a191"), 254);
  EXPECT_EQ(ZapfDingbatsNameToCode("a80"), 0);
}
