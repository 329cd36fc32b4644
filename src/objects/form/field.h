// CPDFField: a form field, and where the user sees it, its widget on a page.
//
// Fields form a tree; the name of a field is made of the names down to it. There are three kinds of parents:
//
//   a group              ftGroup of groupType ftGroup; its kids are fields of any kind, with names
//   a shared field       ftGroup of another groupType: one field with several widgets. The kids are these
//                        widgets; they have no names, and `sharedName` is set on them and on the parent,
//                        which has the value.
//   a radio button       ftRadioBtn; its kids are check boxes without names, of which one is on
//
// The document owns all fields and keeps them in one list; a page lists the widgets on it. A deleted field
// stays there and is no longer in use. A text or choice field without an appearance, or a button without
// pictures of its states, gets them before the document is written.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/alive.h"
#include "foundation/errors.h"
#include "foundation/math/color.h"
#include "foundation/text/text.h"
#include "objects/annotation/annotation.h"
#include "objects/annotation/border.h"
#include "objects/core/key_writer.h"
#include "objects/core/object.h"
#include "objects/core/pdf_name.h"
#include "objects/form/sig_dict.h"
#include "objects/navigation/action.h"
#include "public/constants.h"

namespace DRV_FONT {
class IFont;
}

namespace Vidudi {

class CPDFPage;

constexpr TFieldFlags ffRadio{0x8000};
constexpr TFieldFlags ffPushButton{0x10000};
constexpr TFieldFlags ffCombo{0x20000};

// One line of a choice field.
struct TChoiceValue {
  DEDIRO::TDualString expValue;  // what is exported, if not the line itself
  DEDIRO::TDualString value;
  bool selected = false;

  const DEDIRO::TDualString& exported() const { return expValue.empty() ? value : expValue; }
};

// The pictures of a button in one of its states, as templates. A push button has one of them.
struct TStateAppearance {
  CPDFPage* on = nullptr;
  CPDFPage* off = nullptr;
};

// What belongs to the field, however many widgets show it; it is moved and copied whole. A widget of a shared
// field leaves it to its parent, but a file may give it some entries of its own, which then hide those of the
// parent.
struct TFieldData {
  static constexpr int32_t kNoDataPrep = 0x7FFFFFFF;

  DEDIRO::TDualString name;     // the partial name
  DEDIRO::TDualString mapName;  // for the export
  DEDIRO::TDualString toolTip;
  int32_t fieldFlags = 0;  // TFieldFlags

  DEDIRO::TDualString value;  // of text fields, and of choice fields that allow other texts
  DEDIRO::TDualString defValue;
  // Flattened, a text field without a text shows its default, unless
  //   isCleared  it had a text that was taken away: no default shows until it gets another text;
  //   isBlank    it was emptied without ever having had one, or seen empty: only a later default shows.
  bool isCleared = false;
  bool isBlank = false;
  bool isLeftOpen = false;  // an imported field with a default alone, without even an empty value
  bool isChanged = false;   // its value was set: widgets of an imported field that come later show it too
  int32_t maxLen = 0;       // of a text field
  int32_t dataPrep = kNoDataPrep;          // of an imported text field
  std::vector<TChoiceValue> choiceValues;  // of imported buttons: the export value of each widget
  // Of an imported list box: its default values where they are several. Without this list and a defValue the
  // selection is the default.
  std::optional<std::vector<DEDIRO::TDualString>> defaultChoices;
  int32_t topIndex = 0;          // of a list box, the first line that is visible
  int32_t defState = cbUnknown;  // of a check box, or of a button of a radio button

  // The scripts that check, format and calculate the value. Other events are those of a widget.
  std::vector<TEventAction> valueEvents;
  static constexpr bool IsValueEvent(int32_t event) {
    return event >= oeOnKeyStroke && event <= oeOnValidate;
  }
};

class CPDFField : public DEDIRO::CBaseObject {
 public:
  // Its index in the list of the document, and the number of widgets that its page has already.
  CPDFField(int32_t type, int32_t fieldHandle, int32_t widgets)
      : fieldType(type), groupType(type), handle(fieldHandle), fieldIndex(kFirstIndex + widgets) {}

  // 0, or kEmptyText.
  int32_t SetExpValue(std::string_view text);

  // A check box without a name for its checked state is refused with kUnknownError.
  int32_t WriteObject(ObjectWriter& writer) final;
  void VisitParts(const PartVisitor& visit) override;

  // Takes a widget out of its field, or a field out of its group. What the field has for this widget goes
  // too.
  void RemoveKid(const CPDFField& kid);
  bool IsCalcField() const;  // has a script that calculates its value
  std::u16string FullName() const;  // empty when it would be too long for a viewer
  // After the states or the number of the kids of a shared check box have changed.
  void UpdateValueKid();

  int32_t fieldType;
  int32_t groupType;  // of a shared field the type of its kids, otherwise the fieldType
  int32_t handle;
  CPDFField* parent = nullptr;
  std::vector<CPDFField*> kids;
  bool sharedName = false;

  TFieldData data;

  bool checked = false;                   // of a field: one of its widgets is on
  TPDFName expValue;                      // of a check box, the name of its checked state
  CPDFField* valueKid = nullptr;          // of a shared check box, the first kid that is on
  const CPDFField* defaultKid = nullptr;  // of an imported one, the kid that is on by default
  std::unique_ptr<CPDFSigDict> sigDict;
  std::optional<std::array<double, 4>>
      iconRect;  // of a signature: where its appearance tells of its validity

  // The widget.
  DEDIRO::TDualString uniqueName;  // on its page
  CPDFPage* page = nullptr;
  std::array<double, 4> rect{};  // x1, y1, x2, y2
  int32_t annotFlags = afPrint;
  int32_t highlightMode = hmNone;
  int32_t rotate = 0;
  TBorder border;
  uint32_t backColor = NO_COLOR;  // packed, each in its own device space
  int32_t backColorSpace = esDeviceRGB;
  uint32_t borderColor = NO_COLOR;
  int32_t borderColorSpace = esDeviceRGB;
  char checkBoxChar = '4';  // in the font ZapfDingbats
  int32_t textAlign = 0;
  int32_t fieldIndex;  // among the widgets of the page when they are sorted
  int32_t structParent = -1;
  CPDFOCGroup* optionalContent = nullptr;

  std::string defaultAppearance;                     // operators that select font and colour
  CPDFPage* appearance = nullptr;                    // of a text, choice or signature field
  std::array<TStateAppearance, 3> stateAppearances;  // of buttons: normal, down, mouse over

  CPDFAction* action = nullptr;  // when the mouse button is released
  std::vector<TEventAction> addActions;
  DEDIRO::CBaseObject* privateData = nullptr;  // of an imported field, as it stood in the file

  // From these the appearance is made.
  DRV_FONT::IFont* font = nullptr;
  double fontSize = 0;  // 0 fits the text to the widget
  uint32_t textColor = 0;
  int32_t textColorSpace = esDeviceGray;
  float charSpacing = 0;
  float wordSpacing = 0;
  float textScaling = 100;
  int32_t rotateCoords = 0;  // the coordinate mode in which `rect` was turned last

 protected:
  // The appearance characteristics beyond those of all widgets.
  virtual void writeLook(SubDict& look) const;

 private:
  static constexpr int32_t kFirstIndex = 1000;

  int32_t writtenFlags() const;
  bool isWidget() const { return fieldType != ftGroup && fieldType != ftRadioBtn; }
  const TPDFName& onState() const { return expValue.empty() && parent ? parent->expValue : expValue; }
  bool isComplete() const;
  const CPDFField* checkBoxWithValue() const;  // may be null
  void writeWidget(KeyWriter& keys) const;
  void writeAppearance(KeyWriter& keys) const;
  void writeActions(KeyWriter& keys) const;

  // field_value.cpp
  void writeValue(KeyWriter& keys) const;
  void writeCheckBoxValue(KeyWriter& keys) const;
  void writeRadioValue(KeyWriter& keys) const;
  void writeChoice(KeyWriter& keys) const;
  void writeOptions(KeyWriter& keys) const;
  // To be called before the first of the kids is written: what all of them have in common moves up here, and
  // radio buttons get states that a viewer can tell apart.
  void prepareKids();
  void shareDefaultAppearance();
  void nameRadioStates();
  bool hasDistinctStates() const;

  bool kidsPrepared_ = false;
  DEDIRO::Alive<CPDFField> alive_{this};  // callers hold kids by their addresses
};

// How the icon of a push button is fitted into it.
struct TIconFit {
  char scaleWhen = 'A';  // always, B when the icon is too big, S when it is too small, N never
  char scaleType = 'P';  // proportional, A to fill the button
  double posX = 0.5;     // what is left of the icon, as a part of the space that remains
  double posY = 0.5;
  bool fitBounds = false;  // also over the border

  void Write(KeyWriter& keys) const;
};

// A push button. It has no value.
class CPDFButton : public CPDFField {
 public:
  CPDFButton(int32_t fieldHandle, int32_t widgets);
  void VisitParts(const PartVisitor& visit) override;

  DEDIRO::TDualString caption;
  DEDIRO::TDualString downCaption;  // while it is pressed
  DEDIRO::TDualString rolloverCaption;
  CPDFPage* upImage = nullptr;  // templates
  CPDFPage* downImage = nullptr;
  CPDFPage* rolloverImage = nullptr;
  std::optional<TIconFit> iconFit;
  int32_t captionPos = 0;  // 0 no icon, 1 no caption, 2 below the icon, 3 above, 4 right, 5 left, 6 over it

 protected:
  void writeLook(SubDict& look) const override;
};

}  // namespace Vidudi
