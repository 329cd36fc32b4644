// What every CFF font may refer to by number: the standard strings, encodings and charsets of the format.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

namespace DRV_FONT {

// String numbers from here on are strings of the font itself.
constexpr uint16_t kStandardStringCount = 391;

using EncodingTable = std::array<uint16_t, 256>;  // string number of a code's glyph name, 0: no glyph

std::string_view standardString(uint16_t sid);  // sid < kStandardStringCount

// 0: Standard, 1: Expert.
const EncodingTable& predefinedEncoding(uint32_t number);

// String numbers by glyph. 0: ISOAdobe, 1: Expert, 2: ExpertSubset.
std::vector<uint16_t> predefinedCharset(uint32_t number);

}  // namespace DRV_FONT
