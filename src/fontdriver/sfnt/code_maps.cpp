/*
 * Sorts the subtables of a cmap into at most three maps and looks up glyphs in them.
 * CodeMaps::Read walks the records, and take places each subtable by its platform and encoding: a
 * Macintosh one becomes a plain array of 256 glyphs, the others become glyph managers. The two
 * lookups then ask these maps in different orders, and glyph 0 is their sign to try the next one.
 */
#include "fontdriver/sfnt/code_maps.h"

#include "fontdriver/font_types.h"
#include "foundation/bytes.h"
#include "foundation/text/mac_roman.h"

namespace DRV_FONT {
namespace {

constexpr uint16_t kUnicodePlatform = 0, kMacintosh = 1, kWindows = 3;
constexpr uint32_t kSymbolBase = 0xF000;

// Short runs of codes are kept in the symbol range, whatever they mean.
uint16_t lookUp(const IGlyphManager& map, uint32_t code) {
  const bool isRun = map.GetType() == GlyphManagerType::kFormat6;
  return map.CodeToGlyph(isRun && code < 0x100 ? kSymbolBase | code : code);
}

std::vector<uint16_t> readByteMap(const CMapSubtable& subtable, const GlyphWidths& widths) {
  const DEDIRO::ByteReader in(subtable.data, kShortTable);
  // Format 0 needs no manager: its glyph bytes begin behind three 16-bit fields, so the glyph of
  // code 65 is byte 71.
  const auto map = in.u16(0) == 0 ? nullptr : CreateGlyphManager(ReadCodeMap(subtable), cp1252, widths);
  std::vector<uint16_t> glyphs(256);
  for (uint32_t code = 0; code < glyphs.size(); ++code)
    glyphs[code] = map ? lookUp(*map, code) : in.u8(6 + code);
  return glyphs;
}

void take(CodeMaps& maps, const CMapSubtable& subtable, const GlyphWidths& widths) {
  if (subtable.platformID == kMacintosh && subtable.encodingID == 0) {
    maps.macintosh = readByteMap(subtable, widths);
  } else if (subtable.platformID == kWindows && subtable.encodingID == 0) {
    maps.symbol = CreateGlyphManager(ReadCodeMap(subtable), cp1252, widths);
  } else if (subtable.platformID == kWindows ? subtable.encodingID == 1
                                             : subtable.platformID == kUnicodePlatform && !maps.unicode) {
    // A Windows subtable replaces what is already here, while one of the Unicode platform is taken
    // only when the place is empty.
    maps.unicode = CreateGlyphManager(ReadCodeMap(subtable), cp1252, widths);
  }
}

}  // namespace

CodeMaps CodeMaps::Read(std::span<const uint8_t> cmap, const GlyphWidths& widths) {
  constexpr uint64_t kMostSubtables = 32;
  const DEDIRO::ByteReader in(cmap, kShortTable);
  CodeMaps maps;
  for (uint64_t i = 0; i < in.u16(2) && i < kMostSubtables; ++i) {
    try {
      const DEDIRO::ByteReader record = in.part(4 + 8 * i, 8);
      const DEDIRO::ByteReader data = in.from(record.u32(4));
      take(maps, {record.u16(0), record.u16(2), data.bytes(0, data.size())}, widths);
    } catch (const DEDIRO::CDrvException&) {
      continue;  // another one may have the glyphs
    }
  }
  return maps;
}

uint16_t CodeMaps::GlyphOfCharacter(char16_t character) const {
  if (const uint16_t glyph = unicode ? lookUp(*unicode, character) : uint16_t{0}) return glyph;
  const auto byte = DEDIRO::unicodeToMacRoman(character);
  return byte && !macintosh.empty() ? macintosh[*byte] : uint16_t{0};
}

uint16_t CodeMaps::GlyphOfCode(uint8_t code) const {
  // The Unicode map is asked only when there is neither a symbol nor a Macintosh map.
  const IGlyphManager* windows = symbol ? symbol.get() : macintosh.empty() ? unicode.get() : nullptr;
  // Code 0x41 is tried as 0x41, 0xF041, 0xF141 and 0xF241, and the first glyph other than 0 wins.
  for (const uint32_t base : {0u, kSymbolBase, 0xF100u, 0xF200u}) {
    if (const uint16_t glyph = windows ? lookUp(*windows, base | code) : uint16_t{0}) return glyph;
  }
  return macintosh.empty() ? uint16_t{0} : macintosh[code];
}

}  // namespace DRV_FONT
