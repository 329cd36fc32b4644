// What a form field holds: texts, the states of check boxes and radio buttons, the entries of choice fields.
//
// Every function takes any widget of a field, or its shared parent, and keeps the others in step. Those that
// return a code have changed no value when it is negative.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "document/state/forms.h"

namespace Vidudi {

// Whether the font can show text that the document did not have when it was imported.
bool takesFieldText(const DRV_FONT::IFont& font);
// The appearance of a text, choice or check-box widget is made anew when the document is written.
void resetAppearance(CPDFField& field);
// The same for all widgets of the field, also for those that are on pages yet to come.
void resetAppearances(CPDFField& field);
// For a widget that was imported after the value of its field, or radio button, had been changed.
void takeValueOf(const CPDFField& owner, CPDFField& widget);

// `member` is the value or the default value.
void setFieldText(CPDFField& field, DEDIRO::TDualString TFieldData::*member, DEDIRO::TDualString text);
// Whether it is a text field that would show its default on paper, though it is to stay empty.
bool hidesDefault(const CPDFField& field);
void setMaxLength(CPDFField& field, int32_t length);

// The name of the state "on", without its "/"; empty when there is none. It ends with a zero.
std::string_view exportName(const CPDFField& box);
// Without that name the box goes with its field.
bool isOn(const CPDFField& box);
// Throws for a text that cannot name that state. `field` is the one that the box belongs to, or null.
void checkExportValue(std::string_view text, const CPDFField* field);
// Boxes with the same export value switch together; the others of their field go off.
void ApplyCheckBoxState(CPDFField& box, bool checked);
void setCheckBoxState(CPDFField& box, bool checked);
void setCheckBoxDefault(CPDFField& box, bool checked);
// Brings the other boxes of the field in line with one that has just been added.
void joinCheckBoxes(CPDFField& box);

// An entry as a list holds it: callers have its texts while others come and go.
TChoiceValue listedChoice(TChoiceValue entry);
int32_t addChoice(FormState& forms, CPDFField& field, TChoiceValue entry);
// An entry without a text is deleted.
int32_t replaceChoice(FormState& forms, CPDFField& field, size_t index, TChoiceValue entry);
// The text of a combo box that is none of its entries.
void setTypedText(CPDFField& comboBox, DEDIRO::TDualString text);
const TChoiceValue* firstSelected(const CPDFField& field);  // may be null
// The export values, each followed by a zero.
std::string selectedExportValues(const CPDFField& listBox);
void SortItems(CPDFField& field);

}  // namespace Vidudi
