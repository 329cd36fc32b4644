// Font names: family and style of a PDF font name, and the hashes by which names are matched however they are
// spaced and written.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace DEDIRO {

struct FontNameStyle {
  std::string name;       // without subset tag and style, at most 127 characters
  uint32_t style = 0;     // bits for the style word: 1 italic, 0x2BC00000 bold (weight 700 from bit 20 up)
  bool complete = false;  // the name had a style, or holds a space
};
FontNameStyle ParseFontNameStyle(std::string_view name);

enum class NameHash { Plain, NoSpaces, LowerCase, LowerCaseNoSpaces };
constexpr uint32_t kNameHashStart = 0xFFFFFFFF;

// The CRC-32 of the name as big-endian UTF-16. `running` goes on from call to call; start it at
// kNameHashStart.
uint32_t CalcNameHash(uint32_t& running, NameHash mode, std::string_view name);
uint32_t CalcNameHashW(uint32_t& running, NameHash mode, std::u16string_view name);

// All four, in the order of NameHash. Only the plain one takes part in a running value.
using NameHashes = std::array<uint32_t, 4>;
NameHashes CalcNameHashes(uint32_t& running, std::string_view name);
NameHashes CalcNameHashesW(uint32_t& running, std::u16string_view name);
inline NameHashes CalcNameHashes(std::string_view name) {
  uint32_t running = kNameHashStart;
  return CalcNameHashes(running, name);
}
inline NameHashes CalcNameHashesW(std::u16string_view name) {
  uint32_t running = kNameHashStart;
  return CalcNameHashesW(running, name);
}

// The names of a font family, each with its hashes.
struct HashedName {
  std::u16string text;
  NameHashes hashes{};
};
using HashedNameList = std::vector<HashedName>;

}  // namespace DEDIRO
