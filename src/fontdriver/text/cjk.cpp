/*
 * Decodes two ISO 646 variants, GB 12345 and ISO-IR-165, and leads a code page number to its
 * converter through ConvertCJKText. The variants map byte for byte, while the other two read pairs
 * of bytes as row and cell and fall back from one table to another. DecodeISOIR165Pair handles a
 * single pair and borrows ConvertISO646CN for one row. No state is kept between calls.
 */
#include "fontdriver/text/cjk.h"

#include <algorithm>
#include <iterator>

#include "fontdriver/text/cjk_tables.h"
#include "foundation/errors.h"

namespace DRV_FONT {
namespace {

// ASCII with a yen sign in the place of one character and an overline in that of the tilde.
std::u16string convertVariant(std::string_view text, uint8_t yen) {
  // One unit for each byte, so the length never changes: bytes from 80 on become spaces.
  std::u16string result(text.size(), u' ');
  std::transform(text.begin(), text.end(), result.begin(), [&](char character) -> char16_t {
    const auto byte = static_cast<uint8_t>(character);
    if (byte == yen) return u'\u00A5';
    if (byte == 0x7E) return u'\u203E';
    return byte < 0x80 ? byte : u' ';
  });
  return result;
}

}  // namespace

std::u16string ConvertGB12345(std::string_view text) {
  std::u16string result;
  result.reserve(text.size() / 2);
  // An odd byte at the end is dropped.
  for (size_t i = 0; i + 1 < text.size(); i += 2) {
    const int32_t row = byteAt(text, i), cell = byteAt(text, i + 1);
    const int32_t character = kGb12345.at(row, cell);
    appendAssigned(result, character > 0 ? character : kGb2312.at(row, cell));
  }
  return result;
}

void DecodeISOIR165Pair(int32_t row, int32_t cell, std::u16string& text) {
  constexpr int32_t kAsciiRow = 0x2A, kPinyinRow = 0x28, kHalfWidthPinyinRow = 0x2B;
  // These cells are read from row 2B instead; the rest of row 28 goes on to kGb2312.
  if (row == kPinyinRow && isBetween(cell, 0x21, 0x40))
    return appendAny(text, kIsoIr165.at(kHalfWidthPinyinRow, cell));
  const int32_t character = kGb2312.at(row, cell);
  if (character != kOutside) return appendAny(text, character);
  // Reached only where kGb2312 answers kOutside. The cell then counts as a single byte: 24 gives a
  // yen sign.
  if (row == kAsciiRow && isBetween(cell, 0x21, 0x7F)) {
    text += ConvertISO646CN(std::string(1, static_cast<char>(cell)));
  } else if (isBetween(cell, 0x21, 0x7E) && (isBetween(row, 0x2B, 0x2F) || isBetween(row, 0x7A, 0x7E))) {
    appendAny(text, kIsoIr165.at(row, cell));
  }
}

std::u16string ConvertISOIR165(std::string_view text) {
  std::u16string result;
  result.reserve(text.size() / 2 + 1);
  size_t i = 0;
  for (; i + 1 < text.size(); i += 2) DecodeISOIR165Pair(byteAt(text, i), byteAt(text, i + 1), result);
  // A last byte without a partner is kept as a unit of its own.
  if (i < text.size()) result += static_cast<char16_t>(byteAt(text, i));
  return result;
}

std::u16string ConvertISO646CN(std::string_view text) { return convertVariant(text, 0x24); }
std::u16string ConvertISO646JP(std::string_view text) { return convertVariant(text, 0x5C); }

std::u16string ConvertCJKText(int32_t codePage, std::string_view text) {
  // In the order of the code page numbers.
  using Converter = std::u16string (*)(std::string_view);
  static constexpr Converter kConverters[] = {
      ConvertBig5,     ConvertEUCJP,     ConvertEUCKR,     ConvertEUCTW,     ConvertGBK,      ConvertGB12345,
      ConvertHZ,       ConvertISO2022CN, ConvertISO2022JP, ConvertISO2022KR, ConvertISO646CN, ConvertISO646JP,
      ConvertISOIR165, ConvertCP932,     ConvertCP949,     ConvertCP950,     ConvertJohab};
  // Catches a missing or surplus converter, but not a wrong order.
  static_assert(std::size(kConverters) == cpCJK_JOHAB_Uni - cpCJK_Big5_Uni + 1);
  // The index below relies on this test.
  if (!isCJKCodePage(codePage)) throw DEDIRO::CDrvException(kBadCodePage);
  return kConverters[codePage - cpCJK_Big5_Uni](text);
}

}  // namespace DRV_FONT
