// Puts text that mixes left-to-right and right-to-left scripts into the order in which it is seen, and
// removes its directional format controls. The rules are those of the Unicode bidirectional algorithm as of
// Unicode 5.0: without isolates and paired brackets.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/mem_pool.h"

namespace DRV_FONT {

// A base level of 0 stands for left-to-right paragraphs, 1 for right-to-left ones. Line feeds and carriage
// returns separate paragraphs and keep their places.
void BidiReorderText(std::u16string& text, uint8_t baseLevel);

// Takes the text as one paragraph whose direction is that of its first letter. `values`, one for each unit,
// move and vanish together with the text. The work arrays stay in the pool.
void BidiReorderTextPooled(DEDIRO::CMemPool& pool, std::u16string& text, std::vector<int32_t>& values);

// For a layout that breaks lines before it reorders them: the embedding level of each unit, where an odd one
// runs from right to left and shows mirror images.
std::vector<uint8_t> BidiLevels(std::u16string_view text, uint8_t baseLevel);
char16_t mirrorImage(char16_t unit);

// The base level that the first letter asks for. None for a text without a letter that runs from right to
// left, which stays as it is.
std::optional<uint8_t> naturalLevel(std::u16string_view text);

// The format controls that are not part of the text as it is seen.
constexpr bool isBidiControl(char16_t unit) {
  return (unit >= 0x200C && unit <= 0x200F) || (unit >= 0x202A && unit <= 0x202E);
}

}  // namespace DRV_FONT
