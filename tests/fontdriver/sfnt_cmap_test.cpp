#include "fontdriver/sfnt/cmap_table.h"

#include <gtest/gtest.h>

#include "fontdriver/cmap/cmap.h"
#include "fontdriver/font_types.h"
#include "fontdriver/sfnt/segment_map.h"
#include "sfnt_font_file.h"

using namespace DRV_FONT;
using sfnt_test::Bytes;
using sfnt_test::errorOf;
using sfnt_test::words;

namespace {

GlyphWidths widths(uint16_t unitsPerEm = 1000) {
  HorizontalMetrics hmtx;
  hmtx.glyphs.resize(100, {600, 0});
  return {std::make_shared<MetricsInUse>(std::make_shared<HorizontalMetrics>(hmtx)), unitsPerEm};
}

std::shared_ptr<IGlyphManager> manager(const Bytes& subtable, int32_t codePage = cp1252) {
  return CreateGlyphManager(ReadCodeMap({3, 1, subtable}), codePage, widths());
}

// A cmap table whose records point at nothing but its own first bytes.
Bytes records(std::initializer_list<std::pair<uint32_t, uint32_t>> encodings) {
  Bytes table = words({0, static_cast<uint32_t>(encodings.size())});
  uint32_t offset = 0;
  for (auto [platform, encoding] : encodings) {
    const Bytes record = words({platform, encoding, 0, offset++});
    table.insert(table.end(), record.begin(), record.end());
  }
  return table;
}

}  // namespace

TEST(SfntCMap, ChoosesTheSubtable) {
  const struct {
    Bytes table;
    int32_t codePage;
    bool cidMode;
    std::pair<uint16_t, uint16_t> chosen;
  } cases[] = {
      {records({{1, 0}, {3, 1}}), cp1252, false, {3, 1}},
      {records({{1, 0}, {3, 0}, {3, 1}}), cp1252, false, {3, 0}},
      {records({{1, 0}}), cp1252, false, {1, 0}},
      {records({{0, 3}, {1, 0}}), cp1252, false, {0, 3}},
      {records({{3, 1}, {3, 10}}), cp1252, false, {3, 1}},
      {records({{3, 1}, {3, 10}}), cpUnicode, true, {3, 10}},
      {records({{3, 1}, {3, 2}, {3, 10}}), cpShiftJIS, true, {3, 2}},
  };
  for (const auto& c : cases) {
    const CMapSubtable subtable = FindCMapSubtable(c.table, c.codePage, c.cidMode);
    EXPECT_EQ(std::pair(subtable.platformID, subtable.encodingID), c.chosen);
  }
  EXPECT_EQ(errorOf([] {
              FindCMapSubtable(records({{3, 1}, {3, 10}}), cpShiftJIS, true);
            }),
            kNoSuchCJKEncoding);
  EXPECT_EQ(errorOf([] { FindCMapSubtable(records({}), cp1252, false); }), kNoCMapTable);
  EXPECT_EQ(errorOf([] { FindCMapSubtable(words({0, 2, 3, 1, 0, 0}), cp1252, false); }), kShortTable);
  EXPECT_EQ(errorOf([] {
              FindCMapSubtable(words({0, 1, 3, 1, 0xFFFF, 0xFFFD}), cp1252, false);
            }),
            kShortTable);
}

TEST(SfntCMap, Format0ReadsMacRoman) {
  Bytes table = words({0, 262, 0});
  table.resize(262);
  table[6 + 0x41] = 10;
  table[6 + 0x80] = 11;
  table[6 + 0xA0] = 12;
  table[6 + 0xCA] = 13;
  table[6 + 0xFF] = 200;  // not in the font
  const auto map = manager(table);
  for (auto [code, glyph] :
       {std::pair{0x41, 10}, {0xC4, 11}, {0x2020, 12}, {0xA0, 13}, {0x2C7, 0}, {0x3042, 0}}) {
    EXPECT_EQ(map->CodeToGlyph(static_cast<uint32_t>(code)), glyph) << code;
  }
  EXPECT_EQ(map->GlyphToCode(11), 0xC4u);
  EXPECT_FALSE(map->IsSymbolic());
  table.pop_back();
  EXPECT_EQ(errorOf([&] { manager(table); }), kShortTable);
}

TEST(SfntCMap, Format2ReadsTwoByteCodes) {
  Bytes table = words({2, 544, 0});
  table.resize(6 + 512);
  table[6 + 2 * 0x82 + 1] = 8;              // the high byte 0x82 has the second range
  for (uint32_t word : {0x41, 1, 0, 10,     // single bytes: 0x41
                        0xA0, 3, 5, 4, 20,  // idRangeOffset counts from its own field
                        30, 0, 31}) {
    table.push_back(static_cast<uint8_t>(word >> 8));
    table.push_back(static_cast<uint8_t>(word));
  }
  table[3] = static_cast<uint8_t>(table.size());
  table[2] = static_cast<uint8_t>(table.size() >> 8);
  const auto map = manager(table, cpShiftJIS);
  for (auto [code, glyph] :
       {std::pair{0x41, 20}, {0x42, 0}, {0x82A0, 35}, {0x82A1, 0}, {0x82A2, 36}, {0x82A3, 0}}) {
    EXPECT_EQ(map->CodeToGlyph(static_cast<uint32_t>(code)), glyph) << std::hex << code;
  }
  EXPECT_EQ(errorOf([&] { manager(table, cp1252); }), kNoSuchCJKCodePage);
}

TEST(SfntCMap, Format4ReadsDeltasAndArrays) {
  const auto map = manager(words({4,    46,     0,      6, 0, 0, 0,  //
                                  0x43, 0x50,   0xFFFF, 0,           // ends
                                  0x41, 0x4F,   0xFFFF,              // starts
                                  0,    0xFFB5, 1,                   // 0x4F + 0xFFB5 = 4
                                  6,    0,      0,                   // from here to the glyphs
                                  36,   0,      38}));
  for (auto [code, glyph] :
       {std::pair{0x40, 0}, {0x41, 36}, {0x42, 0}, {0x43, 38}, {0x44, 0}, {0x50, 5}, {0xFFFF, 0}}) {
    EXPECT_EQ(map->CodeToGlyph(static_cast<uint32_t>(code)), glyph) << std::hex << code;
  }
  map->SetDefaultGlyphByCode(0x41);
  EXPECT_EQ(map->CodeToGlyph(0x44), 36) << "a code that the map lacks";
  EXPECT_EQ(map->CodeToGlyph(0x42), 36) << "a code that the map gives no glyph";
  EXPECT_EQ(map->GlyphToCode(38), 0x43u);
  EXPECT_EQ(map->GlyphToCode(99), 0u);
  EXPECT_EQ(errorOf([] { manager(words({4, 14, 0, 0, 0, 0, 0})); }), kBadTrueType);
  EXPECT_EQ(errorOf([] { manager(words({4, 16, 0, 2, 0, 0, 0, 0xFFFF})); }), kShortTable);
}

TEST(SfntCMap, Formats6And10AreSymbolMaps) {
  const Bytes format6 = words({6, 14, 0, 0x0020, 2, 7, 8});
  const Bytes format10 = words({10, 0, 0, 24, 0, 0, 0, 0x0020, 0, 2, 7, 8});
  for (const Bytes& table : {format6, format10}) {
    const auto map = manager(table);
    EXPECT_EQ(map->CodeToGlyph(0x20), 0);
    EXPECT_EQ(map->CodeToGlyph(0xF020), 7);
    EXPECT_EQ(map->CodeToGlyph(0xF021), 8);
    EXPECT_EQ(map->CodeToGlyph(0xF022), 0);
    EXPECT_EQ(map->IsSymbolic(), 0xF000);
    EXPECT_EQ(map->GlyphToCode(8), 0xF021u);
  }
  EXPECT_EQ(errorOf([] { manager(words({10, 0, 0, 24, 0, 0, 0, 0, 0x8000, 0, 7, 8})); }), kShortTable);
}

TEST(SfntCMap, Format12ReadsAllPlanes) {
  const auto map = manager(words({12, 0,      0, 52,     0, 0,  0, 3,  //
                                  0,  0x41,   0, 0x42,   0, 10,        //
                                  1,  0xF600, 1, 0xF601, 0, 20,        //
                                  0,  0x50,   0, 0x51,   0, 30}));
  EXPECT_EQ(map->CodeToGlyph(0x42), 11);
  EXPECT_EQ(map->CodeToGlyph(0x1F601), 21);
  EXPECT_EQ(map->CodeToGlyph(0x50), 0) << "a group out of order";
  EXPECT_EQ(map->GlyphToCode(21), 0x1F601u);
  EXPECT_FALSE(map->IsSymbolic());
}

TEST(SfntCMap, WidthsAreSharedAndCanBeSet) {
  const GlyphWidths shared = widths(2048);
  const auto map = CreateGlyphManager(ReadCodeMap({3, 1, words({6, 12, 0, 0x41, 1, 7})}), cp1252, shared);
  EXPECT_EQ(map->GetGlyphWidth(7), 292);
  EXPECT_TRUE(map->SetGlyphWidth(7, 500));
  EXPECT_EQ(shared.hmtx->get().glyphs[7].advanceWidth, 1024);
  for (uint16_t width = 0; width < 2000; ++width) {
    map->SetGlyphWidth(7, width);
    ASSERT_EQ(map->GetGlyphWidth(7), width);
  }
  EXPECT_FALSE(map->SetGlyphWidth(100, 500));
}

TEST(SfntCMap, CIDFontsMapCodesByTheirEncoding) {
  TCMapPair cmaps;
  cmaps.encoding = std::make_unique<CIdentityCMap2>();
  const auto map = CreateCIDGlyphManager(cmaps, widths());
  EXPECT_EQ(map->CodeToGlyph(42), 42);
  EXPECT_EQ(map->CodeToGlyph(100), 0);
  EXPECT_EQ(map->GetCIDMap(), &cmaps);
}

TEST(SegmentMap, BuildsRunsFromRecords) {
  const auto build = [](std::initializer_list<std::pair<uint32_t, uint16_t>> codes) {
    std::vector<TGlyph> records;
    for (auto [unicode, glyph] : codes) records.push_back({glyph, 0, 0, unicode});
    return BuildFormat4Map(records);
  };
  const SegmentMap consecutive = build({{0x41, 10}, {0x42, 11}, {0x43, 12}});
  EXPECT_EQ(consecutive.segments.size(), 2u);
  EXPECT_TRUE(consecutive.glyphs.empty());
  EXPECT_EQ(consecutive.find(0x43), 12);

  const SegmentMap mixed = build({{0x20, 3}, {0x41, 10}, {0x42, 20}, {0x42, 99}, {0x43, 5}});
  EXPECT_EQ(mixed.segments.size(), 3u);
  EXPECT_EQ(mixed.glyphs, (std::vector<uint16_t>{10, 20, 5}));
  for (auto [code, glyph] : {std::pair{0x20, 3}, {0x41, 10}, {0x42, 20}, {0x43, 5}}) {
    EXPECT_EQ(mixed.find(static_cast<uint32_t>(code)), glyph);
  }
  EXPECT_FALSE(mixed.find(0x44));
  EXPECT_FALSE(mixed.symbolBase());
  EXPECT_EQ(build({{0xF120, 1}, {0xF221, 2}}).symbolBase(), 0xF100);
  EXPECT_EQ(errorOf([&] { build({}); }), DEDIRO::kUnknownError);
}
