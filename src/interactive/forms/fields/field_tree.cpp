/*
 * Places new form fields in a tree and finds existing ones by name. A field points to its parent
 * and is listed among that parent's kids, so code that moves one has to change both links. When a
 * namesake of the same kind arrives, the first field goes below a new shared parent that takes
 * over its data; renaming one of several widgets undoes this with a copy. Readers therefore
 * combine a widget's own entries with those of the field that ownerOf gives.
 */
#include "interactive/forms/fields/field_tree.h"

#include <algorithm>
#include <map>
#include <string>
#include <utility>

#include "interactive/forms/fields/field_values.h"
#include "objects/core/name_text.h"

namespace Vidudi {
namespace {

void adopt(CPDFField& parent, CPDFField& kid) {
  parent.kids.push_back(&kid);
  kid.parent = &parent;
}

// Puts a shared parent in the place of the field, with all that belongs to the field and not to its widget.
CPDFField& CreateParentField(FormState& forms, CPDFField& first) {
  CPDFField& shared = forms.AddField(ftGroup, nullptr);
  shared.groupType = first.fieldType;
  shared.sharedName = true;
  if (CPDFField* group = first.parent) {
    adopt(*group, shared);
    // The shared field now stands in the group for this widget. With the old entry left in, the
    // widget would be listed both in the group and below the shared field.
    std::erase(group->kids, &first);
  }
  adopt(shared, first);
  first.sharedName = true;

  shared.data = std::exchange(first.data, {});
  shared.checked = first.checked;
  shared.font = first.font;
  if (first.fieldType == ftCheckBox) shared.valueKid = &first;
  if (shared.IsCalcField()) std::ranges::replace(forms.calcOrder, &first, &shared);
  return shared;
}

// What a widget of a shared field has as a field of its own.
TFieldData dataInEffect(const CPDFField& widget) {
  const CPDFField& shared = *widget.parent;
  TFieldData data = shared.data;
  for (const auto text : {&TFieldData::mapName, &TFieldData::toolTip, &TFieldData::value})
    data.*text = textInEffect(widget, text);
  if (!widget.data.valueEvents.empty()) data.valueEvents = widget.data.valueEvents;
  data.isBlank |= widget.data.isBlank;
  data.fieldFlags = flagsInEffect(widget);
  data.maxLen = maxLengthInEffect(widget);
  if (widget.fieldType == ftCheckBox) {
    // With a defaultKid, the widgets that have its export name are the default; without one, the
    // present state decides. The others must not inherit a checked default from the shared field.
    const bool isDefault =
        shared.defaultKid ? isSameName(widget.expValue, shared.defaultKid->expValue) : widget.checked;
    if (shared.data.defState == cbChecked && !isDefault) data.defState = cbUnChecked;
    // The entries of a shared check box follow the order of its kids: the widget at place 1 takes
    // entry 1 alone, and one past the end of the list takes none.
    const auto place = static_cast<size_t>(std::ranges::find(shared.kids, &widget) - shared.kids.begin());
    data.choiceValues.clear();
    if (place < shared.data.choiceValues.size()) data.choiceValues = {shared.data.choiceValues[place]};
  }
  for (TChoiceValue& entry : data.choiceValues) entry = listedChoice(std::move(entry));
  return data;
}

// The reverse of CreateParentField: the shared field keeps what belongs to it, and the widget gets a copy.
void separate(FormState& forms, CPDFField& widget) {
  CPDFField& shared = *widget.parent;
  // Has to come before RemoveKid, since dataInEffect reads the parent and the widget's place among
  // its kids.
  widget.data = dataInEffect(widget);
  if (!widget.font) {
    widget.font = shared.font;
    if (widget.fontSize == 0) widget.fontSize = shared.fontSize;
  }
  if (widget.IsCalcField() && std::ranges::count(forms.calcOrder, &widget) == 0)
    forms.calcOrder.push_back(&widget);

  shared.RemoveKid(widget);
  widget.sharedName = false;
  widget.parent = nullptr;
  if (shared.parent) adopt(*shared.parent, widget);
}

// Of several matches the one that is nearest to an end of the list.
CPDFField* findByPartialName(FormState& forms, FieldNames::Scope scope, std::u16string_view name) {
  const auto [first, last] = forms.names.Find(forms.fields, scope, name);
  if (!first) return nullptr;
  // A tie goes to the first. With handles 0 to 9, matches 1 and 8 compare 1 <= 10 - 1 - 8 and give
  // the first; matches 2 and 8 compare 2 <= 1 and give the last.
  return first->handle <= nextHandle(forms.fields) - 1 - last->handle ? first : last;
}

enum class Search { FromTheTop, FromAnyGroup };

// For "a.b.c" the loop resolves "a" and "b", and "c" is left for the final lookup. From the top, a
// missing part ends the search. From any group, it resets the node, so the next part is looked up
// among all groups again; a name without a period gives null there.
CPDFField* followPath(FormState& forms, std::u16string_view path, Search search) {
  const FieldNames::Scope start =
      search == Search::FromTheTop ? FieldNames::kTopLevel : FieldNames::kAllGroups;
  const CPDFField* node = nullptr;
  for (size_t period; (period = path.find(u'.')) != path.npos; path.remove_prefix(period + 1)) {
    node = findByPartialName(forms, node ? node->handle : start, path.substr(0, period));
    if (!node && search == Search::FromTheTop) return nullptr;
  }
  if (node) return findByPartialName(forms, node->handle, path);
  return search == Search::FromTheTop ? findByPartialName(forms, start, path) : nullptr;
}

}  // namespace

int32_t InsertFieldObj(FormState& forms, int32_t type, std::string_view name, int32_t parent,
                       CPDFPage* page) {
  CPDFField* group = forms.FindField(parent);
  if (parent >= 0 && !(group && group->IsInUse())) return kNoParentField;
  if (name.find('.') != name.npos) return kPeriodInFieldName;
  const bool isRadioKid = group && group->fieldType == ftRadioBtn;
  if (isRadioKid && type != ftCheckBox) return kBadParentField;
  if (group && !isRadioKid && group->fieldType != ftGroup) return kNoParentField;

  const FieldNames::Scope scope = group ? parent : FieldNames::kTopLevel;
  CPDFField* twin = isRadioKid
                        ? nullptr
                        : forms.names.Find(forms.fields, scope, DEDIRO::TDualString(name).toUnicode()).first;
  if (twin && (type == ftGroup || type == ftRadioBtn || twin->groupType != type)) return kDuplicateFieldName;

  CPDFField& field = forms.AddField(type, page);
  // A second text field "city" makes CreateParentField wrap the first one. A third finds that
  // shared parent, an ftGroup, and joins it directly, because the widgets below it have no name to
  // be found by.
  if (twin) group = twin->fieldType == ftGroup ? twin : &CreateParentField(forms, *twin);
  if (group) adopt(*group, field);
  field.sharedName = twin || isRadioKid;
  if (!field.sharedName) field.data.name.AssignAnsi(name);
  return field.handle;
}

CPDFField& ownerOf(CPDFField& field) {
  const bool isShared =
      field.parent && field.fieldType != ftGroup && field.parent->groupType == field.fieldType;
  return isShared ? *field.parent : field;
}

CPDFField& describedField(CPDFField& field) {
  const bool isRadioButton = field.parent && field.parent->fieldType == ftRadioBtn;
  return isRadioButton ? *field.parent : ownerOf(field);
}

const DEDIRO::TDualString& toolTipOf(const CPDFField& field) {
  return field.data.toolTip.empty() ? describedField(const_cast<CPDFField&>(field)).data.toolTip
                                    : field.data.toolTip;
}

CPDFField& fieldToRename(FormState& forms, CPDFField& field, std::u16string_view name) {
  CPDFField& owner = ownerOf(field);
  if (owner.kids.size() == 1 || owner.data.name.toUnicode() == name) return owner;
  if (&owner != &field) separate(forms, field);
  return field;
}

int32_t combCells(const CPDFField& field) {
  // Masking both bits and comparing with ffComb alone gives 0 for a multiline field, even if its
  // comb flag is set.
  const bool isComb = field.fieldType == ftText && (flagsInEffect(field) & (ffComb | ffMultiline)) == ffComb;
  return isComb ? maxLengthInEffect(field) : 0;
}

CPDFField* findField(FormState& forms, std::u16string_view fullName) {
  if (CPDFField* field = followPath(forms, fullName, Search::FromTheTop)) return field;
  if (CPDFField* field = followPath(forms, fullName, Search::FromAnyGroup)) return field;
  return findByPartialName(forms, FieldNames::kAllFields, fullName);
}

// Of all pairs the one whose first field comes first.
int32_t findDuplicateName(const FormState& forms) {
  std::map<std::pair<FieldNames::Scope, std::u16string>, int32_t> seen;
  // Starts with a handle above all others, so the first duplicate found replaces it. For the names
  // a, b, b, a with handles 0 to 3, the pair becomes {1, 2} and then {0, 3}, and 3 is returned.
  std::pair<int32_t, int32_t> pair = {nextHandle(forms.fields), FormState::kNoField};
  for (const auto& field : forms.fields) {
    if (!field->IsInUse() || field->data.name.empty()) continue;
    const auto [entry, isNew] =
        seen.try_emplace({FieldNames::ScopeOf(*field), field->data.name.toUnicode()}, field->handle);
    if (!isNew && entry->second < pair.first) pair = {entry->second, field->handle};
  }
  return pair.second;
}

}  // namespace Vidudi
