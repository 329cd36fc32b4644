/*
 * Walks chains of actions and drops a chain as soon as one action in it is not of an allowed type,
 * and clears the scripts and events of the document. Dropping only nulls the caller's pointer and
 * raises a counter in the statistics of the check, which is reported at the end of the conversion;
 * scripts are reported at once.
 */
#include "conformance/actions.h"

#include <algorithm>
#include <unordered_set>

#include "document/state/catalog.h"
#include "document/state/navigation.h"
#include "interactive/actions/scripts.h"

namespace Vidudi {
namespace {

// Hide is prohibited since the corrigendum of PDF/A-1, and transitions are newer than PDF 1.4.
constexpr int32_t kAllowedActions[] = {atGoTo, atGoToR, atSubmit, atThread, atURI};

bool isAllowed(const CPDFAction* chain) {
  std::unordered_set<const CPDFAction*> seen;  // a chain may lead back to itself
  // An action seen before ends the walk, so a chain from A to B and back to A is judged by A and B
  // alone. An action not in use ends it too, and what follows is not looked at. An empty chain is
  // allowed.
  for (; chain && chain->IsInUse() && seen.insert(chain).second; chain = chain->next) {
    if (std::ranges::count(kAllowedActions, chain->type) == 0) return false;
  }
  return true;
}

void checkScripts(Check& check) {
  Document& doc = check.context.doc;
  const auto count = std::ranges::count_if(doc.catalog->javaScripts, &CPDFAction::IsInUse);
  if (count == 0) return;
  check.Require(coDeleteActionsAndScripts, kHasScripts);
  check.context.Warn(kScriptsDeleted, count);
  deleteJavaScripts(doc);
}

}  // namespace

bool dropForbiddenChain(Check& check, CPDFAction*& chain) {
  if (isAllowed(chain)) return false;
  chain = nullptr;
  ++check.stats.deletedActions;
  return true;
}

void checkBookmarkActions(Check& check) {
  for (const auto& bookmark : check.context.doc.navigation->outlines.items) {
    if (dropForbiddenChain(check, bookmark->action))
      check.Require(coDeleteActionsAndScripts, kHasProhibitedActions);
  }
}

void checkDocumentActions(Check& check) {
  // A normalisation without the option to delete actions leaves scripts and events alone.
  if (!check.IsForPDFA() && !check.Has(coDeleteActionsAndScripts)) return;
  checkScripts(check);
  CatalogState& catalog = *check.context.doc.catalog;
  // The entries are counted before they are cleared, as the count would be 0 afterwards.
  check.stats.deletedActions += static_cast<uint32_t>(catalog.actions.size());
  catalog.actions.clear();
  if (check.IsForPDFA()) dropForbiddenChain(check, catalog.openAction);
}

}  // namespace Vidudi
