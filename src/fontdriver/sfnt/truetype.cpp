#include "fontdriver/sfnt/truetype.h"

#include <algorithm>
#include <bit>

#include "fontdriver/sfnt/segment_map.h"

namespace DRV_FONT {

using DEDIRO::ByteWriter;
using DEDIRO::CDrvException;

namespace {

constexpr uint16_t kWindows = 3;
constexpr uint16_t kEnglish = 0x0409;

struct OutputTable {
  uint32_t tag;
  std::vector<uint8_t> data;
};

// The three fields for a search by halves over `count` entries of `size` bytes.
void writeSearchFields(ByteWriter& out, uint16_t count, uint16_t size) {
  const uint16_t power = std::bit_floor(count);
  out.u16(power * size);
  out.u16(static_cast<uint32_t>(std::countr_zero(power)));
  out.u16((count - power) * size);
}

// The tables must be in the order of their tags.
std::vector<uint8_t> writeSfnt(const std::vector<OutputTable>& tables) {
  const auto padded = [](size_t size) { return (size + 3) & ~size_t{3}; };
  size_t offset = 12 + 16 * tables.size(), total = offset, adjustment = 0;
  for (const OutputTable& table : tables) total += padded(table.data.size());

  ByteWriter out;
  out.reserve(total);
  out.u32(0x00010000);
  out.u16(static_cast<uint32_t>(tables.size()));
  writeSearchFields(out, static_cast<uint16_t>(tables.size()), 16);
  for (const OutputTable& table : tables) {
    if (table.tag == sfntTag("head")) adjustment = offset + 8;
    out.u32(table.tag);
    out.u32(CalcChecksum(table.data));
    out.u32(static_cast<uint32_t>(offset));
    out.u32(static_cast<uint32_t>(table.data.size()));
    offset += padded(table.data.size());
  }
  for (const OutputTable& table : tables) {
    out.bytes(table.data);
    out.pad(4);
  }
  out.setU32(adjustment, 0xB1B0AFBA - CalcChecksum(out.data()));
  return out.take();
}

std::vector<uint8_t> copyOf(std::span<const uint8_t> table) { return {table.begin(), table.end()}; }

std::vector<uint8_t> patched(std::span<const uint8_t> table, size_t at, size_t value) {
  ByteWriter out;
  out.bytes(table);
  out.setU16(at, static_cast<uint32_t>(value));
  return out.take();
}

std::vector<uint8_t> writeHead(std::span<const uint8_t> table) {
  ByteWriter out;
  out.bytes(table);
  out.setU32(8, 0);  // checkSumAdjustment, known when the whole font stands
  return out.take();
}

// TrueType outlines need version 1.0. A font that has only the number of its glyphs gets ample limits.
std::vector<uint8_t> writeMaxp(std::span<const uint8_t> table, size_t glyphs) {
  constexpr size_t kNumGlyphs = 4;
  constexpr uint16_t kAmple[] = {1, 0, 0, 4096, 256, 4096, 256, 2, 256, 256, 256, 256, 4096, 8192, 64, 16};
  if (table.size() >= sizeof kAmple) return patched(table, kNumGlyphs, glyphs);
  ByteWriter out;
  for (const uint16_t field : kAmple) out.u16(field);
  return patched(out.data(), kNumGlyphs, glyphs);
}

std::vector<uint8_t> writeCMap(std::span<const TGlyph> records, uint16_t encodingID) {
  if (records.empty()) throw CDrvException(kNoCMapTable);
  const SegmentMap map = BuildFormat4Map(records);
  const size_t segCount = map.segments.size();
  ByteWriter out;
  for (uint32_t field : {0u, 1u, uint32_t{kWindows}, uint32_t{encodingID}}) out.u16(field);
  out.u32(12);

  out.u16(4);
  out.u16(static_cast<uint32_t>(16 + 8 * segCount + 2 * map.glyphs.size()));
  out.u16(0);
  out.u16(static_cast<uint32_t>(2 * segCount));
  writeSearchFields(out, static_cast<uint16_t>(segCount), 2);
  for (const auto& segment : map.segments) out.u16(segment.endCode);
  out.u16(0);
  for (const auto& segment : map.segments) out.u16(segment.startCode);
  for (const auto& segment : map.segments) out.u16(segment.idDelta);
  for (size_t i = 0; i < segCount; ++i) {
    const int32_t array = map.segments[i].array;
    // From this field to the segment's first glyph.
    out.u16(array == SegmentMap::kNone
                ? 0
                : static_cast<uint32_t>(2 * (segCount - i + static_cast<size_t>(array))));
  }
  for (uint16_t glyph : map.glyphs) out.u16(glyph);
  return out.take();
}

std::vector<uint8_t> writeOS2(std::span<const uint8_t> table, const TFontMetrics& metrics,
                              uint32_t codePages) {
  ByteWriter out;
  out.bytes(table.first(OS2Table::kSize));
  out.setU16(0, 1);                                          // version
  for (size_t at = 42; at < 58; at += 4) out.setU32(at, 0);  // ulUnicodeRange1 to 4
  out.setU16(64, metrics.firstChar);
  out.setU16(66, metrics.lastChar);
  out.u32(codePages);
  out.u32(0);
  return out.take();
}

// Version 3.0: no glyph names.
std::vector<uint8_t> writePost(std::span<const uint8_t> table) {
  ByteWriter out;
  out.bytes(table.first(PostTable::kSize));
  out.setU32(0, 0x00030000);
  for (int i = 0; i < 4; ++i) out.u32(0);
  return out.take();
}

std::vector<uint8_t> writeHmtx(const HorizontalMetrics& hmtx, std::span<const uint16_t> glyphs) {
  ByteWriter out;
  out.reserve(4 * glyphs.size());
  for (uint16_t glyph : glyphs) {
    out.u16(hmtx.glyphs[glyph].advanceWidth);
    out.u16(static_cast<uint16_t>(hmtx.glyphs[glyph].lsb));
  }
  return out.take();
}

std::vector<uint8_t> writeName(const SfntNames& names, std::u16string_view family,
                               std::string_view postScript, uint16_t encodingID) {
  if (family.empty()) throw CDrvException(kBadNameTable);
  family = family.substr(0, 64);
  const std::u16string unique = std::u16string(family) + u": " + names.subfamily.substr(0, 20);
  // Readers of earlier files look for the PostScript name under ID 5.
  const std::u16string strings[] = {names.copyright, std::u16string(family),
                                    names.subfamily, unique,
                                    names.fullName,  {postScript.begin(), postScript.end()}};
  ByteWriter out, text;
  out.u16(0);
  out.u16(std::size(strings));
  out.u16(6 + 12 * std::size(strings));
  for (uint32_t nameID = 0; nameID < std::size(strings); ++nameID) {
    const std::u16string_view string = std::u16string_view(strings[nameID]).substr(0, 255);
    for (uint32_t field : {uint32_t{kWindows}, uint32_t{encodingID}, uint32_t{kEnglish}, nameID})
      out.u16(field);
    out.u16(static_cast<uint32_t>(2 * string.size()));
    out.u16(static_cast<uint32_t>(text.size()));
    for (char16_t unit : string) text.u16(unit);
  }
  out.bytes(text.data());
  return out.take();
}

}  // namespace

CTrueType::CTrueType(FontData font, TFontMetrics& metrics)
    : CTrueTypeBase(std::move(font), metrics, sfntTag("loca"), kNoLocaTable) {}

CTrueTypeBase::OutlineTraits CTrueType::loadOutlines() {
  const auto glyf = table(sfntTag("glyf"));
  if (glyf.empty() && !lenient_) throw CDrvException(kNoGlyfTable);
  glyf_ =
      readOnce<GlyfTable>([&] { return GlyfTable(glyf, table(sfntTag("loca")), shortLoca_, numGlyphs_); });
  return {};
}

uint16_t CTrueType::AddGlyph(uint16_t glyph) {
  return subset_.add(*glyf_, glyph < numGlyphs_ ? glyph : uint16_t{0});
}

std::vector<TGlyph> CTrueType::buildGlyphData(GlyphSubset& subset) const {
  const auto used = glyphManager_->records();
  std::vector<TGlyph> records(used.begin(), used.end());
  std::stable_sort(records.begin(), records.end(),
                   [](const auto& a, const auto& b) { return a.unicode < b.unicode; });

  // The font object puts the default glyph and the space first. An empty glyph as wide as the space is the
  // space.
  constexpr size_t kSpace = 1;
  const bool hasSpace = records.size() > kSpace && glyf_->glyph(records[kSpace].glyph).empty();
  const auto standsForSpace = [&](const TGlyph& record) {
    return hasSpace && glyf_->glyph(record.glyph).empty() && glyf_->glyph(0).empty() &&
           glyphManager_->GetGlyphWidth(record.glyph) == records[kSpace].width;
  };
  subset.add(*glyf_, glyphManager_->defaultGlyph());  // also where code 0 has a character
  for (size_t i = 0; i < records.size(); ++i) {
    TGlyph& record = records[i];
    if (i > kSpace && record.glyph == 0) continue;
    record.glyph =
        i > kSpace && standsForSpace(record) ? records[kSpace].glyph : subset.add(*glyf_, record.glyph);
  }
  return records;
}

std::vector<uint8_t> CTrueType::WriteFontProgram(std::u16string_view familyName,
                                                 std::string_view postScriptName, bool) {
  GlyphSubset simple;
  const std::vector<TGlyph> records = cidMode_ ? std::vector<TGlyph>() : buildGlyphData(simple);
  GlyphSubset& subset = cidMode_ ? subset_ : simple;
  if (subset.glyphs().empty()) subset.add(*glyf_, 0);
  const size_t count = subset.glyphs().size();

  std::vector<OutputTable> tables;
  const auto add = [&](uint32_t tag, std::vector<uint8_t> data) { tables.push_back({tag, std::move(data)}); };
  if (!cidMode_) {
    const uint32_t codePages = encodingID_ == 0          ? 0x80000000
                               : codePage_ == cpMacRoman ? 0x20000000
                                                         : 0x00000001;
    if (HasOS2Metrics()) add(sfntTag("OS/2"), writeOS2(table(sfntTag("OS/2")), metrics_, codePages));
    add(sfntTag("cmap"), writeCMap(records, encodingID_));
  }
  add(sfntTag("cvt "), copyOf(table(sfntTag("cvt "))));
  add(sfntTag("fpgm"), copyOf(table(sfntTag("fpgm"))));
  add(sfntTag("glyf"), subset.outlines().empty() ? std::vector<uint8_t>(4) : subset.outlines());
  constexpr size_t kIndexToLocFormat = 50;  // fonts have other values than 0 and 1 there
  add(sfntTag("head"), patched(writeHead(table(sfntTag("head"))), kIndexToLocFormat, shortLoca_ ? 0 : 1));
  add(sfntTag("hhea"), patched(table(sfntTag("hhea")), HheaTable::kSize - 2, count));
  add(sfntTag("hmtx"), writeHmtx(hmtx_->get(), subset.glyphs()));
  add(sfntTag("loca"), subset.loca(shortLoca_));
  add(sfntTag("maxp"), writeMaxp(table(sfntTag("maxp")), count));
  if (!table(sfntTag("name")).empty())
    add(sfntTag("name"), writeName(names(), familyName, postScriptName, encodingID_));
  if (HasPostTable()) add(sfntTag("post"), writePost(table(sfntTag("post"))));
  add(sfntTag("prep"), copyOf(table(sfntTag("prep"))));
  return writeSfnt(tables);
}

}  // namespace DRV_FONT
