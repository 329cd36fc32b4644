// The files that an input carries: attachments, and the collection that shows them. Their data stays as it is
// encoded. A file that a specification only names is never opened. The readers throw CDrvException.
#pragma once

#include <memory>

#include "import/document/import.h"
#include "objects/catalog/file_spec.h"

namespace Vidudi {

// A dictionary, or the name of a file.
std::unique_ptr<CPDFFileSpec> readFileSpec(Import& importer, const Value& value);

// Without those that the document had before, as far as their checksums tell. A damaged one is left out
// with a warning.
void importEmbeddedFiles(Import& importer);
// Unless the document has one.
void importCollection(Import& importer);

}  // namespace Vidudi
