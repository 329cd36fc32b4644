// ToUnicode CMaps, which say what the codes of a font mean, for searching and copying text.
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "foundation/stream.h"

namespace Vidudi {

enum class CodeLength { OneByte, TwoBytes };
using CodeMeanings = std::vector<std::pair<uint16_t, std::u16string>>;

void writeToUnicodeCMap(DEDIRO::CStream& out, const CodeMeanings& meanings, CodeLength length);

}  // namespace Vidudi
