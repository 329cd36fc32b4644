// The name of a file that an action or a link refers to. Names that callers give are the bytes of their file
// system, which as a rule are UTF-8.
#pragma once

#include <string_view>

#include "foundation/text/text.h"
#include "objects/core/key_writer.h"

namespace Vidudi {

// UTF-16 for UTF-8 with letters beyond ASCII, otherwise the bytes as 8-bit text.
DEDIRO::TDualString fileNameText(std::string_view name);

// "/F" as a dictionary. It has the bytes of the name and, where they are more than ASCII, its text as "/UF".
void WriteFileSpec(KeyWriter& keys, const DEDIRO::TDualString& name);
// "/F" as a string where that says all.
void WriteFileName(KeyWriter& keys, const DEDIRO::TDualString& name);

}  // namespace Vidudi
