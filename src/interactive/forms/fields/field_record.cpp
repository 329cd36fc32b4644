/*
 * Fills the records in which callers get the data of a field or of a choice entry. Values that
 * belong to the whole field are looked up through its owner or its parents, while place, colours
 * and font size come from the widget asked for. Texts are passed as pointers, not copies, so a
 * record is good only while the field and its texts stay unchanged.
 */
#include "interactive/forms/fields/field_record.h"

#include <cstring>

#include "foundation/immortal.h"
#include "foundation/math/color.h"
#include "interactive/forms/fields/field_tree.h"
#include "interactive/forms/fields/field_values.h"
#include "interactive/navigation/destinations.h"
#include "interactive/record_texts.h"
#include "objects/page/page.h"
#include "pdffonts/font.h"

namespace Vidudi {
namespace {

using DEDIRO::TDualString;

uint32_t lengthOf(const TDualString& text) { return static_cast<uint32_t>(text.length()); }

bool isChoice(const CPDFField& field) {
  return field.fieldType == ftComboBox || field.fieldType == ftListBox;
}

// The field's own font goes first, then that of its direct parent. If both are missing, check
// boxes report ZapfDingbats and other fields Helvetica; radio buttons and groups, which show no
// text themselves, report none.
const char* fontNameOf(const CPDFField& field) {
  const DRV_FONT::IFont* font = field.font || !field.parent ? field.font : field.parent->font;
  if (font) return font->GetBaseFont().c_str();
  if (field.fieldType == ftRadioBtn || field.fieldType == ftGroup) return nullptr;
  return field.fieldType == ftCheckBox ? "ZapfDingbats" : "Helvetica";
}

// The caption of a push button is reported as its value.
const TDualString& valueOf(const CPDFField& field) {
  // The result is a reference, so the empty text must outlive the call.
  static const DEDIRO::Immortal<TDualString> kNone;
  if (field.fieldType == ftButton) return static_cast<const CPDFButton&>(field).caption;
  // A list box has no single value: its selection is found in the entries.
  if (field.fieldType == ftListBox) return *kNone;
  // A combo box reports its first selected entry, and its text value if none is selected. The
  // choices of a deleted field are not consulted.
  const TChoiceValue* selected =
      field.groupType == ftComboBox && field.IsInUse() ? firstSelected(ownerOf(field)) : nullptr;
  return selected ? selected->value : textInEffect(field, &TFieldData::value);
}
// For a push button this is the caption shown while it is pressed, to match valueOf.
const TDualString& defaultValueOf(const CPDFField& field) {
  return field.fieldType == ftButton ? static_cast<const CPDFButton&>(field).downCaption
                                     : textInEffect(field, &TFieldData::defValue);
}

// Widgets of one field share the list of the owner, so each of them reports the same number.
int32_t entriesOf(const CPDFField& choice) {
  return static_cast<int32_t>(ownerOf(choice).data.choiceValues.size());
}

}  // namespace

// The shift binds tighter than the |, so the annotation flags end up above the field flags in one
// number.
int32_t callerFlags(const CPDFField& field) {
  return field.annotFlags << kWidgetFlagsShift | flagsInEffect(field);
}

// An unchecked box is "Off", the name PDF gives that state. The length is later taken with strlen,
// so the export name has to end with a zero.
const char* stateName(const CPDFField& box) { return box.checked ? exportName(box).data() : "Off"; }

// The record has no member for the space of the border colour, so that colour is converted to the
// space of the background. NO_COLOR is a marker and must not go through the conversion. For combo
// and list boxes KidCount is the number of entries, not of widgets. A check box reports its state
// as the value, and that is never Unicode.
TPDFField FillFieldRecord(const CPDFField& field) {
  const bool isBox = field.fieldType == ftCheckBox;
  const TDualString& value = valueOf(field);
  const TDualString& toolTip = toolTipOf(field);
  const TDualString& name = nameOf(field);
  return {
      .FieldType = field.fieldType,
      .Deleted = !field.IsInUse(),
      .BBox = rectRecord(field.rect),
      .Handle = field.handle,
      .FieldName = name.data(),
      .FieldNameUnicode = name.isUnicode(),
      .FieldNameLen = lengthOf(name),
      .BackCS = field.backColorSpace,
      .TextCS = field.textColorSpace,
      .BackColor = field.backColor,
      .BorderColor =
          field.borderColor == NO_COLOR
              ? NO_COLOR
              : DEDIRO::ConvertColor(field.borderColorSpace, field.backColorSpace, field.borderColor),
      .TextColor = field.textColor,
      .Checked = field.checked,
      .Parent = field.parent ? field.parent->handle : -1,
      .KidCount = isChoice(field) ? entriesOf(field) : static_cast<int32_t>(field.kids.size()),
      .Font = fontNameOf(field),
      .FontSize = field.fontSize,
      .Value = isBox ? stateName(field) : value.data(),
      .ValUnicode = !isBox && value.isUnicode(),
      .ValueLen = isBox ? static_cast<uint32_t>(std::strlen(stateName(field))) : lengthOf(value),
      .ToolTip = toolTip.data(),
      .ToolTipUnicode = toolTip.isUnicode(),
      .ToolTipLen = lengthOf(toolTip),
  };
}

// Here the border colour keeps its own space, which has a member, and entries and kids are counted
// apart: a combo box with five entries and two widgets below it has ExpValCount 5 and KidCount 2.
// Texts come in pairs, A and W, filled by ansiOrNull and unicodeOrNull. PageNum counts from 1, and
// is -1 for a field without a page. A widget is also a calculated field if its owner is one.
TPDFFieldEx FillFieldExRecord(const CPDFField& field) {
  const bool isBox = field.fieldType == ftCheckBox;
  const TDualString& value = valueOf(field);
  const TDualString& toolTip = toolTipOf(field);
  return {
      .StructSize = sizeof(TPDFFieldEx),
      .Deleted = !field.IsInUse(),
      .BBox = rectRecord(field.rect),
      .FieldType = field.fieldType,
      .GroupType = field.groupType,
      .Handle = field.handle,
      .BackColor = field.backColor,
      .BackColorSP = field.backColorSpace,
      .BorderColor = field.borderColor,
      .BorderColorSP = field.borderColorSpace,
      .BorderStyle = field.border.style,
      .BorderWidth = field.border.width,
      .CharSpacing = field.charSpacing,
      .Checked = field.checked,
      .CheckBoxChar = static_cast<uint8_t>(field.checkBoxChar),
      .DefState = ownerOf(field).data.defState,
      .DefValueA = ansiOrNull(defaultValueOf(field)),
      .DefValueW = unicodeOrNull(defaultValueOf(field)),
      .IEditFont = nullptr,
      .EditFont = nullptr,
      .ExpValCount = isChoice(field) ? entriesOf(field) : 0,
      .ExpValueA = isBox ? nameOrNull(field.expValue) : nullptr,
      .ExpValueW = nullptr,
      .FieldFlags = static_cast<uint32_t>(callerFlags(field)),
      .IFieldFont = field.font,
      .FieldFont = fontNameOf(field),
      .FontSize = field.fontSize,
      .FieldNameA = ansiOrNull(nameOf(field)),
      .FieldNameW = unicodeOrNull(nameOf(field)),
      .HighlightMode = field.highlightMode,
      .IsCalcField = field.IsCalcField() || ownerOf(field).IsCalcField(),
      .MapNameA = ansiOrNull(textInEffect(field, &TFieldData::mapName)),
      .MapNameW = unicodeOrNull(textInEffect(field, &TFieldData::mapName)),
      .MaxLen = maxLengthInEffect(field),
      .Kids = reinterpret_cast<const void* const*>(field.kids.data()),
      .KidCount = static_cast<int32_t>(field.kids.size()),
      .Parent = field.parent,
      .PageNum = field.page ? field.page->index + 1 : -1,
      .Rotate = field.rotate,
      .TextAlign = field.textAlign,
      .TextColor = field.textColor,
      .TextColorSP = field.textColorSpace,
      .TextScaling = field.textScaling,
      .ToolTipA = ansiOrNull(toolTip),
      .ToolTipW = unicodeOrNull(toolTip),
      .UniqueNameA = ansiOrNull(field.uniqueName),
      .UniqueNameW = unicodeOrNull(field.uniqueName),
      .ValueA = isBox ? stateName(field) : ansiOrNull(value),
      .ValueW = isBox ? nullptr : unicodeOrNull(value),
      .WordSpacing = field.wordSpacing,
  };
}

// One length serves both forms of a text, and the pointers lead into the entry itself.
TPDFChoiceValue describeChoice(const TChoiceValue& entry) {
  return {
      .StructSize = sizeof(TPDFChoiceValue),
      .ExpValueA = ansiOrNull(entry.expValue),
      .ExpValueW = unicodeOrNull(entry.expValue),
      .ExpValueLen = lengthOf(entry.expValue),
      .ValueA = ansiOrNull(entry.value),
      .ValueW = unicodeOrNull(entry.value),
      .ValueLen = lengthOf(entry.value),
      .Selected = entry.selected,
  };
}

}  // namespace Vidudi
