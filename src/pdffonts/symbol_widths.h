// The widths of Symbol and ZapfDingbats, the last of the standard fonts, where an encoding names their
// glyphs.
#pragma once

#include <array>
#include <cstdint>

#include "pdffonts/encoding.h"

namespace Vidudi {

constexpr int32_t kFirstSymbolFont = 12;  // the index of Symbol

// The width of each code, in thousandths of an em. Codes that the encoding does not name have the glyphs of
// the font's own.
std::array<uint16_t, 256> GetSymbolFontWidths(int32_t index, const CPDFEncoding& encoding);

}  // namespace Vidudi
