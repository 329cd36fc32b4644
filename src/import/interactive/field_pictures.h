// Signatures do not outlive an import, nor do widgets that have lost their field. What a page shows of them
// becomes a part of its content.
#pragma once

#include "import/document/import.h"

namespace Vidudi {

// Notes the picture of a widget, if it is seen on the page.
void noteFieldPicture(Import& importer, const Dict& widget);

// Draws what was noted since the last time. The page may be the open one.
void drawFieldPictures(Import& importer, CPDFPage& page);

}  // namespace Vidudi
