// The operations on the properties of form fields, and on the settings that new fields get.
#include <algorithm>
#include <cmath>
#include <string_view>
#include <utility>

#include "content/formatted/formatted_text.h"
#include "content/numbers.h"
#include "document/cpdf.h"
#include "foundation/text/view.h"
#include "interactive/forms/appearance/button_appearance.h"
#include "interactive/forms/appearance/picture_text.h"
#include "interactive/forms/fields/field_access.h"
#include "interactive/forms/fields/field_create.h"
#include "interactive/forms/fields/field_record.h"
#include "interactive/forms/fields/field_tree.h"
#include "interactive/forms/fields/field_values.h"

namespace Vidudi {
namespace {

using DEDIRO::dualText;
using DEDIRO::TDualString;
using DEDIRO::viewOrEmpty;

// A caller's flags are split in two by these masks: the first kind belongs to one widget, the
// second to the owner and so to all that share it. A bit in neither mask is dropped without an
// error. The bits that tell kinds apart, such as ffRadio, are left out on purpose; setFlags puts
// them back through kindFlags.
constexpr uint32_t kWidgetFlags = ffInvisible | ffHidden | ffPrint | ffNoZoom | ffNoRotate | ffNoView;
constexpr uint32_t kFieldFlags = ffReadOnly | ffRequired | ffNoExport | ffMultiline | ffPassword |
                                 ffNoToggleToOff | ffEdit | ffSorted | ffFileSelect | ffMultiSelect |
                                 ffDoNotSpellCheck | ffDoNotScroll | ffComb | ffRadioIsUnion |
                                 ffCommitOnSelCh;

// Pointers to members let SetFieldColor and GetFieldColor pick a color and its space together from
// one table.
struct ColorMembers {
  uint32_t CPDFField::*value;
  int32_t CPDFField::*space;
};

// The type is itself the index, so the rows must stay in the order of the fc constants. The check
// keeps it within the three rows.
const ColorMembers& colorMembers(int32_t type) {
  static constexpr ColorMembers kByType[] = {{&CPDFField::backColor, &CPDFField::backColorSpace},
                                             {&CPDFField::borderColor, &CPDFField::borderColorSpace},
                                             {&CPDFField::textColor, &CPDFField::textColorSpace}};
  require(type >= fcBackColor && type <= fcTextColor, kUnknownConstant);
  return kByType[type];
}

// Of an imported text field: neither it nor its picture shows a text.
bool isSeenEmpty(const FormState& forms, const CPDFField& field) {
  // The test for a picture must stand before the return below, which dereferences it. A field
  // without any picture does not count as seen empty.
  if (field.fieldType != ftText || !field.appearance || !textInEffect(field, &TFieldData::value).empty())
    return false;
  // With needAppearances a viewer builds the pictures anew from the values, so an empty value is
  // enough and the stored picture is not asked.
  return forms.needAppearances || !showsAnyText(*field.appearance);
}

// For a change that shows. A field that was seen empty does not get its default by that.
CPDFField& redrawn(Context& context, CPDFField& field) {
  // The test reads the picture the field has now, so it must run before resetAppearance. The mark
  // is only set here; setValues takes it back once the caller gives a text.
  if (isSeenEmpty(*context.doc.forms, field)) field.data.isBlank = true;
  resetAppearance(field);
  return field;
}

// Hands the field through so that setting and getting the alignment refuse the same types with the
// same code.
CPDFField& withAlignment(CPDFField& field) {
  require(field.fieldType == ftText || field.fieldType == ftButton, kWrongFieldType);
  return field;
}

// A radio group is missing here because its buttons carry the mode: the setter passes it on to
// them, the getter answers 0 for the group.
bool hasHighlightMode(const CPDFField& field) {
  return field.fieldType == ftButton || field.fieldType == ftCheckBox || field.fieldType == ftSignature;
}

// What tells the kinds of one field type apart is not the caller's to change.
int32_t kindFlags(const CPDFField& field) {
  // The group type decides, so a check box or a text field gets 0 and starts without flags after a
  // reset.
  if (field.groupType == ftRadioBtn) return ffRadio;
  if (field.groupType == ftComboBox) return ffCombo;
  return field.groupType == ftButton ? ffPushButton : 0;
}

// Without `reset` flags are only added: ffReadOnly and then ffRequired leaves both set. To take
// one away the caller must reset and pass the whole set again.
void setFlags(CPDFField& widget, uint32_t flags, bool reset) {
  CPDFField& owner = ownerOf(widget);
  if (reset) {
    widget.data.fieldFlags = kindFlags(widget);  // it may have been imported with some of its own
    // This reaches further than the widget: others with the same owner lose their field flags too,
    // but keep their annotation flags.
    owner.data.fieldFlags = kindFlags(owner);
    widget.annotFlags = 0;
  }
  owner.data.fieldFlags |= static_cast<int32_t>(flags & kFieldFlags);
  // In the caller's word the widget flags lie higher than in the annotation, so they are shifted
  // down after masking. Shifting first would let field flags slip into their places.
  widget.annotFlags |= static_cast<int32_t>((flags & kWidgetFlags) >> kWidgetFlagsShift);
  // The value may stand in pictures that the widgets have already.
  if (widget.groupType == ftText && (flags & ffPassword)) resetAppearances(widget);
}

// Turns the rectangle from the old angle and coordinates to the new ones in one step. `rotate` and
// `rotateCoords` must therefore keep their old values until RotateRect has read them.
void ApplyFieldOrientation(Context& context, CPDFField& field, int32_t angle) {
  // Angles are compared as given, so going from 270 to -90 still runs through the turn, although
  // both point the same way.
  if (angle == field.rotate) return;
  const Turn turn = {angle, context.doc.gState.pageCoords};
  // The new rectangle is computed from the old one before the exchange stores it. What the
  // exchange returns is needed below for the pictures.
  const Box oldRect =
      std::exchange(field.rect, RotateRect(field.rect, {field.rotate, field.rotateCoords}, turn));
  const int32_t oldAngle = std::exchange(field.rotate, angle);
  field.rotateCoords = turn.pageCoords;
  // This comes last because the field must have its new rectangle and angle by now; the old ones
  // are passed beside it.
  if (field.fieldType == ftButton) TurnButtonPictures(context, field, oldRect, oldAngle);
}

// The text goes to the field that describedField names, which may be another than the widget.
// Should both be the same, clearing after the assignment would wipe the new text.
void setToolTip(CPDFField& widget, TDualString text) {
  widget.data.toolTip.Clear();  // it may have been imported with one of its own
  describedField(widget).data.toolTip = std::move(text);
}

// As with the tool tip, the widget's own name is cleared first, so the order also holds when the
// widget is its own owner.
void setMapName(CPDFField& widget, TDualString name) {
  widget.data.mapName.Clear();
  ownerOf(widget).data.mapName = std::move(name);
}

// No copy is made: the caller gets the pointer that the text itself hands out, and must not count
// on it once the field changes.
int32_t answerText(const TDualString& text, const void** value, uint32_t* isUnicode) {
  require(value && isUnicode, kNullPointer);
  *value = text.data();
  *isUnicode = text.isUnicode();
  // The length counts characters, not bytes: a Unicode name of 5 characters answers 5, though it
  // takes 10 bytes.
  return static_cast<int32_t>(text.length());
}

}  // namespace

// Settings.

int32_t CPDF::SetBorderStyle(int32_t style) {
  // The setters of this section change what later fields start with. Fields that exist already
  // keep their own copy of the look and are changed through the operations that take a field.
  return Guarded("SetBorderStyle", [&](Context& context) { context.settings.forms->borderStyle = style; });
}
int32_t CPDF::GetBorderStyle() {
  return Answer("GetBorderStyle", [](Context& context) { return context.settings.forms->borderStyle; });
}
int32_t CPDF::SetCheckBoxChar(int32_t style) {
  return Guarded("SetCheckBoxChar", [&](Context& context) { context.settings.forms->checkBoxStyle = style; });
}
int32_t CPDF::GetCheckBoxChar() {
  return Answer("GetCheckBoxChar", [](Context& context) { return context.settings.forms->checkBoxStyle; });
}
int32_t CPDF::SetFieldBackColor(uint32_t color) {
  return Guarded("SetFieldBackColor", [&](Context& context) { context.settings.forms->backColor = color; });
}
uint32_t CPDF::GetFieldBackColor() {
  return Answer("GetFieldBackColor", [](Context& context) { return context.settings.forms->backColor; });
}
int32_t CPDF::SetFieldBorderColor(uint32_t color) {
  return Guarded("SetFieldBorderColor",
                 [&](Context& context) { context.settings.forms->borderColor = color; });
}
uint32_t CPDF::GetFieldBorderColor() {
  return Answer("GetFieldBorderColor", [](Context& context) { return context.settings.forms->borderColor; });
}
int32_t CPDF::SetFieldTextColor(uint32_t color) {
  return Guarded("SetFieldTextColor", [&](Context& context) {
    // Back and border may be NO_COLOR, which leaves them out, but a text has to be drawn with
    // something.
    require(color != NO_COLOR, kTransparentTextColor);
    context.settings.forms->textColor = color;
  });
}
uint32_t CPDF::GetFieldTextColor() {
  return Answer("GetFieldTextColor", [](Context& context) { return context.settings.forms->textColor; });
}
int32_t CPDF::SetNeedAppearance(bool value) {
  // Unlike its neighbours this belongs to the document and not to the settings, and it also
  // changes what isSeenEmpty answers for imported fields.
  return Guarded("SetNeedAppearance", [&](Context& context) { context.doc.forms->needAppearances = value; });
}
int32_t CPDF::GetNeedAppearance() {
  return Answer("GetNeedAppearance", [](Context& context) { return context.doc.forms->needAppearances; });
}

// Kind and flags.

int32_t CPDF::GetFieldType(uint32_t field) {
  return Guarded("GetFieldType", [&](Context& context) { return fieldAt(context, field).fieldType; });
}
// The two types differ for shared fields: a check box with several widgets can have the field type
// ftGroup while its group type remains ftCheckBox.
int32_t CPDF::GetFieldGroupType(uint32_t field) {
  return Guarded("GetFieldGroupType", [&](Context& context) { return fieldAt(context, field).groupType; });
}
int32_t CPDF::SetFieldFlags(uint32_t field, uint32_t flags, bool reset) {
  return Guarded("SetFieldFlags",
                 [&](Context& context) { setFlags(editableField(context, field), flags, reset); });
}
int32_t CPDF::GetFieldFlags(uint32_t field) {
  return AnswerNumber("GetFieldFlags",
                      [&](Context& context) { return callerFlags(fieldAt(context, field)); });
}
int32_t CPDF::SetFieldIndex(uint32_t field, int32_t index) {
  return Guarded("SetFieldIndex",
                 [&](Context& context) { editableField(context, field).fieldIndex = index; });
}
int32_t CPDF::GetFieldIndex(uint32_t field) {
  return AnswerNumber("GetFieldIndex", [&](Context& context) { return fieldAt(context, field).fieldIndex; });
}
int32_t CPDF::SetMaxFieldLen(uint32_t field, int32_t length) {
  return Guarded("SetMaxFieldLen",
                 [&](Context& context) { setMaxLength(asTextField(fieldAt(context, field)), length); });
}
int32_t CPDF::GetMaxFieldLen(uint32_t field) {
  return AnswerNumber("GetMaxFieldLen", [&](Context& context) {
    return maxLengthInEffect(asTextField(fieldAt(context, field)));
  });
}

// The look.

int32_t CPDF::SetFieldBBox(uint32_t field, const TPDFRect* rect) {
  return Guarded("SetFieldBBox", [&](Context& context) {
    CPDFField& widget = editableField(context, field);
    require(rect, kNullPointer);
    // One product tests all four corners: an infinite or NaN corner makes the area infinite or
    // NaN, and so does a box too large to compute with. A box from 0, 0 to 100, 20 gives 2000; one
    // with sides of 1e200 is refused.
    const double area = (rect->Right - rect->Left) * (rect->Top - rect->Bottom);
    require(rect->Right > rect->Left && rect->Top > rect->Bottom && std::isfinite(area), kNoSuchBox);
    // The members are reordered on the way, since the field keeps left, bottom, right, top.
    redrawn(context, widget).rect = {rect->Left, rect->Bottom, rect->Right, rect->Top};
  });
}
int32_t CPDF::SetFieldOrientation(uint32_t field, int32_t angle) {
  return Guarded("SetFieldOrientation", [&](Context& context) {
    // The form and the angle are checked before the field is looked up, so a bad angle is reported
    // even when the handle is bad as well.
    requireEditableForm(context);
    // Quarter turns either way pass, such as -90 or 270; 45 and 360 are refused.
    require(angle % 90 == 0 && angle >= -270 && angle <= 270, kInvalidValue);
    // The picture is reset before the turn, and also when the angle turns out to be the same.
    ApplyFieldOrientation(context, redrawn(context, fieldAt(context, field)), angle);
  });
}
int32_t CPDF::GetFieldOrientation(uint32_t field) {
  return AnswerNumber("GetFieldOrientation",
                      [&](Context& context) { return fieldAt(context, field).rotate; });
}
int32_t CPDF::SetFieldBorderStyle(uint32_t field, int32_t style) {
  return Guarded("SetFieldBorderStyle", [&](Context& context) {
    redrawn(context, editableField(context, field)).border.style = style;
  });
}
int32_t CPDF::GetFieldBorderStyle(uint32_t field) {
  return AnswerNumber("GetFieldBorderStyle",
                      [&](Context& context) { return fieldAt(context, field).border.style; });
}
int32_t CPDF::SetFieldBorderWidth(uint32_t field, double width) {
  return Guarded("SetFieldBorderWidth", [&](Context& context) {
    requireEditableForm(context);
    // Written as a condition that must hold, this refuses NaN along with negative widths. A width
    // of 0 is allowed.
    require(width >= 0, kInvalidValue);
    redrawn(context, fieldAt(context, field)).border.width = checkedFloat(width);
  });
}
double CPDF::GetFieldBorderWidth(uint32_t field) {
  return AnswerOrCode("GetFieldBorderWidth",
                      [&](Context& context) { return fieldAt(context, field).border.width; });
}
int32_t CPDF::SetFieldColor(uint32_t field, int32_t type, int32_t space, uint32_t color) {
  return Guarded("SetFieldColor", [&](Context& context) {
    CPDFField& widget = editableField(context, field);
    // Looked up before redrawn is called, so that an unknown type throws while the field is still
    // untouched.
    const ColorMembers& members = colorMembers(type);
    redrawn(context, widget).*members.value = color;
    widget.*members.space = space;
    // Giving a border color, even NO_COLOR, marks the border as stated; the other two colors leave
    // that mark alone.
    if (type == fcBorderColor) widget.border.isStated = true;
  });
}
int32_t CPDF::GetFieldColor(uint32_t field, int32_t type, int32_t* space, int32_t* color) {
  return Guarded("GetFieldColor", [&](Context& context) {
    const CPDFField& widget = fieldAt(context, field);
    // Both results are zeroed before the type is checked: an unknown type leaves 0 in them, an
    // unknown field leaves them as they were.
    require(space && color, kNullPointer);
    *space = *color = 0;
    *color = static_cast<int32_t>(widget.*colorMembers(type).value);
    *space = widget.*colorMembers(type).space;
  });
}
int32_t CPDF::SetFieldFontSize(uint32_t field, double size) {
  return Guarded("SetFieldFontSize", [&](Context& context) {
    CPDFField& widget = editableField(context, field);
    require(size >= 0, kInvalidValue);
    // The height is taken as the reader sees it, less the border at top and bottom. A box 20 high
    // with a border of 1 has room for 18: size 18 is kept, 18.5 becomes 0, which in a PDF means
    // that the size is chosen automatically.
    const double room = uprightSize(widget.rect, widget.rotate).height - 2 * widget.border.width;
    redrawn(context, widget).fontSize = size <= room ? size : 0;
  });
}
int32_t CPDF::SetFieldTextAlign(uint32_t field, int32_t align) {
  return Guarded("SetFieldTextAlign", [&](Context& context) {
    // Bits outside the alignment are dropped. Only the given widget changes, whereas setValues
    // aligns every widget of the field.
    redrawn(context, withAlignment(editableField(context, field))).textAlign = align & kAlignmentBits;
  });
}
int32_t CPDF::GetFieldTextAlign(uint32_t field) {
  return AnswerNumber("GetFieldTextAlign",
                      [&](Context& context) { return withAlignment(fieldAt(context, field)).textAlign; });
}
int32_t CPDF::SetFieldHighlightMode(uint32_t field, int32_t mode) {
  return Guarded("SetFieldHighlightMode", [&](Context& context) {
    CPDFField& target = editableField(context, field);
    // A field with a mode of its own takes it directly. Otherwise it must be a radio group, whose
    // buttons each get it; ofKind throws for other kinds.
    if (hasHighlightMode(target)) {
      target.highlightMode = mode;
      return;
    }
    for (CPDFField* button : ofKind(target, {ftRadioBtn}).kids) button->highlightMode = mode;
  });
}
int32_t CPDF::GetFieldHighlightMode(uint32_t field) {
  return AnswerNumber("GetFieldHighlightMode", [&](Context& context) {
    const CPDFField& widget = fieldAt(context, field);
    // Kinds without a mode answer 0 and no error, and so does a radio group after its buttons were
    // given one.
    return hasHighlightMode(widget) ? widget.highlightMode : 0;
  });
}

// Names and tool tips.

int32_t CPDF::SetFieldName(uint32_t field, const char* name) {
  return Guarded("SetFieldName", [&](Context& context) {
    // A null name becomes an empty view here and is then refused as empty text.
    const std::string_view text = viewOrEmpty(name);
    requireEditableForm(context);
    require(!text.empty(), kEmptyText);
    CPDFField& given = fieldAt(context, field);
    // A period separates the parts of a full field name in a PDF, so one within a part would make
    // the name ambiguous.
    require(text.find('.') == text.npos, kPeriodInFieldName);
    require(!given.parent || given.parent->fieldType != ftRadioBtn, kWrongFieldType);  // buttons have none
    FormState& forms = *context.doc.forms;
    // fieldToRename decides which field takes the name, so the change is made on its result and
    // not on the given field.
    CPDFField& named = fieldToRename(forms, given, TDualString(text).toUnicode());
    named.data.name.AssignAnsi(text);
    // The registry gets the field and not the text, so the name must be assigned before.
    forms.names.Note(named);
  });
}
int32_t CPDF::GetFieldName(uint32_t field, const void** name) {
  // There is no parameter for the encoding. This local takes its place, so that answerText fails
  // only for a null `name`.
  uint32_t isUnicode = 0;
  return Guarded("GetFieldName", [&](Context& context) {
    return answerText(nameOf(fieldAt(context, field)), name, &isUnicode);
  });
}
int32_t CPDF::SetFieldMapNameA(uint32_t field, const char* name) {
  return Guarded("SetFieldMapName",
                 [&](Context& context) { setMapName(editableField(context, field), dualText(name)); });
}
int32_t CPDF::SetFieldMapNameW(uint32_t field, const char16_t* name) {
  return Guarded("SetFieldMapName",
                 [&](Context& context) { setMapName(editableField(context, field), dualText(name)); });
}
int32_t CPDF::GetFieldMapName(uint32_t field, const void** name, uint32_t* isUnicode) {
  return Guarded("GetFieldMapName", [&](Context& context) {
    return answerText(textInEffect(fieldAt(context, field), &TFieldData::mapName), name, isUnicode);
  });
}
int32_t CPDF::SetFieldToolTipA(uint32_t field, const char* text) {
  return Guarded("SetFieldToolTip",
                 [&](Context& context) { setToolTip(editableField(context, field), dualText(text)); });
}
int32_t CPDF::SetFieldToolTipW(uint32_t field, const char16_t* text) {
  return Guarded("SetFieldToolTip",
                 [&](Context& context) { setToolTip(editableField(context, field), dualText(text)); });
}
int32_t CPDF::GetFieldToolTip(uint32_t field, const void** text, uint32_t* isUnicode) {
  return Guarded("GetFieldToolTip", [&](Context& context) {
    return answerText(toolTipOf(fieldAt(context, field)), text, isUnicode);
  });
}

}  // namespace Vidudi
