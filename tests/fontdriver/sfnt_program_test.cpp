/*
 * Opens fonts with CTrueType, from the fixtures as they are and from table sets that were changed
 * or shortened, and checks the error codes, the metrics and the subsets that come out. Font does
 * the opening in its constructor and keeps the result, so a test looks at result first and then
 * asks program, its glyph manager or metrics. For a subset, characters are registered with use or
 * AddGlyph before WriteFontProgram is called. The bytes written are then taken apart with Tables,
 * opened by a second Font, or compared by a Python script.
 */
#include "fontdriver/sfnt/truetype.h"

#include <gtest/gtest.h>

#include <unistd.h>

#include <cstdlib>
#include <filesystem>

#include "fontdriver/cmap/cmap.h"
#include "sfnt_font_file.h"

using namespace DRV_FONT;
using sfnt_test::Bytes;
using sfnt_test::errorOf;
using sfnt_test::Tables;

namespace {

// A font object in small: it opens a program and registers the characters of a text.
struct Font {
  explicit Font(FontData data, SfntOpenOptions options = {}) : program(std::move(data), metrics) {
    result = program.Open(options);
  }

  // Character 0 goes in ahead of the text, so the three characters of " AB" make a subset of four
  // glyphs. Codes are cut to 16 bits, which does no harm in CID mode, where add puts the new glyph
  // number in their place.
  void use(std::u32string_view text) {
    add(0, 0);
    for (char32_t c : text) add(c, static_cast<uint16_t>(c));
  }

  void add(uint32_t unicode, uint16_t code) {
    IGlyphManager& manager = *program.glyphManager();
    // Both lookups use the number in the source font, so they come before the glyph is renumbered.
    const uint16_t glyph = manager.CodeToGlyph(unicode), width = manager.GetGlyphWidth(glyph);
    // In CID mode the program hands out a new number, which then serves as the character code too.
    // Simple fonts keep the source number here.
    const uint16_t written = program.IsCIDMode() ? program.AddGlyph(glyph) : glyph;
    manager.AddGlyph(unicode, written, width, program.IsCIDMode() ? written : code);
    pairs += " " + std::to_string(glyph) + ":" + std::to_string(written);
  }

  // Has to stand before program: members are initialised in the order of declaration, and the
  // constructor of program is given metrics.
  TFontMetrics metrics;
  CTrueType program;
  int32_t result;
  std::string pairs;  // source glyph : written glyph
};

FontData latin() { return sfnt_test::share(sfnt_test::readFixture("sfnt_latin.ttf")); }

// Writes the subset to a temporary file and lets the script compare it with the Latin fixture;
// exit status 0 counts as the same. The process number in the file name keeps test processes that
// run side by side apart.
bool sameGlyphs(const Bytes& subset, const std::string& pairs) {
  const std::string path = ::testing::TempDir() + "sfnt_subset_" + std::to_string(getpid()) + ".ttf";
  // The stream is a temporary, so the file is flushed and closed at the end of this statement,
  // before the script reads it.
  std::ofstream(path, std::ios::binary)
      .write(reinterpret_cast<const char*>(subset.data()), std::ssize(subset));
  const std::string command =
      "/usr/bin/python3 " TEST_DATA "/../sfnt_same_glyphs.py " TEST_DATA "/sfnt_latin.ttf ";
  // pairs is either empty or starts with a space, so it can follow the path directly as further
  // arguments.
  const int result = std::system((command + path + pairs).c_str());
  std::filesystem::remove(path);
  return result == 0;
}

bool hasFontTools() { return std::system("/usr/bin/python3 -c 'import fontTools' 2>/dev/null") == 0; }

}  // namespace

TEST(SfntProgram, ReadsNamesAndMetrics) {
  Font font(latin());
  ASSERT_EQ(font.result, 0);
  EXPECT_EQ(font.program.familyNames(), std::vector<std::u16string>{u"DejaVu Sans"});
  EXPECT_EQ(font.program.postScriptName(), "DejaVuSans");
  EXPECT_EQ(weightOf(font.program.GetStyle()), 400u);
  EXPECT_EQ(font.metrics.ascent, 928);
  EXPECT_EQ(font.metrics.descent, -240);
  EXPECT_EQ(font.metrics.capHeight, 759);
  EXPECT_EQ(font.metrics.xHeight, 531);
  EXPECT_FALSE(font.metrics.symbolic);
  EXPECT_FALSE(font.program.IsSymbolEncoding());
  EXPECT_EQ(font.program.glyphManager()->GetCodeWidth('A'), 684);
  EXPECT_EQ(font.program.GlyphNameToCode("Udieresis"), 0xDC);
  // A name without a glyph in the font still leads to its Unicode value.
  EXPECT_EQ(font.program.GlyphNameToCode("Euro"), 0x20AC) << "not in the font";
}

TEST(SfntProgram, TakesMetricsOfHheaWithoutOS2) {
  Tables tables(*latin());
  tables.erase(sfntTag("OS/2"));
  // Byte 45 is the low byte of macStyle: bit 0 is bold and bit 1 is italic, so 3 sets both.
  tables[sfntTag("head")][45] = 3;  // macStyle: bold italic
  Font font(tables.font());
  ASSERT_EQ(font.result, 0);
  EXPECT_FALSE(font.program.HasOS2Metrics());
  EXPECT_EQ(font.program.GetStyle(), fsBold | 5 << kWidthClassShift | kBoldBit | fsItalic);
  EXPECT_EQ(font.metrics.firstChar, 32);
  EXPECT_EQ(font.metrics.lastChar, 255);
  // The descent is negative, so the sum is the ascent less the depth below the baseline. It stands
  // in for the cap height that OS/2 would have given.
  EXPECT_EQ(font.metrics.capHeight, font.metrics.ascent + font.metrics.descent);
}

TEST(SfntProgram, SettlesOnTheSymbolPage) {
  const FontData symbol = sfnt_test::share(sfnt_test::readFixture("sfnt_symbol.ttf"));
  Font font(symbol);
  ASSERT_EQ(font.result, 0);
  EXPECT_EQ(font.program.codePage(), cpSymbol);
  EXPECT_EQ(font.program.GetSymbolBase(), 0xF000);
  EXPECT_TRUE(font.metrics.symbolic);
  EXPECT_TRUE(font.program.IsSymbolEncoding());
  EXPECT_TRUE(font.program.IsEmbedRequested());
  // A page that the caller names is kept, even for a font that would settle on the symbol page by
  // itself.
  EXPECT_EQ(Font(symbol, {.codePage = cpGlyphIndexes, .cidMode = true}).program.codePage(), cpGlyphIndexes);
}

TEST(SfntProgram, KeepsTheLicenceBitInEveryMode) {
  Tables tables(*latin());
  // Byte 9 is the low byte of fsType, and the value 2 forbids embedding. A simple font then drops
  // the request to embed, while a CID font keeps it; both still report the restriction.
  tables[sfntTag("OS/2")][9] = 2;
  Font simple(tables.font(), {.codePage = cp1250, .embed = true});
  EXPECT_TRUE(simple.program.IsEmbeddingRestricted());
  EXPECT_FALSE(simple.program.IsEmbedRequested());
  Font cid(tables.font(), {.codePage = cpUnicode, .cidMode = true});
  EXPECT_TRUE(cid.program.IsEmbeddingRestricted()) << "for the warning";
  EXPECT_TRUE(cid.program.IsEmbedRequested()) << "the text could not be shown otherwise";
}

TEST(SfntProgram, NamesWhatIsMissingOrDamaged) {
  const struct {
    // A reference to an array of five characters takes a tag of four letters with its terminator;
    // a literal of another length does not compile.
    const char (&table)[5];
    int32_t missing, damaged;  // the damage: only the first bytes are left
    // Tells whether a lenient open still fails without the table. Where it is false, the same font
    // opens with result 0.
    bool neededByImports;
  } cases[] = {
      {"cmap", kNoCMapTable, kShortTable, true},   {"loca", kNoLocaTable, kNoLocaTable, true},
      {"glyf", kNoGlyfTable, kShortTable, false},  {"head", kNoHeadTable, kNoHeadTable, true},
      {"hhea", kNoHheaTable, kNoHheaTable, true},  {"hmtx", kBadHmtxTable, kBadHmtxTable, true},
      {"maxp", kNoMaxpTable, kNoMaxpTable, true},  {"name", kNoNameTable, kBadNameTable, false},
      {"post", kNoPostTable, kNoPostTable, false},
  };
  for (const auto& c : cases) {
    // The tables are read afresh for each case, so the damage of one case does not carry over to
    // the next.
    Tables tables(*latin());
    // Three bytes are too few for any of these tables, but the entry stays in the directory. That
    // separates a damaged cmap (kShortTable) from an absent one (kNoCMapTable).
    tables[sfntTag(c.table)].resize(3);
    EXPECT_EQ(Font(tables.font()).result, c.damaged) << c.table;
    tables.erase(sfntTag(c.table));
    EXPECT_EQ(Font(tables.font()).result, c.missing) << c.table;
    EXPECT_EQ(Font(tables.font(), {.lenient = true}).result, c.neededByImports ? c.missing : 0) << c.table;
  }
  EXPECT_EQ(Font(latin(), {.codePage = cpShiftJIS, .cidMode = true}).result, kNoSuchCJKEncoding);
  EXPECT_EQ(Font(latin(), {.collectionIndex = 1}).result, 0) << "not a collection";
  EXPECT_EQ(Font(latin(), {.offset = 1u << 30}).result, kBadTrueType);
}

TEST(SfntProgram, CompletesAMaxpTableThatHasOnlyTheCount) {
  Tables tables(*latin());
  // Six bytes hold the version and the number of glyphs. The subset must get the full 32 bytes of
  // version 1.0, with the count 3 for glyph 0, the space and the A.
  tables[sfntTag("maxp")].resize(6);
  Font font(tables.font());
  font.use(U" A");
  const Bytes maxp = Tables(font.program.WriteFontProgram(u"A", "A"))[sfntTag("maxp")];
  ASSERT_EQ(maxp.size(), 32u);
  EXPECT_EQ(Bytes(maxp.begin(), maxp.begin() + 6), (Bytes{0, 1, 0, 0, 0, 3}));
}

TEST(SfntProgram, OpensImportedProgramsWithTheBareTables) {
  Tables tables(*latin());
  for (uint32_t tag : {sfntTag("cmap"), sfntTag("name"), sfntTag("post"), sfntTag("OS/2")}) tables.erase(tag);
  // Declared ahead of font, which is given its address, so that it is destroyed after it.
  TCMapPair cmaps;
  cmaps.encoding = std::make_unique<CIdentityCMap2>();
  Font font(tables.font(),
            {.codePage = cpExtCMap, .embed = true, .cidMode = true, .lenient = true, .cidMap = &cmaps});
  ASSERT_EQ(font.result, 0);
  // With the identity map and no cmap table, a code is itself the glyph number.
  EXPECT_EQ(font.program.glyphManager()->CodeToGlyph(5), 5);
}

TEST(SfntProgram, TakesWidthsOfImportedDocuments) {
  std::array<uint16_t, 256> codes;
  for (size_t i = 0; i < codes.size(); ++i) codes[i] = static_cast<uint16_t>(i);
  const FontData data = latin();
  Font font(data), other(data);
  IGlyphManager& manager = *font.program.glyphManager();
  // The list starts at 'A'. The sign of -688 is dropped, and the 0 for 'B' counts as no width, so
  // 'B' keeps its 686.
  EXPECT_TRUE(font.program.ApplyWidths(codes, 'A', std::vector<float>{-688, 0, 698}));
  EXPECT_EQ(manager.GetCodeWidth('A'), 688);
  EXPECT_EQ(other.program.glyphManager()->GetCodeWidth('A'), 684) << "only this document has them";
  EXPECT_EQ(manager.GetCodeWidth('B'), 686);
  // 700 is 16 away from the font's own 684 and is refused, whereas 688 was 4 away and was taken.
  EXPECT_FALSE(font.program.ApplyWidths(codes, 'A', std::vector<float>{700}));
  // Ten widths from code 250 reach up to 259, beyond the 256 entries of codes; the surplus must be
  // passed over and not make the call fail.
  EXPECT_TRUE(font.program.ApplyWidths(codes, 250, std::vector<float>(10))) << "codes above 255 do not count";
  EXPECT_TRUE(font.program.ApplyWidths(codes, 0, {}));
}

TEST(SfntSubset, CopiesComponentsBehindTheirComposite) {
  Font font(latin(), {.codePage = cpUnicode, .cidMode = true});
  const auto glyph = [&](char32_t c) { return font.program.glyphManager()->CodeToGlyph(c); };
  EXPECT_EQ(font.program.AddGlyph(0), 0);
  EXPECT_EQ(font.program.AddGlyph(glyph('U')), 1);
  EXPECT_EQ(font.program.AddGlyph(glyph(U'\u01D5')), 2) << "of a composite with two parts, and of the U";
  // The components of glyph 2 took the numbers 3 to 5, so the next new glyph is 6. Adding a glyph
  // a second time returns the number it already has.
  EXPECT_EQ(font.program.AddGlyph(glyph('B')), 6);
  EXPECT_EQ(font.program.AddGlyph(glyph(U'\u01D5')), 2);
  // Looking a glyph up does not add it.
  EXPECT_EQ(font.program.FindSubsetGlyph(glyph('A')), std::nullopt);
}

TEST(SfntSubset, DrawsTheSameAsItsSource) {
  if (!hasFontTools()) GTEST_SKIP() << "python3-fonttools is not installed";
  Font simple(latin());
  simple.use(U" BUa\u00E4\u00DC");
  EXPECT_TRUE(sameGlyphs(simple.program.WriteFontProgram(u"DejaVu Sans", "DejaVuSans"), ""));

  // The glyphs are renumbered here, so the script needs the pairs of source and written numbers.
  // The text mixes composites with a character beyond 16 bits.
  Font cid(latin(), {.codePage = cpUnicode, .cidMode = true});
  cid.use(U" \u01D5A\u00E4\U0001F600");
  EXPECT_TRUE(sameGlyphs(cid.program.WriteFontProgram(u"DejaVu Sans", "DejaVuSans"), cid.pairs));
}

TEST(SfntSubset, WritesACompleteFont) {
  Font font(latin(), {.codePage = cpMacRoman});
  font.use(U" AB");
  font.program.glyphManager()->SetGlyphWidth(font.program.glyphManager()->CodeToGlyph('A'), 700);
  const Bytes subset = font.program.WriteFontProgram(u"Family", "Family-PS");
  // The checksum adjustment in head is chosen so that the whole file adds up to this constant of
  // the format.
  EXPECT_EQ(CalcChecksum(subset), 0xB1B0AFBA);

  Tables tables(subset);
  EXPECT_EQ(tables.size(), 13u);
  // Search fields for 13 tables: the largest power of two is 8, so the range is 8 * 16 = 128, its
  // exponent is 3, and 13 * 16 - 128 = 80 remains.
  EXPECT_EQ(Bytes(subset.begin() + 4, subset.begin() + 12), sfnt_test::words({13, 128, 3, 80}));
  // The bare header, without any glyph names.
  EXPECT_EQ(tables[sfntTag("post")].size(), 32u);

  Font again(sfnt_test::share(subset));
  ASSERT_EQ(again.result, 0);
  EXPECT_EQ(again.program.familyNames(), std::vector<std::u16string>{u"Family"});
  // The width set above went into the file in place of the font's 684.
  EXPECT_EQ(again.program.glyphManager()->GetCodeWidth('A'), 700);
  EXPECT_EQ(again.program.glyphManager()->numGlyphs(), 4);
}

TEST(SfntSubset, LeavesCodeMapsOutOfCIDFonts) {
  Font font(latin(), {.codePage = cpUnicode, .cidMode = true});
  font.use(U" A");
  Tables tables(font.program.WriteFontProgram(u"Family", "Family"));
  EXPECT_EQ(tables.count(sfntTag("cmap")), 0u);
  EXPECT_EQ(tables.count(sfntTag("OS/2")), 0u);
  EXPECT_EQ(readNumGlyphs(tables[sfntTag("maxp")]), 3);
}

TEST(SfntSubset, TakesALastGlyphThatEndsInThePaddingOfItsTable) {
  Tables tables(*latin());
  tables[sfntTag("glyf")].push_back(0);
  // The offsets here count words of two bytes, so the last glyph now ends two bytes later, though
  // glyf grew by one.
  ++tables[sfntTag("loca")].back();  // a word more, of which the table has a byte
  Font font(tables.font(), {.codePage = cpUnicode, .cidMode = true});
  ASSERT_EQ(font.result, 0);
  // Counts down from the last glyph to 0; the test comes before the decrement takes effect, so the
  // unsigned number is not used after wrapping.
  for (uint16_t glyph = font.program.glyphManager()->numGlyphs(); glyph-- > 0;) font.program.AddGlyph(glyph);
  Tables subset(font.program.WriteFontProgram(u"Family", "Family"));
  // The missing byte is written as padding, which makes the table even again.
  EXPECT_EQ(subset[sfntTag("glyf")].size(), tables[sfntTag("glyf")].size() + 1);
}

TEST(SfntSubset, RefusesDamagedGlyphsWhenTheFontIsOpened) {
  Tables tables(*latin());
  Bytes& loca = tables[sfntTag("loca")];
  const Bytes good = loca;
  // This is the high byte of the second offset, since an entry has two bytes.
  loca[2] = 0xFF;  // the second offset lies behind the third
  EXPECT_EQ(Font(tables.font()).result, kNoLocaTable);
  loca = good;

  Bytes& glyf = tables[sfntTag("glyf")];
  Font font(latin(), {.cidMode = true});
  const size_t composite = 9;
  // An entry of loca is half the byte offset, high byte first, hence the factor 2.
  const size_t start = 2 * static_cast<size_t>(loca[2 * composite] << 8 | loca[2 * composite + 1]);
  // A negative number of contours marks a composite; this makes sure that the fixture still has
  // one at this index.
  ASSERT_EQ(glyf[start], 0xFF);
  // Ten bytes of glyph header and two of flags come before the component's number. 0x7F in its
  // high byte makes it at least 32512.
  glyf[start + 12] = 0x7F;  // a component that the font does not have
  EXPECT_EQ(Font(tables.font()).result, kBadTrueType);
}
