// The attributes of structure elements. Those of an element are kept whatever they hold; of a class only the
// standard attributes are, as far as their values are of the right kind.
#pragma once

#include <memory>
#include <vector>

#include "import/document/import.h"
#include "objects/structure/struct_tree.h"

namespace Vidudi {

// The /A and the /C of an element: one item, or an array in which a revision may follow each.
CPDFStructElemAttrs* readStructAttrs(Import& importer, const Value& value);
std::vector<TStructClassName> readStructClassNames(const Value& value);

void readClassMap(const Dict& classes, CPDFStructClassMap& map);

}  // namespace Vidudi
