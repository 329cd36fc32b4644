// The kinds of annotations, each with the entries that only it has. annotations.cpp reads the common ones.
#pragma once

#include <cstdint>
#include <memory>

#include "import/document/import.h"
#include "objects/annotation/annotation.h"

namespace Vidudi {

constexpr int32_t kNoHandleYet = -1;

// An object of the class for the /Subtype. Null when the import does not want the kind, or when the
// dictionary lacks what the kind needs. Throws CDrvException.
std::unique_ptr<CPDFBaseAnnot> readAnnotKind(Import& importer, const Dict& dict);

// An array of gray, RGB or CMYK components as packed RGB; NO_COLOR for anything else.
uint32_t readAnnotColor(const Value& value);

}  // namespace Vidudi
