/*
 * Checks the list of glyphs used from a font, which finds records by code, Unicode value or glyph
 * index. Lookups and the lowest and highest code must stay right after sorting, shortening or
 * changing Unicode values.
 */
#include "fontdriver/used_glyphs.h"

#include <gtest/gtest.h>

using namespace DRV_FONT;

TEST(UsedGlyphs, FindsRecordsByEachKey) {
  CUsedGlyphs glyphs;
  EXPECT_EQ(glyphs.FindByCode(0), nullptr);
  EXPECT_EQ(glyphs.lowestCode(), 0xFFFF);
  glyphs.AddGlyph(0, 0, 500, 0);
  glyphs.AddGlyph(0x41, 36, 600, 65);
  glyphs.AddGlyph(0x1F600, 7, 1000, 32);
  glyphs.AddGlyph(0x42, 7, 1000, 66);
  // The record with code 0 doesn't count for the lowest code.
  EXPECT_EQ(glyphs.lowestCode(), 32);
  EXPECT_EQ(glyphs.highestCode(), 66);
  EXPECT_EQ(glyphs.FindByUnicode(0x1F600)->code, 32);
  EXPECT_EQ(glyphs.FindByUnicode(0x1F601), nullptr);
  EXPECT_EQ(glyphs.FindByCode(65)->glyph, 36);
  EXPECT_EQ(glyphs.FindByGlyph(7)->code, 32) << "the first of two";
}

TEST(UsedGlyphs, FindsAfterEveryChangeOfTheList) {
  CUsedGlyphs glyphs;
  for (uint16_t code : {0, 70, 65, 80}) glyphs.AddGlyph(code, code, 100, code);

  glyphs.SortGlyphs(CUsedGlyphs::kByCode);
  EXPECT_EQ(glyphs.records()[1].code, 65);
  EXPECT_EQ(glyphs.FindByCode(70), &glyphs.records()[2]);
  glyphs.SortGlyphs(3);
  EXPECT_EQ(glyphs.records()[1].code, 65);

  glyphs.SetSymbolUnicodes();
  EXPECT_EQ(glyphs.FindByUnicode(65), nullptr);
  // Symbol Unicode values are 0xF000 plus the code, so 65 becomes 0xF041.
  EXPECT_EQ(glyphs.FindByUnicode(0xF041)->code, 65);

  glyphs.Truncate(2);
  EXPECT_EQ(glyphs.FindByCode(70), nullptr);
  EXPECT_EQ(glyphs.lowestCode(), 65);
  EXPECT_EQ(glyphs.highestCode(), 65);
  // Only code 0 is left, so the lowest code returns to its empty value.
  glyphs.Truncate(1);
  EXPECT_EQ(glyphs.lowestCode(), 0xFFFF);
}
