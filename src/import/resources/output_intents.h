// The output intents of an input.
#pragma once

#include "document/state/handles.h"
#include "import/document/import.h"
#include "objects/color/output_intent.h"

namespace Vidudi {

// Throws at one that cannot be read; those before it have been added.
void readOutputIntents(Import& importer, OwnedList<CPDFOutputIntent>& intents);

// What the plain colours of the input mean, for PageResources::fileIntent. Only PDF/A asks for it: null for
// an import that does not prepare for that.
CPDFOutputIntent* intentOfColors(Import& importer);

}  // namespace Vidudi
