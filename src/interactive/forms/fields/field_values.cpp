/*
 * Changes and reads the values of form fields while keeping all widgets of one field in agreement.
 * Texts, flags and choice entries are written to the field that ownerOf gives, and the widgets'
 * own copies are cleared so that they no longer hide it. Check boxes hold their state per widget,
 * so a change is passed on to the siblings and then to the parent through UpdateValueKid. Setters
 * for texts and entries also drop the stored appearances.
 */
#include "interactive/forms/fields/field_values.h"

#include <algorithm>
#include <utility>

#include "foundation/text/caller_text.h"
#include "interactive/checks.h"
#include "interactive/forms/fields/field_tree.h"
#include "objects/core/name_text.h"
#include "pdffonts/font.h"

namespace Vidudi {
namespace {

using DEDIRO::TDualString;

bool isRadioButton(const CPDFField& box) { return box.parent && box.parent->fieldType == ftRadioBtn; }
bool isSharedBox(const CPDFField& box) { return box.parent && box.parent->groupType == ftCheckBox; }

bool sameExportName(const CPDFField& a, const CPDFField& b) {
  return !a.expValue.empty() && isSameName(a.expValue, b.expValue);
}

// An imported widget may have a text of its own.
bool hasText(const CPDFField& owner) {
  return !owner.data.value.empty() ||
         std::ranges::any_of(owner.kids, [](const CPDFField* widget) { return !widget->data.value.empty(); });
}

// The state is passed on through one widget, from which ApplyCheckBoxState reaches the siblings.
// It calls back here only for an ftGroup, so the two do not go round in circles.
void switchSharedField(CPDFField& field, bool checked) {
  field.checked = checked;
  if (field.kids.empty()) return;
  ApplyCheckBoxState(field.valueKid ? *field.valueKid : *field.kids.front(), checked);
}

std::unordered_set<std::u16string>& choiceTexts(FormState& forms, const CPDFField& owner) {
  FormState::ChoiceTexts& known = forms.choiceTexts;
  // The set serves one field at a time and is rebuilt when the field or its number of entries
  // differs. A text replaced by another leaves the number alone and would go unnoticed, so whoever
  // does that must reset the set.
  if (known.field == &owner && known.count == owner.data.choiceValues.size()) return known.texts;
  known = {&owner, owner.data.choiceValues.size(), {}};
  for (const TChoiceValue& entry : owner.data.choiceValues) known.texts.insert(entry.value.toUnicode());
  return known.texts;
}

void clearSelection(CPDFField& owner) {
  for (TChoiceValue& entry : owner.data.choiceValues) entry.selected = false;
}

void makeWayForSelection(CPDFField& owner) {
  if (owner.groupType != ftListBox || !(owner.data.fieldFlags & ffMultiSelect)) clearSelection(owner);
}

}  // namespace

bool takesFieldText(const DRV_FONT::IFont& font) {
  return font.GetFontType() != ftType0 && !font.IsCIDFont();
}

void resetAppearance(CPDFField& field) {
  field.appearance = nullptr;
  if (field.fieldType == ftCheckBox) field.stateAppearances = {};  // those that it was imported with
  if (field.font && !takesFieldText(*field.font)) field.font = nullptr;
}

void resetAppearances(CPDFField& field) {
  CPDFField& owner = ownerOf(field);
  owner.data.isChanged = true;
  resetAppearance(owner);
  for (CPDFField* kid : owner.kids) resetAppearance(*kid);
}

void takeValueOf(const CPDFField& owner, CPDFField& widget) {
  if (widget.fieldType == ftCheckBox) {
    widget.checked = std::ranges::any_of(owner.kids, [&](const CPDFField* kid) {
      // The widget's own state is left out, as it may date from before the change.
      return kid != &widget && kid->checked && sameExportName(*kid, widget);
    });
  } else {
    widget.data.value.Clear();
    resetAppearance(widget);
  }
}

void setFieldText(CPDFField& field, TDualString TFieldData::*member, TDualString text) {
  resetAppearances(field);
  CPDFField& owner = ownerOf(field);
  if (member == &TFieldData::value) {
    // Has to be worked out before the new text is stored, as hasText looks at the old one.
    // Clearing "x" sets isCleared, and clearing again keeps it; a field that never had a text
    // becomes blank but not cleared.
    owner.data.isCleared = text.empty() && (owner.data.isCleared || hasText(owner));
    owner.data.isBlank = text.empty();
    owner.data.isLeftOpen = false;
  }
  owner.data.*member = std::move(text);
  for (CPDFField* kid : owner.kids) {
    (kid->data.*member).Clear();
    kid->data.isBlank = false;
  }
}

bool hidesDefault(const CPDFField& field) {
  const TFieldData& shared = ownerOf(field).data;
  return field.fieldType == ftText && (shared.isCleared || shared.isBlank || field.data.isBlank) &&
         !textInEffect(field, &TFieldData::defValue).empty();
}

void setMaxLength(CPDFField& field, int32_t length) {
  CPDFField& owner = ownerOf(field);
  owner.data.maxLen = std::max(length, 0);
  // A positive length in a widget would win over the new one in maxLengthInEffect.
  for (CPDFField* kid : owner.kids) kid->data.maxLen = 0;
}

std::string_view exportName(const CPDFField& box) {
  return box.expValue.empty() ? "" : std::string_view(box.expValue.text()).substr(1);
}

bool isOn(const CPDFField& box) { return box.expValue.empty() ? ownerOf(box).checked : box.checked; }

// The buttons of a radio button get other states when they are written.
void checkExportValue(std::string_view text, const CPDFField* field) {
  require(!text.empty(), kEmptyExportValue);
  require(text != "Off" || (field && field->fieldType == ftRadioBtn), kInvalidValue);
}

void ApplyCheckBoxState(CPDFField& box, bool checked) {
  if (box.fieldType == ftGroup) return switchSharedField(box, checked);
  box.checked = checked;
  if (!isRadioButton(box) && !isSharedBox(box)) return;
  box.parent->data.isChanged = true;
  // Empty export names never count as equal in sameExportName, so widgets of a shared box without
  // one need this to switch together. With names A, B and B, switching on one B switches on the
  // other and turns A off; switching it off turns all three off.
  const bool allAlike = isSharedBox(box) && box.expValue.empty();
  for (CPDFField* kid : box.parent->kids) {
    if (kid != &box) kid->checked = checked && (allAlike || sameExportName(*kid, box));
  }
  box.parent->UpdateValueKid();
}

void setCheckBoxState(CPDFField& box, bool checked) {
  if (isRadioButton(box)) box.parent->data.isLeftOpen = false;
  if (box.checked != checked) ApplyCheckBoxState(box, checked);
}

void setCheckBoxDefault(CPDFField& box, bool checked) {
  if (isRadioButton(box) && checked) {
    // A radio button has one default at most, so all are reset before the chosen one is set below.
    for (CPDFField* kid : box.parent->kids) kid->data.defState = cbUnChecked;
  }
  CPDFField& field = isSharedBox(box) ? *box.parent : box;
  field.data.defState = checked ? cbChecked : cbUnChecked;
  field.defaultKid = nullptr;
}

void joinCheckBoxes(CPDFField& box) {
  const bool inUnison = box.parent && (box.parent->data.fieldFlags & ffRadioIsUnion);
  // An unchecked newcomer leaves the default of a shared box as it is.
  if (box.checked || !isSharedBox(box)) setCheckBoxDefault(box, box.checked);
  if (!isRadioButton(box) && !isSharedBox(box)) return;
  if (!box.checked && !inUnison) return;
  for (CPDFField* kid : box.parent->kids) {
    if (kid == &box) continue;
    // In unison, namesakes take the state of the new box, on or off. Any other box stays on only
    // if the new one is off, so without ffRadioIsUnion a checked newcomer turns off even its
    // namesakes.
    kid->checked = inUnison && sameExportName(*kid, box) ? box.checked : kid->checked && !box.checked;
  }
  box.parent->UpdateValueKid();
}

TChoiceValue listedChoice(TChoiceValue entry) {
  for (TDualString* text : {&entry.value, &entry.expValue}) DEDIRO::handOut(*text);
  return entry;
}

int32_t addChoice(FormState& forms, CPDFField& field, TChoiceValue entry) {
  resetAppearances(field);
  CPDFField& owner = ownerOf(field);
  if (!choiceTexts(forms, owner).insert(entry.value.toUnicode()).second) return kDuplicateValue;
  // Counts the entry that is pushed below, so that the set still matches the list at the next
  // call.
  ++forms.choiceTexts.count;
  if (entry.selected) makeWayForSelection(owner);
  owner.data.choiceValues.push_back(listedChoice(std::move(entry)));
  return 0;
}

int32_t replaceChoice(FormState& forms, CPDFField& field, size_t index, TChoiceValue entry) {
  resetAppearances(field);
  CPDFField& owner = ownerOf(field);
  if (index >= owner.data.choiceValues.size()) return kNoSuchValueIndex;
  owner.data.isLeftOpen = false;
  const std::u16string text = entry.value.toUnicode();
  // An unchanged text skips the search, which would find the entry itself and report a duplicate.
  if (text != owner.data.choiceValues[index].value.toUnicode()) {
    if (!text.empty() && choiceTexts(forms, owner).contains(text)) return kDuplicateValue;
    forms.choiceTexts = {};
  }
  if (text.empty()) {
    owner.data.choiceValues.erase(owner.data.choiceValues.begin() + static_cast<ptrdiff_t>(index));
    return 0;
  }
  // Comes before the entry is stored, or its own selection would be cleared too.
  if (entry.selected) makeWayForSelection(owner);
  owner.data.choiceValues[index] = listedChoice(std::move(entry));
  return 0;
}

void setTypedText(CPDFField& comboBox, TDualString text) {
  setFieldText(comboBox, &TFieldData::value, std::move(text));
  clearSelection(ownerOf(comboBox));
}

// The pointer leads into the list and is good only until entries are added, removed or moved.
const TChoiceValue* firstSelected(const CPDFField& field) {
  const auto entry = std::ranges::find(field.data.choiceValues, true, &TChoiceValue::selected);
  return entry == field.data.choiceValues.end() ? nullptr : &*entry;
}

std::string selectedExportValues(const CPDFField& listBox) {
  std::string values;
  for (const TChoiceValue& entry : listBox.data.choiceValues) {
    // Selected entries "a" and "c" give four characters, "a\0c\0"; no selection gives an empty
    // string.
    if (entry.selected) values += DEDIRO::callerText(entry.exported()) + '\0';
  }
  return values;
}

void SortItems(CPDFField& field) {
  // Entries that compare equal keep their order. The set of known texts stays valid, since neither
  // the texts nor their number change.
  std::ranges::stable_sort(field.data.choiceValues, DEDIRO::textLess, &TChoiceValue::value);
}

}  // namespace Vidudi
