// Objects for which the engine has no class are carried over as they are, with all that they refer to.
//
// What cannot stay is rewritten: references get new numbers, those to pages of the input lead to the pages of
// the document, and strings are decrypted. A missing object becomes null. Each indirect object is copied
// once for each set of pages; the copies belong to the document.
#pragma once

#include "import/document/import.h"
#include "objects/core/data_objects.h"
#include "objects/core/raw_object.h"

namespace Vidudi {

// The value as an indirect object; null for the null value. Destinations under /D and /Dest are resolved and
// rectangles under /R and /Rect are scaled.
TImportRef* copyRawObject(Import& importer, const Value& value);

// The entries of a dictionary as a tree of generic values, key and value in turn, without the keys that
// describe a stream. An entry is left out where a reference in it leads to a dictionary, or to an array
// of more than a few numbers.
DataList readDataDict(Import& importer, const Dict& dict);

}  // namespace Vidudi
