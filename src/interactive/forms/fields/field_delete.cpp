#include "interactive/forms/fields/field_delete.h"

#include <algorithm>
#include <string_view>
#include <utility>
#include <vector>

#include "content/fonts/form_fonts.h"
#include "document/state/annotations.h"
#include "document/state/catalog.h"
#include "document/state/forms.h"
#include "document/state/structure.h"
#include "interactive/actions/action_chains.h"
#include "interactive/forms/fields/field_values.h"
#include "interactive/retire.h"

namespace Vidudi {
namespace {

// They tell the reader that the viewer is too old for the XFA form.
constexpr std::string_view kVersionChecks[] = {"!ADBE::0100_VersChkStrings", "!ADBE::0100_VersChkVars",
                                               "!ADBE::0200_VersChkCode_XFACheck"};

bool isDeleted(const CPDFField* field) { return !field->IsInUse(); }

const std::vector<CPDFAction*>& actionsThatListFields(Document& doc) {
  auto& [known, listing] = doc.forms->listingActions;
  for (const auto& all = doc.annotations->actions; known < all.size(); ++known) {
    CPDFAction* action = all[known].get();
    if (action->type == atHide || action->type == atReset || action->type == atSubmit)
      listing.push_back(action);
  }
  return listing;
}

// An action without its list would hide, reset or submit every field.
void forgetDeletedFields(Document& doc) {
  std::vector<CPDFAction*> emptied;
  for (CPDFAction* action : actionsThatListFields(doc)) {
    if (std::erase_if(action->fields, isDeleted) > 0 && action->fields.empty()) emptied.push_back(action);
  }
  DeleteActionObj(doc, emptied);

  FormState& forms = *doc.forms;
  const CPDFField* signature = forms.FindField(forms.sigField);
  if (!signature || signature->IsInUse()) return;
  const auto next = std::ranges::find_if(
      forms.fields, [](const auto& field) { return field->IsInUse() && field->fieldType == ftSignature; });
  forms.sigField = next == forms.fields.end() ? FormState::kNoField : (*next)->handle;
}

void removeFromPages(Document& doc, const CPDFField& field) {
  if (field.page) return field.page->fields.Remove(field);
  if (field.fieldType == ftGroup) return;
  for (const auto& page : doc.pages) page->fields.Remove(field);
}

void removeSubtree(Document& doc, CPDFField& root) {
  for (std::vector<CPDFField*> waiting = {&root}; !waiting.empty();) {
    CPDFField& field = *waiting.back();
    waiting.pop_back();
    if (!field.IsInUse()) continue;
    field.ClearInUse();
    field.parent = nullptr;
    removeFromPages(doc, field);
    if (field.isCalcField) std::erase(doc.forms->calcOrder, &field);
    waiting.insert(waiting.end(), field.kids.begin(), field.kids.end());
  }
}

}  // namespace

void deleteField(Document& doc, CPDFField& field) {
  doc.structure->DeleteTree();
  if (!field.IsInUse()) return;
  for (CPDFField* gone = &field; gone;) {
    CPDFField* parent = gone->parent;
    removeSubtree(doc, *gone);
    if (parent) removeKid(*parent, *gone);
    gone = parent && parent->kids.empty() ? parent : nullptr;
  }
  forgetDeletedFields(doc);
}

void deleteAcroForm(Document& doc) {
  for (const auto& page : doc.pages) page->fields.Clear();
  if (!doc.forms->fields.empty()) doc.structure->DeleteTree();
  doc.forms->DeleteAllFields();
  forgetDeletedFields(doc);
  releaseFormFonts(doc);
}

void deleteAllButSignatures(Document& doc) {
  FormState& forms = *doc.forms;
  std::vector<CPDFField*> signatures;
  for (const auto& field : forms.fields) {
    if (field->IsInUse() && field->fieldType == ftSignature) signatures.push_back(field.get());
    field->ClearInUse();
  }
  for (const auto& page : doc.pages) page->fields.Clear();
  for (CPDFField* signature : signatures) {
    if (signature->page) signature->page->AddField(*signature);
    for (CPDFField* field = signature; field && !field->IsInUse(); field = field->parent) field->SetInUse();
  }
  for (const auto& field : forms.fields) std::erase_if(field->kids, isDeleted);
  forms.calcOrder.clear();
  forms.xfa.clear();
  forgetDeletedFields(doc);
}

void deleteXFAForm(Document& doc) {
  auto& scripts = doc.catalog->javaScripts;
  for (size_t i = scripts.size(); i-- > 0;) {
    if (std::ranges::count(kVersionChecks, scripts[i]->name.toAnsi()) > 0) retire(doc, scripts, i, 1);
  }
  for (const auto& field : doc.forms->fields) {
    if (field->groupType == ftCheckBox) field->fontSize = 0;
  }
  doc.forms->xfa.clear();
}

}  // namespace Vidudi
