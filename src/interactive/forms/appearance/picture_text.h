// What an imported picture of a text or choice field says.
#pragma once

#include <string_view>

#include "objects/page/page.h"

namespace Vidudi {

// Whether the picture shows this text and no other. White space does not count, nor in which order a text
// that runs from right to left was written. An empty text is never shown.
bool showsText(CPDFPage& picture, std::u16string_view text);
// Whether it shows any text at all, also one that cannot be read.
bool showsAnyText(CPDFPage& picture);

}  // namespace Vidudi
