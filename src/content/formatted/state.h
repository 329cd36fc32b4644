// What a document keeps for formatted text.
#pragma once

#include "pdffonts/font.h"

namespace Vidudi {

struct FormattedTextState {
  DRV_FONT::IFont* listFont = nullptr;  // of bullets; null for Wingdings
};

}  // namespace Vidudi
