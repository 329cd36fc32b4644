// The operations that make, find, describe, delete and flatten form fields.
#include <string>

#include "document/cpdf.h"
#include "foundation/text/view.h"
#include "interactive/forms/appearance/button_appearance.h"
#include "interactive/forms/fields/field_access.h"
#include "interactive/forms/fields/field_create.h"
#include "interactive/forms/fields/field_delete.h"
#include "interactive/forms/fields/field_record.h"
#include "interactive/forms/fields/field_tree.h"
#include "interactive/forms/flatten.h"

namespace Vidudi {
namespace {

using DEDIRO::dualText;
using DEDIRO::viewOrEmpty;

// A null name becomes an empty one, so that the creating functions need not tell the two apart.
FieldPlace placeOf(const char* name, int32_t parent, double x, double y, double width, double height) {
  return {viewOrEmpty(name), parent, x, y, {width, height}};
}

// An empty name is an error, while a name that no field has is a normal answer, kNoField.
int32_t handleOfName(Context& context, std::u16string_view name) {
  require(!name.empty(), kEmptyText);
  const CPDFField* field = findField(*context.doc.forms, name);
  return field ? field->handle : FormState::kNoField;
}

// The one that is nearest to an end of the list.
CPDFField* findUnnamedField(const FormState& forms) {
  // Both ends move inwards together, and the front is tested first. With 5 fields the order is 0,
  // 4, 1, 3, 2; the middle one is tested twice, which does no harm. An empty list does not enter
  // the loop, so `end - 1` cannot wrap around.
  for (size_t front = 0, end = forms.fields.size(); front < end; ++front, --end) {
    for (CPDFField* field : {forms.fields[front].get(), forms.fields[end - 1].get()}) {
      // The list can hold fields that are no longer in use; these are passed over.
      if (field->IsInUse() && field->data.name.empty()) return field;
    }
  }
  return nullptr;
}

// Page operations work on the page that is open for editing and fail with kNoOpenPage when there
// is none.
CPDFPage& openPageOf(Context& context) {
  require(context.doc.canvas, kNoOpenPage);
  return *context.doc.canvas;
}

// The cast is unchecked, so it may be used just for objects from the field list of a page.
const CPDFField& asField(const DEDIRO::CBaseObject& object) { return static_cast<const CPDFField&>(object); }

// `index` is a position in the list of the open page, not a field handle. It can name another
// field after the list has been sorted.
const CPDFField& pageFieldAt(Context& context, uint32_t index) {
  const PageObjects& fields = openPageOf(context).fields;
  require(index < fields.size(), kInvalidHandle);
  return asField(*fields[index]);
}

// The field is looked up before this is called, so a wrong handle is reported ahead of a null
// record.
void describe(const CPDFField& field, TPDFField* record) {
  require(record, kNullPointer);
  *record = FillFieldRecord(field);
}

void describe(const CPDFField& field, TPDFFieldEx* record) {
  require(record, kNullPointer);
  // The caller has to set StructSize before the call. It is compared before anything is written,
  // because a record of another size would be filled beyond its end or with shifted members.
  require(record->StructSize == sizeof(TPDFFieldEx), kWrongStructSize);
  *record = FillFieldExRecord(field);
}

}  // namespace

// Making fields.

int32_t CPDF::CreateButtonA(const char* name, const char* caption, int32_t parent, double x, double y,
                            double width, double height) {
  // The two variants differ in the type of the caption alone, which selects the overload of
  // dualText. The new field's handle is the result.
  return Guarded("CreateButton", [&](Context& context) {
    return createButton(context, placeOf(name, parent, x, y, width, height), dualText(caption)).handle;
  });
}
int32_t CPDF::CreateButtonW(const char* name, const char16_t* caption, int32_t parent, double x, double y,
                            double width, double height) {
  return Guarded("CreateButton", [&](Context& context) {
    return createButton(context, placeOf(name, parent, x, y, width, height), dualText(caption)).handle;
  });
}
int32_t CPDF::CreateCheckBox(const char* name, const char* exportValue, bool checked, int32_t parent,
                             double x, double y, double width, double height) {
  // A null export value is passed on as an empty one.
  return Guarded("CreateCheckBox", [&](Context& context) {
    return createCheckBox(context, placeOf(name, parent, x, y, width, height), viewOrEmpty(exportValue),
                          checked)
        .handle;
  });
}
int32_t CPDF::CreateRadioButton(const char* name, const char* exportValue, bool checked, int32_t parent,
                                double x, double y, double width, double height) {
  return Guarded("CreateRadioButton", [&](Context& context) {
    return createRadioButton(context, placeOf(name, parent, x, y, width, height), viewOrEmpty(exportValue),
                             checked)
        .handle;
  });
}
int32_t CPDF::CreateComboBox(const char* name, bool sorted, int32_t parent, double x, double y, double width,
                             double height) {
  // Combo boxes and list boxes share createChoiceField, and the type argument tells them apart.
  return Guarded("CreateComboBox", [&](Context& context) {
    return createChoiceField(context, ftComboBox, placeOf(name, parent, x, y, width, height), sorted).handle;
  });
}
int32_t CPDF::CreateListBox(const char* name, bool sorted, int32_t parent, double x, double y, double width,
                            double height) {
  return Guarded("CreateListBox", [&](Context& context) {
    return createChoiceField(context, ftListBox, placeOf(name, parent, x, y, width, height), sorted).handle;
  });
}
int32_t CPDF::CreateTextField(const char* name, int32_t parent, bool multiline, int32_t maxLength, double x,
                              double y, double width, double height) {
  // The limit of characters is passed on as it is; in the drawing code a limit of 0 or less means
  // none.
  return Guarded("CreateTextField", [&](Context& context) {
    return createTextField(context, placeOf(name, parent, x, y, width, height), multiline, maxLength).handle;
  });
}
int32_t CPDF::CreateGroupField(const char* name, int32_t parent) {
  // A group has no place on a page, so it takes just a name and a parent and does not go through
  // placeOf.
  return Guarded("CreateGroupField", [&](Context& context) {
    return createGroupField(context, viewOrEmpty(name), parent).handle;
  });
}

int32_t CPDF::AddButtonImage(uint32_t button, int32_t state, const char* caption, const char* path) {
  return Guarded("AddButtonImage", [&](Context& context) {
    // The handle is resolved first, so a wrong button is reported before a missing path.
    CPDFField& field = fieldAt(context, button);
    // A null and an empty path get the same answer here, and so `path` is never null when it is
    // passed on.
    return viewOrEmpty(path).empty() ? kCannotOpenFile
                                     : addButtonImage(context, field, state, viewOrEmpty(caption), path);
  });
}
int32_t CPDF::AddButtonImageEx(uint32_t button, int32_t state, const char*, intptr_t bitmap) {
  return Guarded("AddButtonImage", [&](Context& context) {
    // The arguments are checked in order, the field, the bitmap and then the state, so that a
    // caller learns of a wrong one first. With valid arguments the answer is kWindowsOnly, and the
    // bitmap is not read.
    const CPDFField& field = fieldAt(context, button);
    require(bitmap != 0, kInvalidHandle);
    DEDIRO::throwIfFailed(checkButtonForImage(context, field, state));
    return kWindowsOnly;
  });
}

// Finding and describing them. The answer -1 is no error.

int32_t CPDF::GetFieldCount() {
  // Counts the entries of the list, including those of fields that are not in use.
  return Guarded("GetFieldCount", [](Context& context) { return context.doc.forms->fields.size(); });
}
int32_t CPDF::FindFieldA(const char* name) {
  // The name is converted to UTF-16 first, so that both variants search in the same way.
  return AnswerNumber("FindFieldA",
                      [&](Context& context) { return handleOfName(context, dualText(name).toUnicode()); });
}
int32_t CPDF::FindFieldW(const char16_t* name) {
  return AnswerNumber("FindFieldW",
                      [&](Context& context) { return handleOfName(context, viewOrEmpty(name)); });
}
int32_t CPDF::CheckFieldNames() {
  return AnswerNumber("CheckFieldNames",
                      [&](Context& context) { return findDuplicateName(*context.doc.forms); });
}

int32_t CPDF::GetField(uint32_t field, TPDFField* record) {
  return Guarded("GetField", [&](Context& context) { describe(fieldAt(context, field), record); });
}
int32_t CPDF::GetFieldEx(uint32_t field, TPDFFieldEx* record) {
  return Guarded("GetFieldEx", [&](Context& context) { describe(fieldAt(context, field), record); });
}
int32_t CPDF::GetPageFieldCount() {
  // Gives the upper bound for the index of GetPageField and GetPageFieldEx, which accept 0 up to
  // one less.
  return Guarded("GetPageFieldCount", [](Context& context) { return openPageOf(context).fields.size(); });
}
int32_t CPDF::GetPageField(uint32_t index, TPDFField* record) {
  return Guarded("GetPageField", [&](Context& context) { describe(pageFieldAt(context, index), record); });
}
int32_t CPDF::GetPageFieldEx(uint32_t index, TPDFFieldEx* record) {
  return Guarded("GetPageFieldEx", [&](Context& context) { describe(pageFieldAt(context, index), record); });
}

int32_t CPDF::SortFieldsByIndex() {
  return Guarded("SortFieldsByIndex", [](Context& context) {
    // Reorders the list of the open page by fieldIndex. Positions that a caller got before this
    // call are then out of date.
    openPageOf(context).SortFieldsByPosition([](const auto& field) { return asField(field).fieldIndex; });
  });
}
int32_t CPDF::SortFieldsByName() {
  return Guarded("SortFieldsByName", [](Context& context) {
    openPageOf(context).fields.Sort([](const auto* a, const auto* b) {
      return DEDIRO::textLess(nameOf(asField(*b)), nameOf(asField(*a)));
    });
  });
}

// Removing them.

int32_t CPDF::DeleteField(uint32_t field) {
  // A handle that fieldAt does not accept ends the operation before anything is deleted.
  return Guarded("DeleteField", [&](Context& context) { deleteField(context.doc, fieldAt(context, field)); });
}
int32_t CPDF::DeleteFieldEx(const char* name) {
  return Guarded("DeleteFieldEx", [&](Context& context) {
    FormState& forms = *context.doc.forms;
    // A null name selects a field without a name, near either end of the list. An empty string is
    // not the same: it is looked up like any other name.
    CPDFField* field = name ? findField(forms, dualText(name).toUnicode()) : findUnnamedField(forms);
    // Unlike in FindFieldA, finding nothing is an error here, because there is nothing to delete.
    require(field, kFieldNotFound);
    deleteField(context.doc, *field);
  });
}
int32_t CPDF::DeleteAcroForm() {
  return Guarded("DeleteAcroForm", [](Context& context) { deleteAcroForm(context.doc); });
}
int32_t CPDF::DeleteXFAForm() {
  return Guarded("DeleteXFAForm", [](Context& context) { deleteXFAForm(context.doc); });
}
// Guarded passes the arguments after the function on to it, behind the context, so no lambda is
// needed. Signatures::Remove is fixed here, and callers have no say in it.
int32_t CPDF::FlattenForm() { return Guarded("FlattenForm", flattenForm, Signatures::Remove); }
int32_t CPDF::FlattenAnnots(uint32_t flags) { return Guarded("FlattenAnnots", flattenAnnots, flags); }

}  // namespace Vidudi
