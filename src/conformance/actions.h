// The actions and scripts of a document under a conformance check. Those of pages go with the pass over the
// pages.
#pragma once

#include "conformance/check.h"
#include "objects/navigation/action.h"

namespace Vidudi {

// A chain with any action that PDF/A forbids is dropped as a whole, and counted. True when it was.
bool dropForbiddenChain(Check& check, CPDFAction*& chain);

void checkBookmarkActions(Check& check);
// Its scripts, its events and, for PDF/A, what it does when it is opened.
void checkDocumentActions(Check& check);

}  // namespace Vidudi
