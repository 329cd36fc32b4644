// The kinds of annotations, each with the entries that only it has. annotations.cpp reads the common ones.
#pragma once

#include <cstdint>
#include <memory>

#include "import/document/import.h"
#include "objects/annotation/annotation.h"

namespace Vidudi {

constexpr int32_t kNoHandleYet = -1;

// Whether the flags of the import ask for its kind. That includes widgets.
bool isWantedAnnot(const Import& importer, const Dict& dict);

// An object of the class for the /Subtype, which is a wanted one and no widget. Null when the dictionary
// lacks what the kind needs. Throws CDrvException.
std::unique_ptr<CPDFBaseAnnot> readAnnotKind(Import& importer, const Dict& dict);

// An array of gray, RGB or CMYK components as packed RGB; NO_COLOR for anything else.
uint32_t readAnnotColor(const Value& value);

}  // namespace Vidudi
