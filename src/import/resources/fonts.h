// The fonts of an input. Each becomes a font of the document: a standard font where the dictionary says no
// more than its name, a font of the host where that has the same widths and nothing was embedded, and else an
// imported font that is written again as it was read (pdffonts/imported/imported_font.h).
#pragma once

#include <string>
#include <unordered_map>

#include "import/document/import.h"
#include "pdffonts/font.h"

namespace Vidudi {

// Null for a dictionary without a /Subtype.
DRV_FONT::IFont* readFont(Import& importer, const Value& value);

// Under which the object map has the fonts of the form: they are objects apart from those of the pages.
struct FormFontRole {};

// By their names, without escapes.
using NamedFonts = std::unordered_map<std::string, DRV_FONT::IFont*>;

// The /Font entry of the default resources of a form or field. They become fonts of the document's form and
// are not in use yet. Each has the name that the input gave it, unless another font of the form has that.
// A damaged one is left out: its fields get the default font.
NamedFonts readFormFonts(Import& importer, const Value& defaultResources);

}  // namespace Vidudi
