// Chains of actions. An action is never copied: its successor stands in the action itself, so objects that
// share an action share the rest of its chain. Imported chains may be rings.
#pragma once

#include <cstdint>
#include <vector>

#include "objects/navigation/action.h"

namespace Vidudi {

struct Document;

// Behind the last action of the chain that begins with `first`, which may be null. Refused with kSameAction
// when that would make a ring.
int32_t appendToChain(CPDFAction*& first, CPDFAction& action);
// The same for the chain of an event.
int32_t SetListEntryByKey(std::vector<TEventAction>& events, int32_t event, CPDFAction& action);

}  // namespace Vidudi
