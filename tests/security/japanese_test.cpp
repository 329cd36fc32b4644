/*
 * Converts short texts between ISO-2022-JP, Shift_JIS, EUC-JP, UCS-2 and UTF-8, written and
 * compared as hexadecimal, and checks which input is refused with which error.
 */
#include "fontdriver/text/japanese.h"

#include <gtest/gtest.h>

#include <map>

#include "support/samples.h"

using namespace DEDIRO;
using DRV_FONT::ConvertJapaneseCharset;
using DRV_FONT::JapaneseCharset;
using enum JapaneseCharset;

namespace {

std::string converted(JapaneseCharset from, JapaneseCharset to, const char* hex, size_t capacity = SIZE_MAX) {
  return upperHexOf(octetsOf(ConvertJapaneseCharset(from, to, charsOf(FromHex(hex)), capacity)));
}

}  // namespace

TEST(Japanese, EachEncodingBecomesEachOther) {
  // Hiragana, ASCII, half-width katakana, and kanji from the two ranges of Shift_JIS.
  const std::map<JapaneseCharset, const char*> forms = {
      {kIso2022Jp, "1B244224221B2842411B2849311B244231607426"},
      {kShiftJis, "82A041B18980EAA4"},
      {kEucJp, "A4A2418EB1B1E0F4A6"},
      {kUcs2, "30420041FF7157127199"},
      {kUtf8, "E3818241EFBDB1E59C92E78699"}};
  // Runs all 25 pairs, including each encoding to itself. The half-width katakana, for example, is
  // B1 in Shift_JIS, 8EB1 in EUC-JP and FF71 in UCS-2.
  for (auto [from, source] : forms) {
    for (auto [to, target] : forms) EXPECT_EQ(converted(from, to, source), target) << source;
  }
}

TEST(Japanese, EdgesOfTheSets) {
  // Three bytes have room for one UCS-2 character; the second is left out, not split.
  EXPECT_EQ(converted(kShiftJis, kUcs2, "82A082A2", 3), "3042");
  // 222F gives FFFF and 7521 gives 30FB. 0F ends the two-byte mode, so the 41 after it is a plain
  // A.
  EXPECT_EQ(converted(kIso2022Jp, kUcs2, "1B4B 2140 222F 7521 0F 41 1B2842"), "005CFFFF30FB0041");
  EXPECT_FAILS(converted(kUcs2, kShiftJis, "D800"), kNotJapanese);
  EXPECT_FAILS(converted(kUtf8, kShiftJis, "C3B6"), kNotJapanese);
  // The character lies beyond the 16 bits of UCS-2.
  EXPECT_FAILS(converted(kUtf8, kUcs2, "F09F9880"), kBadUTF8);
  EXPECT_FAILS(converted(kEucJp, kUcs2, "8FA1A1"), kUnsupportedCode);
  // A lead byte needs a second byte after it.
  EXPECT_FAILS(converted(kShiftJis, kUcs2, "82"), kBadJisCode);
}
