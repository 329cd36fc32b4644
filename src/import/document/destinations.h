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
// The same for an object of the document: pages that arrive one by one are found, or awaited.
std::optional<CPDFDestination> readDest(Import& importer, const Value& value);

// Where a page of the input, counted from 0, stands in the document. What destinations call their page.
int32_t placeOfPage(Import& importer, int32_t index);
// The page of the document that holds it. The first one counts, as long as it is not deleted.
void notePageCopy(Import& importer, const Value& page, const CPDFPage& copy);

// The destination as an array in an object that is copied raw.
void appendDest(const CPDFDestination& dest, TImportRef& target);

}  // namespace Vidudi
