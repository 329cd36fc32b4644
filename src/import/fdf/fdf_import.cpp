/*
 * Carries the values of an FDF file into the fields of the document. Once the document is known to
 * have a form that can be filled, FormFiller descends both trees together: top names are looked up
 * in the whole form, deeper ones among the kids of the field just matched. The group type of a
 * field then decides whether its value checks widgets, selects entries or becomes text. Fields are
 * written as they are met.
 */
#include "import/fdf/fdf_import.h"

#include <algorithm>
#include <string>
#include <unordered_map>
#include <utility>

#include "document/state/forms.h"
#include "import/fdf/fdf_file.h"
#include "interactive/forms/fields/field_tree.h"
#include "interactive/forms/fields/field_values.h"
#include "objects/core/name_text.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

// A name or a string.
TDualString textOf(const Value& value) {
  // The text of a name begins with its slash, which is dropped: /Yes becomes Yes.
  return value.IsName() ? TDualString(asCallerName(value.Name()).text().substr(1)) : value.AnsiText();
}

// A widget without an export value is judged by that of its parent. An absent value turns nothing
// on.
bool isOnState(const CPDFField& box, const Value& value) {
  const CPDFField& named = box.expValue.empty() && box.parent ? *box.parent : box;
  if (!value || named.expValue.empty()) return false;
  return isSameName(value.Name(), named.expValue) ||
         textOf(value).toUnicode() == TDualString(exportName(named)).toUnicode();
}

// A radio button, or a check box with one widget or several.
void setFieldValue(CPDFField& field, const Value& value) {
  if (field.kids.empty()) {
    field.checked = isOnState(field, value);
    return;
  }
  // A string answer to a radio group with choice values selects by position: with the choices A, B
  // and C, (B) checks kids[1] alone. An answer that is not listed gives SIZE_MAX, which unchecks
  // every kid.
  const bool byExportValue =
      field.fieldType == ftRadioBtn && value.IsString() && !field.data.choiceValues.empty();
  const auto textOfChoice = [](const TChoiceValue& choice) { return choice.exported().toUnicode(); };
  const auto chosen = std::ranges::find(field.data.choiceValues, textOf(value).toUnicode(), textOfChoice);
  const size_t index =
      chosen == field.data.choiceValues.end() ? SIZE_MAX : chosen - field.data.choiceValues.begin();
  for (size_t i = 0; i < field.kids.size(); ++i) {
    field.kids[i]->checked = byExportValue ? i == index : isOnState(*field.kids[i], value);
  }
  // Follows the loop because the test of valueKid below needs the new states.
  field.UpdateValueKid();
  // The widget that has the answer may be on a page that comes later.
  const bool isElsewhere = value && !value.IsName("/Off") && !field.valueKid;
  field.data.isChanged |= !isElsewhere;
}

// Forms export the export value of an entry; people write its text.
void setChoiceValue(CPDFField& field, const Value& value) {
  setTypedText(field, {});
  if (!value) return;
  const std::u16string text = textOf(value).toUnicode();
  const auto select = [&](auto textOfChoice) {
    bool found = false;
    for (TChoiceValue& choice : field.data.choiceValues) {
      // Each pass sets every entry anew, so a pass without a match leaves none selected. Only a
      // list box selects several entries of the same text; elsewhere the first one wins.
      choice.selected = (!found || field.groupType == ftListBox) && textOfChoice(choice).toUnicode() == text;
      found |= choice.selected;
    }
    return found;
  };
  if (select([](const TChoiceValue& choice) -> auto& { return choice.exported(); })) return;
  if (select([](const TChoiceValue& choice) -> auto& { return choice.value; })) return;
  if (field.groupType == ftComboBox && (field.data.fieldFlags & ffEdit)) setTypedText(field, textOf(value));
}

class FormFiller {
 public:
  explicit FormFiller(FormState& forms) : forms_(forms) {}

  // The nesting ends with that of the document's own fields.
  void ReadFields(const Value& fields, const CPDFField* parent) {
    if (!fields.IsArray()) throw CDrvException(kReadFailed);
    for (const Value& item : fields.AsArray()) {
      const Dict dict = item.AsDict();
      const Value value = dict["/V"];
      // An absent /V is allowed, one that refers to a missing object is not. This is checked
      // before the lookup, so a bad entry throws even if the document lacks its field.
      const bool isUnknownValue = value ? !value.IsName() && !value.IsString() : value.IsMissingObject();
      if (!dict || isUnknownValue) throw CDrvException(kReadFailed);
      if (CPDFField* field = find(parent, dict["/T"].Text().toUnicode())) fill(ownerOf(*field), dict, value);
    }
  }

 private:
  using KidsByName = std::unordered_map<std::u16string, CPDFField*>;

  CPDFField* find(const CPDFField* parent, const std::u16string& name) {
    if (name.empty()) return nullptr;
    if (!parent) return findField(forms_, name);
    // The names of the kids are gathered at the first lookup under a parent, which spares a scan
    // of all kids for each entry. Of kids in use that share a name, the first is kept.
    const auto [kids, isNew] = kids_.try_emplace(parent);
    for (size_t i = 0; isNew && i < parent->kids.size(); ++i) {
      if (parent->kids[i]->IsInUse())
        kids->second.emplace(parent->kids[i]->data.name.toUnicode(), parent->kids[i]);
    }
    const auto found = kids->second.find(name);
    return found == kids->second.end() ? nullptr : found->second;
  }

  void fill(CPDFField& field, const Dict& dict, const Value& value) {
    // An entry with both /V and /Kids fills a field that is no group, and its /Kids are ignored;
    // for a group it is the /V that is ignored.
    const bool describesKids = !value && dict.Has("/Kids");
    if (describesKids || field.groupType == ftGroup) {
      if (dict.Has("/Kids")) ReadFields(dict["/Kids"], &field);
      return;
    }
    switch (field.groupType) {
      case ftCheckBox:
      case ftRadioBtn:
        return setFieldValue(field, value);
      case ftComboBox:
      case ftListBox:
        return setChoiceValue(field, value);
      case ftText:
        return setFieldText(field, &TFieldData::value, textOf(value));
      default:
        return;
    }
  }

  FormState& forms_;
  std::unordered_map<const CPDFField*, KidsByName> kids_;
};

}  // namespace

void loadFDFData(Context& context, Bytes contents) {
  FormState& forms = *context.doc.forms;
  if (!forms.xfa.empty()) throw CDrvException(kCannotEditXFA);
  if (forms.fields.empty()) throw CDrvException(kNoFormFields);
  // Must outlive ReadFields, whose values point into it. It is parsed before any field is touched,
  // so an FDF file that fails here changes nothing.
  const CFDFFile file(std::move(contents));
  if (file.Fields()) FormFiller(forms).ReadFields(file.Fields(), nullptr);
}

}  // namespace Vidudi
