/*
 * Feeds small tables, built by hand or taken from the collection fixture, to the readers of single
 * font tables and checks what they return or which error they throw. words lays out raw 16-bit
 * fields, and nameTable puts records and strings together into a complete name table. The expected
 * errors are caught by errorOf, which turns an exception into its code and gives 0 when nothing
 * was thrown. No font is opened as a whole, so a failure here points to one reader.
 */
#include "fontdriver/sfnt/sfnt_tables.h"

#include <gtest/gtest.h>

#include "sfnt_font_file.h"

using namespace DRV_FONT;
using sfnt_test::Bytes;
using sfnt_test::errorOf;
using sfnt_test::words;

namespace {

struct Name {
  uint32_t platformID, encodingID, languageID, nameID;
  std::u16string text;
};

// Builds a table of format 0: three header words, a record of 12 bytes for each name, then the
// strings. The strings gather in a writer of their own, because the records before them need their
// lengths and positions. For "Gone" and "Kept" on Windows the strings start at 6 + 2 * 12 = 30,
// with the positions 0 and 8 and a length of 8 bytes each.
Bytes nameTable(const std::vector<Name>& names) {
  DEDIRO::ByteWriter out, strings;
  for (size_t field : {size_t{0}, names.size(), 6 + 12 * names.size()}) out.u16(static_cast<uint32_t>(field));
  for (const Name& name : names) {
    const size_t start = strings.size();
    // Macintosh names have one byte per character, the other platforms big-endian UTF-16.
    for (char16_t unit : name.text) name.platformID == 1 ? strings.u8(unit) : strings.u16(unit);
    for (uint32_t field : {name.platformID, name.encodingID, name.languageID, name.nameID}) out.u16(field);
    out.u16(static_cast<uint32_t>(strings.size() - start));
    // Counted from the start of the strings, not of the table.
    out.u16(static_cast<uint32_t>(start));
  }
  out.bytes(strings.data());
  return out.take();
}

using Families = std::vector<std::u16string>;

}  // namespace

TEST(SfntDirectory, ReadsMembersOfACollectionAnywhereInAFile) {
  const Bytes collection = sfnt_test::readFixture("sfnt_collection.ttc");
  // With 100 bytes in front, the offsets stored in the collection hold only when they are counted
  // from its own start.
  Bytes moved(100);
  moved.insert(moved.end(), collection.begin(), collection.end());
  for (int32_t member : {-1, 0, 1}) {
    const auto tables = readTableDirectory(collection, 0, member),
               same = readTableDirectory(moved, 100, member);
    ASSERT_FALSE(tables.empty());
    for (size_t i = 0; i < tables.size(); ++i) {
      EXPECT_TRUE(
          std::equal(tables[i].data.begin(), tables[i].data.end(), same[i].data.begin(), same[i].data.end()));
    }
  }
  // The collection has the members 0 and 1, so 2 is the first index that fails.
  EXPECT_EQ(errorOf([&] { readTableDirectory(collection, 0, 2); }), kBadFontIndex);
  EXPECT_EQ(errorOf([&] { readTableDirectory(collection, collection.size() + 1, 0); }), kBadTrueType);
  EXPECT_EQ(errorOf([&] { readTableDirectory({}, 0, 0); }), kBadTrueType);
}

TEST(SfntDirectory, LeavesOutTablesThatEndBehindTheFile) {
  // The first record points to offset 44 = 12 + 2 * 16, where the final word 7 lies. The second
  // has offset 0xFFFFFFFF and length 2; added in 32 bits they give 1, which would pass a plain
  // comparison with the file size.
  const Bytes font = words({1,
                            0,
                            2,
                            0,
                            0,
                            0,  // two tables
                            'a' << 8 | 'b',
                            'c' << 8 | 'd',
                            0,
                            0,
                            0,
                            44,
                            0,
                            2,  //
                            'e' << 8 | 'f',
                            'g' << 8 | 'h',
                            0,
                            0,
                            0xFFFF,
                            0xFFFF,
                            0,
                            2,  // would wrap
                            7});
  const auto tables = readTableDirectory(font, 0, 0);
  ASSERT_EQ(tables.size(), 1u);
  EXPECT_EQ(tables[0].tag, sfntTag("abcd"));
  EXPECT_EQ(tables[0].data[1], 7);
}

TEST(SfntNames, ChoosesOneLanguageAndListsAllFamilies) {
  // German stands behind English in the order of preference.
  const SfntNames names = SfntNames::read(nameTable({{3, 1, 0x0407, 1, u"Schrift"},
                                                     {3, 1, 0x0407, 6, u"Schrift"},
                                                     {3, 1, 0x0409, 1, u"ABCDEF+Type"},
                                                     {3, 1, 0x0409, 6, u"ABCDEF+GHIJKL+My Type"},
                                                     {3, 1, 0x0411, 1, u"\u6587\u5B57"}}));
  // The family in the chosen language comes first, although German precedes it in the table; the
  // others follow in table order.
  EXPECT_EQ(names.families, (Families{u"Type", u"Schrift", u"\u6587\u5B57"}));
  // Both subset prefixes of six letters and a plus sign are removed, and so is the space, which a
  // PostScript name cannot have.
  EXPECT_EQ(names.postScript, "MyType");
  // There is no record for the subfamily or the full name. The first falls back to Regular, the
  // second to the cleaned name of record 6.
  EXPECT_EQ(names.subfamily, u"Regular");
  EXPECT_EQ(names.fullName, u"My Type");
}

TEST(SfntNames, DecodesByPlatform) {
  EXPECT_EQ(SfntNames::read(nameTable({{1, 0, 0, 1, u"Caf\x8E"}})).families, Families{u"Caf\u00E9"});
  EXPECT_EQ(SfntNames::read(nameTable({{0, 3, 0, 1, u"\u6587\u5B57"}})).families, Families{u"\u6587\u5B57"});
  // Macintosh Japanese cannot be read; the Windows name can, whatever its language.
  const SfntNames names =
      SfntNames::read(nameTable({{1, 1, 11, 1, u"\x95\xB6"}, {3, 1, 0x0411, 1, u"Moji"}}));
  EXPECT_EQ(names.families, Families{u"Moji"});
  // Without a record 6 the family serves as the PostScript name.
  EXPECT_EQ(names.postScript, "Moji");
}

TEST(SfntNames, RefusesTablesWithoutANameAndSkipsStringsOutside) {
  EXPECT_EQ(errorOf([] { SfntNames::read({}); }), kNoNameTable);
  // The header announces one record, but the table ends right behind the header.
  EXPECT_EQ(errorOf([] { SfntNames::read(words({0, 1, 18})); }), kBadNameTable);
  Bytes table = nameTable({{3, 1, 0x0409, 1, u"Gone"}, {3, 1, 0x0409, 6, u"Kept"}});
  // The high byte of the first record's string position, which now lies far outside the table.
  // That name is skipped, and the PostScript name takes the place of the family.
  table[6 + 10] = 0xFF;
  EXPECT_EQ(SfntNames::read(table).families, Families{u"Kept"});
  // A subfamily alone does not name a font.
  EXPECT_EQ(errorOf([] { SfntNames::read(nameTable({{3, 1, 0x0409, 2, u"Bold"}})); }), kBadNameTable);
}

TEST(SfntPost, NamesGlyphsByIndexNotByOrder) {
  Bytes post = words({2, 0,   0xFFF3, 0x4000, 0,  0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0,  //
                      4, 259, 36,     258,    300});
  for (char c : std::string_view("\3one\3two")) post.push_back(static_cast<uint8_t>(c));
  const PostTable table = PostTable::read(post);
  // Indices below 258 belong to the standard Macintosh names, where 36 is A. From 258 on they
  // count the strings of the table: 259 is the second, 258 the first. 300 would be the 43rd, which
  // does not exist, so the name is empty.
  EXPECT_EQ(table.glyphNames, (std::vector<std::string_view>{"two", "A", "one", ""}));
  // The angle is 0xFFF34000 in 16.16 fixed point, or -12.75; the shift rounds down to -13.
  EXPECT_EQ(table.italicAngle >> 16, -13);
  // Leaves the 32 bytes of header, the count and one of the four indices.
  post.resize(36);
  EXPECT_EQ(errorOf([&] { PostTable::read(post); }), kShortTable);
}

TEST(SfntHmtx, FillsUpGlyphsWithoutAFullEntry) {
  // Two full entries, (500, 1) and (0, 2), then the single side bearing 3 for the third of four
  // glyphs.
  const auto hmtx = HorizontalMetrics::read(words({500, 1, 0, 2, 3}), 2, 4);
  EXPECT_EQ(hmtx.glyphs[2].advanceWidth, 0) << "the last advance as it stands: combining marks have none";
  EXPECT_EQ(hmtx.glyphs[2].lsb, 3);
  EXPECT_EQ(hmtx.glyphs[3].lsb, 0) << "missing in the table";
  // Two full entries need eight bytes, and these are six.
  EXPECT_EQ(errorOf([] { HorizontalMetrics::read(words({500, 1, 0}), 2, 4); }), kBadHmtxTable);
}

TEST(SfntChecksum, FillsTheLastWordWithZeros) {
  const Bytes table = {'a', 'b', 'c', 'd', 'e'};
  // The rest "e" counts as 0x65000000, and 0x61626364 + 0x65000000 = 0xC6626364.
  EXPECT_EQ(CalcChecksum(table), 0xC6626364);
  EXPECT_EQ(CalcChecksum({}), 0u);
}
