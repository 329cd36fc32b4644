#include "interactive/actions/action_chains.h"

#include <algorithm>
#include <unordered_set>

namespace Vidudi {
namespace {

using ActionSet = std::unordered_set<const CPDFAction*>;

}  // namespace

int32_t appendToChain(CPDFAction*& first, CPDFAction& action) {
  ActionSet chain;
  CPDFAction** end = &first;
  for (; *end; end = &(*end)->next) {
    if (!chain.insert(*end).second) return kSameAction;
  }
  ActionSet appended;
  for (const CPDFAction* each = &action; each && appended.insert(each).second; each = each->next) {
    if (chain.contains(each) || &each->next == end) return kSameAction;
  }
  *end = &action;
  ++action.timesAttached;
  return 0;
}

int32_t SetListEntryByKey(std::vector<TEventAction>& events, int32_t event, CPDFAction& action) {
  const auto entry = std::ranges::find(events, event, &TEventAction::event);
  if (entry != events.end()) return appendToChain(entry->action, action);
  events.push_back({&action, event});
  ++action.timesAttached;
  return 0;
}

}  // namespace Vidudi
