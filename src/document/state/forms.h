// FormState: the interactive form of the document: its fields, the fonts with which a viewer fills them in,
// and the XFA packets of an imported form.
//
//   CPDFField& field = forms.AddField(ftText, &page);
//   page.AddField(field);
//
// A field keeps its handle as long as the form lives; a deleted one is no longer in use.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "document/state/field_names.h"
#include "document/state/handles.h"
#include "objects/form/field.h"
#include "objects/form/xfa_stream.h"
#include "objects/page/page.h"
#include "pdffonts/manager.h"

namespace Vidudi {

struct FormState {
  static constexpr int32_t kNoField = -1;

  // A CPDFButton for ftButton. The field knows its page, which may be null; the page does not list it yet.
  CPDFField& AddField(int32_t type, CPDFPage* page) {
    const int32_t handle = nextHandle(fields);
    const int32_t widgets = page ? static_cast<int32_t>(page->fields.size()) : 0;
    CPDFField& field = type == ftButton ? createIn<CPDFButton>(fields, handle, widgets)
                                        : createIn<CPDFField>(fields, type, handle, widgets);
    field.page = page;
    return field;
  }
  CPDFField* FindField(int64_t handle) const { return byHandle(fields, handle); }  // may be null

  // From the first one that is left. Deleted fields never come back, so each is passed over once.
  std::span<const std::unique_ptr<CPDFField>> FieldsLeft() {
    while (firstLeft < fields.size() && !fields[firstLeft]->IsInUse()) ++firstLeft;
    return std::span(fields).subspan(firstLeft);
  }

  // Empties the form, except for its fonts. The fields are no longer in use, so that the pages, actions and
  // structure elements that still point to them leave them out.
  void DeleteAllFields() {
    for (auto& field : fields) {
      field->ClearInUse();
      deletedFields.push_back(std::move(field));
    }
    fields.clear();
    firstLeft = 0;
    names = {};
    calcOrder.clear();
    xfa.clear();
    needAppearances = false;
    sigFlags = 0;
    sigField = kNoField;
  }

  FontList fonts;  // the default resources: those in use are listed by their resource names
  OwnedList<CPDFField> fields;
  OwnedList<CPDFField> deletedFields;
  size_t firstLeft = 0;  // of FieldsLeft
  FieldNames names;
  std::vector<CPDFField*> calcOrder;  // in which the fields with a calculation are calculated
  XFAPackets xfa;
  bool needAppearances = false;  // the viewer is to draw the fields anew
  int32_t sigFlags = 0;          // 1: there are signatures; 2: changes may only be appended to the file
  int32_t sigField = kNoField;   // handle of the field with which the document is signed

  // Of content/fonts/form_fonts.h: what each request was answered with, and the encoding of these fonts.
  using ChosenFonts = std::map<std::pair<std::u16string, uint32_t>, DRV_FONT::IFont*>;
  ChosenFonts chosenFonts;
  // Those that the document took over from an earlier form, and among them the ones that this form uses
  // again.
  ChosenFonts releasedFonts;
  std::vector<DRV_FONT::IFont*> borrowedFonts;
  // The fonts of earlier forms by their resource names, which comments may still use.
  std::unordered_map<std::string, DRV_FONT::IFont*> releasedNames;
  CPDFEncoding* pdfDocEncoding = nullptr;

  // The entries of the choice field that was filled last, so that a long list is not searched for each new
  // one.
  struct ChoiceTexts {
    const CPDFField* field = nullptr;
    size_t count = 0;
    std::unordered_set<std::u16string> texts;
  } choiceTexts;
  // The actions that can list fields, among the first `known` of the document. Most others are scripts, of
  // which every field may have some.
  struct ListingActions {
    size_t known = 0;
    std::vector<CPDFAction*> actions;
  } listingActions;
  std::string returnedValues;  // the selection of a list box, as its caller gets it
};

}  // namespace Vidudi
