// The tree of the form fields: where a new field goes, and how fields are found by name.
//
// A second field of one name and kind at one level is not a field of its own: both become widgets of a shared
// parent, which has the name and the value (objects/form/field.h).
#pragma once

#include <cstdint>
#include <string_view>

#include "document/state/forms.h"

namespace Vidudi {

// Makes a field and links it below the field `parent`, or at the top level for a negative handle. Returns its
// handle, or a negative code when nothing was changed. The page, which may be null, does not list it yet.
int32_t InsertFieldObj(FormState& forms, int32_t type, std::string_view name, int32_t parent, CPDFPage* page);

// The field that has the value, the entries and the flags for this widget: its shared parent, or itself.
CPDFField& ownerOf(CPDFField& field);
inline const CPDFField& ownerOf(const CPDFField& field) { return ownerOf(const_cast<CPDFField&>(field)); }
// An entry that an imported widget may have of its own.
inline const DEDIRO::TDualString& textInEffect(const CPDFField& field,
                                               DEDIRO::TDualString TFieldData::*text) {
  return (field.data.*text).empty() ? ownerOf(field).data.*text : field.data.*text;
}
inline const DEDIRO::TDualString& nameOf(const CPDFField& field) {
  return textInEffect(field, &TFieldData::name);
}
inline int32_t flagsInEffect(const CPDFField& field) {
  return field.data.fieldFlags | ownerOf(field).data.fieldFlags;
}
inline int32_t maxLengthInEffect(const CPDFField& field) {
  return field.data.maxLen > 0 ? field.data.maxLen : ownerOf(field).data.maxLen;
}
// The field that a tool tip describes: also the radio button, for one of its buttons.
CPDFField& describedField(CPDFField& field);
// An imported widget may have one of its own.
const DEDIRO::TDualString& toolTipOf(const CPDFField& field);
// The field that takes a new name: the given one, or all of the shared field that has only this widget or
// this name already. Another widget leaves its shared field first, with a copy of what that holds.
CPDFField& fieldToRename(FormState& forms, CPDFField& field, std::u16string_view name);
// The number of boxes of a text field that has one for each character; else 0.
int32_t combCells(const CPDFField& field);

// By the partial names, joined with periods; null when there is none. Leading parts may be left out when no
// field has this as its full name.
CPDFField* findField(FormState& forms, std::u16string_view fullName);
// The handle of a field that has the name of one of its siblings, or -1.
int32_t findDuplicateName(const FormState& forms);

}  // namespace Vidudi
