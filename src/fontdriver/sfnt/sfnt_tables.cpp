#include "fontdriver/sfnt/sfnt_tables.h"

#include <algorithm>

#include "fontdriver/text/glyph_names.h"
#include "foundation/text/chars.h"
#include "foundation/text/mac_roman.h"

namespace DRV_FONT {

using DEDIRO::ByteReader;
using DEDIRO::CDrvException;

uint64_t findDirectory(std::span<const uint8_t> file, uint64_t offset, int32_t collectionIndex) {
  const ByteReader font = ByteReader(file, kBadTrueType).from(offset);
  if (font.u32(0) != sfntTag("ttcf")) return offset;
  const uint32_t member = static_cast<uint32_t>(std::max(collectionIndex, 0));
  if (member >= font.u32(8)) throw CDrvException(kBadFontIndex);
  return offset + font.u32(12 + 4 * uint64_t{member});
}

std::vector<SfntTable> readTableDirectory(std::span<const uint8_t> file, uint64_t offset,
                                          int32_t collectionIndex) {
  const uint64_t start = findDirectory(file, offset, collectionIndex) - offset;
  const ByteReader font = ByteReader(file, kBadTrueType).from(offset);
  const uint16_t numTables = font.u16(start + 4);
  const ByteReader records = font.part(start + 12, 16 * uint64_t{numTables});
  std::vector<SfntTable> tables;
  for (uint64_t at = 0; at < records.size(); at += 16) {
    const uint32_t position = records.u32(at + 8), length = records.u32(at + 12);
    if (font.has(position, length)) tables.push_back({records.u32(at), font.bytes(position, length)});
  }
  return tables;
}

HeadTable HeadTable::read(std::span<const uint8_t> table) {
  const ByteReader in(table, kNoHeadTable);
  HeadTable head{};
  head.unitsPerEm = in.u16(18);
  head.xMin = in.i16(36);
  head.yMin = in.i16(38);
  head.xMax = in.i16(40);
  head.yMax = in.i16(42);
  head.macStyle = in.u16(44);
  head.indexToLocFormat = in.i16(50);
  if (head.unitsPerEm == 0) throw CDrvException(kBadTrueType);
  return head;
}

HheaTable HheaTable::read(std::span<const uint8_t> table, uint16_t numGlyphs) {
  const ByteReader in(table, kNoHheaTable);
  const uint16_t numberOfHMetrics = in.u16(kSize - 2);
  if (numberOfHMetrics == 0) throw CDrvException(kBadTrueType);
  return {in.i16(4), in.i16(6), std::min(numberOfHMetrics, numGlyphs)};
}

OS2Table OS2Table::read(std::span<const uint8_t> table) {
  const ByteReader in = ByteReader(table, kShortTable).part(0, kSize);
  OS2Table os2{};
  os2.xAvgCharWidth = in.i16(2);
  os2.usWeightClass = in.u16(4);
  os2.usWidthClass = in.u16(6);
  os2.fsType = in.u16(8);
  os2.yStrikeoutSize = in.i16(26);
  os2.yStrikeoutPosition = in.i16(28);
  std::copy_n(table.begin() + 32, os2.panose.size(), os2.panose.begin());
  os2.fsSelection = in.u16(62);
  os2.usFirstCharIndex = in.u16(64);
  os2.usLastCharIndex = in.u16(66);
  os2.sTypoAscender = in.i16(68);
  os2.sTypoDescender = in.i16(70);
  os2.sTypoLineGap = in.i16(72);
  os2.usWinAscent = in.u16(74);
  os2.usWinDescent = in.u16(76);
  return os2;
}

namespace {

// Version 2.0: an index for each glyph, to a standard name or to one of the strings that follow the indexes.
std::vector<std::string_view> readGlyphNames(const ByteReader& in) {
  constexpr uint16_t kStandardNames = 258;
  const uint16_t numberOfGlyphs = in.u16(32);
  const ByteReader indexes = in.part(34, 2 * uint64_t{numberOfGlyphs});
  std::vector<std::string_view> strings;
  for (uint64_t at = 34 + indexes.size(); at < in.size();) {
    const uint8_t length = in.u8(at);
    if (!in.has(at + 1, length)) break;
    strings.emplace_back(DEDIRO::charsOf(in.bytes(at + 1, length)));
    at += 1 + uint64_t{length};
  }
  std::vector<std::string_view> names(numberOfGlyphs);
  for (size_t glyph = 0; glyph < names.size(); ++glyph) {
    const uint16_t index = indexes.u16(2 * glyph);
    if (index < kStandardNames) {
      names[glyph] = MacGlyphName(index);
    } else if (index - kStandardNames < std::ssize(strings)) {
      names[glyph] = strings[index - kStandardNames];
    }
  }
  return names;
}

}  // namespace

PostTable PostTable::read(std::span<const uint8_t> table) {
  const ByteReader in(table, kShortTable);
  PostTable post{in.i32(4), in.i16(8), in.i16(10), in.u32(12), {}};
  const uint32_t version = in.u32(0);
  if (version == 0x00010000) {
    for (uint16_t i = 0; i < 258; ++i) post.glyphNames.push_back(MacGlyphName(i));
  }
  if (version == 0x00020000 && in.has(32, 2)) post.glyphNames = readGlyphNames(in);
  return post;
}

uint16_t readNumGlyphs(std::span<const uint8_t> maxp) {
  const uint16_t numGlyphs = ByteReader(maxp, kNoMaxpTable).u16(4);
  if (numGlyphs == 0) throw CDrvException(kBadTrueType);
  return numGlyphs;
}

HorizontalMetrics HorizontalMetrics::read(std::span<const uint8_t> table, uint16_t numberOfHMetrics,
                                          uint16_t numGlyphs) {
  const ByteReader in(table, kBadHmtxTable);
  const ByteReader longMetrics = in.part(0, 4 * uint64_t{numberOfHMetrics});
  HorizontalMetrics hmtx{std::vector<LongHorMetric>(numGlyphs), numberOfHMetrics};
  uint16_t lastAdvance = 0;
  for (size_t i = 0; i < numberOfHMetrics; ++i) {
    hmtx.glyphs[i] = {longMetrics.u16(4 * i), longMetrics.i16(4 * i + 2)};
    lastAdvance = hmtx.glyphs[i].advanceWidth;
  }
  uint64_t bearing = longMetrics.size();
  for (size_t i = numberOfHMetrics; i < numGlyphs; ++i, bearing += 2) {
    hmtx.glyphs[i] = {lastAdvance, in.has(bearing, 2) ? in.i16(bearing) : int16_t{0}};
  }
  return hmtx;
}

std::u16string DecodeSfntName(uint16_t platformID, std::span<const uint8_t> text) {
  std::u16string decoded;
  if (platformID == 1) {
    for (uint8_t byte : text) decoded += DEDIRO::macRomanToUnicode(byte);
  } else {
    for (size_t i = 0; i + 1 < text.size(); i += 2)
      decoded += static_cast<char16_t>(text[i] << 8 | text[i + 1]);
  }
  // "ABCDEF+Name": the tag of a font that was a subset already.
  size_t start = 0;
  while (decoded.size() - start > 8 && decoded[start + 6] == u'+') start += 7;
  return decoded.substr(start);
}

namespace {

// Far above the number of languages; keeps a hostile table from filling the memory.
constexpr size_t kMostFamilies = 256;

// Language IDs in the order in which the names are looked for: Macintosh English, then the languages of
// Windows.
constexpr uint16_t kPreferredLanguages[] = {
    0x0000, 0x0409, 0x0809, 0x0C09, 0x1009, 0x1409, 0x1809,  // English
    0x0407, 0x0807, 0x0C07, 0x1007, 0x1407,                  // German
    0x042D, 0x0403, 0x0406, 0x0413, 0x0813, 0x040B,          // Basque, Catalan, Danish, Dutch, Finnish
    0x040C, 0x080C, 0x0C0C, 0x100C, 0x140C, 0x040F,          // French, Icelandic
    0x0410, 0x0810, 0x0414, 0x0814, 0x0816, 0x0416, 0x0C0A,
    0x040A, 0x080A,  // Italian, Norwegian, Portuguese, Spanish
    0x041D,          // Swedish
};

struct NameRecord {
  uint16_t platformID, encodingID, languageID, nameID;
  std::span<const uint8_t> text;
};

// The records that have a text inside the table and an encoding that can be read.
std::vector<NameRecord> readNameRecords(const ByteReader& in) {
  const uint16_t count = in.u16(2), stringOffset = in.u16(4);
  const ByteReader entries = in.part(6, 12 * uint64_t{count});
  std::vector<NameRecord> records;
  for (uint64_t at = 0; at < entries.size(); at += 12) {
    const uint16_t length = entries.u16(at + 8);
    const uint64_t position = uint64_t{stringOffset} + entries.u16(at + 10);
    NameRecord record{entries.u16(at), entries.u16(at + 2), entries.u16(at + 4), entries.u16(at + 6), {}};
    const bool foreignScript = record.platformID == 1 && record.encodingID != 0;
    if (length == 0 || foreignScript || !in.has(position, length)) continue;
    record.text = in.bytes(position, length);
    records.push_back(record);
  }
  return records;
}

std::string postScriptName(const std::u16string& text) {
  std::string name;
  for (char16_t unit : text) {
    const char byte = static_cast<char>(unit);
    if (byte != ' ' && byte != '\xA0') name += byte;
  }
  return name;
}

}  // namespace

SfntNames SfntNames::read(std::span<const uint8_t> table) {
  if (table.empty()) throw CDrvException(kNoNameTable);
  const auto records = readNameRecords(ByteReader(table, kBadNameTable));

  SfntNames names;
  std::u16string family, postScript;
  const auto take = [&](const NameRecord& record) {
    std::u16string* const destinations[] = {&names.copyright, &family, &names.subfamily, nullptr,
                                            &names.fullName,  nullptr, &postScript};
    std::u16string* const to =
        record.nameID < std::size(destinations) ? destinations[record.nameID] : nullptr;
    if (to && to->empty()) *to = DecodeSfntName(record.platformID, record.text);
  };
  for (uint16_t language : kPreferredLanguages) {
    bool found = false;
    for (const NameRecord& record : records) {
      if (record.languageID != language) continue;
      found = true;
      take(record);
    }
    if (found) break;
  }
  for (const NameRecord& record : records) {
    if (record.platformID == 3) take(record);
  }
  if (family.empty() && postScript.empty()) throw CDrvException(kBadNameTable);
  if (postScript.empty()) postScript = family;
  if (family.empty()) family = postScript;
  if (names.copyright.empty()) names.copyright = u"No copyright found!";
  if (names.fullName.empty()) names.fullName = postScript;
  if (names.subfamily.empty()) names.subfamily = u"Regular";
  names.postScript = postScriptName(postScript);

  names.families.push_back(family);
  for (const NameRecord& record : records) {
    if (record.platformID != 3 || record.nameID != 1) continue;
    if (names.families.size() == kMostFamilies) break;
    std::u16string other = DecodeSfntName(record.platformID, record.text);
    if (std::find(names.families.begin(), names.families.end(), other) == names.families.end()) {
      names.families.push_back(std::move(other));
    }
  }
  return names;
}

uint32_t CalcChecksum(std::span<const uint8_t> table) {
  uint32_t sum = 0;
  const size_t whole = table.size() & ~size_t{3};
  for (size_t i = 0; i < whole; i += 4) {
    sum +=
        uint32_t{table[i]} << 24 | uint32_t{table[i + 1]} << 16 | uint32_t{table[i + 2]} << 8 | table[i + 3];
  }
  for (size_t i = whole; i < table.size(); ++i) sum += uint32_t{table[i]} << (24 - 8 * (i - whole));
  return sum;
}

}  // namespace DRV_FONT
