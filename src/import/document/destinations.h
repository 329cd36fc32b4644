// Destinations of an input as destinations of the document.
#pragma once

#include <optional>

#include "import/document/import.h"
#include "objects/core/raw_object.h"
#include "objects/navigation/destination.h"

namespace Vidudi {

// An array, or the name or string of a named destination. The page offset is added and the coordinates are
// scaled; a page that the input does not have is the first page. None if the value leads to no array.
std::optional<CPDFDestination> readDest(const CPDFFile& file, const PagePlacement& placement,
                                        const Value& value);
inline std::optional<CPDFDestination> readDest(const Import& importer, const Value& value) {
  return readDest(importer.file, importer, value);
}

// The destination as an array in an object that is copied raw.
void appendDest(const CPDFDestination& dest, TImportRef& target);

}  // namespace Vidudi
