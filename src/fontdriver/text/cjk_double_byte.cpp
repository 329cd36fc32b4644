// The double-byte code pages of Windows, Big5 and Johab.
#include <array>
#include <utility>

#include "fontdriver/text/cjk.h"
#include "fontdriver/text/cjk_tables.h"

namespace DRV_FONT {
namespace {

// A lead byte from 81 on takes the next byte with it; at the end of the text it stands for nothing.
template <class AppendPair>
std::u16string convertPairs(std::string_view text, AppendPair appendPair) {
  std::u16string result;
  result.reserve(text.size());
  // The index moves a second time inside the loop when a trail byte is taken, so a trail below 80
  // is never read again as a character. `appendPair` sees leads from 81 to FF and has to reject
  // bad pairs itself; both bytes are used up even then.
  for (size_t i = 0; i < text.size(); ++i) {
    const int32_t byte = byteAt(text, i);
    if (byte <= 0x80) {
      result += static_cast<char16_t>(byte);
    } else if (++i < text.size()) {
      appendPair(result, byte, byteAt(text, i));
    }
  }
  return result;
}

// The place of a trail byte that is 40 to 7E or from `upper` on, without a test.
constexpr int32_t columnOf(int32_t trail, int32_t upper) {
  // Closes the gap between the two ranges: 7E gives 62 and `upper` gives 63. With `upper` at A1
  // and trails up to FE a lead has 157 columns, with 80 and trails up to FC it has 188, up to FE
  // 190. These are the factors in the index formulas below.
  return trail >= upper ? trail - upper + 0x3F : trail - 0x40;
}

// Big5 and its relatives.
constexpr bool isBig5Trail(int32_t trail) { return isBetween(trail, 0x40, 0x7E) || trail >= 0xA1; }
// Counts from A140, so A440 is 3 * 157 = 471. A lead below A1 would give a negative index.
constexpr int32_t big5Index(int32_t lead, int32_t trail) {
  return 157 * (lead - 0xA1) + columnOf(trail, 0xA1);
}

// The codes from C6A1 to C8FE are not Big5's own.
int32_t big5Character(int32_t lead, int32_t trail) {
  // Lead C6 is split: its trails up to 7E belong to Big5, the later ones do not.
  const bool own =
      isBetween(lead, 0xA1, 0xC5) || (lead == 0xC6 && trail <= 0x7E) || isBetween(lead, 0xC9, 0xF9);
  return own && isBig5Trail(trail) ? kBig5.at(big5Index(lead, trail)) : kOutside;
}

void appendCP950(std::u16string& text, int32_t lead, int32_t trail) {
  // The areas for characters of the user's own.
  if (lead <= 0x8D) return appendAny(text, (0xEEB8 + 157 * (lead - 0x81) + columnOf(trail, 0xA1)) & 0xFFFF);
  // Both areas together fill one range without a gap: 8E40 is U+E311, A0FE is U+EEB7, and 8140
  // goes on with U+EEB8.
  if (lead <= 0xA0) return appendAny(text, (0xE311 + 157 * (lead - 0x8E) + columnOf(trail, 0xA1)) & 0xFFFF);
  if (!isBig5Trail(trail)) return;
  const int32_t special = kCp950.at(big5Index(lead, trail));
  // The table of the code page comes first, so that it can replace characters of plain Big5.
  appendAssigned(text, special > 0 ? special : big5Character(lead, trail));
}

// Four letters of the Hong Kong supplement have no code point of their own.
constexpr std::pair<int32_t, std::u16string_view> kLettersWithMark[] = {{0x8862, u"\u00CA\u0304"},
                                                                        {0x8864, u"\u00CA\u030C"},
                                                                        {0x88A3, u"\u00EA\u0304"},
                                                                        {0x88A5, u"\u00EA\u030C"}};

void appendBig5(std::u16string& text, int32_t lead, int32_t trail) {
  const int32_t character = big5Character(lead, trail);
  // Big5's own characters win. Lead F9 is in both sets, so its codes without a Big5 character go
  // on to the supplement.
  if (character > 0) return appendAny(text, character);
  const bool supplement = isBetween(lead, 0x88, 0x8B) || isBetween(lead, 0x8D, 0xA0) ||
                          isBetween(lead, 0xC6, 0xC8) || lead >= 0xF9;
  if (!supplement || !isBig5Trail(trail)) return;
  // These need two units each, which a table of single characters cannot give, so they are looked
  // for before kHkscs.
  for (const auto& [code, letters] : kLettersWithMark) {
    if (code == (lead << 8 | trail)) {
      text += letters;
      return;
    }
  }
  // This table counts from lead 80, not from A1 as big5Index does: 8840 is at 8 * 157 = 1256.
  const int32_t added = kHkscs.at(157 * (lead - 0x80) + columnOf(trail, 0xA1));
  appendAny(text, added == kOutside ? 0 : added);
}

// Shift_JIS with the extensions of Windows.
void appendCP932(std::u16string& text, int32_t lead, int32_t trail) {
  // 7F is no trail byte. Here columnOf would give it 63, the same place as 80.
  if (!isBetween(trail, 0x40, 0x7E) && !isBetween(trail, 0x80, 0xFC)) return;
  const int32_t column = columnOf(trail, 0x80);
  // The area for the user's own characters: ten leads of 188 places, from U+E000 to U+E757.
  if (isBetween(lead, 0xF0, 0xF9)) return appendAny(text, 0xE000 + 188 * (lead - 0xF0) + column);
  const int32_t line = lead - (lead < 0xE0 ? 0x81 : 0xC1);
  // The leads of the Windows extensions have a table of their own, indexed by line and column
  // without a split into rows.
  if (lead == 0x87 || lead == 0xED || lead == 0xEE || isBetween(lead, 0xFA, 0xFC)) {
    const int32_t character = kCp932.at(188 * line + column);
    return appendAny(text, character == kOutside ? 0 : character);
  }
  if (!isBetween(lead, 0x81, 0x9F) && !isBetween(lead, 0xE0, 0xEA)) return;
  // A lead covers two rows of 94 cells. For 889F the line is 7 and the column 94, which gives row
  // 21 + 14 + 1 = 30 (hexadecimal 21 and 30) and cell 21.
  const int32_t row = 0x21 + 2 * line + column / 94;
  if (!isBetween(row, 0x21, 0x28) && !isBetween(row, 0x30, 0x74)) return;
  const int32_t character = kJisX0208.at(row, 0x21 + column % 94);
  appendAny(text, character == kOutside ? 0 : character);
}

// Windows 949 adds the syllables that KS X 1001 lacks, in the order of Unicode.
constexpr size_t kAddedSyllables = 8822;
// Built once, at the first call, by leaving the syllables of KS X 1001 out of the full Unicode
// range. The 25 rows of 94 cells hold 2350 of the 11172 syllables, and 8822 remain. The size of
// the table depends on each of those cells holding a different syllable.
const std::array<char16_t, kAddedSyllables>& addedSyllables() {
  static const auto table = [] {
    std::array<bool, 11172> known{};
    for (int32_t row = 0x30; row <= 0x48; ++row) {
      for (int32_t cell = 0x21; cell <= 0x7E; ++cell) {
        known[static_cast<size_t>(kKsX1001.at(row, cell) - 0xAC00)] = true;
      }
    }
    std::array<char16_t, kAddedSyllables> added{};
    size_t count = 0;
    for (size_t i = 0; i < known.size(); ++i) {
      if (!known[i]) added[count++] = static_cast<char16_t>(0xAC00 + i);
    }
    return added;
  }();
  return table;
}

void appendCP949(std::u16string& text, int32_t lead, int32_t trail) {
  // Must come first: with a lead from A1 on, trails from A1 to FE belong to KS X 1001, and the
  // formula for the added syllables leaves no room for them.
  if (isBetween(lead, 0xA1, 0xFE) && isBetween(trail, 0xA1, 0xFE)) {
    return appendAssigned(text, kKsX1001.at(lead - 0x80, trail - 0x80));
  }
  // The three trail ranges are joined without gaps: 41 to 5A give 0 to 25, 61 to 7A give 26 to 51,
  // and 81 to FE give 52 to 177.
  int32_t column = 0;
  if (isBetween(trail, 0x41, 0x5A)) {
    column = trail - 0x41;
  } else if (isBetween(trail, 0x61, 0x7A)) {
    column = trail - 0x47;
  } else if (isBetween(trail, 0x81, 0xFE)) {
    column = trail - 0x4D;
  } else {
    return;
  }
  // The 32 leads up to A0 have 178 columns each, the later ones 84, as their trails end at A0. The
  // last syllable is C652: 5696 + 84 * 37 + 17 = 8821.
  const int32_t index = lead <= 0xA0 ? 178 * (lead - 0x81) + column : 178 * 32 + 84 * (lead - 0xA1) + column;
  // Codes behind the last syllable, from C653 on, add nothing.
  if (index < int32_t{kAddedSyllables}) text += addedSyllables()[static_cast<size_t>(index)];
}

// The vertical punctuation and the letters that GBK has in common with GB 12345.
constexpr bool isSharedWithGb12345(int32_t lead, int32_t trail) {
  return (lead == 0xA6 && isBetween(trail, 0xE0, 0xF5)) || (lead == 0xA8 && isBetween(trail, 0xBB, 0xC0));
}

int32_t gbkCharacter(int32_t lead, int32_t trail) {
  // These two are settled before the table of GB 2312 is asked, so its entries for them never
  // count.
  if (lead == 0xA1 && trail == 0xA4) return 0x00B7;
  if (lead == 0xA1 && trail == 0xAA) return 0x2014;
  const int32_t character = kGb2312.at(lead - 0x80, trail - 0x80);
  if (character > 0) return character;
  if (isSharedWithGb12345(lead, trail)) return kGb12345.at(lead - 0x80, trail - 0x80);
  // The ten small Roman numerals, U+2170 to U+2179.
  if (lead == 0xA2 && isBetween(trail, 0xA1, 0xAA)) return 0x2170 + trail - 0xA1;
  // 7F would share column 63 with 80.
  if (trail < 0x40 || trail == 0x7F) return kOutside;
  const int32_t column = columnOf(trail, 0x80);
  if (lead <= 0xA0) return kGbkUpper.at(190 * (lead - 0x81) + column);
  // In this area trails end at A0, which makes 96 columns: 63 up to 7E and 33 from 80 on. The
  // leads are still counted from 81 although the first one accepted is A8.
  return lead >= 0xA8 && trail <= 0xA0 ? kGbkLower.at(96 * (lead - 0x81) + column) : kOutside;
}

// Johab spells a syllable with three fields of five bits: initial, medial and final letter. The first tables
// give the place of a letter in a syllable, 0 for none and -1 for an invalid field, the others its place
// among the single letters behind U+3130.
constexpr int8_t kInitials[32] = {-1, 0,  1,  2,  3,  4,  5,  6,  7,  8,  9,  10, 11, 12, 13, 14,
                                  15, 16, 17, 18, 19, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1};
constexpr int8_t kMedials[32] = {-1, -1, 0,  1,  2,  3,  4,  5,  -1, -1, 6,  7,  8,  9,  10, 11,
                                 -1, -1, 12, 13, 14, 15, 16, 17, -1, -1, 18, 19, 20, 21, -1, -1};
constexpr int8_t kFinals[32] = {-1, 0,  1,  2,  3,  4,  5,  6,  7,  8,  9,  10, 11, 12, 13, 14,
                                15, 16, -1, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27, -1, -1};
constexpr uint8_t kInitialLetters[32] = {0,    0,    0x01, 0x02, 0x04, 0x07, 0x08, 0x09, 0x11, 0x12, 0x13,
                                         0x15, 0x16, 0x17, 0x18, 0x19, 0x1A, 0x1B, 0x1C, 0x1D, 0x1E};
constexpr uint8_t kMedialLetters[32] = {0,    0,    0,    0x1F, 0x20, 0x21, 0x22, 0x23, 0,    0,
                                        0x24, 0x25, 0x26, 0x27, 0x28, 0x29, 0,    0,    0x2A, 0x2B,
                                        0x2C, 0x2D, 0x2E, 0x2F, 0,    0,    0x30, 0x31, 0x32, 0x33};
// Holds only final letters that kInitialLetters lacks. For the others the zero makes johabHangul
// answer kOutside.
constexpr uint8_t kFinalLetters[32] = {0,    0,    0,    0,    0x03, 0,    0x05, 0x06, 0, 0,   0x0A,
                                       0x0B, 0x0C, 0x0D, 0x0E, 0x0F, 0x10, 0,    0,    0, 0x14};

int32_t johabHangul(int32_t lead, int32_t trail) {
  if (!isBetween(trail, 0x41, 0x7E) && trail < 0x81) return kOutside;
  const int32_t code = lead << 8 | trail;
  // The top bit of the code is no part of a field; the mask removes it.
  const int32_t fields[3] = {code >> 10 & 31, code >> 5 & 31, code & 31};
  const int32_t initial = kInitials[fields[0]], medial = kMedials[fields[1]], last = kFinals[fields[2]];
  if (initial < 0 || medial < 0 || last < 0) return kOutside;
  // The syllables stand in Unicode by initial, then medial, then final, with 28 finals counting
  // none. D065 has the fields 20, 3 and 5, so the places 19, 1 and 4: AC00 + 18 * 21 * 28 + 4 is
  // U+D55C.
  if (initial > 0 && medial > 0) return 0xAC00 + ((initial - 1) * 21 + medial - 1) * 28 + last;
  int32_t letter = 0;
  // With no syllable to build, one letter may stand alone. An initial or a medial together with a
  // final is neither, and neither is a code with three empty fields.
  if (initial == 0 && medial == 0) {
    letter = kFinalLetters[fields[2]];
  } else if (last == 0) {
    letter = initial > 0 ? kInitialLetters[fields[0]] : kMedialLetters[fields[1]];
  }
  return letter != 0 ? 0x3130 + letter : kOutside;
}

int32_t johabSymbol(int32_t lead, int32_t trail) {
  if (!isBetween(trail, 0x31, 0x7E) && trail < 0x91) return kOutside;
  // These would fall on row 24, cells 21 to 53, the single letters that johabHangul already
  // spells.
  if (lead == 0xDA && isBetween(trail, 0xA1, 0xD3)) return kOutside;
  // Joins the two trail ranges: 7E gives 77 and 91 gives 78, up to 187 for FE. A lead so covers
  // two rows of 94 cells.
  const int32_t column = trail - (trail <= 0x7E ? 0x31 : 0x43);
  // Lead D9 begins at row 21 and E0 at row 4A. The jump passes over the rows of syllables, 30 to
  // 48, which johabHangul produces.
  const int32_t line = lead < 0xE0 ? 2 * (lead - 0xD9) : 2 * lead - 0x197;
  return kKsX1001.at(0x21 + line + column / 94, 0x21 + column % 94);
}

}  // namespace

std::u16string ConvertCP950(std::string_view text) { return convertPairs(text, appendCP950); }
std::u16string ConvertBig5(std::string_view text) { return convertPairs(text, appendBig5); }
std::u16string ConvertCP949(std::string_view text) { return convertPairs(text, appendCP949); }

std::u16string ConvertCP932(std::string_view text) {
  std::u16string result;
  result.reserve(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    const int32_t byte = byteAt(text, i);
    if (byte == 0x5C) {
      result += u'\u00A5';
    } else if (byte == 0x7E) {
      result += u'\u203E';
    } else if (byte <= 0x80) {
      // Half-width katakana are single bytes and must be sorted out before the leads: A1 is U+FF61
      // and DF is U+FF9F.
      result += static_cast<char16_t>(byte);
    } else if (isBetween(byte, 0xA1, 0xDF)) {
      result += static_cast<char16_t>(0xFF61 + byte - 0xA1);
    } else if (++i < text.size()) {
      appendCP932(result, byte, byteAt(text, i));
    }
  }
  return result;
}

std::u16string ConvertGBK(std::string_view text) {
  std::u16string result;
  result.reserve(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    const int32_t byte = byteAt(text, i);
    // FF is no lead here and does not take the next byte with it.
    if (byte <= 0x80 || byte == 0xFF) {
      result += static_cast<char16_t>(byte);
    } else if (++i < text.size()) {
      appendAssigned(result, gbkCharacter(byte, byteAt(text, i)));
    }
  }
  return result;
}

std::u16string ConvertJohab(std::string_view text) {
  std::u16string result;
  result.reserve(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    const int32_t byte = byteAt(text, i);
    // Leads outside these ranges and those of the syllables are dropped alone; the byte after them
    // is read afresh.
    const bool symbol = isBetween(byte, 0xD9, 0xDE) || isBetween(byte, 0xE0, 0xF9);
    if (byte < 0x80) {
      result += byte == 0x5C ? u'\u20A9' : static_cast<char16_t>(byte);
    } else if (isBetween(byte, 0x84, 0xD3)) {
      if (++i < text.size()) appendAssigned(result, johabHangul(byte, byteAt(text, i)));
    } else if (symbol && i + 1 == text.size()) {
      result += static_cast<char16_t>(byte);
    } else if (symbol) {
      appendAssigned(result, johabSymbol(byte, byteAt(text, ++i)));
    }
  }
  return result;
}

}  // namespace DRV_FONT
