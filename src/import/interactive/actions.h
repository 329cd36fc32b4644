// The actions of an input. They belong to the document, and an indirect one is made once.
//
// An action may name an annotation that is imported after it. It gets that from ResolveActionTargets, which
// ends every import operation. Its fields are found when the document is written (writer/field_lists.h).
#pragma once

#include <vector>

#include "import/document/import.h"
#include "objects/navigation/action.h"

namespace Vidudi {

// An action with those that follow it, or the array of a destination. Null for a damaged action and for the
// kinds that are left out: movie, sound, rendition, thread, transition, go to an embedded file.
CPDFAction* readAction(Import& importer, const Value& value);

enum class EventsOf { Field, Page, Document };

// The value of /AA. Where the list has an action for the event, the new one follows it.
void readAdditionalActions(Import& importer, const Value& value, EventsOf owner,
                           std::vector<TEventAction>& events);

// Targets that are not there yet wait for the next call, as long as their set of pages is the current one.
void ResolveActionTargets(Import& importer);

// Of the catalogue.
void importCatalogActions(Import& importer);
void importJavaScripts(Import& importer);

}  // namespace Vidudi
