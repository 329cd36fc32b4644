/*
 * Checks the conversions between WinAnsi, PDFDocEncoding, code pages, UTF-8 and UTF-16, and the
 * text type TDualString, which holds either bytes or UTF-16 units. Many cases convert a text and
 * turn it back, so that a lost character shows. The order and search tests mix both forms, since
 * the result must depend on the text and not on how it is held. The last tests take file and font
 * names apart and hash them.
 */
#include "foundation/text/text.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "fontdriver/font_name.h"
#include "foundation/text/caller_text.h"
#include "foundation/text/encoding.h"

using namespace DEDIRO;
using namespace std::string_view_literals;

TEST(Encoding, WinAnsiGoesToPDFDocAndBack) {
  for (int byte = 0x20; byte < 256; ++byte) {
    const auto ansi = static_cast<uint8_t>(byte);
    const uint8_t doc = WinAnsiToPDFDoc(ansi);
    // The no-break space becomes a plain space, because A0 is the euro sign in PDFDocEncoding. It
    // can't come back.
    if (ansi == 0xA0) {
      EXPECT_EQ(doc, ' ');
      continue;
    }
    EXPECT_EQ(PDFDocToWinAnsi(doc), ansi);
    // Only the undefined WinAnsi bytes carry another character in PDFDocEncoding.
    const bool undefined = "\x81\x8D\x8F\x90\x9D"sv.find(static_cast<char>(byte)) != std::string_view::npos;
    EXPECT_EQ(PDFDocToUnicode(doc) == WinAnsiToUnicode(ansi), !undefined) << byte;
  }
}

TEST(Encoding, UnicodeToAnsi) {
  EXPECT_EQ(UnicodeToAnsi(u"A\u20AC\u00A0\u00AD\u4E00\u0178\u2022\u00E9"), "A\x80?-?\x9F\x95\xE9");
  for (int byte = 0x80; byte < 256; ++byte) {
    const char16_t code = WinAnsiToUnicode(static_cast<uint8_t>(byte));
    // Bytes that decode to the bullet all go back to 95, so only 95 itself survives. A0 and AD end
    // as a question mark and a hyphen.
    const bool oneWay = code == 0x2022 || byte == 0xA0 || byte == 0xAD;
    EXPECT_EQ(UnicodeToWinAnsi(code) == byte, !oneWay || byte == 0x95) << byte;
  }
}

TEST(Encoding, UnicodeToUTF8) {
  EXPECT_EQ(UnicodeToUTF8(u"a\u00E9\u20AC\U0001F600"), "a\xC3\xA9\xE2\x82\xAC\xF0\x9F\x98\x80");
  // Half a surrogate pair on either side of the x is dropped, and nothing is written in its place.
  constexpr char16_t kSingles[] = {0xDC00, u'x', 0xD83D};
  EXPECT_EQ(UnicodeToUTF8({kSingles, 3}), "x");
  // The limit counts bytes of output. The euro sign needs three and is left out whole, never cut.
  EXPECT_EQ(UnicodeToUTF8(u"\u00E9\u20AC", 2), "\xC3\xA9");
}

TEST(Encoding, CodePageTakesTheMatchNearestToAnEnd) {
  std::array<char16_t, 256> page{};
  // Both places hold the same letter. F8 is seven places from the end and 90 is 144 from the
  // front, so F8 is chosen.
  page[0x90] = page[0xF8] = 0x0416;
  EXPECT_EQ(UnicodeToCodePage(u"\0Z\u0416\u0417"sv, page), "?Z\xF8\0"sv);
}

TEST(Encoding, FontNameStrings) {
  // The last byte has no partner and is ignored.
  const uint8_t wide[] = {0, 'A', 0, 'B', 7};
  const uint8_t narrow[] = {'A', 'B'};
  EXPECT_EQ(DecodeNameString(true, wide), u"AB");
  // The zero in front marks two-byte text, even though the flag says otherwise.
  EXPECT_EQ(DecodeNameString(false, wide), u"AB");
  EXPECT_EQ(DecodeNameString(false, narrow), u"AB");
  EXPECT_EQ(DecodeNameString(false, {}), u"");
}

TEST(DualString, IsWrittenAsUTF16WherePDFDocEncodingWouldSayAnotherText) {
  EXPECT_EQ(TDualString("5 \x80").toPDFText(), "5 \xA0");
  // The no-break space has no code of its own in PDFDocEncoding, so the whole text becomes UTF-16
  // with a byte order mark.
  EXPECT_EQ(TDualString("5\xA0m").toPDFText(), "\xFE\xFF\0005\0\xA0\0m"sv);
  // These two letters would be read as a byte order mark if they were written as bytes.
  EXPECT_EQ(TDualString("\xFE\xFFx").toPDFText(), "\xFE\xFF\0\xFE\0\xFF\0x"sv);
}

TEST(DualString, Conversions) {
  TDualString text("a\x80"sv);
  text.AnsiToPDFDoc();
  // The string knows that it is converted already. A second conversion would take the euro sign,
  // now A0, for a no-break space.
  text.AnsiToPDFDoc();
  EXPECT_EQ(text.ansi(), "a\xA0");
  EXPECT_EQ(text.toUnicode(), u"a\u20AC");
  // Here A0 is the euro sign and must stay; the real no-break space further down is removed.
  text.RemoveSpaces();
  EXPECT_EQ(text.length(), 2u);
  text.ToUnicode();
  EXPECT_EQ(text.unicode(), u"a\u20AC");
  text.ToAnsi();
  EXPECT_EQ(text.ansi(), "a\x80");
  EXPECT_FALSE(text.isRaw());
  text.AssignUnicode(u"x \u00A0y");
  text.RemoveSpaces();
  EXPECT_EQ(text.unicode(), u"xy");
}

TEST(DualString, TextFromAFileKeepsCharactersOutsideWinAnsi) {
  // The flag says that the bytes are in PDFDocEncoding. WinAnsi has no l with stroke, so the text
  // changes to UTF-16, while the bullet below only changes its byte from 80 to 95.
  TDualString polish("\x9B\xF3"sv, true);  // l with stroke, o with acute
  polish.PDFDocToAnsi();
  EXPECT_EQ(polish.unicode(), u"\u0142\u00F3");
  TDualString plain("\x80\xF3"sv, true);
  plain.PDFDocToAnsi();
  EXPECT_EQ(plain.ansi(), "\x95\xF3");
}

TEST(DualString, TakesEveryLetterFromCallers) {
  for (const std::u16string text :
       {u"", u"\u20AC", u"\u0141\u00F3d\u017A", u"a\u00A0b", u"\u00AD", u"\U0001F600"}) {
    // Callers get WinAnsi bytes where these can hold the text, and otherwise UTF-8 behind its byte
    // order mark. The constructor has to recognize both.
    const std::string given = callerText(text);
    EXPECT_EQ(TDualString(given).toUnicode(), text);
    EXPECT_EQ(callerText(TDualString(text)), given);
  }
  EXPECT_EQ(callerText(u"\u20AC"), "\x80");
  EXPECT_EQ(callerText(u"\u0142"), "\xEF\xBB\xBF\xC5\x82");
  EXPECT_EQ(TDualString("\xEF\xBB\xBF\xC5"sv).ansi(), "\xEF\xBB\xBF\xC5") << "no UTF-8";
  EXPECT_FALSE(TDualString("\xEF\xBB\xBFx"sv, true).isUnicode()) << "bytes, whatever they mean";
}

TEST(DualString, WhatCallersHoldStaysWhenTheRecordMoves) {
  std::vector<TDualString> texts{TDualString("a"sv), TDualString(u"b"sv)};
  const void* held[] = {handOut(texts[0]), handOut(texts[1])};
  // The records get new addresses here and move down with the erase. A short text stored inside
  // its record would change its address with it.
  texts.resize(100);
  texts.erase(texts.begin());
  EXPECT_EQ(handOut(texts[0]), held[1]);
  EXPECT_EQ(static_cast<const char16_t*>(held[1]), u"b"sv);
}

TEST(DualString, Compare) {
  const auto compare = [](auto a, auto b) { return TDualString(a).Compare(TDualString(b)); };
  // Compare gives 1 when its own text comes first, the reverse of strcmp, except that an empty
  // text gives -1. CompareA below has the usual sign.
  EXPECT_EQ(compare("abc"sv, "abd"sv), 1);
  EXPECT_EQ(compare("abd"sv, "abc"sv), -1);
  EXPECT_EQ(compare("ab"sv, "abc"sv), 1);
  EXPECT_EQ(compare(u"abc"sv, "abc"sv), 0);
  EXPECT_EQ(compare("\xE9"sv, u"\u00E8"sv), -1);
  EXPECT_EQ(compare(""sv, "a"sv), -1);
  EXPECT_EQ(TDualString("b"sv).CompareA("a"), 1);
  EXPECT_EQ(TDualString(u"b"sv).CompareA("c"), -1);
  EXPECT_EQ(TDualString("\xE9"sv).CompareW(u"\u00E9"), 0);
  // The length decides first, so one byte comes before two. Only equal lengths are compared by
  // content.
  EXPECT_EQ(TDualString("b"sv).CompareBytes("aa"), -1);
  EXPECT_EQ(TDualString("bb"sv).CompareUnits(u"ba"), 1);
}

TEST(DualString, OneOrderForAllTexts) {
  // In the file the bullet (80) comes before the euro (A0); as WinAnsi bytes they change places.
  std::vector<TDualString> texts{TDualString("b"sv),    TDualString("\x80"sv), TDualString(),
                                 TDualString("\x95"sv), TDualString(u"ab"sv),  TDualString("a"sv)};
  std::sort(texts.begin(), texts.end(), textLess);
  std::string order;
  for (const TDualString& text : texts) order += text.toAnsi() + ",";
  EXPECT_EQ(order, ",a,ab,b,\x95,\x80,");
}

TEST(DualString, ContainsNoCase) {
  const auto contains = [](auto text, auto pattern) {
    return TDualString(text).ContainsNoCase(TDualString(pattern));
  };
  EXPECT_TRUE(contains("MyBook"sv, "BOOK"sv));
  // After the failure at the first a, the search has to start again at the second.
  EXPECT_TRUE(contains("aab"sv, u"AB"sv));
  EXPECT_TRUE(contains(u"\u20AC 5"sv, "\x80"sv));
  EXPECT_FALSE(contains("book"sv, "books"sv));
  // An empty pattern is found only in an empty text.
  EXPECT_FALSE(contains("book"sv, ""sv));
  EXPECT_TRUE(contains(""sv, ""sv));
}

TEST(Text, FileExtension) {
  EXPECT_EQ(GetFileExt("font.ttf"), "ttf");
  EXPECT_EQ(GetFileExt(u"font.ttf"), u"ttf");
  // The part behind the last point is returned, even if it contains a slash.
  EXPECT_EQ(GetFileExt("dir.d/file"), "d/file");
  EXPECT_EQ(GetFileExt("name."), "");
  // No extension differs from an empty one: a point needs a name in front of it that is neither
  // empty nor ends with a slash or another point.
  for (const char* none : {"", "a", ".ttf", "dir/.ttf", "a..ttf"}) EXPECT_FALSE(GetFileExt(none)) << none;
}

TEST(FontName, FamilyAndStyle) {
  struct Case {
    const char* name;
    const char* family;
    uint32_t style;
    bool complete;
  };
  // The six letters and the plus sign in front are removed. Bold puts 2BC, which is 700, into the
  // upper twelve bits, and Italic sets the lowest bit, so BoldItalic gives 2BC00001.
  for (const Case& c : {Case{"ABCDEF+Arial,BoldItalic", "Arial", 0x2BC00001, true},
                        {"Arial,Italic", "Arial", 1, true},
                        {"Arial,Bold", "Arial", 0x2BC00000, true},
                        {"Times New Roman", "Times New Roman", 0, true},
                        {"Helvetica", "Helvetica", 0, false}}) {
    const FontNameStyle parsed = ParseFontNameStyle(c.name);
    EXPECT_EQ(parsed.name, c.family);
    EXPECT_EQ(parsed.style, c.style);
    EXPECT_EQ(parsed.complete, c.complete);
  }
  EXPECT_EQ(ParseFontNameStyle(std::string(300, 'x')).name.size(), 127u);
}

TEST(FontName, Hashes) {
  uint32_t running = kNameHashStart;
  EXPECT_EQ(CalcNameHash(running, NameHash::Plain, "A"), 0x400263F9u);  // crc32("\0A")
  // Entry 0 takes the name as it is, 1 leaves out the spaces, 2 ignores case, and 3 does both.
  // Byte and UTF-16 names must give the same values, or names from the two sources would not
  // match.
  const NameHashes spaced = CalcNameHashes("Arial Bold");
  const NameHashes joined = CalcNameHashesW(u"ArialBold");
  EXPECT_NE(spaced[0], joined[0]);
  EXPECT_EQ(spaced[1], joined[0]);
  EXPECT_EQ(spaced[3], joined[2]);
  EXPECT_EQ(CalcNameHashes("ARIAL bold")[2], spaced[2]);
}
