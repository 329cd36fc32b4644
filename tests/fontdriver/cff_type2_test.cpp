/*
 * Runs short Type 2 charstrings through CType2CharString and checks widths, arithmetic, error
 * numbers, copies without calls and drawn outlines. The fixture holds the state of the font: a
 * test first sets the private dictionary or the subroutines, and interpreter() then builds a new
 * interpreter over them for one glyph. Glyph programs are written as text, which charString turns
 * into bytes. Failures come as exceptions, which codeOf turns into codes that a table can list.
 */
#include <gtest/gtest.h>

#include <functional>

#include "fontdriver/cff/type2.h"
#include "fontdriver/cff_font_builder.h"

namespace {

using namespace DRV_FONT;
using cff_test::Bytes;
using cff_test::charString;

// One in 16.16 fixed point, the format of path points. 5 divided by 3 thus appears as 109227,
// which is 1.66667 * 65536 rounded.
constexpr int32_t kOne = 0x10000;

struct Type2 : testing::Test {
  // The font's subroutines; both kinds have the bias 107.
  void setSubroutines(const std::vector<std::string>& local, const std::vector<std::string>& global) {
    // The bias is added to the operand of a call, so -107 calls subroutine 0 and -106 subroutine
    // 1. Type 2 uses 107 for fewer than 1240 subroutines; a longer list would need other operands.
    dict.localSubrs = indexOf(local, localData);
    globalSubrs = indexOf(global, globalData);
  }
  // The bytes go into a buffer of the caller, here a member of the fixture, so they last as long
  // as the index that is read from them.
  static TCFFIndex indexOf(const std::vector<std::string>& subroutines, Bytes& data) {
    std::vector<Bytes> elements;
    for (const std::string& subroutine : subroutines) elements.push_back(charString(subroutine));
    data = cff_test::index(elements);
    return {DEDIRO::ByteReader(data, kBadFontDictionary), 0, false};
  }
  CType2CharString interpreter() { return {globalSubrs, dict, budget}; }
  int32_t width(const std::string& text) { return interpreter().ParseGlyph(charString(text)); }
  CGlyphPath outline(const std::string& text, CGlyphPath::Point origin = {}) {
    CGlyphPath path;
    interpreter().BuildOutline(charString(text), path, origin);
    return path;
  }
  // The x that a glyph moves to: the result of a computation, in 16.16.
  int32_t computed(const std::string& text) { return outline(text + " 0 rmoveto 1 hlineto").points.at(0).x; }

  Bytes localData, globalData;
  TCFFIndex globalSubrs;
  TCFFFontDict dict;
  GlyphBudget budget{1 << 20};
};

// Gives 0 if the action ends without a failure. Only CDrvException is caught; any other exception
// goes on to the test framework and fails the test.
int32_t codeOf(const std::function<void()>& action) {
  try {
    action();
  } catch (const DEDIRO::CDrvException& failure) {
    return failure.code();
  }
  return 0;
}

TEST_F(Type2, FindsTheWidth) {
  dict.privateDict.defaultWidthX = 700;
  dict.privateDict.nominalWidthX = 400;
  // A width shows as one operand more than the first stack-clearing operator takes. hstem takes
  // pairs, so -50 is left over in -50 10 20 and the width is 400 - 50 = 350. Without such an
  // operand the default of 700 holds. endchar takes none or four, so 100 is a width both alone and
  // before four others.
  const std::pair<const char*, int32_t> cases[] = {
      {"-50 10 20 hstem 0 0 rmoveto endchar", 350},
      {"10 20 hstem 5 hmoveto endchar", 700},
      {"10 20 rmoveto endchar", 700},
      {"7 10 20 rmoveto endchar", 407},
      {"7 10 vmoveto endchar", 407},
      {"100 endchar", 500},
      {"endchar", 700},
      {"100 0 0 65 194 endchar", 500},
      {"", 700},
      {"1 2 div 10 hmoveto endchar", 400},  // the integer part counts
      {"20 10 20 hstemhm 1 2 3 4 hintmask #192 10 hmoveto endchar", 420},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(width(text), expected) << text;
  dict.privateDict.nominalWidthX = INT32_MAX;
  width("7 10 vmoveto endchar");  // nonsense, but no overflow
}

TEST_F(Type2, Computes) {
  // Division by zero gives the largest number with the sign of the dividend. ifelse keeps its
  // first value if the third operand is not above the fourth, so 8 9 1 2 leaves 8. An index beyond
  // the bottom of the stack gives the lowest element, a negative one the top. The runs of exch
  // drop remove what lies below the result, because computed() needs a single number in front of
  // its 0 rmoveto.
  const std::pair<const char*, int32_t> cases[] = {
      {"5 3 div", 109227},
      {"1 0 div", INT32_MAX},
      {"-1 0 div", -INT32_MAX},
      {"4 sqrt", 2 * kOne},
      {"-4 sqrt", 0},
      {"-3 2 mul", -6 * kOne},
      {"3 5 sub abs", 2 * kOne},
      {"2 3 add neg", -5 * kOne},
      {"2 3 and 0 or not", 0},
      {"3 3 eq", kOne},
      {"8 9 1 2 ifelse", 8 * kOne},
      {"8 9 2 1 ifelse", 9 * kOne},
      {"7 3 put 3 get", 7 * kOne},
      {"7 33 put 33 get", 0},
      {"1 2 3 3 1 roll drop exch drop", kOne},       // 3 1 2
      {"1 2 3 3 -1 roll drop exch drop", 3 * kOne},  // 2 3 1
      {"1 2 3 1 index exch drop exch drop exch drop", 2 * kOne},
      {"1 2 3 9 index exch drop exch drop exch drop", kOne},
      {"5 6 -1 index exch drop exch drop", 6 * kOne},
      {"5 dup mul", 25 * kOne},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(computed(text), expected) << text;
  const int32_t random = computed("random");
  EXPECT_TRUE(random > 0 && random <= kOne);
}

TEST_F(Type2, ReportsMalformedGlyphs) {
  // 49 operands still pass; the fiftieth gives 304.
  std::string full;
  for (int i = 0; i < 49; ++i) full += "1 ";
  setSubroutines({"1 hmoveto"}, {"-107 callgsubr return"});
  // 305 answers operators that find too few operands, such as a roll of five with two on the
  // stack. 293 answers programs of a wrong form: counts that do not fit the operator, calls of a
  // subroutine that does not exist, or bytes that end too early, as after a hintmask without its
  // mask.
  const std::pair<std::string, uint32_t> cases[] = {
      {full + "hlineto endchar", 0},
      {full + "1 hlineto endchar", 304},
      {"callsubr", 305},
      {"1 add", 305},
      {"1 2 5 1 roll", 305},
      {"-106 callsubr", 293},  // the only one is -107
      {"-108 callsubr", 293},
      {"-107 callsubr", 293},   // no return
      {"-107 callgsubr", 379},  // calls itself
      {"return", 293},
      {"1 2 hstem hintmask", 293},
      {"#28 #1", 293},
      {"#12", 293},
      {"1 2 3 rlineto", 293},
      {"1 2 3 4 5 6 7 rrcurveto", 293},
      {"1 2 3 4 5 6 7 8 9 10 11 12 flex", 305},
      {"#9", 378},
      {"#16", 0},
  };
  // The number is in the low 16 bits of the negated code; 0, for no failure, stays 0.
  for (const auto& [text, number] : cases)
    EXPECT_EQ(-codeOf([&, glyph = text] { outline(glyph); }) & 0xFFFF, static_cast<int32_t>(number)) << text;
}

TEST_F(Type2, LimitsTheWorkOfAGlyph) {
  // Nine levels of twenty calls each would run for hours.
  std::vector<std::string> subroutines = {"return"};
  // Subroutine 0 only returns, and subroutine level + 1 calls subroutine level twenty times. The
  // operand -98 names subroutine 9, so the full run would take 20^9, about 5 * 10^11, calls of
  // subroutine 0.
  for (int level = 0; level < 9; ++level) {
    std::string calls;
    for (int i = 0; i < 20; ++i) calls += std::to_string(level - 107) + " callsubr ";
    subroutines.push_back(calls + "return");
  }
  setSubroutines(subroutines, {});
  EXPECT_EQ(-codeOf([&] { width("-98 callsubr endchar"); }) & 0xFFFF, 379);
  EXPECT_EQ(-codeOf([&] { interpreter().RewriteGlyph(charString("-98 callsubr endchar")); }) & 0xFFFF, 379);
}

TEST_F(Type2, CopiesWithoutCalls) {
  setSubroutines({"10 20 rlineto return", "-107 callsubr 30 hlineto return", "5 hlineto endchar"},
                 {"1 2 hstemhm return"});
  // The body of a subroutine takes the place of its call, at any depth, and both the operand of
  // the call and the return vanish. Nothing follows an endchar inside a subroutine, and a program
  // without endchar gets one.
  const std::pair<const char*, const char*> cases[] = {
      {"300 -107 callgsubr 3 hmoveto -106 callsubr endchar",
       "300 1 2 hstemhm 3 hmoveto 10 20 rlineto 30 hlineto endchar"},
      {"3 hmoveto -105 callsubr", "3 hmoveto 5 hlineto endchar"},
      {"1 2 hstemhm 3 4 hintmask #10 3 hmoveto -107 callsubr endchar",
       "1 2 hstemhm 3 4 hintmask #10 3 hmoveto 10 20 rlineto endchar"},
      {"", "endchar"},
  };
  for (const auto& [text, expected] : cases)
    EXPECT_EQ(interpreter().RewriteGlyph(charString(text)).bytes, charString(expected)) << text;

  // A computed number cannot be cut out.
  EXPECT_EQ(-codeOf([&] { interpreter().RewriteGlyph(charString("-50 -57 add callsubr endchar")); }) & 0xFFFF,
            293);

  // With four operands behind the width, endchar builds an accented glyph: the offset of the
  // accent, then the codes of the base and the accent. The offset comes in 16.16, the width in
  // whole units.
  const auto accented = interpreter().RewriteGlyph(charString("500 20 -30 65 194 endchar"));
  ASSERT_TRUE(accented.accent);
  EXPECT_EQ(accented.width, 500);
  EXPECT_EQ(accented.accent->offset, (CGlyphPath::Point{20 * kOne, -30 * kOne}));
  EXPECT_EQ(accented.accent->baseCode, 65);
  EXPECT_EQ(accented.accent->accentCode, 194);
}

TEST_F(Type2, ReplacesTheWidth) {
  dict.privateDict.nominalWidthX = 100;
  setSubroutines({"1 2 hstem return"}, {});
  // The operand to write is 500 - 100 = 400. It replaces a stated width or goes to the very front
  // if the glyph has none, even if the first stem stands in a subroutine.
  const std::pair<const char*, const char*> cases[] = {
      {"300 1 2 hstem endchar", "400 1 2 hstem endchar"},
      {"1 2 hstem 3 hmoveto endchar", "400 1 2 hstem 3 hmoveto endchar"},
      {"-107 callsubr endchar", "400 1 2 hstem endchar"},
      {"", "400 endchar"},
      {"300 -107 callsubr endchar", nullptr},    // stated before a call, found behind it
      {"600 2 div 3 hmoveto endchar", nullptr},  // computed
  };
  for (const auto& [text, expected] : cases) {
    const auto copy = interpreter().RewriteGlyphEx(charString(text), 500);
    ASSERT_EQ(copy.has_value(), expected != nullptr) << text;
    if (copy) {
      EXPECT_EQ(copy->bytes, charString(expected)) << text;
    }
  }
}

// Points in whole units, operations by their first letters.
std::string drawing(const CGlyphPath& path) {
  std::string text;
  size_t point = 0;
  for (const auto operation : path.operations) {
    text += "czlm"[operation];
    for (size_t n = operation == CGlyphPath::kCurve   ? 3
                    : operation == CGlyphPath::kClose ? 0
                                                      : 1;
         n > 0; --n) {
      const auto [x, y] = path.points.at(point++);
      text.append(" ").append(std::to_string(x / kOne)).append(",").append(std::to_string(y / kOne));
    }
    text += "; ";
  }
  return text;
}

TEST_F(Type2, DrawsOutlines) {
  // A move closes the contour before it, but endchar adds no closing to the last one, and drawing
  // without a move starts at the origin. An extra operand of vvcurveto bends the start: 9 1 2 3 4
  // begins with 9,1 in place of 0,1. flex1 gives its last number to the longer direction: the
  // steps before it sum to 50,5, so 7 goes to x and y returns to the start, which gives 57,0.
  const std::pair<const char*, const char*> cases[] = {
      {"10 20 rmoveto 1 2 rlineto 5 hmoveto 3 vlineto endchar", "m 10,20; l 11,22; z; m 16,22; l 16,25; "},
      {"5 hlineto", "m 0,0; l 5,0; "},
      {"1 2 3 hlineto", "m 0,0; l 1,0; l 1,2; l 4,2; "},
      {"1 1 1 1 1 1 5 6 rcurveline", "m 0,0; c 1,1 2,2 3,3; l 8,9; "},
      {"5 6 1 1 1 1 1 1 rlinecurve", "m 0,0; l 5,6; c 6,7 7,8 8,9; "},
      {"9 1 2 3 4 vvcurveto", "m 0,0; c 9,1 11,4 11,8; "},
      {"9 1 2 3 4 hhcurveto", "m 0,0; c 1,9 3,12 7,12; "},
      {"1 2 3 4 5 6 7 8 9 hvcurveto", "m 0,0; c 1,0 3,3 3,7; c 3,12 9,19 17,28; "},
      {"1 2 3 4 9 vhcurveto", "m 0,0; c 0,1 2,4 6,13; "},
      {"1 1 2 2 3 3 4 4 5 5 6 6 50 flex", "m 0,0; c 1,1 3,3 6,6; c 10,10 15,15 21,21; "},
      {"1 2 3 4 5 6 7 hflex", "m 0,0; c 1,0 3,3 7,3; c 12,3 18,0 25,0; "},
      {"1 2 3 4 5 6 7 8 9 hflex1", "m 0,0; c 1,2 4,6 9,6; c 15,6 22,14 31,0; "},
      {"10 1 10 1 10 1 10 1 10 1 7 flex1", "m 0,0; c 10,1 20,2 30,3; c 40,4 50,5 57,0; "},
      {"1 10 1 10 1 10 1 10 1 10 7 flex1", "m 0,0; c 1,10 2,20 3,30; c 4,40 5,50 0,57; "},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(drawing(outline(text)), expected) << text;
  EXPECT_EQ(drawing(outline("1 hlineto", {100 * kOne, 0})), "m 100,0; l 101,0; ");
}

}  // namespace
