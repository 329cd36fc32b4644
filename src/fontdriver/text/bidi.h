// Puts text that mixes left-to-right and right-to-left scripts into the order in which it is seen, and
// removes its directional format controls. The rules are those of the Unicode bidirectional algorithm as of
// Unicode 5.0: without isolates and paired brackets.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "foundation/mem_pool.h"

namespace DRV_FONT {

// A base level of 0 stands for left-to-right paragraphs, 1 for right-to-left ones. Line feeds and carriage
// returns separate paragraphs and keep their places.
void BidiReorderText(std::u16string& text, uint8_t baseLevel);

// Takes the text as one paragraph whose direction is that of its first letter. `values`, one for each unit,
// move and vanish together with the text. The work arrays stay in the pool.
void BidiReorderTextPooled(DEDIRO::CMemPool& pool, std::u16string& text, std::vector<int32_t>& values);

}  // namespace DRV_FONT
