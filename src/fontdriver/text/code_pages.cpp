/*
 * Fills the 256-entry map of an 8-bit code page and searches such a map backwards. The map comes
 * from a conversion function, a formula or the included table. ReverseEncoding then sorts its
 * characters once, so that each later query is a binary search. In a map 0 means no character, and
 * both directions rely on that.
 */
#include "fontdriver/text/code_pages.h"

#include <algorithm>
#include <string_view>

#include "foundation/text/encoding.h"

namespace DRV_FONT {
namespace {

using namespace std::string_view_literals;

// Codes below `first` stand for themselves, so `characters` has to reach from `first` up to code
// FF.
struct CodePage {
  int32_t number;
  size_t first;
  std::u16string_view characters;
};

#include "fontdriver/text/code_pages.inc"

template <class CharacterOf>
bool fill(EncodingMap& map, CharacterOf characterOf) {
  for (size_t code = 0; code < map.size(); ++code) map[code] = characterOf(static_cast<uint8_t>(code));
  return true;
}

// The order in which equal characters are searched: the upper half of the map from both its ends, then the
// lower half.
constexpr int rankOf(int code) {
  // The ranks run 80, FF, 81, FE and so on up to BF and C0, with 0 to 127, and then from 0x100 for
  // the lower half. No two codes share a rank, so the result of the sort does not depend on the
  // algorithm.
  if (code < 0x80) return 0x100 + code;
  return code < 0xC0 ? 2 * (code - 0x80) : 2 * (0xFF - code) + 1;
}

// Characters that a code page may have only in the form of another one that looks the same.
constexpr std::pair<char32_t, char32_t> kStandIns[] = {{0x00A0, 0x0020}, {0x03BC, 0x00B5}};

}  // namespace

bool InitCodePageMap(int32_t codePage, char16_t base, EncodingMap& map) {
  switch (codePage) {
    case cp1252:
      return fill(map, DEDIRO::WinAnsiToUnicode);
    case cpSymbol:
      return fill(map, [&](uint8_t code) { return static_cast<char16_t>(base + code); });
    case cpGlyphIndexes:
      return fill(map, [](uint8_t code) { return char16_t{code}; });
    case cpPDFDocEnc:
      fill(map, [](uint8_t code) { return DEDIRO::PDFDocToUnicode(code); });
      // Both codes count as unassigned, and a ReverseEncoding of this map leaves them out.
      map[0x7F] = map[0x9F] = 0;
      return true;
    default:
      break;
  }
  const auto page = std::find_if(std::begin(kCodePages), std::end(kCodePages),
                                 [&](const CodePage& entry) { return entry.number == codePage; });
  if (page == std::end(kCodePages)) return false;
  return fill(map,
              [&](uint8_t code) { return code < page->first ? code : page->characters[code - page->first]; });
}

ReverseEncoding::ReverseEncoding(const EncodingMap& map) {
  for (size_t code = 0; code < map.size(); ++code) {
    if (map[code] != 0) codes_[count_++] = {map[code], static_cast<uint8_t>(code)};
  }
  const auto end = codes_.begin() + static_cast<ptrdiff_t>(count_);
  std::sort(codes_.begin(), end, [](const auto& a, const auto& b) {
    return a.first != b.first ? a.first < b.first : rankOf(a.second) < rankOf(b.second);
  });
}

std::optional<uint8_t> ReverseEncoding::find(char32_t character) const {
  // The unused rest of the array is zero and would break the sorted order, so the search has to
  // stop at count_.
  const auto end = codes_.begin() + static_cast<ptrdiff_t>(count_);
  const auto found = std::lower_bound(codes_.begin(), end, character,
                                      [](const auto& pair, char32_t value) { return pair.first < value; });
  if (found == end || found->first != character) return std::nullopt;
  return found->second;
}

std::optional<uint8_t> ReverseEncoding::UnicodeToCode(char32_t character) const {
  if (character < 0x80) return static_cast<uint8_t>(character);
  const auto code = find(character);
  if (code) return code;
  for (const auto& [wanted, standIn] : kStandIns) {
    // This asks the map itself: a no-break space becomes the code that the map has for a space,
    // and none if it has no space.
    if (wanted == character) return find(standIn);
  }
  return std::nullopt;
}

uint8_t UnicodeToAnsi(char32_t character) {
  // Below, a result of 0 means that the character is missing, so U+0000 has to be answered first.
  if (character == 0) return 0;
  const uint8_t code = character <= 0xFFFF ? DEDIRO::UnicodeToWinAnsi(static_cast<char16_t>(character)) : 0;
  return code != 0 ? code : '?';
}

}  // namespace DRV_FONT
