// The character sets behind the CJK converters. Only the converters include this.
//
// A 94 x 94 set is asked with row and cell, the 7-bit values 21 to 7E of the character; the tables of the
// double-byte code pages have an index of their own, which their converter computes.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace DRV_FONT {

template <class Unit>
struct CharacterRun {
  int32_t first;
  std::basic_string_view<Unit> characters;
};

constexpr int32_t kOutside = -1;

template <class Unit>
class CharacterTable {
 public:
  explicit constexpr CharacterTable(std::span<const CharacterRun<Unit>> runs) : runs_(runs) {}

  // 0 where the set has no character, kOutside beyond its parts.
  int32_t at(int32_t index) const {
    for (const auto& run : runs_) {
      const auto place = static_cast<size_t>(index - run.first);
      if (index >= run.first && place < run.characters.size())
        return static_cast<int32_t>(run.characters[place]);
    }
    return kOutside;
  }
  int32_t at(int32_t row, int32_t cell) const {
    return cell >= 0x21 && cell <= 0x7E ? at(row * 94 + cell) : kOutside;
  }

 private:
  std::span<const CharacterRun<Unit>> runs_;
};

using CharacterTable16 = CharacterTable<char16_t>;
using CharacterTable32 = CharacterTable<char32_t>;

// 94 x 94 sets.
extern const CharacterTable16 kJisX0208, kJisX0212, kKsX1001, kGb2312;
extern const CharacterTable16 kGb12345;   // only where it differs from GB 2312
extern const CharacterTable16 kIsoIr165;  // only the rows that GB 2312 does not have

// Double-byte code pages.
extern const CharacterTable16 kBig5, kCp950, kCp932, kGbkUpper, kGbkLower;
extern const CharacterTable32 kHkscs;

constexpr bool isBetween(int32_t value, int32_t first, int32_t last) {
  return value >= first && value <= last;
}
constexpr int32_t byteAt(std::string_view text, size_t place) { return static_cast<uint8_t>(text[place]); }

// Append what a table gave: nothing beyond its parts, and with the second nothing for a hole either.
void appendAny(std::u16string& text, int32_t character);
void appendAssigned(std::u16string& text, int32_t character);

// A character of CNS 11643: the planes 1 to 7 and 15. A hole of the first two is written as U+0000.
void appendCns(std::u16string& text, int32_t plane, int32_t row, int32_t cell);

// One pair of ISO-IR-165, which ISO-2022-CN has as well.
void DecodeISOIR165Pair(int32_t row, int32_t cell, std::u16string& text);

}  // namespace DRV_FONT
