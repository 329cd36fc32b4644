// Texts of fields and comments that are longer than their boxes can show.
#pragma once

#include <string>

#include "document/context.h"
#include "interactive/widget_geometry.h"

namespace Vidudi {

// What a box clips is drawn nevertheless, so that a search finds it. But a small file can give one long text
// to thousands of small boxes: once a document has too much that nobody sees, this leaves the rest of it out.
// The font size 0 stands for automatic.
void cutUnseenText(Context& context, BoxSize box, double fontSize, std::u16string& text);

}  // namespace Vidudi
