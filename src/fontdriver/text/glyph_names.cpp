/*
 * Translates between glyph names, characters and codes by binary search or direct index in the
 * included tables. Most of these tables hold places in the one list kGlyphNames, so the names are
 * stored once and the views returned point into it. Names that are not in the list are taken apart
 * or read as hexadecimal digits.
 */
#include "fontdriver/text/glyph_names.h"

#include <algorithm>
#include <charconv>
#include <iterator>
#include <optional>

namespace DRV_FONT {

namespace {

struct UnicodeName {
  uint16_t unicode;
  uint16_t name;  // place in the glyph list
};

struct DingbatsCode {
  std::string_view name;
  uint8_t code;
};

#include "fontdriver/text/glyph_names.inc"

// The list has to be sorted, with kGlyphUnicodes in the same order. The optional keeps a listed
// name with the value 0 apart from an unlisted one.
std::optional<uint16_t> findName(std::string_view name) {
  const auto at = std::lower_bound(std::begin(kGlyphNames), std::end(kGlyphNames), name);
  if (at == std::end(kGlyphNames) || *at != name) return {};
  return kGlyphUnicodes[at - std::begin(kGlyphNames)];
}

// The first four of a run of upper-case hexadecimal digits that ends the name; 0 when there is none.
uint16_t firstCodeUnit(std::string_view digits) {
  const bool upperCaseHex = digits.find_first_not_of("0123456789ABCDEF") == std::string_view::npos;
  // All digits are checked although four are read: "20AC0308" gives 0x20AC, but "20AC03" gives 0.
  // from_chars alone would also accept lower case.
  if (digits.empty() || digits.size() % 4 != 0 || !upperCaseHex) return 0;
  uint16_t value = 0;
  std::from_chars(digits.data(), digits.data() + 4, value, 16);
  return value;
}

uint16_t uniName(std::string_view name) {
  return name.starts_with("uni") ? firstCodeUnit(name.substr(3)) : 0;
}

}  // namespace

std::string_view UnicodeToGlyphName(uint16_t unicode) {
  const auto at =
      std::lower_bound(std::begin(kUnicodeNames), std::end(kUnicodeNames), unicode,
                       [](const UnicodeName& entry, uint16_t wanted) { return entry.unicode < wanted; });
  if (at == std::end(kUnicodeNames) || at->unicode != unicode) return {};
  return kGlyphNames[at->name];
}

std::string_view StdEncodingGlyphName(uint8_t code) {
  // Place 0 is ".notdef", which is reported here as an empty name.
  return kStdEncoding[code] == 0 ? std::string_view() : kGlyphNames[kStdEncoding[code]];
}

std::string_view GlyphNameByIndex(uint16_t index) {
  return index < std::size(kGlyphNames) ? kGlyphNames[index] : std::string_view();
}

std::string_view MacGlyphName(uint16_t index) {
  return index < std::size(kMacGlyphs) ? kGlyphNames[kMacGlyphs[index]] : std::string_view();
}

uint8_t ZapfDingbatsNameToCode(std::string_view name) {
  const auto at = std::lower_bound(
      std::begin(kDingbatsCodes), std::end(kDingbatsCodes), name,
      [](const DingbatsCode& entry, std::string_view wanted) { return entry.name < wanted; });
  return at == std::end(kDingbatsCodes) || at->name != name ? 0 : at->code;
}

// The order matters: a whole name in the list wins over its parts. After that the first separator
// found settles the result, the dot before the underscore, and the part in front of it is looked
// up in the list only.
uint16_t GlyphNameToUnicode(std::string_view name) {
  if (const auto unicode = findName(name)) return *unicode;
  for (char separator : {'.', '_'}) {
    const size_t end = name.find(separator);
    if (end != std::string_view::npos && end > 0) return findName(name.substr(0, end)).value_or(0);
  }
  if (const uint16_t unicode = uniName(name)) return unicode;
  // The length is exact, so "u20AC" is read but "u1F600" gives 0.
  return name.size() == 5 && name[0] == 'u' ? firstCodeUnit(name.substr(1)) : 0;
}

std::u16string GlyphNameToText(std::string_view name) {
  std::u16string text;
  // "f_i.alt" is cut to "f_i" and gives "fi". A name that starts with a dot leaves nothing to read
  // and gives an empty text.
  for (name = name.substr(0, name.find('.')); !name.empty();) {
    const std::string_view part = name.substr(0, name.find('_'));
    const uint16_t unicode = GlyphNameToUnicode(part);
    if (unicode == 0) return {};
    text += static_cast<char16_t>(unicode);
    // The last part has no underscore behind it, and without the minimum this would remove one
    // character too many.
    name.remove_prefix(std::min(name.size(), part.size() + 1));
  }
  return text;
}

uint16_t GlyphNameToUnicodeStrict(std::string_view name) { return findName(name).value_or(uniName(name)); }

}  // namespace DRV_FONT
