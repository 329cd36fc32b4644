// Destinations of an input as destinations of the document.
#pragma once

#include <optional>

#include "import/document/import.h"
#include "objects/core/raw_object.h"
#include "objects/navigation/destination.h"

namespace Vidudi {

// An array, or the name or string of a named destination. Its page is that of the input, and the coordinates
// are scaled; one that the input does not have is lost. None if the value leads to no array.
std::optional<CPDFDestination> readDest(const CPDFFile& file, const PageScale& scale, const Value& value);
// The same for an object of the document: it leads to the copy of the page, or awaits it.
std::optional<CPDFDestination> readDest(Import& importer, const Value& value);

// The destination as an array in an object that is copied raw.
void appendDest(const CPDFDestination& dest, TImportRef& target);

}  // namespace Vidudi
