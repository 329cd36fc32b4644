/*
 * Checks the single-byte code pages in both directions. InitCodePageMap fills a map from codes to
 * characters, and ReverseEncoding, made from such a map, finds the code of a character. Chosen
 * entries are compared with fixed values first, then whole pages are sent there and back. The last
 * test covers UnicodeToAnsi, which has no empty result and returns a question mark instead.
 */
#include <gtest/gtest.h>

#include "fontdriver/text/code_pages.h"

namespace DRV_FONT {
namespace {

EncodingMap mapOf(int32_t codePage, char16_t base = 0) {
  // Starts out as zeros, so a page that cannot be filled gives a map without characters, and the
  // failed expectation names the page.
  EncodingMap map{};
  EXPECT_TRUE(InitCodePageMap(codePage, base, map)) << codePage;
  return map;
}

TEST(CodePages, HasTheCharactersOfEachPage) {
  const struct {
    int32_t codePage;
    uint8_t code;
    char16_t character;
  } cases[] = {
      {0, 0xA0, 0x0020},  {0, 0xB5, 0x00B5},  {0, 0x8A, 0x0160},  {0, 0x81, 0},       {1, 0xFF, 0x044F},
      {2, 0x80, 0x20AC},  {2, 0x81, 0x2022},  {2, 0x7F, 0x2022},  {3, 0xAA, 0x00AA},  {5, 0xAC, 0x00AC},
      {5, 0xE0, 0x05D0},  {6, 0x7F, 0x007F},  {9, 0xD0, 0x0110},  {13, 0x31, 0x0661}, {13, 0x41, 0x0041},
      {14, 0xA4, 0},      {15, 0xFD, 0},      {15, 0xFA, 0x05EA}, {16, 0x85, 0},      {20, 0xA4, 0x20AC},
      {20, 0xB7, 0x00B7}, {21, 0xFF, 0x00FF}, {23, 0x7F, 0x007F}, {23, 0xE1, 0x00DF}, {34, 0x25, 0x0025},
      {36, 0x80, 0x0410}, {38, 0xA1, 0x0E01}, {62, 0xDB, 0x00A4}, {62, 0xF0, 0},      {62, 0x8E, 0x00E9},
      {63, 0x27, 0x2019}, {63, 0x02, 0x00DF}, {63, 0x09, 0},      {63, 0xAE, 0xFB01}, {66, 0x18, 0x02D8},
      {66, 0x9F, 0},      {66, 0xA0, 0x20AC}, {68, 0x21, 0x2701}, {68, 0x20, 0x0020}, {68, 0x80, 0xF8D7},
      {68, 0xAC, 0x2460}, {68, 0xFE, 0x27BE}, {65, 0xE9, 0x00E9},
  };
  for (const auto& test : cases) {
    EXPECT_EQ(mapOf(test.codePage)[test.code], test.character) << test.codePage << " code " << int{test.code};
  }
  // The base is added to the code: 0xF000 + 0x41.
  EXPECT_EQ(mapOf(22, 0xF000)[0x41], 0xF041);
}

TEST(CodePages, LeavesTheMapOfOtherPagesAlone) {
  for (int32_t codePage : {-1, 39, 40, 64, 67, 69}) {
    // Sets the first entry as a marker; a refused page must not overwrite it.
    EncodingMap map{u'x'};
    EXPECT_FALSE(InitCodePageMap(codePage, 0, map)) << codePage;
    EXPECT_EQ(map[0], u'x');
  }
}

TEST(CodePages, FindsTheCodeOfACharacter) {
  // Stands for an empty result, so that the table can hold plain numbers.
  constexpr int kNone = -1;
  const struct {
    const char* name;
    int32_t codePage;
    char32_t character;
    int code;
  } cases[] = {
      {"ASCII, whatever the map says", 68, 'A', 'A'},
      {"Euro", 2, 0x20AC, 0x80},
      {"the first of several bullets", 2, 0x2022, 0x81},
      {"e acute in MacRoman", 62, 0xE9, 0x8E},
      {"e acute in DOS 437", 23, 0xE9, 0x82},
      {"e acute in Cyrillic", 1, 0xE9, kNone},
      {"a space in the place of a no-break space", 0, 0xA0, 0xA0},
      {"a no-break space in PDFDocEncoding", 66, 0xA0, 0x20},
      {"micro", 0, 0xB5, 0xB5},
      {"micro in the place of mu", 0, 0x3BC, 0xB5},
      {"mu in Greek", 3, 0x3BC, 0xEC},
      {"a middle dot", 20, 0xB7, 0xB7},
      {"a quote from the lower half", 63, 0x2019, 0x27},
      {"a dingbat", 68, 0x2701, 0x21},
      {"above the basic plane", 2, 0x120AC, kNone},
  };
  for (const auto& test : cases) {
    // In page 2 the code 0x7F shows a bullet as well, yet 0x81 is expected: codes from 0x80 up go
    // before the lower half. U+120AC must not be cut to 16 bits, or it would be found as the euro.
    const ReverseEncoding codes(mapOf(test.codePage));
    const auto code = codes.UnicodeToCode(test.character);
    EXPECT_EQ(code ? *code : kNone, test.code) << test.name;
  }
}

// What a page shows for a code must lead back to a code that shows the same.
TEST(CodePages, LeadsBackFromEveryCharacter) {
  for (int32_t codePage = 0; codePage <= 68; ++codePage) {
    EncodingMap map{};
    // Numbers without a page are passed over. The base gives the symbol page characters from
    // 0xF000 up, clear of the ASCII range.
    if (!InitCodePageMap(codePage, 0xF000, map)) continue;
    const ReverseEncoding codes(map);
    for (char16_t character : map) {
      // ASCII leads to itself whatever the map says, so a page of dingbats would fail here. This
      // also leaves out the empty entries.
      if (character < 0x80) continue;
      const auto code = codes.UnicodeToCode(character);
      ASSERT_TRUE(code) << codePage << " character " << int{character};
      // Compares the characters and not the codes, since several codes may show the same one.
      EXPECT_EQ(map[*code], character) << codePage;
    }
  }
}

TEST(CodePages, UnicodeToAnsi) {
  const std::pair<char32_t, uint8_t> cases[] = {{'A', 'A'},  {0x20AC, 0x80}, {0xA0, '?'},
                                                {0xAD, '-'}, {0x416, '?'},   {0x1F600, '?'}};
  for (const auto& [character, code] : cases) EXPECT_EQ(UnicodeToAnsi(character), code);
}

}  // namespace
}  // namespace DRV_FONT
