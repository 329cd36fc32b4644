// The model of a 3D annotation, with its views. The data of a model is not looked into, and annotations that
// show the same one share it.
#pragma once

#include "import/document/import.h"
#include "objects/annotation/annotation_3d.h"

namespace Vidudi {

// Throws CDrvException when the model or one of its views is damaged. A damaged default view costs only
// itself.
void read3DArtwork(Import& importer, const Dict& dict, CPDF3DAnnot& annotation);

}  // namespace Vidudi
