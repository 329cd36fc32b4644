// The first step of every operation that reads the open page.
#pragma once

#include <cstdint>

#include "document/context.h"
#include "objects/page/page.h"

namespace Vidudi {

// Returns the open page or template, with all that was drawn on it in its content, and makes the colour
// spaces of the document ready to convert. One that cannot costs only what is painted in it. Throws
// CDrvException.
CPDFPage& prepareForParsing(Context& context);

// Places in the content of the open page hold for as long as this stays the same. 0 without an open page.
uint64_t editionOfOpenPage(const Context& context);

}  // namespace Vidudi
