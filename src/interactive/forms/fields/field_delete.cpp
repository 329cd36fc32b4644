/*
 * Takes fields out of use, one by one, all together, or all but the signatures, and turns an XFA
 * form into a plain one. The field lists of the pages, the links between parents and kids and the
 * other places that refer to fields are brought into line with that.
 */
#include "interactive/forms/fields/field_delete.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "content/fonts/form_fonts.h"
#include "document/removal.h"
#include "document/state/catalog.h"
#include "document/state/forms.h"
#include "document/state/structure.h"
#include "interactive/retire.h"

namespace Vidudi {
namespace {

// They tell the reader that the viewer is too old for the XFA form.
constexpr std::string_view kVersionChecks[] = {"!ADBE::0100_VersChkStrings", "!ADBE::0100_VersChkVars",
                                               "!ADBE::0200_VersChkCode_XFACheck"};

bool isDeleted(const CPDFField* field) { return !field->IsInUse(); }

}  // namespace

void deleteField(Document& doc, CPDFField& field) {
  doc.structure->DeleteTree();
  removeFields(doc, {&field});
}

void deleteAcroForm(Document& doc) {
  for (const auto& page : doc.pages) page->fields.Clear();
  // A document without fields keeps its structure tree.
  if (!doc.forms->fields.empty()) doc.structure->DeleteTree();
  doc.forms->DeleteAllFields();
  forgetDeletedFields(doc);
  releaseFormFonts(doc);
}

void deleteAllButSignatures(Document& doc) {
  FormState& forms = *doc.forms;
  std::vector<CPDFField*> signatures;
  // First every field goes out of use, then each signature brings itself and its ancestors back.
  // The climb stops at an ancestor that is in use already, because everything above it was
  // restored by an earlier signature.
  for (const auto& field : forms.fields) {
    if (field->IsInUse() && field->fieldType == ftSignature) signatures.push_back(field.get());
    field->ClearInUse();
  }
  for (const auto& page : doc.pages) page->fields.Clear();
  for (CPDFField* signature : signatures) {
    if (signature->page) signature->page->AddField(*signature);
    for (CPDFField* field = signature; field && !field->IsInUse(); field = field->parent) field->SetInUse();
  }
  // Parents that stay must not list kids that are gone.
  for (const auto& field : forms.fields) std::erase_if(field->kids, isDeleted);
  forms.calcOrder.clear();
  forms.xfa.clear();
  forgetDeletedFields(doc);
}

void deleteXFAForm(Document& doc) {
  auto& scripts = doc.catalog->javaScripts;
  // Runs backwards, so that retiring an entry does not shift those still to be looked at.
  for (size_t i = scripts.size(); i-- > 0;) {
    if (std::ranges::count(kVersionChecks, scripts[i]->name.toAnsi()) > 0) retire(doc, scripts, i, 1);
  }
  for (const auto& field : doc.forms->fields) {
    // Zero makes the size automatic.
    if (field->groupType == ftCheckBox) field->fontSize = 0;
  }
  doc.forms->xfa.clear();
}

}  // namespace Vidudi
