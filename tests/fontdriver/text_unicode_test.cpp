/*
 * Checks the conversions between the ANSI page, UTF-16, UTF-32 and the UTF-8 of XML, above all for
 * broken surrogates and characters that XML does not allow.
 */
#include <gtest/gtest.h>

#include "fontdriver/text/unicode.h"

namespace DRV_FONT {
namespace {

TEST(Unicode, EscapesTextForXml) {
  std::string text = "a<b&c\t\"\x80'>";
  EXPECT_EQ(AnsiToXmlUtf8(text), "a&lt;b&amp;c &quot;\xE2\x82\xAC&apos;&gt;");
  // The argument itself is changed: the tab has become a space, while the entities appear in the
  // result alone.
  EXPECT_EQ(text, "a<b&c \"\x80'>");
}

// One character that XML forbids makes the whole metadata packet unreadable.
TEST(Unicode, WritesValidXmlForBrokenText) {
  // A high surrogate at the end becomes U+FFFD, as does 0xFFFF. A stray low surrogate takes the
  // following unit with it, so just the b is left. Line feed and zero turn into spaces.
  const std::pair<std::u16string, std::string> cases[] = {
      {u"\U0001F600", "\xF0\x9F\x98\x80"},
      {{u'a', 0xD83D}, "a\xEF\xBF\xBD"},
      {{0xDC00, u'a', u'b'}, "b"},
      {{0xFFFF, u'a'},
       "\xEF\xBF\xBD"
       "a"},
      {{u'\n', 0}, "  "},
  };
  for (auto [text, xml] : cases) EXPECT_EQ(UnicodeToXmlUtf8(text), xml);
}

TEST(Unicode, ConvertsBetweenUtf16AndUtf32) {
  EXPECT_EQ(Utf16ToUtf32(u"a\U0001F600"), U"a\U0001F600");
  // A high surrogate uses up the next unit even if the two make no pair, and nothing is written.
  // At the end of the text, with no next unit, it stays as it is.
  EXPECT_EQ(Utf16ToUtf32(std::u16string{0xD83D, 0x41}), U"");
  EXPECT_EQ(Utf16ToUtf32(std::u16string{0x41, 0xD83D}), (std::u32string{0x41, 0xD83D}));
  // The two invalid values in the middle leave a single U+FFFD.
  EXPECT_EQ(Utf32ToUtf16(std::u32string{0x1F600, 0x110000, 0xD800, 0x41}), u"\U0001F600\uFFFDA");
}

}  // namespace
}  // namespace DRV_FONT
