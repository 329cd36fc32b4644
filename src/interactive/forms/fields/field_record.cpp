#include "interactive/forms/fields/field_record.h"

#include <cstring>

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

const char* fontNameOf(const CPDFField& field) {
  const DRV_FONT::IFont* font = field.font || !field.parent ? field.font : field.parent->font;
  if (font) return font->GetBaseFont().c_str();
  if (field.fieldType == ftRadioBtn || field.fieldType == ftGroup) return nullptr;
  return field.fieldType == ftCheckBox ? "ZapfDingbats" : "Helvetica";
}

// Of any field but a check box.
const TDualString& valueOf(const CPDFField& field) {
  static const TDualString kNone;
  if (field.fieldType == ftListBox) return kNone;
  const TChoiceValue* selected =
      field.fieldType == ftComboBox && field.IsInUse() ? firstSelected(field) : nullptr;
  return selected ? selected->value : field.value;
}

}  // namespace

int32_t callerFlags(const CPDFField& field) {
  return field.annotFlags << kWidgetFlagsShift | field.fieldFlags;
}

const char* stateName(const CPDFField& box) { return box.checked ? exportName(box).data() : "Off"; }

TPDFField FillFieldRecord(const CPDFField& field) {
  const bool isBox = field.fieldType == ftCheckBox;
  const TDualString& value = valueOf(field);
  const TDualString& toolTip = toolTipOf(field);
  return {
      .FieldType = field.fieldType,
      .Deleted = !field.IsInUse(),
      .BBox = rectRecord(field.rect),
      .Handle = field.handle,
      .FieldName = field.name.data(),
      .FieldNameUnicode = field.name.isUnicode(),
      .FieldNameLen = lengthOf(field.name),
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
      .KidCount = static_cast<int32_t>(isChoice(field) ? field.choiceValues.size() : field.kids.size()),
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
      .DefState = field.defState,
      .DefValueA = ansiOrNull(field.defValue),
      .DefValueW = unicodeOrNull(field.defValue),
      .IEditFont = nullptr,
      .EditFont = nullptr,
      .ExpValCount = isChoice(field) ? static_cast<int32_t>(field.choiceValues.size()) : 0,
      .ExpValueA = isBox ? nameOrNull(field.expValue) : nullptr,
      .ExpValueW = nullptr,
      .FieldFlags = static_cast<uint32_t>(callerFlags(field)),
      .IFieldFont = field.font,
      .FieldFont = fontNameOf(field),
      .FontSize = field.fontSize,
      .FieldNameA = ansiOrNull(field.name),
      .FieldNameW = unicodeOrNull(field.name),
      .HighlightMode = field.highlightMode,
      .IsCalcField = field.isCalcField,
      .MapNameA = ansiOrNull(field.mapName),
      .MapNameW = unicodeOrNull(field.mapName),
      .MaxLen = field.maxLen,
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
