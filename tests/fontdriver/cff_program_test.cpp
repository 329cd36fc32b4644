/*
 * Checks how CCFFProgram reads CFF fonts, rejects damaged ones and writes subsets, using small
 * fonts assembled in memory. The base fonts are namedFont(), with glyph names, and cidFont(), with
 * CIDs and several font DICTs; a test changes a copy and builds it. Subset tests add glyphs first,
 * write the program, load the written bytes again through reload() and compare names, outlines and
 * widths with the source. Errors are compared as numbers, which errorOf() takes from the
 * exception.
 */
#include <gtest/gtest.h>

#include <functional>

#include "fontdriver/cff/cff_program.h"
#include "fontdriver/cff_font_builder.h"

namespace {

using namespace DRV_FONT;
using cff_test::Builder;
using cff_test::Bytes;
using cff_test::charString;
using cff_test::dict;
using cff_test::escaped;
using cff_test::op;
using cff_test::squares;

int32_t errorOf(const std::function<void()>& action) {
  try {
    action();
  } catch (const DEDIRO::CDrvException& failure) {
    // The sign is dropped and only the low 16 bits are kept: -293 gives 293. Exceptions of another
    // type pass through.
    return -failure.code() & 0xFFFF;
  }
  return 0;
}
int32_t errorOf(const Builder& font) {
  return errorOf([&] { CCFFProgram program(font.file()); });
}

std::unique_ptr<CCFFProgram> reload(const CCFFProgram& program, bool asCIDFont, bool keepCIDs) {
  return std::make_unique<CCFFProgram>(
      std::make_shared<const DRV_FONT::FontBytes>(program.WriteCFFSubset({}, asCIDFont, keepCIDs)));
}

auto outlineOf(const CCFFProgram& program, uint16_t glyph) {
  CGlyphPath path;
  program.BuildOutline(glyph, path);
  return std::pair(path.operations, path.points);
}

// A font of .notdef, A, B, acute, Aacute (made of two parts), a.sc, uni20AC, f_i and xyzzy.
Builder namedFont() {
  Builder font;
  font.strings = {"a.sc", "uni20AC", "f_i", "xyzzy"};
  font.charStrings = squares(9);
  // Width 550, then the accent's offset 20 300 and the Standard Encoding codes of the parts, 65
  // for A and 194 for acute.
  font.charStrings[4] = charString("550 20 300 65 194 endchar");
  // Format 0, then a string number of two bytes for each glyph after .notdef: 0 34 is A, and 1 135
  // is 391, the first of `strings`.
  font.charset = {0, 0, 34, 0, 35, 0, 125, 0, 171, 1, 135, 1, 136, 1, 137, 1, 138};
  return font;
}

// CIDs 0, 5, 3, 9, 10 of three font DICTs.
Builder cidFont() {
  Builder font;
  font.strings = {"Adobe", "Japan1", "Notice"};
  font.topValues = dict({391, 392, 6, escaped(30), 393, op(1)});
  font.charStrings = squares(5);
  // The CIDs do not rise with the glyph index, so a mix-up of the two shows.
  font.charset = {0, 0, 5, 0, 3, 0, 9, 0, 10};
  // Nominal widths of 10, 20 and 30 tell which font DICT a glyph used.
  font.fontDicts = {{{}, dict({10, op(21)}), {}}, {{}, dict({20, op(21)}), {}}, {{}, dict({30, op(21)}), {}}};
  // Format 3 with two ranges: glyph 0 uses DICT 0, glyphs 1 to 4 use DICT 2, and 5 ends the list.
  // So glyph 2 is 502 + 30 = 532 wide.
  font.fdSelect = {3, 0, 2, 0, 0, 0, 0, 1, 2, 0, 5};
  return font;
}

// A subroutine of a few bytes that draws `calls` to the fifth lines, and thousands of glyphs that call it.
Builder swellingFont(int calls) {
  Builder font;
  const auto repeated = [&](const std::string& words) {
    std::string text;
    for (int i = 0; i < calls; ++i) text += words;
    return charString(text + "return");
  };
  // The bias for so few subroutines is 107, so level - 107 calls subroutine `level`. Subroutines 0
  // to 3 each call the next one `calls` times and subroutine 4 draws, which makes calls^5 lines
  // per glyph: 32 for 2 and 32768 for 8.
  for (int level = 1; level < 5; ++level)
    font.globalSubrs.push_back(repeated(std::to_string(level - 107) + " callgsubr "));
  font.globalSubrs.push_back(repeated("1 hlineto "));
  font.charStrings.assign(3000, charString("0 hmoveto -107 callgsubr endchar"));
  font.strings = {"Adobe", "Identity"};
  font.topValues = dict({391, 392, 0, escaped(30)});
  // One range from CID 1 with 0x0BB6 = 2998 more covers the 2999 glyphs after .notdef.
  font.charset = {2, 0, 1, 0x0B, 0xB6};
  font.fontDicts = {{}};
  font.fdSelect = {3, 0, 1, 0, 0, 0, 0x0B, 0xB8};
  return font;
}

TEST(CFFProgram, GlyphsThatSwellHaveALimitTogether) {
  const auto glyphsOf = [](CCFFProgram& program) {
    // Declared outside the action, so after an exception it still tells how many glyphs went in.
    uint16_t glyph = 0;
    const int error = errorOf([&] {
      for (; glyph < program.numGlyphs(); ++glyph) program.AddSubsetGlyph(glyph, glyph);
    });
    return std::pair(error, glyph);
  };
  CCFFProgram sound(swellingFont(2).file());
  EXPECT_EQ(glyphsOf(sound), std::pair(0, uint16_t{3000}));
  CCFFProgram hostile(swellingFont(8).file());
  const auto [error, count] = glyphsOf(hostile);
  EXPECT_EQ(error, 379);
  EXPECT_GT(count, 1);
  // The glyph that went over the limit must leave nothing in the subset.
  EXPECT_EQ(hostile.subsetGlyphs().size(), count);
  EXPECT_EQ(errorOf([&] { hostile.WriteCFFSubset({}, true, true); }), 0) << "what was added can be written";
}

TEST(CFFProgram, ReadsNamesAndWidths) {
  Builder font = namedFont();
  font.name = "ABCDEF+Minion";
  const CCFFProgram program(font.file());
  EXPECT_EQ(program.fontName(), "Minion");
  EXPECT_EQ(program.numGlyphs(), 9);
  EXPECT_EQ(program.glyphName(2), "B");
  EXPECT_EQ(program.glyphName(5), "a.sc");
  EXPECT_EQ(program.GetGlyphWidth(2), 502);
  EXPECT_EQ(program.GetGlyphWidth(4), 550);
  EXPECT_EQ(program.GetGlyphWidth(9), 0);
  EXPECT_FALSE(program.IsCIDKeyed());
  EXPECT_EQ(CCFFProgram::ReadFontName(font.build()), "Minion");

  // With nothing behind the tag, the name stays whole.
  font.name = "ABCDEF+";
  EXPECT_EQ(CCFFProgram(font.file()).fontName(), "ABCDEF+");
}

TEST(CFFProgram, MapsNamesToUnicode) {
  const CCFFProgram program(namedFont().file());
  // Names without a Unicode value get 0xF000 plus the glyph index: a.sc is glyph 5, so 0xF005.
  // b.alt is not in the font and falls back to the part before the dot.
  const std::pair<const char*, uint16_t> names[] = {
      {"A", 'A'},        {"a.sc", 0xF005}, {"uni20AC", 0x20AC}, {"f_i", 0xF007},
      {"xyzzy", 0xF008}, {"nothing", 0},   {"b.alt", 'b'},      {"", 0}};
  for (const auto& [name, value] : names) EXPECT_EQ(program.MapGlyphName(name), value) << name;

  const auto manager = program.CreateGlyphManager();
  EXPECT_EQ(manager->GetType(), GlyphManagerType::kCFF);
  EXPECT_EQ(manager->CodeToGlyph('B'), 2);
  EXPECT_EQ(manager->CodeToGlyph(0x20AC), 6);
  EXPECT_EQ(manager->CodeToGlyph(0xF008), 8);
  EXPECT_EQ(manager->CodeToGlyph('C'), 0);
  EXPECT_EQ(manager->GlyphToCode(7), 0xF007u);
  EXPECT_EQ(manager->GetCodeWidth('B'), 502);
  EXPECT_FALSE(manager->IsSymbolic());
}

TEST(CFFProgram, ReadsItsOwnEncoding) {
  Builder font = namedFont();
  // 0x81 is format 1 with supplements: two ranges of first code and number of further codes, then
  // one supplement that gives code 97 to string 35.
  font.encoding = {0x81, 2, 65, 1, 200, 0, 1, 97, 0, 35};  // 65, 66, 200 to glyphs 1 to 3, 97 to "B"
  CCFFProgram program(font.file());
  ASSERT_TRUE(program.hasOwnEncoding());
  // With an encoding of its own, the font maps a name to the glyph index instead of 0xF008.
  EXPECT_EQ(program.MapGlyphName("xyzzy"), 8);
  EXPECT_EQ(program.MapGlyphName("nothing"), 0);
  const auto manager = program.CreateGlyphManager();
  // Only the low byte of a code counts: 0x141 finds the glyph of 0x41, 65.
  const std::pair<uint32_t, uint16_t> codes[] = {{65, 1}, {66, 2}, {200, 3}, {97, 2}, {98, 0}, {0x141, 1}};
  for (const auto& [code, glyph] : codes) EXPECT_EQ(manager->CodeToGlyph(code), glyph) << code;
  EXPECT_EQ(manager->IsSymbolic(), 0);

  // The font object gives another glyph a code of its own.
  program.codeTable()[70] = 8;
  // The codes stand for glyphs 0, 1, 8 and 2, so the subset has four.
  for (uint16_t code : {0, 65, 70, 97}) program.AddSubsetGlyph(manager->CodeToGlyph(code), code);
  const auto subset = reload(program, false, true);
  ASSERT_TRUE(subset->hasOwnEncoding());
  const auto written = subset->CreateGlyphManager();
  EXPECT_EQ(subset->numGlyphs(), 4);
  // 66 was never added, but its glyph B came in through 97, so the written encoding still has to
  // know it; 200 loses its code with its glyph.
  for (uint16_t code : {65, 70, 97, 66})
    EXPECT_EQ(subset->glyphName(written->CodeToGlyph(code)), program.glyphName(manager->CodeToGlyph(code)))
        << code;
  EXPECT_EQ(written->CodeToGlyph(200), 0);
}

TEST(CFFProgram, ReadsCIDKeyedFonts) {
  CCFFProgram program(cidFont().file());
  ASSERT_TRUE(program.IsCIDKeyed());
  const std::pair<uint16_t, uint16_t> cids[] = {{0, 0}, {5, 1}, {4, 0}, {3, 2}, {10, 4}, {11, 0}};
  for (const auto& [cid, glyph] : cids) EXPECT_EQ(program.CIDToGlyph(cid), glyph) << cid;
  EXPECT_EQ(program.GetGlyphWidth(0), 510);  // with the nominal width of its font DICT
  EXPECT_EQ(program.GetGlyphWidth(2), 532);

  std::optional<TCFFCIDInfo> info;
  EXPECT_EQ(CCFFProgram::GetCIDSystemInfo(cidFont().build(), info), 0);
  ASSERT_TRUE(info);
  EXPECT_EQ(info->registry, "Adobe");
  EXPECT_EQ(info->ordering, "Japan1");
  EXPECT_EQ(info->supplement, 6);
  // Cleared first, so that a leftover value cannot hide that a font without CIDs leaves it empty.
  info.reset();
  EXPECT_EQ(CCFFProgram::GetCIDSystemInfo(namedFont().build(), info), 0);
  EXPECT_FALSE(info);
  EXPECT_EQ(-CCFFProgram::GetCIDSystemInfo(Bytes{1, 0, 4}, info) & 0xFFFF, 293);
}

TEST(CFFProgram, ScalesWidthsByTheFontMatrix) {
  // 0.0005 0 0 0.0005 0 0 as packed decimals, and 1 0 0 1 0 0.
  const Bytes half = {30, 0x0A, 0x00, 0x05, 0xFF, 139, 139, 30, 0x5C, 0x4F, 139, 139, 12, 7};
  const Bytes one = {140, 139, 139, 140, 139, 139, 12, 7}, none = {139, 139, 139, 139, 139, 139, 12, 7};
  Builder font = namedFont();
  font.topValues = half;
  CCFFProgram program(font.file());
  EXPECT_EQ(program.unitsPerEm(), 2000);
  // 502 units of 2000 per em are 251 thousandths.
  EXPECT_EQ(program.GetGlyphWidth(2), 251);
  program.AddSubsetGlyph(0, 0);
  EXPECT_EQ(reload(program, false, false)->unitsPerEm(), 2000);

  font.topValues = none;
  EXPECT_EQ(CCFFProgram(font.file()).unitsPerEm(), 1000);

  Builder keyed = cidFont();
  keyed.topValues.insert(keyed.topValues.end(), one.begin(), one.end());
  for (auto& fontDict : keyed.fontDicts) fontDict.values = half;
  // The matrices of Top DICT and font DICT are combined: (502 + 30) / 2 = 266.
  EXPECT_EQ(CCFFProgram(keyed.file()).GetGlyphWidth(2), 266);
}

TEST(CFFProgram, RejectsDamagedFonts) {
  // Each call damages a fresh copy; the first leaves the font unchanged and gives 0, so the errors
  // below come from the change alone.
  const auto changed = [](const std::function<void(Builder&)>& change, Builder font = namedFont()) {
    change(font);
    return errorOf(font);
  };
  EXPECT_EQ(changed([](Builder&) {}), 0);
  EXPECT_EQ(changed([](Builder& f) { f.topValues = dict({3, escaped(6)}); }), 380);
  EXPECT_EQ(changed([](Builder& f) { f.topValues = dict({1, 2, 3, op(5)}); }), 305);
  EXPECT_EQ(changed([](Builder& f) { f.topValues = dict(std::vector<int>(98, 1)); }), 304);
  EXPECT_EQ(changed([](Builder& f) { f.charStrings.clear(); }), 293);
  EXPECT_EQ(changed([](Builder& f) { f.charset[0] = 3; }), 293);
  // The charset still refers to the string that is gone, number 394.
  EXPECT_EQ(changed([](Builder& f) { f.strings.pop_back(); }), 293);
  EXPECT_EQ(changed([](Builder& f) { f.encoding = {2, 1}; }), 293);
  // Without a charset, glyphs are named by ISOAdobe, which has 229 places; a 230th glyph has no
  // name.
  EXPECT_EQ(changed([](Builder& f) { f.charset.clear(), f.charStrings = squares(229); }), 0);
  EXPECT_EQ(changed([](Builder& f) { f.charset.clear(), f.charStrings = squares(230); }), 293);

  Builder selectsUnknownDict = cidFont();
  // Format 0 with a byte per glyph: glyph 2 asks for DICT 7 of three.
  selectsUnknownDict.fdSelect = {0, 0, 0, 7, 0, 0};
  EXPECT_EQ(errorOf([&] { CCFFProgram(selectsUnknownDict.file()).GetGlyphWidth(2); }), 293);

  Builder type1 = namedFont();
  type1.topValues = dict({1, escaped(6)});
  EXPECT_EQ(errorOf([&] { CCFFProgram(type1.file()).GetGlyphWidth(2); }), 1108);
}

TEST(CFFProgram, WritesDictValuesThatAreNotDefaults) {
  Builder font = namedFont();
  // Becomes string 395, behind the four of namedFont(). The subset drops unused strings and
  // numbers it 391, as a check below expects.
  font.strings.push_back("The notice");
  font.topValues = dict({395, op(1), -10, -200, 1000, 900, op(5), 1, escaped(1)});
  font.privateValues = dict({-15, 15, 700, 12, op(6), -200, 10, op(7), 77, op(10), 500, op(20), 600, op(21)});
  const Bytes blueScale = {30, 0x0A, 0x03, 0x75, 0xFF, 12, 9};
  font.privateValues.insert(font.privateValues.end(), blueScale.begin(), blueScale.end());
  CCFFProgram program(font.file());
  program.AddSubsetGlyph(0, 0);
  const Bytes written = program.WriteCFFSubset("New", false, false);
  const auto contains = [&](const Bytes& part) {
    return std::search(written.begin(), written.end(), part.begin(), part.end()) != written.end();
  };
  EXPECT_TRUE(contains(blueScale));
  EXPECT_TRUE(contains(dict({-15, 15, 700, 12, op(6), -200, 10, op(7)})));
  EXPECT_TRUE(contains(dict({391, op(1), -10, -200, 1000, 900, op(5), 1, escaped(1)})));
  EXPECT_TRUE(contains(cff_test::bytesOf("The notice")));
  EXPECT_FALSE(contains(cff_test::bytesOf("xyzzy")));
  EXPECT_EQ(CCFFProgram::ReadFontName(written), "New");
}

TEST(CFFSubset, KeepsNamesOutlinesAndWidths) {
  CCFFProgram program(namedFont().file());
  // Glyph 4 brings its parts 1 and 3, so the order is 0, 8, 4, 1, 3, 2.
  for (uint16_t glyph : {0, 8, 4, 2}) program.AddSubsetGlyph(glyph, glyph);
  EXPECT_EQ(program.AddSubsetGlyph(8, 1), 1);    // there already
  ASSERT_EQ(program.subsetGlyphs().size(), 6u);  // with the parts of Aacute
  EXPECT_EQ(program.subsetGlyphs()[3].name, "A");
  EXPECT_EQ(program.subsetGlyphs()[4].name, "acute");
  EXPECT_TRUE(program.HasNonStandardGlyphs());

  // A changed width leaves accent and base alone.
  uint16_t accented = 4;
  // FindGlyph() returns the position in the subset, which is what SetGlyphWidth() takes, not the
  // glyph index.
  ASSERT_TRUE(program.SetGlyphWidth(static_cast<size_t>(program.FindGlyph(accented)), 600));

  const auto subset = reload(program, false, false);
  ASSERT_EQ(subset->numGlyphs(), 6);
  for (const TCFFGlyph& glyph : program.subsetGlyphs()) {
    // The written order may differ, so the glyph is looked up by name; the assertion ends the
    // search after six.
    uint16_t written = 0;
    while (subset->glyphName(written) != glyph.name) ASSERT_LT(++written, 6) << glyph.name;
    EXPECT_EQ(outlineOf(*subset, written), outlineOf(program, glyph.glyph)) << glyph.name;
    EXPECT_EQ(subset->GetGlyphWidth(written), glyph.glyph == 4 ? 600 : program.GetGlyphWidth(glyph.glyph));
  }
  std::string names = program.WriteCharSet();
  EXPECT_EQ(names, "/xyzzy/Aacute/A/acute/B");
}

TEST(CFFSubset, ChangesNothingWhenAGlyphFails) {
  Builder font = namedFont();
  font.charStrings[2] = charString("0 0 65 255 endchar");  // no such accent
  font.charStrings[3] = charString("0 0 65 65 endchar");   // Aacute has an accented part
  CCFFProgram program(font.file());
  // Both glyphs have the sound base A and a second part that fails, yet not even A may stay in the
  // subset.
  for (uint16_t glyph : {2, 4}) EXPECT_EQ(errorOf([&] { program.AddSubsetGlyph(glyph, 1); }), 293);
  EXPECT_EQ(program.AddSubsetGlyph(9, 1), 0);
  EXPECT_EQ(errorOf([&] { program.AddSubsetGlyphCode(9, 9, 1); }), 309);
  EXPECT_TRUE(program.subsetGlyphs().empty());
}

TEST(CFFSubset, RefusesAnAccentedGlyphThatACIDFontCouldNotDraw) {
  Builder font = namedFont();
  // rlineto takes pairs, and three operands leave one over. Only the acute is damaged, but Aacute
  // needs its outline.
  font.charStrings[3] = charString("0 0 rmoveto 1 2 3 rlineto endchar");
  CCFFProgram program(font.file());
  EXPECT_EQ(errorOf([&] { program.AddSubsetGlyphCode(4, 4, 4); }), 293);
  EXPECT_TRUE(program.subsetGlyphs().empty());
}

TEST(CFFSubset, OfCIDKeyedFont) {
  CCFFProgram program(cidFont().file());
  for (uint16_t cid : {0, 3, 9}) program.AddSubsetGlyph(cid, cid);
  // FindGlyph() takes the CID by reference and replaces it with the glyph index: CID 9 stands at
  // position 2 and is glyph 3. A CID of the font that was not added gives -1, an unknown one error
  // 309.
  uint16_t cid = 9;
  EXPECT_EQ(program.FindGlyph(cid), 2);
  EXPECT_EQ(cid, 3);
  cid = 5;
  EXPECT_EQ(program.FindGlyph(cid), -1);
  cid = 11;
  EXPECT_EQ(-program.FindGlyph(cid) & 0xFFFF, 309);
  EXPECT_EQ(program.AddSubsetGlyph(11, 1), 0);
  EXPECT_EQ(errorOf([&] { program.WriteCFFSubset({}, false, false); }), 105);

  // Without keepCIDs the position in the subset becomes the CID; with it the glyph keeps its code,
  // so CID 9 still finds position 2.
  for (bool keepCIDs : {false, true}) {
    const auto subset = reload(program, true, keepCIDs);
    ASSERT_TRUE(subset->IsCIDKeyed());
    ASSERT_EQ(subset->numGlyphs(), 3);
    for (uint16_t position = 0; position < 3; ++position) {
      const TCFFGlyph& glyph = program.subsetGlyphs()[position];
      EXPECT_EQ(subset->CIDToGlyph(keepCIDs ? glyph.code : position), position);
      EXPECT_EQ(outlineOf(*subset, position), outlineOf(program, glyph.glyph));
      EXPECT_EQ(subset->GetGlyphWidth(position), program.GetGlyphWidth(glyph.glyph));
    }
    std::optional<TCFFCIDInfo> info;
    CCFFProgram::GetCIDSystemInfo(program.WriteCFFSubset({}, true, keepCIDs), info);
    ASSERT_TRUE(info);
    // Adobe-Japan1 of the source is not carried over, even with kept CIDs.
    EXPECT_EQ(info->registry + info->ordering, "AdobeIdentity");
  }
}

TEST(CFFSubset, OfNameKeyedFontInACIDFont) {
  // Positions are the CIDs, which readers take for glyph indexes.
  CCFFProgram program(namedFont().file());
  for (uint16_t glyph : {0, 8, 2}) program.AddSubsetGlyph(glyph, glyph);
  auto subset = reload(program, true, false);
  EXPECT_FALSE(subset->IsCIDKeyed());
  EXPECT_EQ(outlineOf(*subset, 1), outlineOf(program, 8));

  // Codes as CIDs need a CID-keyed program.
  subset = reload(program, true, true);
  ASSERT_TRUE(subset->IsCIDKeyed());
  EXPECT_EQ(subset->CIDToGlyph(8), 1);
  EXPECT_EQ(subset->CIDToGlyph(2), 2);
  EXPECT_EQ(subset->GetGlyphWidth(1), 508);

  // An accented glyph brings the outlines of its parts: readers look for no names in a CID font.
  program.AddSubsetGlyph(4, 4);
  subset = reload(program, true, false);
  EXPECT_EQ(outlineOf(*subset, 3), outlineOf(program, 4));
  // The subset's own glyph is no longer made of parts: their outlines were merged when it was
  // written.
  subset->AddSubsetGlyph(3, 3);
  EXPECT_FALSE(subset->subsetGlyphs().front().isAccented);
  subset = reload(program, true, true);
  // The parts A and acute joined the list with glyph 4, but as its outline holds them the CID font
  // leaves them out.
  EXPECT_EQ(subset->numGlyphs(), 4);
  EXPECT_EQ(outlineOf(*subset, subset->CIDToGlyph(4)), outlineOf(program, 4));
  EXPECT_EQ(subset->GetGlyphWidth(3), 550);
}

TEST(CFFSubset, LaysOutAnySize) {
  // Offsets take more bytes as the font grows; the header names the size of the largest.
  for (int count = 1; count < 229; count += 3) {
    Builder font;
    font.charStrings = squares(count);
    CCFFProgram program(font.file());
    for (int glyph = 0; glyph < count; ++glyph) program.AddSubsetGlyph(static_cast<uint16_t>(glyph), 1);
    const auto subset = reload(program, false, false);
    ASSERT_EQ(subset->numGlyphs(), count);
    // The last glyph reads back correctly only if the offsets before it are right.
    EXPECT_EQ(subset->GetGlyphWidth(static_cast<uint16_t>(count - 1)), 500 + count - 1);
  }
}

TEST(CFFSubset, KeepsLongTopDicts) {
  // A Top DICT above 255 bytes moves everything behind it: values of 100 digits.
  const Bytes tiny = {30, 0x1C, 0x10, 0x0F};
  Bytes matrix = {30, 0x1C, 0x3F};
  // The matrix takes only 3 + 5 * 4 + 2 = 25 bytes in the source, so the long Top DICT arises in
  // writing.
  for (int i = 0; i < 5; ++i) matrix.insert(matrix.end(), tiny.begin(), tiny.end());
  matrix.insert(matrix.end(), {12, 7});
  Builder font = namedFont();
  font.topValues = matrix;
  CCFFProgram program(font.file());
  program.AddSubsetGlyph(0, 0);
  program.AddSubsetGlyph(8, 0);
  const auto subset = reload(program, false, false);
  // Width and name of the last glyph lie behind the Top DICT, so they read back only if everything
  // moved along with it.
  EXPECT_EQ(subset->GetGlyphWidth(1), 508);
  EXPECT_EQ(subset->glyphName(1), "xyzzy");
}

}  // namespace
