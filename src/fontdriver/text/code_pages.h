// The 8-bit code pages of fonts, by the constants that callers use.
//
//   EncodingMap map;
//   if (InitCodePageMap(codePage, 0, map)) codes = ReverseEncoding(map);
//   std::optional<uint8_t> code = codes.UnicodeToCode(0x20AC);  // none: the code page lacks the character
//
// The multi-byte code pages, from cpCJK_Big5_Uni to cpCJK_JOHAB_Uni, are in cjk.h.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <utility>

#include "public/constants.h"

namespace DRV_FONT {

// The character of every code, 0 for none.
using EncodingMap = std::array<char16_t, 256>;

// False, and the map is left as it is, when the code page has no map. `base` is the first character of
// cpSymbol.
bool InitCodePageMap(int32_t codePage, char16_t base, EncodingMap& map);

constexpr bool isHebrewCodePage(int32_t codePage) { return codePage == cp1255 || codePage == cp8859_8; }

// The way back, built once for an encoding map.
class ReverseEncoding {
 public:
  ReverseEncoding() = default;
  explicit ReverseEncoding(const EncodingMap& map);

  // ASCII characters are their own codes, whatever the map has there.
  std::optional<uint8_t> UnicodeToCode(char32_t character) const;

 private:
  std::optional<uint8_t> find(char32_t character) const;

  std::array<std::pair<char16_t, uint8_t>, 256> codes_{};  // sorted; only the first `count_` are used
  size_t count_ = 0;
};

// Code page 1252; "?" when it lacks the character.
uint8_t UnicodeToAnsi(char32_t character);

}  // namespace DRV_FONT
