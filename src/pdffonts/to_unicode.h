// ToUnicode CMaps, which say what the codes of a font mean, for searching and copying text.
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "fontdriver/cmap/cmap.h"
#include "foundation/stream.h"

namespace Vidudi {

enum class CodeLength { OneByte, TwoBytes };
using CodeMeanings = std::vector<std::pair<uint16_t, std::u16string>>;

// Puts what the CMap of a font with one byte a code says before these meanings, which are in the order of the
// codes. False when they add nothing to it.
bool joinMeanings(const DRV_FONT::ICMap& cmap, CodeMeanings& meanings);

void writeToUnicodeCMap(DEDIRO::CStream& out, const CodeMeanings& meanings, CodeLength length);

}  // namespace Vidudi
