/*
 * Builds small Type 1 fonts in memory, passes them through the whole loading sequence and compares
 * what comes out: error codes, metrics, code-to-glyph mappings and the font program written for
 * embedding. Most tests change a field of a TestFont, or patch its private part and encrypt it
 * again, and hand the result to Loaded, which runs the loading steps in their required order. The
 * written program is often compared byte for byte with the input, so a change in parsing that
 * alters even one byte shows up. The last test repeats the round trip with fonts installed on the
 * system.
 */
#include "fontdriver/type1/type1_program.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>

#include "fontdriver/type1_font.h"
#include "foundation/stream.h"

namespace DRV_FONT {
namespace {

// Runs the loading steps in order and stops at the first error, which stays in result. The manager
// and the measured metrics are usable only if result is 0, so tests check it before they touch
// either.
struct Loaded {
  CType1Program program;
  std::unique_ptr<IGlyphManager> manager;
  TFontMetrics metrics;
  int32_t result;

  // The code range goes in before parsing because ParseFontDict receives the metrics and may
  // narrow it: with an encoding of the font's own, lastChar drops from 255 to 66 in the
  // OwnEncodings test.
  explicit Loaded(const std::string& font, bool symbolicUse = false) {
    metrics.firstChar = 32;
    metrics.lastChar = 255;
    program.SetBuffer(fontData(font));
    result = program.FindHeader();
    if (result == 0) result = program.ParseFontDict(metrics);
    if (result == 0) result = program.CreateGlyphManager(manager, symbolicUse);
    if (result == 0) program.GetMetrics(metrics);
  }
  explicit Loaded(const TestFont& font, bool symbolicUse = false) : Loaded(font.binary(), symbolicUse) {}

  // The name must belong to a glyph of the font, since the search result is dereferenced directly.
  // If two glyphs share a name, the first is returned.
  const TType1Glyph& glyph(std::string_view name) const {
    return *std::ranges::find(program.glyphs(), name, &TType1Glyph::name);
  }
  // Returns the embedded program and checks that its two lengths, clear part and binary part, add
  // up to exactly the bytes written. EXPECT is needed here, as the ASSERT macros only work in
  // functions returning void.
  std::string written() const {
    DEDIRO::CStream out(0);
    uint32_t length1 = 0, length2 = 0;
    EXPECT_EQ(program.WriteFontFile(out, length1, length2), 0);
    const auto bytes = out.Contents();
    EXPECT_EQ(length1 + length2, bytes.size());
    return {bytes.begin(), bytes.end()};
  }
};

// Puts a line break in front of every 32 bytes, the first included, so the digits start on a line
// of their own. The mask with 15 also removes the sign bits that shifting a negative char brings
// in.
std::string hex(const std::string& bytes) {
  std::string text;
  for (size_t i = 0; i < bytes.size(); ++i) {
    if (i % 32 == 0) text += '\n';
    for (int shift : {4, 0}) text += "0123456789abcdef"[bytes[i] >> shift & 15];
  }
  return text;
}

// Makes one PFB segment: the byte 0x80, the kind, the length in four bytes with the lowest first,
// then the data. A length of 300 becomes 2C 01 00 00.
std::string segment(char kind, const std::string& data) {
  std::string text{'\x80', kind};
  for (size_t size = data.size(), i = 0; i < 4; ++i, size >>= 8) text += static_cast<char>(size);
  return text + data;
}

// Whatever the file form, the embedded program is the clear part and the binary part, complete.
TEST(Type1, FileForms) {
  TestFont font;
  const std::string expected = font.clear() + font.encrypted();
  const std::string encrypted = font.encrypted();
  std::string crlf = font.clear();
  // The carriage return lands in front of the last character of the clear part. The expected
  // output lacks it, so loading has to normalise this line end.
  crlf.insert(crlf.size() - 1, "\r");
  // Splitting the encrypted part over two segments of kind 2 checks that neighbouring segments are
  // joined before decryption. That form also has neither a trailer nor an end mark.
  const size_t half = encrypted.size() / 2;
  const std::string forms[] = {
      font.binary(),
      font.clear() + encrypted,
      font.clear() + hex(encrypted) + "\n" + TestFont::trailer(),
      crlf + encrypted + TestFont::trailer(),
      segment(1, font.clear()) + segment(2, encrypted) + segment(1, TestFont::trailer()) + "\x80\x03",
      segment(1, crlf) + segment(2, encrypted.substr(0, half)) + segment(2, encrypted.substr(half)),
  };
  for (const std::string& form : forms) {
    const Loaded loaded(form);
    ASSERT_EQ(loaded.result, 0);
    EXPECT_EQ(loaded.written(), expected);
  }
}

// The encrypted part may end in a byte that looks like the zeros behind it.
TEST(Type1, EncryptedPartEndingInZero) {
  // Each encrypted byte depends on the ones before it, so the last one can't simply be chosen. The
  // loop varies a glyph name and the byte added at the end until the encrypted text happens to end
  // in the character '0'.
  for (int i = 0; i < 256; ++i) {
    TestFont font;
    font.glyphs.push_back({std::string("g").append(std::to_string(i)), "0 500 hsbw endchar"});
    std::string text = font.privatePart() + static_cast<char>(i);
    encryptType1({reinterpret_cast<uint8_t*>(text.data()), text.size()}, kEexecKey);
    if (text.back() != '0') continue;
    EXPECT_EQ(Loaded(font.clear() + text + TestFont::trailer()).written(), font.clear() + text);
    return;
  }
  // Reached only if none of the 256 attempts ended in '0'; without this the test would pass having
  // checked nothing.
  FAIL();
}

// Lays out a file like a Macintosh resource fork: four bytes of head, the resource data, then the
// list of references. The font arrives in pieces, the last of them empty, and joining them must
// give the plain binary form again.
TEST(Type1, POSTResources) {
  TestFont font;
  const std::string parts[] = {font.clear(), font.encrypted(), TestFont::trailer(), ""};
  std::string data, references;
  // Writes the lowest bytes of a number, highest first: big(501, 2) gives 01 F5. The count is
  // already reduced when the shift is computed, so the last byte is shifted by 0.
  const auto big = [](size_t value, int bytes) {
    std::string text;
    while (bytes-- > 0) text += static_cast<char>(value >> 8 * bytes);
    return text;
  };
  for (const std::string& part : parts) {
    // A reference takes 12 bytes: id, name offset, attributes, a three-byte data offset and four
    // reserved bytes. The offset counts from the start of the resource data, so it must be taken
    // before this part is appended.
    references += big(501, 2) + big(0xFFFF, 2) + '\0' + big(data.size(), 3) + big(0, 4);
    // The stored length includes the type byte and the zero behind it, hence the 2 added to the
    // size of the part.
    data += big(part.size() + 2, 4) + '\x01' + '\0' + part;
  }
  const std::string file = "head" + data + references;
  const auto bytes = fontData(file);
  const auto joined = joinPOSTResources(*bytes, 4 + data.size(), 4, 4);
  EXPECT_EQ(std::string(joined.begin(), joined.end()), font.binary());
  EXPECT_THROW(joinPOSTResources(*bytes, 4 + data.size(), 4, 5), DEDIRO::CDrvException);
}

TEST(Type1, CharstringsWithoutRandomBytes) {
  // In a Type 1 font lenIV is the number of random bytes in front of each charstring, and -1 means
  // that charstrings aren't encrypted at all. The outline starts at the side bearing 10 and the
  // subroutine draws 100 to the right, which gives the right edge 110.
  for (int lenIV : {-1, 0, 1}) {
    TestFont font;
    font.lenIV = lenIV;
    font.subrs = {"100 0 rlineto return"};
    font.glyphs.push_back({"A", "10 500 hsbw 0 callsubr endchar"});
    const Loaded loaded(font);
    ASSERT_EQ(loaded.result, 0) << lenIV;
    EXPECT_EQ(loaded.glyph("A").width, 500);
    EXPECT_EQ(loaded.metrics.fontBBox, (std::array<int16_t, 4>{0, 0, 110, 0}));
    EXPECT_EQ(loaded.written(), font.clear() + font.encrypted());
  }
}

// Nothing was decrypted there, so nothing may be encrypted: it would destroy the text in front.
TEST(Type1, EmptySubroutine) {
  TestFont font;
  font.subrs = {"return", "return"};
  std::string text = font.privatePart();
  const std::string second = "dup 1 " + font.encoded("return");
  // Entry 1 now announces 0 bytes and has none behind RD. The search must succeed, because replace
  // throws if it is given npos.
  text.replace(text.find(second), second.size(), "dup 1 0 RD ");
  encryptType1({reinterpret_cast<uint8_t*>(text.data()), text.size()}, kEexecKey);
  const Loaded loaded(font.clear() + text + TestFont::trailer());
  ASSERT_EQ(loaded.result, 0);
  EXPECT_EQ(loaded.written(), font.clear() + text);
}

// As macOS writes it.
TEST(Type1, AnnouncedSubroutinesMayAllBeMissing) {
  const TestFont font;
  std::string text = font.privatePart();
  // The count rises from 0 to 4 while no subroutine is defined. Loading must accept that, and the
  // written program must keep the announced 4.
  text.replace(text.find("/Subrs 0"), 8, "/Subrs 4");
  encryptType1({reinterpret_cast<uint8_t*>(text.data()), text.size()}, kEexecKey);
  const Loaded loaded(font.clear() + text + TestFont::trailer());
  ASSERT_EQ(loaded.result, 0);
  EXPECT_EQ(loaded.written(), font.clear() + text);
}

TEST(Type1, GlyphMetrics) {
  TestFont font;
  // These follow the usual flex subroutines: 1 starts a flex, 2 records a point and 0 ends it.
  font.subrs = {"3 0 callothersubr pop pop setcurrentpoint return", "0 1 callothersubr return",
                "0 2 callothersubr return"};
  std::string flex = "1 callsubr";
  // Seven moves of 100 raise the current point by 700 for each flex. Twelve flexes make 8400, and
  // the final vlineto of 30 gives the expected 8430. The end point 70 700 passed to subroutine 0
  // is the same each time, so the heights must add up from the moves.
  for (int i = 0; i < 7; ++i) flex += " 10 100 rmoveto 2 callsubr";
  flex += " 50 70 700 0 callsubr";
  std::string manyFlexes = "0 600 hsbw";
  for (int i = 0; i < 12; ++i) manyFlexes += " " + flex;
  font.glyphs = {
      {".notdef", "0 250 hsbw endchar"},
      {"A", "20 722 hsbw 0 vmoveto 300 vlineto endchar"},
      {"acute", "5 333 hsbw 500 vmoveto 0 100 rlineto endchar"},
      {"Aacute", "7 9 hsbw 5 100 200 65 194 seac"},
      {"curve", "0 500 hsbw 0 100 100 0 0 -100 rrcurveto endchar"},
      {"flexes", manyFlexes + " 30 vlineto endchar"},
      {"tall", "0 0 300 -1000 sbw endchar"},
      {"odd", "0 500 hsbw 5 100 200 65 1 seac"},  // no accent of that code
  };
  const Loaded loaded(font);
  ASSERT_EQ(loaded.result, 0);
  EXPECT_EQ(loaded.glyph("A").height, 300);
  // The seac operands place the glyph with standard code 194, acute, over the one with code 65, A.
  // The accent reaches 500 + 100 and is raised by 200, hence 800; the bearing is the glyph's own 7
  // plus the 20 of the letter.
  const TType1Glyph& accented = loaded.glyph("Aacute");
  EXPECT_EQ(accented.width, 9) << "its own, not that of the letter";
  EXPECT_EQ(accented.bearingX, 27);
  EXPECT_EQ(accented.height, 800);
  // The control points lie at 100, but the curve itself peaks halfway at 75, so the height comes
  // from points on the curve.
  EXPECT_EQ(loaded.glyph("curve").height, 75);  // the highest of five points
  EXPECT_EQ(loaded.glyph("flexes").height, 8430);
  EXPECT_EQ(loaded.glyph("tall").verticalAdvance, -1000);
  EXPECT_EQ(loaded.glyph("odd").width, 500);
}

TEST(Type1, DamagedCharstrings) {
  const std::pair<std::string, int32_t> cases[] = {
      {"0 500 hsbw 1 callsubr", DEDIRO::kReadFailed},
      {"0 500 hsbw 5 0 div", DEDIRO::kReadFailed},
      {"500 hsbw", kStackUnderflow},
      {"return", kBadFontDictionary},
      {"0 500 hsbw 0 14 callothersubr", kBadFontDictionary},
      {"0 500 hsbw 0 callsubr", kStackOverflow},        // calls itself
      {"0 500 hsbw 0 0 0 65 65 seac", kStackOverflow},  // accents itself
  };
  for (const auto& [code, error] : cases) {
    TestFont font;
    // Subroutine 0 is the only one, so calling number 1 fails. It calls itself endlessly, yet does
    // no harm in the cases that never call it.
    font.subrs = {"0 callsubr return"};
    font.glyphs.push_back({"A", code});
    EXPECT_EQ(Loaded(font).result, error) << code;
  }
  // Few bytes that would run for hours.
  TestFont font;
  // Each of the eight levels calls the next one 30 times, which makes 30^8 or about 656 billion
  // calls at the bottom. The nesting is only nine deep, so a limit on depth can't stop it; the
  // number of calls has to be limited too.
  for (int level = 1; level <= 8; ++level) {
    std::string body;
    for (int i = 0; i < 30; ++i) body.append(std::to_string(level)).append(" callsubr ");
    font.subrs.push_back(body.append("return"));
  }
  font.subrs.push_back("return");
  font.glyphs.push_back({"A", "0 500 hsbw 0 callsubr endchar"});
  EXPECT_EQ(Loaded(font).result, kTooManyCalls);
}

TEST(Type1, DamagedSections) {
  TestFont font;
  EXPECT_EQ(Loaded("no font at all").result, DEDIRO::kReadFailed);
  EXPECT_EQ(Loaded(font.clear()).result, kBadFontDictionary);
  // The second segment claims 4294967295 bytes and the file ends right behind that length.
  EXPECT_EQ(Loaded(segment(1, font.clear()) + "\x80\x02\xFF\xFF\xFF\xFF").result, DEDIRO::kReadFailed);
  TestFont empty;
  empty.glyphs.clear();
  empty.announcedGlyphs = "1";
  EXPECT_EQ(Loaded(empty).result, DEDIRO::kReadFailed);
  // Fewer glyphs than announced are fine.
  font.announcedGlyphs = "16#12C";
  // 16#12C is a PostScript number in base 16, that is 300, while the font holds a single glyph.
  // Having no glyph at all, as above, is an error.
  EXPECT_EQ(Loaded(font).program.glyphs().size(), 1u);
}

// A new width must fit into the bytes of the old one. Type 1 numbers take one byte from -107 to
// 107, two bytes up to 1131 in size and five beyond that, so 100 can become 50 but not 200, and
// 500 can become 600 but not 1200. With a div, both operands may change: 30 is too small for two
// bytes, but 120 4 div fits.
TEST(Type1, ChangesWidthsInPlace) {
  const struct {
    std::string before;
    uint16_t width;
    std::string after;  // empty: refused
  } cases[] = {
      {"0 100 hsbw endchar", 50, "0 50 hsbw endchar"},
      {"0 100 hsbw endchar", 200, ""},
      {"0 500 hsbw endchar", 600, "0 600 hsbw endchar"},
      {"0 500 hsbw endchar", 1200, ""},
      {"0 2000 hsbw endchar", 5, "0 5 hsbw endchar"},
      {"0 1000 2 div hsbw endchar", 700, "0 700 1 div hsbw endchar"},
      {"0 1000 2 div hsbw endchar", 30, "0 120 4 div hsbw endchar"},
      {"0 100 50 div hsbw endchar", 20, "0 100 5 div hsbw endchar"},
      {"100 2 div 500 hsbw endchar", 600, "100 2 div 600 hsbw endchar"},
      {"0 0 500 0 sbw endchar", 600, "0 0 600 0 sbw endchar"},
      {"0 callsubr 0 0 rlineto endchar", 400, "0 callsubr 0 0 rlineto endchar"},
  };
  for (const auto& c : cases) {
    TestFont font;
    font.subrs = {"0 500 hsbw return"};
    font.glyphs.push_back({"A", c.before});
    Loaded loaded(font);
    ASSERT_EQ(loaded.result, 0) << c.before;
    const uint16_t glyph = loaded.manager->CodeToGlyph('A');
    const uint16_t old = loaded.manager->GetGlyphWidth(glyph);
    EXPECT_EQ(loaded.manager->SetGlyphWidth(glyph, c.width), !c.after.empty()) << c.before;
    // A refused change must leave the old width in place, both in the manager and in the written
    // program.
    EXPECT_EQ(loaded.manager->GetGlyphWidth(glyph), c.after.empty() ? old : c.width) << c.before;

    // What is embedded says the same.
    const Loaded again(loaded.written());
    EXPECT_EQ(again.glyph("A").width, c.after.empty() ? old : c.width) << c.before;
    // Two cases are checked by width only. The 5 that replaces 2000 stays in the long five-byte
    // form, and in the other case the width comes from a subroutine, so neither can be compared
    // with a font built from the text.
    if (c.before.starts_with("0 callsubr") || c.before.find("2000") != c.before.npos) continue;
    if (!c.after.empty()) font.glyphs.back().second = c.after;
    EXPECT_EQ(loaded.written(), font.clear() + font.encrypted()) << c.before;
  }
  // This font has only glyph 0, so index 1 is out of range and must be refused.
  Loaded loaded(TestFont{});
  EXPECT_FALSE(loaded.manager->SetGlyphWidth(1, 500));
}

TEST(Type1, FontDictionary) {
  TestFont font;
  // The Notice string contains a name, an escaped parenthesis and an open brace. The parser has to
  // skip strings as a whole, or it would take the weight from there or lose its place.
  font.dictionary =
      "/FontInfo 5 dict dup begin /Notice (/Weight \\( {) def /Weight (SemiBold Italic) readonly def\n"
      "/ItalicAngle -12.5 def /isFixedPitch true def /UnderlinePosition -150.7 def /UnderlineThickness 60 "
      "def end\n"
      "/FontBBox{-168 -218 1000.5 898}readonly def /FontMatrix [0.001 0 1.67e-4 0.001 0 0] def\n"
      "/Encoding StandardEncoding def\n";
  font.glyphs.push_back({"space", "0 278 hsbw endchar"});
  font.glyphs.push_back({"x", "0 500 hsbw 440 vlineto endchar"});
  const Loaded loaded(font);
  ASSERT_EQ(loaded.result, 0);
  const TFontMetrics& m = loaded.metrics;
  EXPECT_EQ(m.weight, 600);
  EXPECT_FLOAT_EQ(m.italicAngle, -12.5);
  EXPECT_TRUE(m.fixedPitch);
  // Fractions are cut off toward zero: -150.7 gives -150, and 1000.5 in the box gives 1000. The
  // line height is 898 + 218 = 1116, and the x-height is measured on the glyph x.
  EXPECT_EQ(m.underlinePosition, -150);
  EXPECT_EQ(m.strikeoutSize, 60);
  EXPECT_EQ(m.fontBBox, (std::array<int16_t, 4>{-168, -218, 1000, 898}));
  EXPECT_EQ(m.lineHeight, 1116);
  EXPECT_EQ(m.capHeight, 680);
  EXPECT_EQ(m.xHeight, 440);
  EXPECT_EQ(m.firstChar, 32);
  EXPECT_FALSE(m.symbolic);
  EXPECT_EQ(loaded.program.unitsPerEm(), 1000);

  // The later entries replace the earlier ones. One unit is now 1/2048 em, and metrics are scaled
  // to 1000 per em: 898 becomes 438 and the width 500 becomes 244.
  font.dictionary += "/FontMatrix [0.00048828125 0 0 0.00048828125 0 0] def /Weight (Roman) def";
  const Loaded large(font);
  EXPECT_EQ(large.program.unitsPerEm(), 2048);
  EXPECT_EQ(large.metrics.ascent, 438);
  EXPECT_EQ(large.metrics.weight, 500);
  EXPECT_EQ(large.manager->GetCodeWidth('x'), 244);

  // An encoding must define at least one code, have no more than 256 entries and use codes up to
  // 255. A matrix of zeros is accepted without an error.
  for (const auto& [entry, error] : std::initializer_list<std::pair<std::string, int32_t>>{
           {"/Blend 3 dict def", kMultipleMaster},
           {"/FontBBox {1 2 3} def", DEDIRO::kReadFailed},
           {"/Encoding 256 array readonly def", kBadEncoding},
           {"/Encoding 257 array dup 1 /A put def", kBadEncoding},
           {"/Encoding 256 array dup 256 /A put def", kBadEncoding},
           {"/FontMatrix [0 0 0 0 0 0] def", 0}}) {
    TestFont damaged;
    damaged.dictionary += entry + "\n";
    EXPECT_EQ(Loaded(damaged).result, error) << entry;
  }
}

TEST(Type1, OwnEncodings) {
  TestFont font;
  font.glyphs.push_back({"A", "0 500 hsbw endchar"});
  font.glyphs.push_back({"odd", "0 600 hsbw endchar"});
  // Both spellings give code 65 to odd and code 66 to A: the first with put, where 8#102 is octal
  // for 66, the second by position in a literal array of 67 names.
  for (std::string_view encoding : {
           "256 array 0 1 255 {1 index exch /.notdef put} for dup 65 /odd put dup 8#102 /A put readonly "
           "def\n",
           "[ /.a /.b /c /d /e /f /g /h /i /j /k /l /m /n /o /p /q /r /s /t /u /v /w /x /y /z /0 /1 /2 /3 /4 "
           "/5 /6 /7 /8 "
           "/9 /a0 /a1 /a2 /a3 /a4 /a5 /a6 /a7 /a8 /a9 /b0 /b1 /b2 /b3 /b4 /b5 /b6 /b7 /b8 /b9 /c0 /c1 /c2 "
           "/c3 /c4 /c5 "
           "/c6 /c7 /c8 /odd /A ] def\n",
       }) {
    font.dictionary = "/FontName /Test def /Encoding " + std::string(encoding);
    const Loaded text(font);
    ASSERT_EQ(text.result, 0) << encoding;
    EXPECT_TRUE(text.metrics.symbolic);
    EXPECT_EQ(text.metrics.lastChar, 66);
    EXPECT_EQ(text.manager->CodeToGlyph('A'), 1);  // by its name
    // With symbolic use the font's own codes count, so 65 finds odd. Without it the character 'A'
    // is looked up by glyph name and finds glyph 1.
    const Loaded symbols(font, true);
    EXPECT_EQ(symbols.manager->CodeToGlyph(65), 2);
    EXPECT_EQ(symbols.manager->CodeToGlyph(66), 1);
    EXPECT_EQ(symbols.manager->GlyphToCode(2), 65u);
  }
}

TEST(Type1, AGlyphMayHaveSeveralCodes) {
  TestFont font;
  font.glyphs.push_back({"Gamma", "0 500 hsbw endchar"});
  font.glyphs.push_back({"Delta", "0 600 hsbw endchar"});
  font.dictionary =
      "/FontName /Test def /Encoding 256 array dup 0 /Gamma put dup 1 /Delta put dup 161 /Gamma put "
      "dup 162 /Delta put readonly def\n";
  // Gamma has the codes 0 and 161, Delta 1 and 162. A mapping that kept one code per glyph would
  // lose one of each pair.
  const Loaded symbols(font, true);
  ASSERT_EQ(symbols.result, 0);
  EXPECT_EQ(symbols.manager->CodeToGlyph(161), 1);
  EXPECT_EQ(symbols.manager->CodeToGlyph(1), 2);
  EXPECT_EQ(symbols.manager->CodeToGlyph(162), 2);
}

// Other forms of a character have names of their own and never take its place.
TEST(Type1, GlyphNames) {
  TestFont font;
  // TestFont already contains glyph 0, so these names get the indices 1 to 6, and the .notdef
  // added below gets 7 without becoming the default glyph.
  for (const char* name : {"f_f", "a.sc", "f", "custom", "b.alt", "Aacute"}) {
    font.glyphs.push_back({name, "0 500 hsbw endchar"});
  }
  font.glyphs.push_back({".notdef", "0 1 hsbw endchar"});
  const Loaded loaded(font);
  ASSERT_EQ(loaded.result, 0);
  const IGlyphManager& manager = *loaded.manager;
  EXPECT_EQ(manager.defaultGlyph(), 0);
  EXPECT_EQ(manager.CodeToGlyph('f'), 3);
  EXPECT_EQ(manager.CodeToGlyph('a'), 2);  // the font has no plain one
  EXPECT_EQ(manager.CodeToGlyph(0xC1), 6);
  EXPECT_EQ(manager.CodeToGlyph('z'), 0);
  EXPECT_FALSE(manager.IsSymbolic());
  // Every name must map to a code that leads back to its own glyph, even custom, which stands for
  // no known character. A name that is neither known nor in the font gives 0.
  for (uint16_t glyph = 1; glyph < 7; ++glyph) {
    const std::string& name = loaded.program.glyphs()[glyph].name;
    EXPECT_EQ(manager.CodeToGlyph(loaded.program.MapGlyphName(name)), glyph) << name;
  }
  EXPECT_EQ(loaded.program.MapGlyphName("c.sc"), 'c');
  EXPECT_EQ(loaded.program.MapGlyphName("nothing"), 0);

  DEDIRO::CStream out(0);
  EXPECT_EQ(loaded.program.WriteCharSet(out), 0);
  const auto text = out.Contents();
  // The names come in glyph order, and .notdef is left out.
  EXPECT_EQ(std::string(text.begin(), text.end()), "/f_f/a.sc/f/custom/b.alt/Aacute");
}

TEST(Type1, HeaderForTheFontList) {
  // Only the clear text up to eexec is supplied, so the header has to be found without any
  // encrypted part.
  const auto parse = [](const std::string& dictionary, TType1Header& header) {
    const std::string text = "%!FontType1-1.0: Test\n" + dictionary + " currentfile eexec ";
    return CType1Program::Parse({reinterpret_cast<const uint8_t*>(text.data()), text.size()}, header);
  };
  TType1Header header;
  EXPECT_EQ(parse("/FontName /My#20Font def", header), 0);
  EXPECT_EQ(header.postScriptName, "My Font");
  EXPECT_EQ(header.familyName, u"My Font");
  EXPECT_EQ(header.style, 400u << 20);
  EXPECT_EQ(parse("/FamilyName (Caf\xE9) def /Weight (Black) def /ItalicAngle -12 def /isFixedPitch true def "
                  "/FontName /Cafe-Black def",
                  header),
            0);
  EXPECT_EQ(header.familyName, u"Café");
  EXPECT_EQ(header.style, 900u << 20 | kBoldBit | fsItalic);
  EXPECT_TRUE(header.isFixedPitch);
  // The same header is used again: the bold and italic bits of the previous font must be gone from
  // the style, which holds the weight from bit 20 upward.
  EXPECT_EQ(parse("/FontName /A def /Weight (Semibold) def /ItalicAngle 0 def", header), 0);
  EXPECT_EQ(header.style, 500u << 20);

  // ZapfDingbats is recognised behind a subset prefix such as ABCDEF+, plain Dingbats only without
  // one.
  for (const auto& [name, isDingbats] : std::initializer_list<std::pair<std::string, bool>>{
           {"ABCDEF+ZapfDingbats", true}, {"ABCDEF+Dingbats", false}, {"Dingbats", true}, {"Other", false}}) {
    EXPECT_EQ(parse("/FontName /" + name + " def", header), 0);
    EXPECT_EQ(header.isDingbats, isDingbats) << name;
  }
  EXPECT_EQ(parse("/FontName /A def /Blend 1 dict def", header), kMultipleMaster);
  EXPECT_EQ(parse("/Weight (Bold) def", header), DEDIRO::kReadFailed);
}

// The fonts of the packages fonts-urw-base35 and gsfonts-x11, in both file forms.
TEST(Type1, InstalledFonts) {
  size_t count = 0;
  for (const char* folder : {"/usr/share/fonts/type1/urw-base35", "/usr/share/fonts/X11/Type1"}) {
    std::error_code error;
    // With an error code, a missing folder gives an empty loop instead of an exception.
    for (const auto& entry : std::filesystem::directory_iterator(folder, error)) {
      const std::string kind = entry.path().extension().string();
      if (kind != ".t1" && kind != ".pfb" && kind != ".pfa") continue;
      ++count;
      CType1Program program;
      ASSERT_EQ(program.ReadFontFile(entry.path().string()), 0);
      ASSERT_EQ(program.FindHeader(), 0) << entry.path();
      DEDIRO::CStream out(0);
      uint32_t length1, length2;
      ASSERT_EQ(program.WriteFontFile(out, length1, length2), 0);
      // The binary part starts at length1. Its decrypted text must end in the closing command,
      // which shows that it was neither cut short nor followed by trailer bytes.
      std::vector<uint8_t> text(out.GetBuffer(length1), out.GetBuffer(length1 + length2));
      decryptType1(text, kEexecKey);
      EXPECT_TRUE(std::string(text.begin(), text.end()).ends_with("mark currentfile closefile\n"))
          << entry.path();
    }
  }
  if (count == 0) GTEST_SKIP() << "no Type 1 fonts are installed";
}

}  // namespace
}  // namespace DRV_FONT
