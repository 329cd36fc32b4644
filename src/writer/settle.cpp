#include "writer/settle.h"

#include <algorithm>
#include <cstddef>
#include <unordered_map>
#include <vector>

#include "document/document.h"
#include "document/holders.h"
#include "document/page_list.h"
#include "document/state/annotations.h"
#include "document/state/catalog.h"
#include "document/state/navigation.h"
#include "document/state/resources.h"
#include "document/state/structure.h"
#include "document/tagging.h"
#include "public/constants.h"
#include "writer/field_lists.h"

namespace Vidudi {
namespace {

void settleStructure(Document& doc) {
  StructureState& structure = *doc.structure;
  if (structure.tree && structure.tree->empty()) structure.DeleteTree();
  if (!structure.tree) return forgetStructParents(doc);
  for (const auto& page : doc.pages) {
    if (page->tabOrder == toNone) page->tabOrder = toStructure;
  }
}

// An action that no viewer could carry out: its page or its model has been deleted, or it is of a kind that
// has no entries here. One whose fields are not there would act on all others.
bool isVoid(const CPDFAction& action) {
  if (action.fieldList && action.fieldList->size() == 0 && !action.SparesFields()) return true;
  if (action.type == atRendition || action.type == atSound || action.type == atGoToE) return true;
  if (action.targetAnnot && !action.targetAnnot->IsInUse()) return true;
  if (action.type != atGoTo) return false;
  return action.namedDest ? !action.namedDest->IsInUse() : action.dest && action.dest->IsLost();
}

// Takes void actions out of the chains in which they stand.
class ActionMender {
 public:
  explicit ActionMender(size_t actions) : longestChain_(actions) {}

  // True when there was a chain and nothing is left of it.
  bool Mend(CPDFAction*& chain) const {
    if (!chain) return false;
    for (size_t steps = 0; chain && chain->IsInUse() && isVoid(*chain); ++steps) {
      chain = steps < longestChain_ ? chain->next : nullptr;  // a chain may lead back to itself
    }
    return !chain;
  }

 private:
  size_t longestChain_;
};

void settleActions(Document& doc) {
  const auto& actions = doc.annotations->actions;
  if (std::ranges::none_of(actions, [](const auto& action) { return isVoid(*action); })) return;
  const ActionMender mender(actions.size());
  visitActionLinks(doc, [&](CPDFAction*& first, const ActionHolder& holder) {
    if (!mender.Mend(first)) return;
    // These would fall back on a destination that nobody has chosen.
    if (holder.bookmark) holder.bookmark->dest.page = CPDFDestination::kLostPage;
    if (holder.link) holder.link->dest = {.page = CPDFDestination::kLostPage};
  });
}

void settleSeparations(Document& doc) {
  std::unordered_map<const CPDFSeparationInfo*, std::vector<DEDIRO::CBaseObject*>> plates;
  for (const auto& page : doc.pages) {
    auto* info = page->separationInfo;
    if (!info) continue;
    info->pages.clear();
    plates[info->original].push_back(page.get());
  }
  for (const auto& page : doc.pages) {
    auto* info = page->separationInfo;
    if (info && info->pages.empty()) info->pages = plates[info->original];
  }
}

void settleNavigation(Document& doc) {
  NavigationState& navigation = *doc.navigation;
  for (const auto& page : doc.pages) page->beads.clear();
  navigation.articles.Link();
  int32_t& pageMode = doc.catalog->pageMode;
  if (pageMode == pmUseOutlines && navigation.outlines.items.empty()) pageMode = pmUseNone;
}

void settleOutputIntents(Document& doc) {
  const bool isPDFA = doc.pdfVersion == pvPDFA_2005 || doc.resources->intentsForPDFA;
  for (const auto& intent : doc.resources->outputIntents) intent->pdfA = isPDFA;
}

}  // namespace

void settleDocument(Document& doc) {
  settleAwaitedPages(doc);
  settleStructure(doc);
  settleFieldLists(doc);
  settleActions(doc);
  settleSeparations(doc);
  settleNavigation(doc);
  settleOutputIntents(doc);
}

}  // namespace Vidudi
