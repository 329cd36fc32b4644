// What is entered in a field, and what the widgets of one field share.
#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <utility>

#include "objects/core/name_text.h"
#include "objects/form/field.h"

namespace Vidudi {
namespace {

// Between the name of a state and an export value. Names from a file keep their bytes.
DEDIRO::TDualString textOf(const TPDFName& name) {
  const std::string_view text = name.text();
  return DEDIRO::TDualString(text.substr(text.empty() ? 0 : 1), name.form() == TPDFName::Form::UTF8);
}
TPDFName nameOf(const DEDIRO::TDualString& text) {
  return TPDFName(text.ansi(), text.isRaw() ? TPDFName::Form::UTF8 : TPDFName::Form::Raw);
}

// Left is the default, and fields know no justified text.
void writeAlignment(KeyWriter& keys, int32_t align) {
  if (align == taCenter || align == taRight) keys.Int("/Q", align);
}

bool canBeName(const DEDIRO::TDualString& text) {
  return !text.isUnicode() && !text.ansi().starts_with('/') && text.ansi().find('\0') == std::string::npos;
}

// One string, or an array of several.
void writeTexts(KeyWriter& keys, std::string_view key, const std::vector<DEDIRO::TDualString>& texts) {
  if (texts.empty()) return;
  keys.Raw(key);
  if (texts.size() > 1) keys.Raw("[");
  for (const DEDIRO::TDualString& text : texts) keys.writer().WriteString(text);
  if (texts.size() > 1) keys.Raw("]");
}

}  // namespace

std::u16string CPDFField::FullName() const {
  constexpr size_t kLongestName = 1000;  // thousands of fields may lie below one group
  std::u16string name;
  for (const CPDFField* field = this; field; field = field->parent) {
    if (field->data.name.empty()) continue;
    if (name.size() + field->data.name.length() > kLongestName) return {};
    name.insert(0, field->data.name.toUnicode() + (name.empty() ? u"" : u"."));
  }
  return name;
}

void CPDFField::UpdateValueKid() {
  const auto on = std::ranges::find(kids, true, &CPDFField::checked);
  valueKid = on == kids.end() ? nullptr : *on;
  if (groupType == ftCheckBox) checked = valueKid != nullptr;
}

void CPDFField::RemoveKid(const CPDFField& kid) {
  const ptrdiff_t place = std::ranges::find(kids, &kid) - kids.begin();
  const bool hasButtons = groupType == ftRadioBtn || groupType == ftCheckBox;
  if (hasButtons && place < std::ssize(data.choiceValues))
    data.choiceValues.erase(data.choiceValues.begin() + place);
  std::erase(kids, &kid);
  if (valueKid == &kid) UpdateValueKid();
  if (defaultKid != &kid) return;
  const auto twin = std::ranges::find_if(
      kids, [&](const CPDFField* other) { return isSameName(other->onState(), kid.expValue); });
  defaultKid = twin == kids.end() ? nullptr : *twin;
  if (!defaultKid) data.defState = cbUnChecked;
}

// Browsers fill in the default of a field without a value. So an empty one is written beside a default,
// unless an imported field leaves that to them.
void CPDFField::writeValue(KeyWriter& keys) const {
  switch (groupType) {
    case ftCheckBox:
      return writeCheckBoxValue(keys);
    case ftRadioBtn:
      return writeRadioValue(keys);
    case ftComboBox:
    case ftListBox:
      writeAlignment(keys, textAlign);
      return writeChoice(keys);
    case ftText:
      if (!((data.fieldFlags | (parent ? parent->data.fieldFlags : 0)) &
            ffPassword)) {  // a password is never stored
        keys.Text("/V", data.value);
        if (data.value.empty() && !data.isLeftOpen && !data.defValue.empty()) keys.String("/V", "");
        keys.Text("/DV", data.defValue);
      }
      keys.Int("/MaxLen", data.maxLen, 0);
      writeAlignment(keys, textAlign);
      return keys.Int("/DataPrep", data.dataPrep, TFieldData::kNoDataPrep);
    case ftSignature:
      if (isWidget()) keys.Text("/M", keys.writer().writeDate);
      return keys.Ref("/V", sigDict.get());
    default:
      return;
  }
}

const CPDFField* CPDFField::checkBoxWithValue() const {
  if (isWidget()) return this;
  if (valueKid && valueKid->IsInUse()) return valueKid;
  // It has been deleted, but others with the same state may be on.
  const auto on = std::find_if(kids.begin(), kids.end(), [](const CPDFField* kid) { return kid->checked; });
  return on == kids.end() ? nullptr : *on;
}

// The field has the value, a widget shows whether it is on.
void CPDFField::writeCheckBoxValue(KeyWriter& keys) const {
  writeOptions(keys);
  const bool hasDefaultKid = defaultKid && defaultKid->IsInUse();
  if (hasDefaultKid) keys.Name("/DV", defaultKid->onState());
  const CPDFField* shown = checkBoxWithValue();
  if (!shown) return;
  const TPDFName& on = shown->onState();
  const bool hasOwnValue = !isWidget() || !parent || parent->groupType == ftGroup;
  if (shown->checked && hasOwnValue) keys.Name("/V", on);
  if (isWidget()) keys.Name("/AS", checked ? on : TPDFName("Off"));
  if (hasDefaultKid) return;
  if (data.defState == cbChecked) keys.Name("/DV", on);
  if (data.defState == cbUnChecked) keys.Name("/DV", "/Off");
}

void CPDFField::writeRadioValue(KeyWriter& keys) const {
  writeOptions(keys);
  const CPDFField* on = nullptr;
  const CPDFField* onByDefault = nullptr;
  for (const CPDFField* kid : kids) {
    if (kid->checked) on = kid;
    if (kid->data.defState == cbChecked) onByDefault = kid;
  }
  if (on) keys.Name("/V", on->onState());
  if (!on && !data.isLeftOpen && onByDefault) keys.Name("/V", "/Off");
  if (onByDefault) keys.Name("/DV", onByDefault->onState());
}

void CPDFField::writeChoice(KeyWriter& keys) const {
  if (isWidget() && sharedName) return;
  const bool isList = groupType == ftListBox;
  std::vector<int32_t> selected;
  std::vector<DEDIRO::TDualString> selection;
  for (size_t i = 0; i < data.choiceValues.size() && (isList || selected.empty()); ++i) {
    if (!data.choiceValues[i].selected) continue;
    selected.push_back(static_cast<int32_t>(i));
    selection.push_back(data.choiceValues[i].exported());
  }
  writeOptions(keys);
  if (isList) keys.Int("/TI", data.topIndex, 0);
  writeTexts(keys, "/V", selection);
  if (isList) keys.Ints("/I", selected);
  std::vector<DEDIRO::TDualString> defaults;
  if (!data.defValue.empty()) {
    defaults = {data.defValue};
  } else if (isList) {
    defaults = data.defaultChoices.value_or(selection);
  }
  if (selected.empty()) keys.Text("/V", data.value);
  if (selected.empty() && data.value.empty() && !data.isLeftOpen && !defaults.empty()) keys.String("/V", "");
  writeTexts(keys, "/DV", defaults);
}

void CPDFField::writeOptions(KeyWriter& keys) const {
  if (data.choiceValues.empty()) return;
  keys.Raw("/Opt[");
  for (const TChoiceValue& line : data.choiceValues) {
    if (!line.expValue.empty()) keys.Raw("[");
    keys.Text("", line.expValue);
    keys.writer().WriteString(line.value);
    if (!line.expValue.empty()) keys.Raw("]");
  }
  keys.Raw("]");
}

void CPDFField::prepareKids() {
  if (kids.empty() || std::exchange(kidsPrepared_, true)) return;
  if (fieldType == ftRadioBtn) nameRadioStates();
  if (fieldType == ftGroup && sharedName) shareDefaultAppearance();
}

void CPDFField::shareDefaultAppearance() {
  if (!kids[0]->defaultAppearance.empty()) defaultAppearance = kids[0]->defaultAppearance;
  for (CPDFField* kid : kids) {
    if (kid->defaultAppearance == defaultAppearance) kid->defaultAppearance.clear();
  }
}

// Viewers switch the buttons of a radio button by the names of their states. When these cannot tell the
// buttons of a page apart, the buttons are numbered, and the export values stand in a list beside them. A
// list that is not needed for that becomes the names.
void CPDFField::nameRadioStates() {
  if (data.choiceValues.size() > kids.size()) data.choiceValues.resize(kids.size());
  const bool inUnison = data.fieldFlags & ffRadioIsUnion;
  const auto isNamedOff = [](const CPDFField* kid) { return kid->expValue.text() == "/Off"; };
  if (inUnison && std::none_of(kids.begin(), kids.end(), isNamedOff)) return;
  if (data.choiceValues.empty() && hasDistinctStates()) return;
  for (size_t i = data.choiceValues.size(); i < kids.size(); ++i) {
    data.choiceValues.push_back({.expValue = {}, .value = textOf(kids[i]->expValue)});
  }

  std::set<std::string> texts = {"", "Off"};  // neither names a state that is on
  const bool canBeNames =
      std::all_of(data.choiceValues.begin(), data.choiceValues.end(), [&](const TChoiceValue& line) {
        return canBeName(line.exported()) && texts.insert(line.exported().ansi()).second;
      });
  std::map<std::u16string, size_t> firstWith;  // buttons in unison share the number of their value
  for (size_t i = 0; i < kids.size(); ++i) {
    const DEDIRO::TDualString& exported = data.choiceValues[i].exported();
    const size_t number = inUnison ? firstWith.try_emplace(exported.toUnicode(), i).first->second : i;
    kids[i]->expValue = canBeNames ? nameOf(exported) : TPDFName(std::to_string(number));
  }
  if (canBeNames) data.choiceValues.clear();
}

bool CPDFField::hasDistinctStates() const {
  std::set<std::pair<const CPDFPage*, std::string_view>> states;
  return std::all_of(kids.begin(), kids.end(), [&](const CPDFField* kid) {
    const std::string& state = kid->expValue.text();
    return !state.empty() && state != "/Off" && states.emplace(kid->page, state).second;
  });
}

}  // namespace Vidudi
