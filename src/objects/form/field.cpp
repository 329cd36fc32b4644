// The dictionary of a field and its widget; the values are in field_value.cpp.
#include "objects/form/field.h"

#include <algorithm>

#include "objects/core/standard_names.h"
#include "objects/layer/oc_group.h"
#include "objects/page/page.h"

namespace Vidudi {
namespace {

TPDFName letter(char c) { return TPDFName(std::string_view(&c, 1)); }

}  // namespace

// An empty text is refused and leaves the former name in place.
int32_t CPDFField::SetExpValue(std::string_view text) {
  if (text.empty()) return kEmptyText;
  expValue.Assign(text, TPDFName::Form::Raw);
  return 0;
}

bool CPDFField::IsCalcField() const {
  // Goes by the event alone: an entry counts even if its action is null or no longer in use.
  return std::ranges::count(data.valueEvents, int32_t{oeOnCalc}, &TEventAction::event) > 0;
}

bool CPDFField::isComplete() const {
  if (groupType != ftCheckBox) return true;
  // A widget is tested whether it is on or not, and may borrow the name from its parent. A shared
  // check box with no kid that is on passes, as it has no state to name.
  const CPDFField* box = checkBoxWithValue();
  return !box || !box->onState().empty();
}

// The flags of a widget hide those of its field, which also tell a viewer of what kind that is.
int32_t CPDFField::writtenFlags() const {
  const bool hidesOthers = data.fieldFlags != 0 && isWidget() && sharedName && parent;
  // Own flags 0x1 under a parent with 0x20000 are written as 0x20001. Without own flags the key is
  // left out and the parent's value is inherited.
  return hidesOthers ? data.fieldFlags | parent->data.fieldFlags : data.fieldFlags;
}

int32_t CPDFField::WriteObject(ObjectWriter& writer) {
  static constexpr std::string_view kTypes[] = {"/Btn", "/Btn", "/Btn", "/Ch", "/Ch", "/Tx", "/Sig"};
  // The parent goes first, whichever of the two is written first: it may still rename the state of
  // this widget or take over its default appearance. Later calls do nothing.
  if (parent) parent->prepareKids();
  prepareKids();
  // Must follow the preparation, which can supply a missing state name, and precede ObjectDict, so
  // that a refused field leaves no object begun.
  if (!isComplete()) return kUnknownError;

  ObjectDict keys(writer, GetNumber());
  if (isWidget()) writeWidget(keys);
  // The type stands where the name is.
  if (fieldType == ftRadioBtn || isWidget() != sharedName) keys.Name("/FT", kTypes, groupType);
  // A shared field is itself an ftGroup and so keeps its name; its widgets leave theirs out.
  if (fieldType == ftGroup || !sharedName) keys.Text("/T", data.name);
  keys.Text("/NM", uniqueName);
  keys.Text("/TU", data.toolTip);
  keys.Text("/TM", data.mapName);
  keys.Int("/F", annotFlags, 0);
  keys.Int("/Ff", writtenFlags(), 0);
  if (isWidget() && fieldType != ftText) keys.Name("/H", HighlightName(highlightMode));
  if (!defaultAppearance.empty()) keys.String("/DA", defaultAppearance);
  // 0 is a valid key, so only a negative number means none.
  if (structParent >= 0) keys.Int("/StructParent", structParent);
  keys.Ref("/Parent", parent);
  keys.Refs("/Kids", kids);
  writeValue(keys);
  writeActions(keys);
  keys.Ref("/OC", optionalContent);
  keys.Ref("/PMD", privateData);
  return keys.End();
}

void CPDFField::writeWidget(KeyWriter& keys) const {
  keys.Name("/Type", "/Annot");
  keys.Name("/Subtype", "/Widget");
  keys.Reals("/Rect", rect);
  keys.Ref("/P", page);
  const bool hasLine = (border.width > 0 && borderColor != NO_COLOR) || fieldType == ftButton;
  // A border of width 1, or one that does not show, needs no style entry. Width 3 without a colour
  // is left out for a text field but written for a push button, which counts as having a line in
  // any case.
  const bool isUsual = border.style == bsSolid && (border.width == 1 || !hasLine);
  if (border.isStated || !isUsual) border.WriteStyle(keys);
  {
    // The braces end this dictionary before the appearance adds its keys to the outer one.
    SubDict look = keys.DictIfAny("/MK");
    writeLook(look);
  }
  writeAppearance(keys);
}

void CPDFField::writeLook(SubDict& look) const {
  look.Color("/BG", backColor, backColorSpace);
  if (border.width > 0) look.Color("/BC", borderColor, borderColorSpace);
  look.Int("/R", rotate, 0);
  // Limited to check boxes because CPDFButton writes its caption under the same key.
  if (fieldType == ftCheckBox) look.String("/CA", {&checkBoxChar, 1});
}

void CPDFField::writeAppearance(KeyWriter& keys) const {
  SubDict pictures = keys.DictIfAny("/AP");
  if (fieldType != ftButton && fieldType != ftCheckBox) return pictures.Ref("/N", appearance);
  // The index runs through the pictures and kAppearanceKeys together, so both must keep the same
  // order: normal, down, mouse over.
  for (size_t i = 0; i < stateAppearances.size(); ++i) {
    const TStateAppearance& state = stateAppearances[i];
    if (fieldType == ftButton) {
      // A push button is neither on nor off, so whichever picture is set serves, the one for on
      // first.
      pictures.Ref(kAppearanceKeys[i], state.on ? state.on : state.off);
    } else {
      SubDict names = pictures.DictIfAny(kAppearanceKeys[i]);
      // The key must be the same name that the value and the current state of the field use, or a
      // viewer finds no picture.
      names.Ref(onState().token(), state.on);
      names.Ref("/Off", state.off);
    }
  }
}

void CPDFField::writeActions(KeyWriter& keys) const {
  keys.Ref("/A", action);
  SubDict events = keys.DictIfAny("/AA");
  uint32_t written = 0;  // a key must not come twice
  const auto write = [&](const TEventAction& entry) {
    // A skipped entry does not claim its key, so a later one for the same event can still be
    // written.
    if (!entry.action || !entry.action->IsInUse()) return;
    const int32_t index = entry.event - oeOnMouseUp;
    // An event outside the table falls back to the first key, which keeps the index and the shift
    // below in range.
    const size_t event = index >= 0 && index < std::ssize(kFieldEvents) ? static_cast<size_t>(index) : 0;
    // One bit stands for each key: the third event sets bit 2 and writes /X, and another entry for
    // it is dropped. The first one wins, so addActions goes before valueEvents.
    if (!(written >> event & 1)) events.Ref(kFieldEvents[event], entry.action);
    written |= 1u << event;
  };
  std::ranges::for_each(addActions, write);
  std::ranges::for_each(data.valueEvents, write);
}

// Pointers are handed over as they are, null included. The walk goes up to the parent but not down
// to the kids, nor to the page.
void CPDFField::VisitParts(const PartVisitor& visit) {
  visit(parent);
  visit(sigDict.get());
  visit(action);
  for (const auto* events : {&addActions, &data.valueEvents}) {
    for (const TEventAction& entry : *events) visit(entry.action);
  }
  visit(appearance);
  for (const TStateAppearance& state : stateAppearances) {
    visit(state.on);
    visit(state.off);
  }
  visit(optionalContent);
  visit(privateData);
}

CPDFButton::CPDFButton(int32_t fieldHandle, int32_t widgets) : CPDFField(ftButton, fieldHandle, widgets) {
  textAlign = 1;
  data.fieldFlags = ffPushButton | ffNoExport;
  // Replaces the afPrint of other fields, so a new button is not printed unless the flag is set
  // later.
  annotFlags = afNone;
  highlightMode = hmPush;
}

void CPDFButton::writeLook(SubDict& look) const {
  // The base adds the colours and rotation shared by all widgets; only the keys of push buttons
  // follow.
  CPDFField::writeLook(look);
  look.Ref("/I", upImage);
  look.Ref("/IX", downImage);
  look.Ref("/RI", rolloverImage);
  look.Text("/CA", caption);
  look.Text("/AC", downCaption);
  look.Text("/RC", rolloverCaption);
  if (iconFit) iconFit->Write(look);
  look.Int("/TP", captionPos, 0);
}

void CPDFButton::VisitParts(const PartVisitor& visit) {
  CPDFField::VisitParts(visit);
  for (CPDFPage* icon : {upImage, downImage, rolloverImage}) visit(icon);
}

void TIconFit::Write(KeyWriter& keys) const {
  SubDict entries = keys.Dict("/IF");
  if (scaleWhen != 'A') entries.Name("/SW", letter(scaleWhen));
  if (scaleType != 'P') entries.Name("/S", letter(scaleType));
  // Both numbers share one array, so a change to either writes the pair: 0 and 0.5 for an icon at
  // the left edge.
  if (posX != 0.5 || posY != 0.5) entries.Reals("/A", {posX, posY});
  entries.Bool("/FB", fitBounds, false);
}

}  // namespace Vidudi
