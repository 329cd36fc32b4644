#include "interactive/actions/action_chains.h"

#include <algorithm>
#include <unordered_set>

#include "document/document.h"
#include "document/state/annotations.h"
#include "document/state/catalog.h"
#include "document/state/forms.h"
#include "document/state/navigation.h"
#include "document/state/resources.h"
#include "interactive/navigation/bookmarks.h"

namespace Vidudi {
namespace {

using ActionSet = std::unordered_set<const CPDFAction*>;

// Moves the link on to the first action that stays. True when it led somewhere and no longer does.
bool skipDeleted(CPDFAction*& link, const ActionSet& deleted) {
  if (!link) return false;
  for (size_t steps = 0; link && deleted.contains(link); ++steps) {
    link = steps < deleted.size() ? link->next : nullptr;
  }
  return !link;
}

void skipDeleted(std::vector<TEventAction>& events, const ActionSet& deleted) {
  for (TEventAction& entry : events) skipDeleted(entry.action, deleted);
  std::erase_if(events, [](const TEventAction& entry) { return !entry.action; });
}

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
  return 0;
}

int32_t SetListEntryByKey(std::vector<TEventAction>& events, int32_t event, CPDFAction& action) {
  const auto entry = std::ranges::find(events, event, &TEventAction::event);
  if (entry != events.end()) return appendToChain(entry->action, action);
  events.push_back({&action, event});
  return 0;
}

void DeleteActionObj(Document& doc, const std::vector<CPDFAction*>& actions) {
  if (actions.empty()) return;
  const ActionSet deleted(actions.begin(), actions.end());
  for (const auto& action : doc.annotations->actions) {
    if (!deleted.contains(action.get())) skipDeleted(action->next, deleted);
  }
  for (const auto& field : doc.forms->fields) {
    skipDeleted(field->action, deleted);
    skipDeleted(field->addActions, deleted);
  }
  for (const auto& page : doc.pages) skipDeleted(page->actions, deleted);
  for (const auto& page : doc.resources->namedTemplates) skipDeleted(page->actions, deleted);
  skipDeleted(doc.catalog->openAction, deleted);
  skipDeleted(doc.catalog->actions, deleted);
  for (const auto& annotation : doc.annotations->annots) {
    auto* link = dynamic_cast<CPDFLinkAnnot*>(annotation.get());
    if (link && skipDeleted(link->action, deleted) && link->type == atPageLink) link->ClearInUse();
  }
  const auto& bookmarks = doc.navigation->outlines.items;
  for (size_t i = bookmarks.size(); i-- > 0;) {
    if (skipDeleted(bookmarks[i]->action, deleted)) deleteBookmark(doc, i);
  }
}

}  // namespace Vidudi
