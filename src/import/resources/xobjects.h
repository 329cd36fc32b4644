// Forms and images of an input. A form becomes a template of the document, with its content decoded; an image
// keeps its data as it is encoded.
#pragma once

#include "import/document/import.h"
#include "objects/image/image.h"
#include "objects/page/page.h"

namespace Vidudi {

// Under which the object map has forms; pages are of the same class.
struct FormRole {};

// A form, an image or PostScript code by its /Subtype. Null for anything else.
DEDIRO::CBaseResource* readXObject(Import& importer, const Value& value);

// Null for what is no dictionary, and for a form without a bounding box. It is in use. What its own resources
// do not list it gets from the others, if there are any.
CPDFPage* readFormXObject(Import& importer, const Value& value, const Value& otherResources = {});

// Null when the value is absent, when the import only lists fonts, and for an image inside itself.
CPDFImage* readImage(Import& importer, const Value& value);

}  // namespace Vidudi
