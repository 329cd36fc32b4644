/*
 * Splits a PDF font name into family and style, and hashes names with the CRC table of zlib. One
 * template does the hashing for narrow and wide text; the exported functions pick the character
 * type, and the caller keeps the running value between calls.
 */
#include "fontdriver/font_name.h"

#include <zlib.h>

#include <algorithm>
#include <type_traits>

namespace DEDIRO {

// "ABCDEF+Arial,Bold" gives "Arial" with the bold bits. "Arial,Foo" gives no bits but still counts
// as complete.
FontNameStyle ParseFontNameStyle(std::string_view name) {
  constexpr uint32_t kItalic = 1;
  constexpr uint32_t kBold = 0x2BC00000;
  constexpr size_t kLongest = 127;

  if (name.size() > 7 && name[6] == '+') name.remove_prefix(7);  // subset tag
  const size_t comma = name.find(',');
  if (comma == name.npos) {
    name = name.substr(0, kLongest);
    return {std::string(name), 0, name.find(' ') != name.npos};
  }
  const std::string_view style = name.substr(comma + 1);
  // BoldItalic is tested before Bold, since it starts with Bold too.
  const uint32_t bits = style.starts_with("BoldItalic") ? kBold | kItalic
                        : style.starts_with("Italic")   ? kItalic
                        : style.starts_with("Bold")     ? kBold
                                                        : 0;
  return {std::string(name.substr(0, std::min(comma, kLongest))), bits, true};
}

// `running` keeps the CRC as it is before the final inversion, so that the next call can go on
// from it; the inverted value is returned alone.
template <class Char>
static uint32_t hashName(uint32_t& running, NameHash mode, std::basic_string_view<Char> name) {
  static const z_crc_t* const table = get_crc_table();
  const bool skipSpaces = mode == NameHash::NoSpaces || mode == NameHash::LowerCaseNoSpaces;
  const bool lowerCase = mode == NameHash::LowerCase || mode == NameHash::LowerCaseNoSpaces;
  const auto add = [&](uint32_t byte) {
    running = static_cast<uint32_t>(table[(running ^ byte) & 0xFF]) ^ (running >> 8);
  };
  for (Char c : name) {
    if (skipSpaces && c == Char(' ')) continue;
    if (lowerCase && c >= Char('A') && c <= Char('Z')) c = static_cast<Char>(c + 0x20);
    // Unsigned first: a char of 0xE9 must give the bytes 00 E9, not FF E9, to match the same
    // letter in wide text.
    const uint32_t unit = static_cast<std::make_unsigned_t<Char>>(c);
    add(unit >> 8);
    add(unit);
  }
  return ~running;
}

template <class Char>
static NameHashes hashNameFourTimes(uint32_t& running, std::basic_string_view<Char> name) {
  NameHashes hashes{hashName(running, NameHash::Plain, name)};
  for (size_t mode = 1; mode < hashes.size(); ++mode) {
    uint32_t start = kNameHashStart;
    hashes[mode] = hashName(start, static_cast<NameHash>(mode), name);
  }
  return hashes;
}

uint32_t CalcNameHash(uint32_t& running, NameHash mode, std::string_view name) {
  return hashName(running, mode, name);
}
uint32_t CalcNameHashW(uint32_t& running, NameHash mode, std::u16string_view name) {
  return hashName(running, mode, name);
}
NameHashes CalcNameHashes(uint32_t& running, std::string_view name) {
  return hashNameFourTimes(running, name);
}
NameHashes CalcNameHashesW(uint32_t& running, std::u16string_view name) {
  return hashNameFourTimes(running, name);
}

}  // namespace DEDIRO
