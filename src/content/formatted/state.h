// What a document keeps for formatted text.
#pragma once

#include <cstddef>

#include "pdffonts/font.h"

namespace Vidudi {

struct FormattedTextState {
  DRV_FONT::IFont* listFont = nullptr;  // of bullets; null for Wingdings
  size_t unseenCharacters = 0;          // drawn beyond what the boxes of fields and comments can show
};

}  // namespace Vidudi
