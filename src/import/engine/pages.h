// Single pages of the open input, as templates or as pages of the document. Page numbers count from 1;
// failures are thrown.
#pragma once

#include <cstdint>

#include "import/document/import.h"

namespace Vidudi {

// The handle of a template with the page's content. A page becomes a template once.
int32_t importPage(Context& context, uint32_t pageNumber);

// The same, and an open page takes the scaled size of the input page, shows the template and gets its
// annotations. With ifImportAsPage there is no template and no scaling: the result is 0.
int32_t importPageEx(Context& context, uint32_t pageNumber, double scaleX, double scaleY);

// The last step of importPageEx, with the flags and the scale of the import. A page must be open. `index`
// counts from 0.
int32_t importIntoOpenPage(Import& importer, uint32_t index);

// The pages that the input keeps under names, for the scripts of its form.
void importPageTemplates(Import& importer);

// Pages are about to come that the tags of the document do not describe. Who has made tags here is warned;
// those of other files are lost whenever files are merged.
void discardTags(Context& context);

// Throws kBadScaleFactor.
void checkScale(double scaleX, double scaleY);

}  // namespace Vidudi
