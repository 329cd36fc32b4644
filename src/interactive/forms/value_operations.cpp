// The operations on the values of form fields, and on their formats.
#include <cstring>
#include <string>
#include <string_view>
#include <utility>

#include "content/formatted/formatted_text.h"
#include "document/cpdf.h"
#include "foundation/text/caller_text.h"
#include "foundation/text/view.h"
#include "interactive/forms/fields/field_access.h"
#include "interactive/forms/fields/field_formats.h"
#include "interactive/forms/fields/field_record.h"
#include "interactive/forms/fields/field_tree.h"
#include "interactive/forms/fields/field_values.h"

namespace Vidudi {
namespace {

using DEDIRO::dualText;
using DEDIRO::TDualString;
using DEDIRO::viewOrEmpty;

// Sets the text through the given widget and leaves alignment, default and the blank mark alone,
// unlike setValues.
void setValue(Context& context, uint32_t handle, TDualString value) {
  setFieldText(asTextField(editableField(context, handle)), &TFieldData::value, std::move(value));
}

// Changes value, default and alignment of the whole field at once, so it works on the owner,
// whichever widget was given.
void setValues(Context& context, uint32_t handle, TDualString value, TDualString defaultValue,
               int32_t align) {
  CPDFField& owner = ownerOf(asTextField(editableField(context, handle)));
  setFieldText(owner, &TFieldData::value, std::move(value));
  setFieldText(owner, &TFieldData::defValue, std::move(defaultValue));
  // An earlier change of the look may have marked the field as blank to hold back its default. The
  // caller has now given both texts, so the mark must go.
  owner.data.isBlank = false;
  owner.textAlign = align & kAlignmentBits;
  // Each widget has an alignment of its own, which SetFieldTextAlign can change alone, so it has
  // to be copied to all of them.
  for (CPDFField* widget : owner.kids) widget->textAlign = owner.textAlign;
}

int32_t addEntry(Context& context, uint32_t handle, TChoiceValue entry) {
  // Only the shown text is required; an empty export value passes this check.
  require(!entry.value.empty(), kEmptyText);
  CPDFField& field = ofKind(fieldAt(context, handle), {ftComboBox, ftListBox}, kNotAChoiceField);
  return addChoice(*context.doc.forms, field, std::move(entry));
}

// The entries belong to the owner, so any widget of the field leads to the same list. With an
// empty list no index is valid.
const TChoiceValue& entryAt(const CPDFField& field, uint32_t index) {
  const auto& entries = ownerOf(field).data.choiceValues;
  require(index < entries.size(), kNoSuchValueIndex);
  return entries[index];
}

// Buttons are counted from 0 in the order of the group's kids.
CPDFField& buttonAt(CPDFField& radio, uint32_t index) {
  require(index < radio.kids.size(), kNoSuchValueIndex);
  return *radio.kids[index];
}

// A shared check box has its state with the widget that is on.
const CPDFField& boxWithValue(const CPDFField& box) {
  // If no widget is on, or the box is not shared, the given field answers for itself.
  return box.fieldType == ftGroup && box.valueKid ? *box.valueKid : box;
}

// Returns the length in bytes.
size_t answerExportValue(FormState& forms, CPDFField& field, const void*& value) {
  // The caller's pointer leads to different places by kind: the state name of a check box, the
  // text of an entry or value, or a buffer in the form state for a list box. Other kinds, radio
  // groups among them, are refused.
  const CPDFField& owner = ownerOf(ofKind(field, {ftCheckBox, ftComboBox, ftListBox}));
  if (field.groupType == ftCheckBox) {
    const char* state = stateName(boxWithValue(field));
    value = state;
    return std::strlen(state);
  }
  if (field.groupType == ftComboBox) {
    const TChoiceValue* selected = firstSelected(owner);
    // Without a selected entry the text of the field itself is the answer, as when something was
    // typed into the combo box.
    const TDualString& text = selected ? selected->exported() : owner.data.value;
    value = text.data();
    // Bytes, unlike answerText: three Unicode characters count 6, three others count 3.
    return text.length() * (text.isUnicode() ? sizeof(char16_t) : 1);
  }
  // A list box can have several selected entries, so their values are put together in one string.
  // It must outlive this call and is therefore kept with the form; the next such query overwrites
  // it.
  forms.returnedValues = selectedExportValues(owner);
  // `value` is not touched here, so the null that the caller put there remains.
  if (forms.returnedValues.empty()) return 0;
  value = forms.returnedValues.c_str();
  // The last character only ends the list and is not counted: a buffer of 8 answers 7.
  return forms.returnedValues.size() - 1;
}

int32_t setExportValue(FormState& forms, CPDFField& field, uint32_t index, TChoiceValue entry) {
  // For a button of a radio group the group takes over, so `index` picks among all its buttons and
  // need not mean the one whose handle was given.
  CPDFField& target = field.parent && field.parent->fieldType == ftRadioBtn ? *field.parent : field;
  // Called only for its check; the result is `target` again.
  ofKind(target, {ftCheckBox, ftRadioBtn, ftComboBox, ftListBox});
  // This index does not name an entry but sets the text of the combo box itself. The export value
  // and the selection given with it are ignored.
  if (target.groupType == ftComboBox && index == PDF_MAX_INT) {
    setTypedText(target, std::move(entry.value));
    return 0;
  }
  if (target.groupType == ftComboBox || target.groupType == ftListBox) {
    return replaceChoice(forms, target, index, std::move(entry));
  }
  // From here on only boxes are left. They have no shown text, so `entry.value` goes unused.
  const std::string exportValue = DEDIRO::callerText(entry.expValue);
  // Checked before the first change, so a refused name leaves the field as it was.
  checkExportValue(exportValue, &target);
  // A check box has no use for `index` and ignores it.
  CPDFField& box = target.groupType == ftRadioBtn ? buttonAt(target, index) : target;
  box.SetExpValue(exportValue);
  // An imported field may export from a list beside the states of its widgets.
  CPDFField& owner = target.groupType == ftRadioBtn ? target : ownerOf(box);
  // Position among the owner's widgets. A box that is no kid of an owner without kids gets 0 and
  // so the first entry.
  const auto place = static_cast<size_t>(std::ranges::find(owner.kids, &box) - owner.kids.begin());
  // With no list, or a shorter one, nothing is written. The name is stored as the value of the
  // entry, with no separate export value.
  if (place < owner.data.choiceValues.size())
    owner.data.choiceValues[place] = {.expValue = {}, .value = entry.expValue};
  // The state is set last, when the box already has its new name.
  setCheckBoxState(box, entry.selected);
  return 0;
}

}  // namespace

// Text fields.

int32_t CPDF::SetTextFieldValueA(uint32_t field, const char* value, const char* defaultValue, int32_t align) {
  return Guarded("SetTextFieldValue", [&](Context& context) {
    setValues(context, field, dualText(value), dualText(defaultValue), align);
  });
}
int32_t CPDF::SetTextFieldValueW(uint32_t field, const char16_t* value, const char16_t* defaultValue,
                                 int32_t align) {
  return Guarded("SetTextFieldValue", [&](Context& context) {
    setValues(context, field, dualText(value), dualText(defaultValue), align);
  });
}
int32_t CPDF::SetTextFieldValueExA(uint32_t field, const char* value) {
  return Guarded("SetTextFieldValueEx", [&](Context& context) { setValue(context, field, dualText(value)); });
}
int32_t CPDF::SetTextFieldValueExW(uint32_t field, const char16_t* value) {
  return Guarded("SetTextFieldValueEx", [&](Context& context) { setValue(context, field, dualText(value)); });
}
int32_t CPDF::GetTextFieldValue(uint32_t field, const void** value, uint32_t* valueIsUnicode,
                                const void** defaultValue, uint32_t* defaultIsUnicode) {
  return Guarded("GetTextFieldValue", [&](Context& context) {
    CPDFField& given = fieldAt(context, field);
    require(value && valueIsUnicode && defaultValue && defaultIsUnicode, kNullPointer);
    // Both texts come from the owner. The Unicode results are 0 when there is no text, whatever
    // its kind would say.
    const CPDFField& owner = ownerOf(asTextField(given));
    *value = owner.data.value.data();
    *valueIsUnicode = *value && owner.data.value.isUnicode();
    *defaultValue = owner.data.defValue.data();
    *defaultIsUnicode = *defaultValue && owner.data.defValue.isUnicode();
  });
}

// A field of another type is answered with kInvalidHandle here, and not with the code that
// asTextField gives.
int32_t CPDF::SetDateTimeFormat(uint32_t field, int32_t format) {
  return Guarded("SetDateTimeFormat", [&](Context& context) {
    CPDFField& text = ofKind(fieldAt(context, field), {ftText}, kInvalidHandle);
    const auto scripts = dateTimeScripts(format);
    // An unknown format is returned as a code, before any script is attached.
    return scripts ? attachFormat(*context.doc.annotations, text, *scripts) : kUnknownConstant;
  });
}
int32_t CPDF::SetNumberFormat(uint32_t field, int32_t separators, int32_t decimals, int32_t negativeStyle,
                              const char* currency, bool currencyFirst) {
  return Guarded("SetNumberFormat", [&](Context& context) {
    // A null currency counts as empty. The view points into the caller's string, so the scripts
    // must be built before this call returns.
    const NumberFormat format{separators, decimals, negativeStyle, viewOrEmpty(currency), currencyFirst};
    return attachFormat(*context.doc.annotations, asTextField(fieldAt(context, field)),
                        numberScripts(format));
  });
}

// Check boxes.

int32_t CPDF::SetCheckBoxState(uint32_t field, bool checked) {
  return Guarded("SetCheckBoxState", [&](Context& context) {
    setCheckBoxState(ofKind(editableField(context, field), {ftCheckBox}), checked);
  });
}
int32_t CPDF::SetCheckBoxDefState(uint32_t field, bool checked) {
  return Guarded("SetCheckBoxDefState", [&](Context& context) {
    setCheckBoxDefault(ofKind(editableField(context, field), {ftCheckBox}), checked);
  });
}
int32_t CPDF::GetCheckBoxDefState(uint32_t field) {
  return Guarded("GetCheckBoxDefState", [&](Context& context) {
    // Anything but cbChecked answers 0, and the owner answers for a shared box.
    return ownerOf(ofKind(fieldAt(context, field), {ftCheckBox})).data.defState == cbChecked;
  });
}
int32_t CPDF::GetCheckBoxCharEx(uint32_t field) {
  return Guarded("GetCheckBoxCharEx", [&](Context& context) {
    // The cast keeps the answer between 0 and 255; a character above 127 could otherwise come out
    // negative and look like an error code.
    return static_cast<uint8_t>(ofKind(fieldAt(context, field), {ftCheckBox}).checkBoxChar);
  });
}

// Entries and export values.

int32_t CPDF::AddValToChoiceFieldA(uint32_t field, const char* exportValue, const char* value,
                                   bool selected) {
  return Guarded("AddValToChoiceField", [&](Context& context) {
    return addEntry(context, field, {dualText(exportValue), dualText(value), selected});
  });
}
int32_t CPDF::AddValToChoiceFieldW(uint32_t field, const char* exportValue, const char16_t* value,
                                   bool selected) {
  // Only the shown text is wide; the export value remains a char string as in the other version.
  return Guarded("AddValToChoiceField", [&](Context& context) {
    return addEntry(context, field, {dualText(exportValue), dualText(value), selected});
  });
}
int32_t CPDF::SetFieldExpValue(uint32_t field, uint32_t index, const char* value, const char* exportValue,
                               bool selected) {
  return Guarded("SetFieldExpValue", [&](Context& context) {
    // The parameters come as value and export value, but the record begins with the export value,
    // so they change places here.
    return setExportValue(*context.doc.forms, editableField(context, field), index,
                          {dualText(exportValue), dualText(value), selected});
  });
}

int32_t CPDF::GetFieldExpValCount(uint32_t field) {
  // The return type is spelled out because the branches return an int and a size_t, which a lambda
  // can't unite by itself.
  return Guarded("GetFieldExpValCount", [&](Context& context) -> size_t {
    const CPDFField& given = ofKind(fieldAt(context, field), {ftCheckBox, ftRadioBtn, ftComboBox, ftListBox});
    // A shared check box also counts 1, however many widgets it has.
    if (given.groupType == ftCheckBox) return 1;
    return given.groupType == ftRadioBtn ? given.kids.size() : ownerOf(given).data.choiceValues.size();
  });
}
int32_t CPDF::GetFieldExpValue(uint32_t field, const void** value) {
  return Guarded("GetFieldExpValue", [&](Context& context) {
    CPDFField& given = fieldAt(context, field);
    // The result is set to null right after this check, so a field of the wrong kind leaves null
    // and not an old pointer.
    require(value, kNullPointer);
    *value = nullptr;
    return answerExportValue(*context.doc.forms, given, *value);
  });
}
int32_t CPDF::GetFieldExpValueEx(uint32_t field, uint32_t index, const void** value, const void** exportValue,
                                 uint32_t* selected) {
  return Guarded("GetFieldExpValueEx", [&](Context& context) {
    CPDFField& given = fieldAt(context, field);
    // Once the pointers are known to be good all three results are cleared, so a wrong index or
    // kind leaves null and 0.
    require(value && exportValue && selected, kNullPointer);
    *value = *exportValue = nullptr;
    *selected = 0;
    if (given.groupType == ftCheckBox || given.groupType == ftRadioBtn) {
      // For a radio group `index` picks the button. A check box ignores it and shows the widget
      // that is on.
      const CPDFField& box = given.groupType == ftRadioBtn ? buttonAt(given, index) : boxWithValue(given);
      *value = stateName(box);
      *exportValue = exportName(box).data();
      *selected = box.checked;
      return;
    }
    // The results point into the stored entry without a copy, so they should be read before the
    // list is changed.
    const TChoiceValue& entry = entryAt(ofKind(given, {ftComboBox, ftListBox}), index);
    *value = entry.value.data();
    *exportValue = entry.expValue.data();
    *selected = entry.selected;
  });
}
int32_t CPDF::GetFieldChoiceValue(uint32_t field, uint32_t index, TPDFChoiceValue* record) {
  return Guarded("GetFieldChoiceValue", [&](Context& context) {
    CPDFField& given = fieldAt(context, field);
    require(record, kNullPointer);
    // A larger record is accepted, a smaller one would be written past its end. It is emptied
    // before the lookup, so that a wrong index leaves no old contents.
    require(record->StructSize >= sizeof(TPDFChoiceValue), kWrongStructSize);
    *record = describeChoice({});
    *record = describeChoice(entryAt(ofKind(given, {ftComboBox, ftListBox}), index));
  });
}

}  // namespace Vidudi
