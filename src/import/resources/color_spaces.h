// The colour spaces of an input. They keep all that they carry, profiles and tables decoded, and get a handle
// in the document. Whoever converts their colours validates them first (validateColorSpaces).
#pragma once

#include <vector>

#include "import/document/import.h"
#include "objects/color/color_space.h"
#include "objects/core/pdf_name.h"

namespace Vidudi {

// Never null. The device spaces are shared and have no handle.
IPDFColorSpace* readColorSpace(Import& importer, const Value& value);
// For an entry of /ColorSpace, where a device space is an object like the others.
IPDFColorSpace* readColorSpaceResource(Import& importer, const Value& value);

// A name, or an array of names.
std::vector<TPDFName> readColorantNames(const Value& value);

}  // namespace Vidudi
