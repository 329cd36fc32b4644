// Texts of the document as the members of callers' records: null for a text that is absent or held in the
// other form.
#pragma once

#include "foundation/text/text.h"
#include "objects/core/pdf_name.h"

namespace Vidudi {

inline const char* ansiOrNull(const DEDIRO::TDualString& text) {
  return text.ansi().empty() ? nullptr : text.ansi().c_str();
}

inline const char16_t* unicodeOrNull(const DEDIRO::TDualString& text) {
  return text.unicode().empty() ? nullptr : text.unicode().c_str();
}

// Without its "/".
inline const char* nameOrNull(const TPDFName& name) {
  return name.empty() ? nullptr : name.text().c_str() + 1;
}

}  // namespace Vidudi
