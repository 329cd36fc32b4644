// Signatures do not outlive an import, nor do rich media, and widgets that have lost their field. What a page
// shows of them is a part of its content, and goes where that goes.
#pragma once

#include <cstddef>

#include "import/document/import.h"

namespace Vidudi {

// Behind the content that was read from the page into `canvas`, which may be open. It begins at `start`.
void drawLostPictures(Import& importer, const Dict& page, CPDFPage& canvas, size_t start);

}  // namespace Vidudi
