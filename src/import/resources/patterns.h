// The patterns and shadings of an input. Both get a handle in the document.
#pragma once

#include "import/document/import.h"
#include "objects/graphics/shading.h"
#include "objects/page/pattern.h"

namespace Vidudi {

CPDFPattern* readPattern(Import& importer, const Value& value);
CPDFShading* readShading(Import& importer, const Value& value);

}  // namespace Vidudi
