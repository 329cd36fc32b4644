// Annotations and form fields in the structure of a tagged document.
#pragma once

#include <cstdint>

#include "document/context.h"

namespace Vidudi {

// Gives an object of the page its element, behind what has been drawn before it: a label is read before its
// field. Returns its key in the parent tree, or -1 when the document is not tagged.
int32_t tagAnnotation(Context& context, DEDIRO::CBaseObject& object, CPDFPage& page);

}  // namespace Vidudi
