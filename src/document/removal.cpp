#include "document/removal.h"

#include <algorithm>
#include <cstddef>
#include <unordered_set>

#include "document/document.h"
#include "document/holders.h"
#include "document/state/annotations.h"
#include "document/state/forms.h"
#include "document/state/imported_fields.h"
#include "document/state/navigation.h"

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

const std::vector<CPDFAction*>& actionsThatListFields(Document& doc) {
  auto& [known, listing] = doc.forms->listingActions;
  for (const auto& all = doc.annotations->actions; known < all.size(); ++known) {
    CPDFAction* action = all[known].get();
    if (action->type == atHide || action->type == atReset || action->type == atSubmit)
      listing.push_back(action);
  }
  return listing;
}

void removeSubtree(FormState& forms, CPDFField& root) {
  for (std::vector<CPDFField*> waiting = {&root}; !waiting.empty();) {
    CPDFField& field = *waiting.back();
    waiting.pop_back();
    if (!field.IsInUse()) continue;
    field.ClearInUse();
    if (field.page) field.page->fields.Remove(field);
    if (field.IsCalcField()) std::erase(forms.calcOrder, &field);
    waiting.insert(waiting.end(), field.kids.begin(), field.kids.end());
  }
}

// A form action that lists a widget means its field, which may have others.
void listFieldsOfDeletedWidgets(CPDFAction& action) {
  if (action.type == atHide) return;
  for (CPDFField*& field : action.fields) {
    const bool isWidget = field->parent && field->parent->groupType != ftGroup;
    if (isWidget && !field->IsInUse()) field = field->parent;
  }
}

}  // namespace

void removeFields(Document& doc, const std::vector<CPDFField*>& fields) {
  if (std::ranges::none_of(fields, &CPDFField::IsInUse)) return;
  for (CPDFField* gone : fields) {
    while (gone && gone->IsInUse()) {
      CPDFField* parent = gone->parent;
      removeSubtree(*doc.forms, *gone);
      if (parent) parent->RemoveKid(*gone);
      gone = parent && parent->kids.empty() ? parent : nullptr;
    }
  }
  forgetDeletedFields(doc);
}

// Without its list an action acts on every field. That is right only for one that was to spare those in it.
void forgetDeletedFields(Document& doc) {
  std::vector<CPDFAction*> emptied;
  const auto isDeleted = [](const CPDFField* field) { return !field->IsInUse(); };
  const bool isFormGone = doc.forms->FieldsLeft().empty();
  for (CPDFAction* action : actionsThatListFields(doc)) {
    listFieldsOfDeletedWidgets(*action);
    const bool isEmptied = std::erase_if(action->fields, isDeleted) > 0 && action->fields.empty();
    // What an imported action names may come again, unless the whole form has gone.
    const bool isOver = action->imported ? isFormGone && !action->imported->fields->empty() : isEmptied;
    if (isOver && !action->SparesFields()) emptied.push_back(action);
  }
  DeleteActionObj(doc, emptied);

  FormState& forms = *doc.forms;
  const CPDFField* signature = forms.FindField(forms.sigField);
  if (!signature || signature->IsInUse()) return;
  const auto left = forms.FieldsLeft();
  const auto next = std::ranges::find_if(
      left, [](const auto& field) { return field->IsInUse() && field->fieldType == ftSignature; });
  forms.sigField = next == left.end() ? FormState::kNoField : (*next)->handle;
}

void removeAnnotation(CPDFBaseAnnot& annotation) {
  annotation.ClearInUse();
  const auto* comment = dynamic_cast<const CPDFAnnotation*>(&annotation);
  if (comment && comment->popup) comment->popup->ClearInUse();
}

void DeleteActionObj(Document& doc, const std::vector<CPDFAction*>& actions) {
  if (actions.empty()) return;
  const ActionSet deleted(actions.begin(), actions.end());
  std::unordered_set<const TBookmark*> emptied;
  visitActionLinks(doc, [&](CPDFAction*& link, const ActionHolder& holder) {
    if (!skipDeleted(link, deleted)) return;
    if (holder.bookmark) emptied.insert(holder.bookmark);
    if (holder.link && holder.link->type == atPageLink) holder.link->ClearInUse();
  });
  const auto& bookmarks = doc.navigation->outlines.items;
  for (size_t i = bookmarks.size(); i-- > 0;) {
    if (emptied.contains(bookmarks[i].get())) doc.navigation->DeleteBookmark(i);
  }
}

}  // namespace Vidudi
