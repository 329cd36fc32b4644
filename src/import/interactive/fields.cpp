#include "import/interactive/fields.h"

#include <algorithm>
#include <charconv>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "document/context.h"
#include "document/state/forms.h"
#include "import/document/raw_copy.h"
#include "import/file/streams.h"
#include "import/interactive/actions.h"
#include "import/interactive/default_appearance.h"
#include "import/interactive/layers.h"
#include "import/interactive/widgets.h"
#include "interactive/forms/fields/field_values.h"
#include "objects/core/name_text.h"

namespace Vidudi {
namespace {

using DEDIRO::TDualString;

// The tree of the input.

// A field or a widget with the way to the fields above it.
struct FieldNode {
  // Its own entry, or the nearest one above it.
  Value Inherited(std::string_view key) const {
    for (const FieldNode* node = this; node; node = node->parent) {
      if (const Value value = node->dict[key]) return value;
    }
    return {};
  }
  int32_t Flags() const { return Inherited("/Ff").Int().value_or(0); }

  FieldName FullName() const {
    return nameBelow(parent ? parent->name : kNoFieldName, dict["/T"].Text().toUnicode());
  }
  // Without a name the number stands for the field alone.
  FieldKey Key() const {
    const FieldName own = FullName();
    return {own == kNoFieldName ? dict.ObjectNumber() : own, dict.ObjectNumber()};
  }

  Dict dict;
  const FieldNode* parent = nullptr;
  int32_t depth = -1;             // until its parent is known
  FieldName name = kNoFieldName;  // likewise
};

struct InputForm {
  std::optional<Dict> acroForm;
  std::unordered_map<uint32_t, FieldNode> parents;           // by object number
  std::unordered_map<uint32_t, TChoiceValue> buttonOptions;  // by the object number of the widget
};

struct CopyOfForm : OfOneSet {
  ImportedFields* fields = nullptr;
  const CPDFField* firstSigField = nullptr;
  bool hasNewCalcField = false;  // since the order of calculation was imported
  bool hasCalcOrder = false;     // some of its fields are in the document's
};

// Its list of fields is too long to be passed over for each of them.
const Dict& acroFormOf(Import& importer) {
  std::optional<Dict>& form = importer.State<InputForm>().acroForm;
  if (!form) form = importer.file.Catalog()["/AcroForm"].AsDict();
  return *form;
}

// A ring of parents, or a chain that is too long, is cut.
const FieldNode* parentOf(Import& importer, const Dict& kid, int32_t climbed = 0) {
  constexpr int32_t kDeepest = 100;
  const Value value = kid["/Parent"];
  if (!value.IsDict() || value.ObjectNumber() == 0 || climbed >= kDeepest) return nullptr;
  const auto [entry, isNew] = importer.State<InputForm>().parents.try_emplace(value.ObjectNumber());
  FieldNode& node = entry->second;
  if (isNew) {
    node.dict = value.AsDict();
    node.parent = parentOf(importer, node.dict, climbed + 1);
    node.depth = node.parent ? node.parent->depth + 1 : 0;
    node.name = node.FullName();
  }
  return node.depth >= 0 && node.depth < kDeepest ? &node : nullptr;
}

// ftRadioBtn for the buttons of a radio button too. None for a widget that is no field.
std::optional<int32_t> typeOf(const FieldNode& node) {
  const Value type = node.Inherited("/FT");
  const int32_t flags = node.Flags() | (node.parent && !node.dict.Has("/T") ? node.parent->Flags() : 0);
  if (type.IsName("/Tx")) return ftText;
  if (type.IsName("/Sig")) return ftSignature;
  if (type.IsName("/Ch")) return flags & ffCombo ? ftComboBox : ftListBox;
  if (!type.IsName("/Btn")) return std::nullopt;
  if (flags & ffPushButton) return ftButton;
  return flags & ffRadio ? ftRadioBtn : ftCheckBox;
}

// Values.

TDualString textOf(const Value& value) {
  if (!value.IsDict()) return value.AnsiText();
  TDualString text;
  attempt([&] { text = decodeTextStream(value.AsDict()); });
  return text;
}

TChoiceValue optionOf(const Value& option) {
  if (!option.IsArray()) return {.expValue = {}, .value = option.AnsiText()};
  const Array pair = option.AsArray();
  if (pair.size() < 2) return {.expValue = {}, .value = pair[0].AnsiText()};
  return {.expValue = pair[0].AnsiText(), .value = pair[1].AnsiText()};
}

// A value that is none of the entries stays as a text. `indices` tell entries apart that export the same.
void selectChoices(const Value& value, const Value& indices, CPDFField& field) {
  std::unordered_set<std::u16string> wanted;
  const std::vector<TDualString> texts = value.Texts();
  for (const TDualString& text : texts) wanted.insert(text.toUnicode());
  const std::unordered_set<std::u16string> given = wanted;
  for (const uint32_t index : indices.Numbers<uint32_t>()) {
    if (index >= field.data.choiceValues.size()) continue;
    TChoiceValue& line = field.data.choiceValues[index];
    line.selected = given.contains(line.exported().toUnicode());
    wanted.erase(line.exported().toUnicode());
  }
  for (TChoiceValue& line : field.data.choiceValues)
    line.selected |= wanted.erase(line.exported().toUnicode()) > 0;
  for (TChoiceValue& line : field.data.choiceValues)
    line.selected |= wanted.erase(line.value.toUnicode()) > 0;
  for (const TDualString& text : texts) {
    if (wanted.contains(text.toUnicode())) field.data.value = text;
  }
  if (!field.data.value.isUnicode()) field.data.value.PDFDocToAnsi();
}

// `node` is the dictionary of the field. Some files have its values in the widget.
void readValues(const FieldNode& node, const Dict& widget, CPDFField& field) {
  const auto entry = [&](std::string_view key) {
    return node.Inherited(key) ? node.Inherited(key) : widget[key];
  };
  field.data.fieldFlags = entry("/Ff").Int().value_or(0);
  field.data.isLeftOpen = !entry("/V") && entry("/DV");
  switch (field.groupType) {
    case ftText:
      field.data.value = textOf(entry("/V"));
      field.data.defValue = textOf(entry("/DV"));
      field.data.maxLen = std::max(entry("/MaxLen").Int().value_or(0), 0);
      entry("/DataPrep").Get(field.data.dataPrep);
      return;
    case ftComboBox:
    case ftListBox:
      for (const Value& option : entry("/Opt").AsArray())
        field.data.choiceValues.push_back(listedChoice(optionOf(option)));
      selectChoices(entry("/V"), entry("/I"), field);
      field.data.defValue = entry("/DV").AnsiText();
      field.data.defaultChoices = entry("/DV").IsArray() ? entry("/DV").Texts() : std::vector<TDualString>();
      field.data.topIndex = std::max(entry("/TI").Int().value_or(0), 0);
      return;
    case ftCheckBox:
    case ftRadioBtn:
      if (entry("/DV")) field.data.defState = entry("/DV").IsName("/Off") ? cbUnChecked : cbChecked;
      return;
    default:
      return;
  }
}

// Check boxes and radio buttons may export from a list, which is in the order of the field's widgets. These
// may arrive in another one.
void noteButtonOptions(Import& importer, const Dict& field) {
  const Array options = field["/Opt"].AsArray();
  const Array kids = field["/Kids"].AsArray();
  auto& noted = importer.State<InputForm>().buttonOptions;
  for (size_t i = 0; i < std::min(options.size(), kids.size()); ++i)
    noted[kids[i].ObjectNumber()] = optionOf(options[i]);
}

// The name of the state in which a box is. A program that fills in values alone asks viewers to draw them.
Value stateOf(Import& importer, const FieldNode& widget) {
  const Value value = widget.Inherited("/V");
  const bool hasNewValue = value.IsName() && acroFormOf(importer)["/NeedAppearances"].IsTrue();
  return widget.dict.Has("/AS") && !hasNewValue ? widget.dict["/AS"] : value;
}

// Where a field does not list its widgets, their states are their places.
std::optional<TChoiceValue> optionOfButton(Import& importer, const FieldNode& widget, const CPDFField& box) {
  const auto& noted = importer.State<InputForm>().buttonOptions;
  if (const auto option = noted.find(widget.dict.ObjectNumber()); option != noted.end())
    return option->second;
  if (const Value own = widget.dict["/Opt"].AsArray()[0]) return optionOf(own);
  const std::string_view state = exportName(box);
  size_t index = 0;
  const auto [end, error] = std::from_chars(state.data(), state.data() + state.size(), index);
  if (error != std::errc() || end != state.data() + state.size()) return std::nullopt;
  const Value option = widget.Inherited("/Opt").AsArray()[index];
  return option ? std::optional(optionOf(option)) : std::nullopt;
}

// A file may have several buttons on, though they export different values. Then the value of the field
// decides. `box` is the last widget of its owner.
void settleStates(const Value& value, CPDFField& box, CPDFField& owner) {
  if (!box.checked) return;
  const auto hasValue = [&](const CPDFField& button) {
    return value.IsName() && isSameName(value.Name(), button.expValue);
  };
  // Those that export the same from a list may be on together, though each has a state of its own.
  const std::vector<TChoiceValue>& options = owner.data.choiceValues;
  const auto exportsTheSame = [&](size_t place) {
    return options.size() == owner.kids.size() &&
           options[place].value.toUnicode() == options.back().value.toUnicode();
  };
  if (owner.valueKid && hasValue(*owner.valueKid)) {
    const auto place =
        static_cast<size_t>(std::ranges::find(owner.kids, owner.valueKid) - owner.kids.begin());
    box.checked = hasValue(box) || exportsTheSame(place);
  } else if (!owner.valueKid || hasValue(box)) {
    for (size_t i = 0; i + 1 < owner.kids.size(); ++i) owner.kids[i]->checked &= exportsTheSame(i);
    owner.valueKid = &box;  // the first that is on, or the first with the value
  }
}

// `owner` has the value: the box itself, or the field whose last widget it is.
void joinButtons(Import& importer, const FieldNode& widget, CPDFField& box, CPDFField& owner) {
  const size_t place = &owner == &box ? 0 : owner.kids.size() - 1;
  if (owner.data.choiceValues.size() == place) {
    if (auto option = optionOfButton(importer, widget, box))
      owner.data.choiceValues.push_back(std::move(*option));
  }
  if (&owner == &box) return;
  if (widget.parent) settleStates(widget.parent->Inherited("/V"), box, owner);
  const bool isDefault = isSameName(widget.Inherited("/DV").Name(), box.expValue);
  owner.checked |= box.checked;
  if (owner.fieldType == ftRadioBtn) {
    if (isDefault) box.data.defState = cbChecked;
    if (box.checked) owner.expValue = box.expValue;
  } else {
    // The default may be that of a widget on a page that does not come.
    if (isDefault) owner.defaultKid = &box;
    if (owner.data.defState != cbUnknown) owner.data.defState = owner.defaultKid ? cbChecked : cbUnChecked;
  }
}

// What fields and widgets have alike.

void readNames(const Dict& dict, CPDFField& field) {
  field.data.name = dict["/T"].AnsiText();
  field.data.mapName = dict["/TM"].AnsiText();
  field.data.toolTip = dict["/TU"].AnsiText();
}

void readActions(Import& importer, const Dict& dict, CPDFField& field) {
  if (!importer.Wants(ifJSActions)) return;
  field.action = readAction(importer, dict["/A"]);
  readAdditionalActions(importer, dict["/AA"], EventsOf::Field, field.addActions);
  std::vector<TEventAction>& events = field.addActions;
  const auto ofValue = std::stable_partition(events.begin(), events.end(), [](const TEventAction& entry) {
    return !TFieldData::IsValueEvent(entry.event);
  });
  field.data.valueEvents.assign(ofValue, events.end());
  events.erase(ofValue, events.end());
  importer.State<CopyOfForm>().hasNewCalcField |= field.IsCalcField();
}

// Later operators override earlier ones, so the text begins with those of the form.
void readTextLook(Import& importer, const FieldNode& node, CPDFField& field) {
  const Dict& form = acroFormOf(importer);
  std::string operators;
  for (const FieldNode* each = &node; each; each = each->parent)
    operators.insert(0, "\n" + each->dict["/DA"].Text().toAnsi());
  const bool showsText =
      field.groupType != ftCheckBox && field.groupType != ftRadioBtn && field.groupType != ftSignature;
  if (showsText) operators.insert(0, form["/DA"].Text().toAnsi());
  readFieldDA(importer, operators, node.Inherited("/DR"), field);

  if (field.groupType == ftButton) return;
  const uint32_t align = node.Inherited("/Q").UInt().value_or(form["/Q"].UInt().value_or(0));
  if (align <= taRight) field.textAlign = static_cast<int32_t>(align);
}

// The tree of the document.

CPDFField& addField(Import& importer, int32_t type, CPDFField* parent, CPDFPage* page) {
  CPDFField& field = importer.context.doc.forms->AddField(type, page);
  field.annotFlags = afNone;
  field.parent = parent;
  if (parent) parent->kids.push_back(&field);
  return field;
}

// A parent of the input becomes a group for the fields below it, or a field for its widgets. One that has
// kids of both kinds becomes both, so that no field has other kids than its own widgets.
struct GroupRole : OfOneSet {};
struct OwnerRole : OfOneSet {};

template <class Role>
CPDFField* knownField(const Import& importer, const FieldNode& node) {
  CPDFField* known = importer.map.Find<CPDFField, Role>(node.dict.Self());
  return known && known->IsInUse() ? known : nullptr;
}

// Also for the set in which the pages come again, while that lacks the field.
void noteField(Import& importer, const FieldKey& key, CPDFField& field) {
  for (ImportedSet* set = importer.map.set.get(); set; set = set->outer.get()) {
    CPDFField*& known = fieldsOfSet(importer, *set).fields[key];
    if (!known || !known->IsInUse()) known = &field;
  }
}

void noteGroup(Import& importer, const FieldKey& key) {
  for (ImportedSet* set = importer.map.set.get(); set; set = set->outer.get())
    fieldsOfSet(importer, *set).groups.try_emplace(key.name, key.object);
}

CPDFField* groupOf(Import& importer, const FieldNode* node);

template <class Role>
CPDFField& addParent(Import& importer, const FieldNode& node) {
  CPDFField& parent = addField(importer, ftGroup, groupOf(importer, node.parent), nullptr);
  readNames(node.dict, parent);
  readActions(importer, node.dict, parent);
  parent.data.fieldFlags = node.dict["/Ff"].Int().value_or(0);
  importer.map.Set<CPDFField, Role>(node.dict.Self(), &parent);
  noteField(importer, node.Key(), parent);
  if constexpr (std::is_same_v<Role, GroupRole>) noteGroup(importer, node.Key());
  if (!knownField<CPDFField>(importer, node)) importer.map.Set<CPDFField>(node.dict.Self(), &parent);
  return parent;
}

CPDFField* groupOf(Import& importer, const FieldNode* node) {
  if (!node) return nullptr;
  CPDFField* known = knownField<GroupRole>(importer, *node);
  return known ? known : &addParent<GroupRole>(importer, *node);
}

// The first widget tells of which type the field is.
void makeOwner(Import& importer, const FieldNode& node, const Dict& widget, int32_t type, CPDFField& owner) {
  owner.groupType = type;
  if (type == ftRadioBtn) {
    owner.fieldType = ftRadioBtn;
  } else {
    owner.sharedName = true;
    readTextLook(importer, node, owner);
  }
  readValues(node, widget, owner);
  if (type == ftRadioBtn) owner.data.fieldFlags |= ffRadio;
  if (type == ftRadioBtn || type == ftCheckBox) noteButtonOptions(importer, node.dict);
}

// The field that has the name and the value for the widget. Null when the widget is that field itself.
CPDFField* ownerFor(Import& importer, const FieldNode& widget, int32_t type) {
  if (widget.parent && widget.dict["/T"].String().empty()) {
    CPDFField* owner = knownField<OwnerRole>(importer, *widget.parent);
    if (!owner) {
      owner = &addParent<OwnerRole>(importer, *widget.parent);
      makeOwner(importer, *widget.parent, widget.dict, type, *owner);
    }
    if (owner->groupType == type) return owner;
  }
  if (type != ftRadioBtn) return nullptr;
  CPDFField& radio = addField(importer, ftGroup, groupOf(importer, widget.parent), nullptr);
  readNames(widget.dict, radio);
  makeOwner(importer, widget, widget.dict, type, radio);
  return &radio;
}

// A field without flags would inherit those of its groups; their other fields have them as their own.
void keepFromInheritingFlags(const CPDFField& field) {
  if (field.data.fieldFlags != 0) return;
  for (CPDFField* group = field.parent; group && group->groupType == ftGroup; group = group->parent)
    group->data.fieldFlags = 0;
}

void joinOwner(const Dict& widget, CPDFField& field, const CPDFField& owner) {
  field.sharedName = true;
  field.data.name.Clear();
  field.data.fieldFlags = owner.fieldType == ftRadioBtn ? 0 : widget["/Ff"].Int().value_or(0);
  if (field.fieldType != ftText) return;
  field.data.maxLen = std::max(widget["/MaxLen"].Int().value_or(owner.data.maxLen), 0);
  // Some files give a widget a value of its own, and viewers show that.
  if (TDualString own = textOf(widget["/V"]); own.toUnicode() != owner.data.value.toUnicode())
    field.data.value = std::move(own);
}

// In the order of the input, also where its fields arrive page by page.
void importCalcOrder(Import& importer, FormState& forms) {
  CopyOfForm& form = importer.State<CopyOfForm>();
  if (!std::exchange(form.hasNewCalcField, false)) return;
  std::vector<CPDFField*> order;
  std::unordered_set<const CPDFField*> listed;
  for (const Value& value : acroFormOf(importer)["/CO"].AsArray()) {
    CPDFField* field = importer.map.Find<CPDFField>(value);
    if (field && field->IsInUse() && field->IsCalcField() && listed.insert(field).second)
      order.push_back(field);
  }
  if (std::exchange(form.hasCalcOrder, true))
    std::erase_if(forms.calcOrder, [&](const CPDFField* field) { return listed.contains(field); });
  forms.calcOrder.insert(forms.calcOrder.end(), order.begin(), order.end());
}

CPDFXFAStream& addPacket(const Value& stream, XFAPackets& packets) {
  CPDFXFAStream& packet = createIn<CPDFXFAStream>(packets);
  packet.AttachBuffer(decodeStream(stream.AsDict()));
  return packet;
}

}  // namespace

FieldKey keyOfField(Import& importer, const Dict& field) {
  return FieldNode{field, parentOf(importer, field)}.Key();
}

ImportedFields& fieldsOfSet(Import& importer, ImportedSet& set) {
  ImportedFields*& fields = set.RecordOf<CopyOfForm>().fields;
  if (!fields) fields = &importer.context.doc.Create<ImportedFields>();
  return *fields;
}

bool isOnlyPicture(Import& importer, const Dict& widget) {
  const FieldNode node{widget, parentOf(importer, widget)};
  const std::optional<int32_t> type = typeOf(node);
  return !type || (type == ftSignature && node.Inherited("/V"));
}

void readWidgetAnnot(Import& importer, const Dict& widget) {
  if ((widget.Has("/Rect") && !widget["/Rect"].Rect()) || isOnlyPicture(importer, widget)) return;
  const FieldNode node{widget, parentOf(importer, widget)};
  const std::optional<int32_t> type = typeOf(node);
  CPDFOCGroup* layer = readOptionalContent(importer, widget["/OC"]);

  CPDFField* owner = ownerFor(importer, node, *type);
  CPDFField* parent = owner ? owner : groupOf(importer, node.parent);
  CPDFField& field = addField(importer, type == ftRadioBtn ? ftCheckBox : *type, parent, importer.targetPage);
  field.page->AddField(field);
  importer.map.Set<CPDFField>(widget.Self(), &field);
  noteField(importer, node.Key(), field);
  field.optionalContent = layer;
  readNames(widget, field);
  readWidgetLook(importer, widget, stateOf(importer, node), field);
  if (owner) {
    joinOwner(widget, field, *owner);
    if (owner->data.isChanged) takeValueOf(*owner, field);
  } else {
    readValues(node, widget, field);
  }
  if (field.fieldType == ftCheckBox) joinButtons(importer, node, field, owner ? *owner : field);
  keepFromInheritingFlags(owner ? *owner : field);
  readTextLook(importer, node, field);
  readActions(importer, widget, field);
  if (type == ftText && widget["/PMD"].IsDict()) field.privateData = copyRawObject(importer, widget["/PMD"]);

  CopyOfForm& form = importer.State<CopyOfForm>();
  if (type == ftSignature && !(form.firstSigField && form.firstSigField->IsInUse()))
    form.firstSigField = &field;
}

void importFormSettings(Import& importer) {
  if (!importer.Wants(ifFormFields) || !acroFormOf(importer)) return;
  FormState& forms = *importer.context.doc.forms;
  importCalcOrder(importer, forms);
  if (acroFormOf(importer)["/NeedAppearances"].IsTrue()) forms.needAppearances = true;
  const CPDFField* signature = importer.State<CopyOfForm>().firstSigField;
  if (forms.sigField == FormState::kNoField && signature && signature->IsInUse())
    forms.sigField = signature->handle;
}

void importXFA(Import& importer) {
  const Value xfa = acroFormOf(importer)["/XFA"];
  if (!xfa || !importer.context.doc.forms->xfa.empty()) return;
  XFAPackets packets;
  if (xfa.IsDict()) addPacket(xfa, packets);
  const Array list = xfa.AsArray();
  for (size_t i = 0; !list[i].String().empty() && list[i + 1].IsDict(); i += 2)
    addPacket(list[i + 1], packets).name = list[i].Text();
  FormState& forms = *importer.context.doc.forms;
  forms.xfa = std::move(packets);
}

}  // namespace Vidudi
