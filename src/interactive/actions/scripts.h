// The scripts that a viewer runs when it opens the document. They are JavaScript actions with a name, in a
// list of their own (CatalogState).
#pragma once

#include <cstdint>

#include "objects/navigation/action.h"

namespace Vidudi {

struct Document;

// The handle. Throws when the name is taken.
int32_t addJavaScript(Document& doc, DEDIRO::TDualString name, DEDIRO::TDualString script);
// Null when there is none.
CPDFAction* findJavaScript(const Document& doc, const DEDIRO::TDualString& name);
void deleteJavaScripts(Document& doc);
// Removes all events of the document and its pages, and the scripts with which the document, a link or a
// bookmark begins. Those of form fields stay.
void detachJavaScriptActions(Document& doc);

}  // namespace Vidudi
