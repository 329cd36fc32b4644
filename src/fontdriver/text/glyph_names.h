// Glyph names, as font programs and the /Differences of encodings use them, and what they stand for.
//
// The names are those of the Adobe Glyph List with ".notdef" in front. A lookup that finds nothing gives an
// empty name or 0; the names that are returned live as long as the program.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace DRV_FONT {

std::string_view UnicodeToGlyphName(uint16_t unicode);
std::string_view StdEncodingGlyphName(uint8_t code);
// By place in the glyph list.
std::string_view GlyphNameByIndex(uint16_t index);
// By place in the standard Macintosh glyph order, 0 to 257. Where the glyph list has several names for a
// character this may be another one than the order's own, such as "Ohm" for "Omega".
std::string_view MacGlyphName(uint16_t index);

// In the built-in encoding of the ZapfDingbats font, whose glyphs are "a1" to "a206".
uint8_t ZapfDingbatsNameToCode(std::string_view name);

// Also reads names with a suffix ("A.sc"), the first part of a ligature ("f_f") and "uni20AC" or "u20AC".
uint16_t GlyphNameToUnicode(std::string_view name);
// The same with all parts of a ligature; empty when one of them is not known.
std::u16string GlyphNameToText(std::string_view name);
// Only whole names and the form "uni20AC".
uint16_t GlyphNameToUnicodeStrict(std::string_view name);

}  // namespace DRV_FONT
