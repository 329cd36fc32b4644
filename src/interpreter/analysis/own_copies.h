// Forms, patterns and the glyphs of Type 3 fonts are shared by all contents that show them. What changes them
// for one page alone changes a copy, which takes their place there.
#pragma once

#include <cstdint>

#include "document/context.h"
#include "objects/page/page.h"
#include "pdffonts/font.h"

namespace Vidudi {

// Puts the copy among the resources of `owner` and returns it. `change` says what will be done to it: pages
// that are changed in the same way share their copies. Throws CDrvException.
CPDFPage& replaceByOwnCopy(Context& context, CPDFPage& shared, PageResources& owner, uint32_t change);
// The same for a font. Others than Type 3 fonts have no content and stay.
DRV_FONT::IFont& replaceByOwnCopy(Context& context, DRV_FONT::IFont& shared, PageResources& owner,
                                  uint32_t change);

}  // namespace Vidudi
