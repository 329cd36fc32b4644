/*
 * Checks the scanner for PDF and PostScript syntax, which works on a pointer to the first byte and
 * one behind the last. Range makes such a pair from a text, and most tests compare what is left
 * behind the returned pointer, so a wrong stop shows up as readable text. The cases cover
 * keywords, skipping of whole objects, lookup in dictionaries, and the parsing of numbers and
 * strings.
 */
#include "foundation/syntax/scan.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "foundation/errors.h"

using namespace DEDIRO;
using namespace std::string_view_literals;

namespace {

// A text as the range that the scanner works on.
struct Range {
  // Only pointers into the text are kept. They stay valid when a temporary Range is gone, but not
  // when the text is.
  explicit Range(std::string_view text)
      : p(reinterpret_cast<const uint8_t*>(text.data())), end(p + text.size()) {}
  // Must stay declared in front of end, whose initializer reads it.
  const uint8_t* p;
  const uint8_t* end;
  // The pointer has to lie within the range; end itself gives an empty text. Results that may be
  // null are tested before they come here.
  std::string_view from(const uint8_t* at) const {
    return {reinterpret_cast<const char*>(at), static_cast<size_t>(end - at)};
  }
};

// What is left of the text behind the skipped part.
template <class Skip>
std::string_view rest(Skip skip, std::string_view text) {
  const Range range(text);
  return range.from(skip(range.p, range.end));
}

// Tells a null result from a match at the very end, which leaves an empty text.
constexpr std::string_view kAbsent = "(absent)";

std::string_view valueOf(std::string_view key, std::string_view dictionary) {
  const Range range(dictionary);
  const uint8_t* found = FindDictValue(key, range.p, range.end);
  return found ? range.from(found) : kAbsent;
}

}  // namespace

TEST(Scan, KeywordsEndAtWhiteSpaceAndDelimiters) {
  const auto isObj = [](std::string_view text) { return IsKeyword("obj", Range(text).p, Range(text).end); };
  for (std::string_view yes : {"obj", "obj<<", "obj 1", "obj{"}) EXPECT_TRUE(isObj(yes)) << yes;
  for (std::string_view no : {"objx", "ob", "", "xobj"}) EXPECT_FALSE(isObj(no)) << no;
}

TEST(Scan, TablesAreSearchedFromBothEnds) {
  // The entries at both ends are compared first, then the search moves inward. For the doubled a
  // and b the front index wins, and c in the middle is still reached.
  constexpr std::string_view kTable[] = {"a", "b", "c", "b", "a"};
  const auto find = [&](std::string_view text) {
    return FindKeyword(kTable, Range(text).p, Range(text).end);
  };
  EXPECT_EQ(find("a "), 0);
  EXPECT_EQ(find("b "), 1);
  EXPECT_EQ(find("c"), 2);
  EXPECT_EQ(find("d"), -1);
}

TEST(Scan, MatchKeywordMovesBehindTheKeyOrTheUnknownEntry) {
  constexpr std::string_view kKeys[] = {"/Size", "/Root"};
  const Range range("/Root \r\n5 /Extra <</A[1]>>/Size 3");
  const uint8_t* p = range.p;
  // The result is the index in the table, and p moves over the key and the white space to the
  // value.
  EXPECT_EQ(MatchKeyword(kKeys, p, range.end), 1);
  EXPECT_EQ(range.from(p), "5 /Extra <</A[1]>>/Size 3");
  // Steps over the value 5 and its space, since a known key leaves its value to the caller.
  p += 2;
  // For an unknown key the value is skipped as well, here a dictionary with an array inside, so a
  // loop can go on with the next key.
  EXPECT_EQ(MatchKeyword(kKeys, p, range.end), -1);
  EXPECT_EQ(range.from(p), "/Size 3");
}

TEST(Scan, FindTokenLooksOutsideStringsAndComments) {
  const auto behind = [](std::string_view word, std::string_view text) {
    const Range range(text);
    const uint8_t* found = FindToken(word, range.p, range.end);
    return found ? range.from(found) : kAbsent;
  };
  // Only the end of the word is checked: a letter in front does not prevent a match, but one
  // behind it does, as objx shows in the next case.
  EXPECT_EQ(behind("obj", "1 0 oobj<<"), "<<");
  EXPECT_EQ(behind("obj", "(obj ) % obj \nobjx obj"), "");
  // An open string reaches to the end of the text and hides the word.
  EXPECT_EQ(behind("obj", "(obj"), kAbsent);
  // The word itself starts with a percent sign, so it has to be compared before the rest of the
  // line is skipped as a comment.
  EXPECT_EQ(behind("%%EOF", "12\n%%EOF\n"), "\n");
}

TEST(Scan, FindKeywordBackStepsOverDictionariesAndArrays) {
  const auto behind = [](std::string_view word, std::string_view text) {
    const Range range(text);
    // The order of the pointers is turned round: the search starts at the end and goes down to the
    // beginning.
    const uint8_t* found = FindKeywordBack(word, range.end, range.p);
    return found ? range.from(found) : kAbsent;
  };
  // The last trailer stands inside an array and is passed over, so the second one is found.
  EXPECT_EQ(behind("trailer", "trailer 1 trailer<</A<</B[trailer 2]>>/C<41>>>\n"),
            "<</A<</B[trailer 2]>>/C<41>>>\n");
  EXPECT_EQ(behind("startxref", "startxref\n17\n%%EOF"), "\n17\n%%EOF");
  EXPECT_EQ(behind("cleartomark", "000 cleartomark"), "");
  std::string deep = "trailer ";
  deep.append(21, '[').append(21, ']');
  EXPECT_EQ(behind("trailer", deep), kAbsent);
  // The search meets the closing brackets first. With 21 of them it gives up; with one removed, 20
  // levels are still accepted.
  deep.pop_back();
  EXPECT_NE(behind("trailer", deep), kAbsent);
}

TEST(Scan, SkipsWholeObjects) {
  EXPECT_EQ(rest(SkipString, "(a(b)c\\)d)x"), "x");
  EXPECT_EQ(rest(SkipString, "<41>x"), "x");
  EXPECT_EQ(rest(SkipString, "x"), "x");
  // Closing brackets in a string, in a dictionary or in a comment do not end the array, nor does
  // the hex string whose byte is one.
  EXPECT_EQ(rest(SkipArray, "[1[2](])<5D><</A]>>% ]\n3]x"), "x");
  EXPECT_EQ(rest(SkipDict, "<</A<</B(>>)>>/C[>>]/D<41>>>x"), "x");
  EXPECT_EQ(rest(SkipDict, "<41>x"), "x");
  EXPECT_EQ(rest(SkipObject, "<>x"), "x");
  // Inside a hex string, parentheses and percent signs open nothing.
  EXPECT_EQ(rest(SkipObject, "[<4(1%>]x"), "x");
  EXPECT_EQ(rest(SkipObject, "/Name(x)"), "(x)");
  // A byte that opens no object is passed alone, so a number takes one call for each digit, and a
  // loop of calls still moves forward.
  EXPECT_EQ(rest(SkipObject, "12"), "2");
  EXPECT_EQ(rest(SkipNameObject, "/Key  [1 2]x"), "x");
  // In PostScript braces nest too, and a bracket inside them does not close the array.
  EXPECT_EQ(rest(SkipPSArray, "[{]}<5D>/a(])]x"), "x");
  EXPECT_EQ(rest(SkipPSArray, "{dup {exch} if}x"), "x");
  // Open objects end at the end of the range. The lone backslash at the end must not carry the
  // pointer past it.
  for (std::string_view open : {"[1", "[<<", "<</A(", "<41", "(a\\"})
    EXPECT_EQ(rest(SkipObject, open), "") << open;
}

TEST(Scan, SkipNameAndValueTakesProceduresButLeavesNumbers) {
  // The function moves the pointer it is given, so the lambda returns it in the form that rest
  // needs.
  const auto skip = [](const uint8_t* p, const uint8_t* end) {
    SkipNameAndValue(p, end);
    return p;
  };
  EXPECT_EQ(rest(skip, "/A % comment\n {1 {2}} def"), " def");
  EXPECT_EQ(rest(skip, "/A /B def"), " def");
  EXPECT_EQ(rest(skip, "/A 12 def"), "12 def");
}

TEST(Scan, DeepNestingNeedsNoStack) {
  // A recursive scanner would need a stack frame for each of the two million levels.
  std::string text = "<</B";
  for (int i = 0; i < 1'000'000; ++i) text += "[<<";
  EXPECT_EQ(rest(SkipDict, text), "");
  EXPECT_EQ(valueOf("/A", text), kAbsent);
}

TEST(Scan, FindDictValueSeesTheTopLevelOnly) {
  // The result points right behind the key, before any white space. Names that are values do not
  // count, which is why /Font is absent. /Sizes does not match /Size, because the key has to end
  // there.
  EXPECT_EQ(valueOf("/Subtype", "<</Type/Font/Subtype/Type1>>"), "/Type1>>");
  EXPECT_EQ(valueOf("/Font", "<</Type/Font/Subtype/Type1>>"), kAbsent);
  EXPECT_EQ(valueOf("/Size", "<</Sizes 1/Size 2>>"), " 2>>");
  EXPECT_EQ(valueOf("/Length", "<</A<</Length 5>>/Length 7>>"), " 7>>");
  EXPECT_EQ(valueOf("/K", "<</A(/K 1)/B[/K 2]/C<41>%/K 3\n/K 4>>"), " 4>>");
  EXPECT_EQ(valueOf("/K", "<</A 1>>/K 2"), kAbsent);
  // Here /K stands in the place of the value of /A, so it is no key.
  EXPECT_EQ(valueOf("/K", "<</A/K"), kAbsent);
}

TEST(Scan, UnsignedNumbersKeepAll32Bits) {
  struct Case {
    std::string_view text;
    uint32_t value;
    std::string_view rest;
  };
  // A digit that would exceed 32 bits is consumed but not added: 4294967296 gives 429496729 and
  // leaves nothing. Leading zeros do not use up digits.
  for (const Case& c : {Case{"17x", 17, "x"}, Case{"4294967295 ", 4294967295, " "},
                        Case{"4294967296", 429496729, ""}, Case{"000000000000000012", 12, ""}}) {
    const Range range(c.text);
    const uint8_t* next = nullptr;
    uint32_t value = 1;
    EXPECT_TRUE(ParseUInt(range.p, range.end, next, value)) << c.text;
    EXPECT_EQ(value, c.value);
    EXPECT_EQ(range.from(next), c.rest);
  }
  const Range range("-1");
  const uint8_t* next = nullptr;
  // Starting from 1 shows that a failure sets the value to 0.
  uint32_t value = 1;
  EXPECT_FALSE(ParseUInt(range.p, range.end, next, value));
  EXPECT_EQ(value, 0u);
  EXPECT_EQ(next, range.p);
}

TEST(Scan, SignedNumbers) {
  const auto value = [](std::string_view text) { return StrToInt(Range(text).p, Range(text).end); };
  EXPECT_EQ(value("-12"), -12);
  // The soft hyphen counts as a minus sign. The literal is split because the hex escape would
  // otherwise take in the digits 12.
  EXPECT_EQ(value("\xAD"
                  "12"),
            -12);
  EXPECT_EQ(value("+12.5"), 12);
  EXPECT_EQ(value("-"), 0);
  // Values above the signed range wrap: 4294967292 is 2^32 - 4 and gives -4.
  EXPECT_EQ(value("4294967292"), -4);
  EXPECT_EQ(value("-2147483648"), std::numeric_limits<int32_t>::min());
  const std::u16string_view wide = u"\u00AD7pt";
  const char16_t* next = nullptr;
  int32_t number = 0;
  EXPECT_TRUE(ParseIntW(wide.data(), wide.data() + wide.size(), next, number));
  EXPECT_EQ(number, -7);
  EXPECT_EQ(*next, u'p');
}

TEST(Scan, RealNumbers) {
  struct Case {
    std::string_view text;
    double value;
    std::string_view rest;
  };
  // An exponent behind a fraction is passed over but not applied, so 3.0e5 is 3; without a
  // fraction it is left in the text. The e of endobj has no digits behind it and stays. In 0.5-0.5
  // the minus sign and the next digit are passed over too, and a single point counts as 0.
  const Case cases[] = {
      {"-.5", -0.5, ""},
      {"12.250", 12.25, ""},
      {"3e5", 3, "e5"},
      {"3.0e5", 3, ""},
      {"3.0E-5 ", 3, " "},
      {"0.5-0.5", 0.5, ".5"},
      {"1.5endobj", 1.5, "endobj"},
      {"4294967295.25", 4294967295.25, ""},
      {"0.123456789012345", 0.123456789012345, ""},
      {"0.1", 0.1, ""},
      {"123456789012345678901234567890", 123456789012345678901234567890.0, ""},
      {".", 0, ""},
  };
  for (const Case& c : cases) {
    const Range range(c.text);
    const uint8_t* next = nullptr;
    double value = 1;
    EXPECT_TRUE(ParseDouble(range.p, range.end, next, value)) << c.text;
    EXPECT_DOUBLE_EQ(value, c.value) << c.text;
    EXPECT_EQ(range.from(next), c.rest) << c.text;
  }
  // 400 digits exceed the range of a double, yet the result must be finite.
  const std::string huge(400, '9');
  const Range range(huge);
  const uint8_t* next = nullptr;
  float value = 0;
  EXPECT_TRUE(ParseFloat(range.p, range.end, next, value));
  EXPECT_TRUE(std::isfinite(value));
  const Range word("-x");
  EXPECT_FALSE(ParseFloat(word.p, word.end, next, value));
}

TEST(Scan, Strings) {
  struct Case {
    std::string_view text;
    std::string_view value;
    std::string_view rest;
    bool isHex = false;
  };
  // An octal escape takes three digits at most, so \0001 is a zero byte and a 1. A backslash at
  // the end of a line joins the lines. Hex strings are returned as digits, without foreign
  // characters and with a 0 added to an odd count. An open string is still found.
  const Case cases[] = {
      {"(a\\053b)x", "a+b", "x"},
      {"(x\\\ny\\\r\nz)", "xyz", ""},
      {"(a(b)\\)\\n\\q)", "a(b))\nq", ""},
      {"(\\0001)", "\0001"sv, ""},
      {"()x", "", "x"},
      {"<41 42>x", "4142", "x", true},
      {"<4(1\">x", "41", "x", true},
      {"<414>x", "4140", "x", true},
      {"(open", "open", ""},
      {"(open\\", "open", ""},
  };
  for (const Case& c : cases) {
    const Range range(c.text);
    const TPDFString string = ParsePDFString(range.p, range.end);
    EXPECT_TRUE(string.found);
    EXPECT_EQ(string.value, c.value) << c.text;
    EXPECT_EQ(string.isHex, c.isHex);
    EXPECT_EQ(range.from(string.next), c.rest) << c.text;
  }
  EXPECT_FALSE(ParsePDFString(Range("/A").p, Range("/A").end).found);
}

TEST(Scan, HexToBin) {
  std::string text = "41 4";
  // Source and target may be the same string. A single last digit is dropped here, whereas
  // ParsePDFString adds a 0 to it.
  EXPECT_EQ(HexToBin(text, text), 1);
  EXPECT_EQ(text, "A");
  EXPECT_EQ(HexToBin("4142>43", text), 2);
  EXPECT_EQ(text, "AB");
  // Input without any hex digit is an error, but empty input is not.
  EXPECT_EQ(HexToBin("zz", text), kDecompressFailed);
  EXPECT_EQ(HexToBin("", text), 0);
  uint8_t bytes[3] = {9, 9, 9};
  EXPECT_EQ(HexToBin("FFfe"sv, bytes), 2);
  // The third byte was 9 before the call and has to be 0 after it.
  EXPECT_EQ(bytes[0] << 16 | bytes[1] << 8 | bytes[2], 0xFFFE00);
}
