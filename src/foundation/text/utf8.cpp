/*
 * Decodes UTF-8 one character at a time and turns the characters into UTF-16.
 */
#include "foundation/text/utf8.h"

#include <algorithm>
#include <bit>
#include <cstdint>

namespace DEDIRO {

std::optional<char32_t> TakeUTF8(std::string_view& text) {
  // A code below the smallest of its length was written too long, such as C0 80 for zero, and is
  // refused.
  constexpr char32_t kSmallestOfLength[] = {0, 0, 0x80, 0x800, 0x10000};
  if (text.empty()) return {};
  const auto lead = static_cast<uint8_t>(text[0]);
  const size_t ones = std::countl_one(lead);
  const size_t length = std::max<size_t>(ones, 1);
  if (ones == 1 || ones > 4 || length > text.size()) return {};
  // The mask drops the length bits: E2 begins with three ones, 7F >> 3 is 0F, and 2 remains.
  char32_t code = lead & 0x7F >> ones;
  for (char next : text.substr(1, length - 1)) {
    if ((next & 0xC0) != 0x80) return {};
    code = code << 6 | (next & 0x3F);
  }
  if (code < kSmallestOfLength[length] || code > 0x10FFFF) return {};
  text.remove_prefix(length);
  return code;
}

std::optional<std::u16string> UTF8ToUnicode(std::string_view text) {
  std::u16string units;
  while (!text.empty()) {
    const std::optional<char32_t> code = TakeUTF8(text);
    if (!code) return {};
    // 1F600 becomes the pair D83D DE00.
    if (*code > 0xFFFF) units += static_cast<char16_t>(0xD800 + ((*code - 0x10000) >> 10));
    units += static_cast<char16_t>(*code > 0xFFFF ? 0xDC00 + (*code & 0x3FF) : *code);
  }
  return units;
}

}  // namespace DEDIRO
