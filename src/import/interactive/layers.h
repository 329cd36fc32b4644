// The layers of an input, which PDF calls optional content.
//
// The first layer that an import meets brings all layers of the input into the document, with the
// configurations that say which of them are on. With if2MergeLayers a layer of the document stands for those
// of its name. The readers throw CDrvException.
#pragma once

#include <vector>

#include "import/document/import.h"
#include "objects/layer/oc_group.h"

namespace Vidudi {

// The value of /OC: a layer or a membership. Null for anything else.
CPDFOCGroup* readOptionalContent(Import& importer, const Value& value);
// An entry of /Properties: the same, or else a placeholder with the properties of some marked content.
CPDFOCGroup* readPropertyList(Import& importer, const Value& value);

// One layer that an action names. Null for a membership and for what is no indirect dictionary.
CPDFOCGroup* readLayer(Import& importer, const Value& value);

// The same for the readers of configurations and memberships, which see to its state.
CPDFOCGroup* readOCG(Import& importer, const Value& value);
// A layer, or an array of layers.
std::vector<CPDFOCGroup*> readOCGs(Import& importer, const Value& value);
// A name, or an array of names, as TOCGIntent.
int32_t readOCIntent(const Value& value);

// The catalogue's /OCProperties, unless they have been read. In layer_configs.cpp.
void readOCProperties(Import& importer);

}  // namespace Vidudi
