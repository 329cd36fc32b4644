/*
 * Fills a form field with what its widget says about its look. readWidgetLook is the entry: it
 * takes place, border, flags and colours for every field, and then what is special to push buttons
 * and to boxes. The order counts for boxes, because readBoxState settles the name of the on state
 * and whether the box is checked, and readBoxPictures sorts the appearances by both. Pictures come
 * last and under a guard, so a damaged one leaves the other properties in place.
 */
#include "import/interactive/widgets.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "import/file/keys.h"
#include "import/interactive/look.h"
#include "objects/core/name_text.h"
#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

constexpr std::string_view kOff = "/Off";

void readPlace(const Import& importer, const Dict& widget, CPDFField& field) {
  const auto [x1, y1, x2, y2] = readAnnotRect(importer, widget["/Rect"]).value_or(Box{});
  // The file may give any two opposite corners. At scale 1, [100 200 50 80] becomes 50, 80, 100,
  // 200.
  field.rect = {std::min(x1, x2), std::min(y1, y2), std::max(x1, x2), std::max(y1, y2)};
}

// Fields are drawn with dashes and gaps of one length, by default three times the width.
void readFieldBorder(const Import& importer, const Dict& widget, TBorder& border) {
  border = readBorder(importer, widget);
  std::vector<float>& dashes = border.dashPattern;
  // A pattern is kept only if it is a single length that differs from the default. For width 1,
  // [3] gives a difference of 0 and is cleared, [5] gives about 0.67 and stays, and [3 2] is
  // cleared for having two lengths.
  if (dashes.size() != 1 || std::abs(dashes[0] / 3 - border.width) <= 0.1) dashes.clear();
}

void readColor(const Value& value, uint32_t& color, int32_t& space) {
  const std::optional<DeviceColor> given = value.Color();
  // Without a colour both values stay as they are, so the space always fits the colour.
  if (!given) return;
  color = given->packed;
  space = given->space;
}

// Push buttons.

void readLetter(const Value& name, char& letter) {
  // The token begins with a slash, so the letter is at index 1. An empty name leaves the default.
  if (name.NameToken().size() > 1) letter = name.NameToken()[1];
}

void readIconFit(const Value& value, CPDFButton& button) {
  if (!value.IsDict()) return;
  // Even an empty dictionary creates the settings; what it does not state keeps its default.
  TIconFit& fit = button.iconFit.emplace();
  const Array position = value["/A"].AsArray();
  position[0].Get(fit.posX);
  position[1].Get(fit.posY);
  value["/FB"].Get(fit.fitBounds);
  readLetter(value["/S"], fit.scaleType);
  readLetter(value["/SW"], fit.scaleWhen);
}

constexpr KeyRow<CPDFButton> kButtonKeys[] = {
    {"/AC", ansiInto<&CPDFButton::downCaption>},
    {"/CA", ansiInto<&CPDFButton::caption>},
    {"/IF", readIconFit},
    {"/RC", ansiInto<&CPDFButton::rolloverCaption>},
    {"/TP", into<&CPDFButton::captionPos>},
};

void readButtonPictures(Import& importer, const Dict& widget, const Dict& look, CPDFButton& button) {
  // The states are in the order of kAppearanceKeys. A push button has no checked state, so only
  // `on` is filled.
  for (size_t i = 0; i < button.stateAppearances.size(); ++i)
    button.stateAppearances[i].on = readAppearance(importer, widget, kAppearanceKeys[i]);
  button.upImage = readAppearance(importer, look["/I"]);
  button.downImage = readAppearance(importer, look["/IX"]);
  button.rolloverImage = readAppearance(importer, look["/RI"]);
}

// Check boxes and radio buttons.

bool isOnState(const Value& name) { return name.NameToken().size() > 1 && !name.IsName(kOff); }

// The name that this box has when it is on. /AS tells it only while the box is on; otherwise the
// first name other than /Off in the appearances is taken. With /AS /Off and the states /Off and /A
// under /N, the result is A.
TPDFName onStateOf(const Dict& widget) {
  if (isOnState(widget["/AS"])) return widget["/AS"].Name();
  for (const std::string_view key : kAppearanceKeys) {
    const Dict states = widget["/AP"][key].AsDict();
    if (states.IsStream()) continue;
    for (const auto& [name, picture] : states) {
      if (name != kOff && name.size() > 1) return nameOfToken(name);
    }
  }
  // Without a named state there still has to be a value that the box can be switched to.
  return TPDFName("Yes");
}

void readBoxState(const Dict& widget, const Dict& look, const Value& state, CPDFField& box) {
  constexpr char kCircle = 'l';
  box.expValue = asCallerName(onStateOf(widget));
  // `state` must name this box's own on state. Among boxes with on states A and B, state /B
  // therefore checks only the second.
  box.checked = isOnState(state) && isSameName(state.Name(), box.expValue);
  // The circle is only the default for radio buttons. The mark in /CA comes after it and wins.
  if (box.parent && box.parent->fieldType == ftRadioBtn) box.checkBoxChar = kCircle;
  if (const std::string mark = look["/CA"].AnsiText().toAnsi(); !mark.empty()) box.checkBoxChar = mark[0];
}

void readBoxPictures(Import& importer, const Dict& widget, CPDFField& box) {
  for (size_t i = 0; i < box.stateAppearances.size(); ++i) {
    const Dict states = widget["/AP"][kAppearanceKeys[i]].AsDict();
    TStateAppearance& pictures = box.stateAppearances[i];
    if (states.IsStream()) {
      (box.checked ? pictures.on : pictures.off) = readAppearance(importer, states.Self());
      continue;
    }
    states.ChargeCopy();  // all boxes may share a long list
    for (const auto& [name, picture] : states) {
      if (name == kOff) pictures.off = readAppearance(importer, picture);
      // Compared by isSameName, because expValue has been through asCallerName and need not equal
      // the token. Other states in the list are not read.
      if (isSameName(nameOfToken(name), box.expValue)) pictures.on = readAppearance(importer, picture);
    }
  }
}

void readPictures(Import& importer, const Dict& widget, const Dict& look, CPDFField& field) {
  // The field type vouches for the cast: a field with ftButton has to be a CPDFButton.
  if (field.fieldType == ftButton)
    return readButtonPictures(importer, widget, look, static_cast<CPDFButton&>(field));
  if (field.fieldType == ftCheckBox) return readBoxPictures(importer, widget, field);
  field.appearance = readAppearance(importer, widget, "/N");
}

}  // namespace

void readWidgetLook(Import& importer, const Dict& widget, const Value& state, CPDFField& field) {
  readPlace(importer, widget, field);
  readFieldBorder(importer, widget, field.border);
  field.annotFlags = widget["/F"].Int().value_or(0);
  field.highlightMode = readHighlightMode(widget["/H"]);
  field.uniqueName = widget["/NM"].AnsiText();
  widget["/StructParent"].Get(field.structParent);

  const Dict look = widget["/MK"].AsDict();
  readColor(look["/BC"], field.borderColor, field.borderColorSpace);
  readColor(look["/BG"], field.backColor, field.backColorSpace);
  look["/R"].Get(field.rotate);
  if (field.fieldType == ftButton) readKeys(look, static_cast<CPDFButton&>(field), kButtonKeys);
  // Must come before the pictures are read, which need expValue and checked.
  if (field.fieldType == ftCheckBox) readBoxState(widget, look, state, field);
  reportFailure(importer, [&] { readPictures(importer, widget, look, field); });
}

}  // namespace Vidudi
