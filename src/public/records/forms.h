// Form fields: what callers pass in and receive. Texts belong to the field and are valid until it changes;
// null stands for none. Of a pair that ends in A and W at most one is set.
#pragma once

#include <cstddef>
#include <cstdint>

#include "public/constants.h"
#include "public/records/common.h"

namespace Vidudi {

// Each text is UTF-16 when its flag says so; lengths count bytes or units.
struct TPDFField {
  int32_t FieldType;
  uint32_t Deleted;
  TPDFRect BBox;
  int32_t Handle;
  const void* FieldName;  // the partial name
  uint32_t FieldNameUnicode;
  uint32_t FieldNameLen;
  int32_t BackCS;
  int32_t TextCS;
  uint32_t BackColor;
  uint32_t BorderColor;  // in the space of the background
  uint32_t TextColor;
  uint32_t Checked;
  int32_t Parent;    // a handle, or -1
  int32_t KidCount;  // of a choice field, its entries
  const char* Font;
  double FontSize;  // 0: automatic
  const void* Value;
  uint32_t ValUnicode;
  uint32_t ValueLen;
  const void* ToolTip;
  uint32_t ToolTipUnicode;
  uint32_t ToolTipLen;
};

// The caller sets StructSize.
struct TPDFFieldEx {
  uint32_t StructSize;
  uint32_t Deleted;
  TPDFRect BBox;
  int32_t FieldType;
  int32_t GroupType;
  int32_t Handle;
  uint32_t BackColor;
  int32_t BackColorSP;
  uint32_t BorderColor;
  int32_t BorderColorSP;
  int32_t BorderStyle;
  float BorderWidth;
  float CharSpacing;
  uint32_t Checked;
  uint32_t CheckBoxChar;
  int32_t DefState;
  const char* DefValueA;
  const char16_t* DefValueW;
  const void* IEditFont;  // always null, as is the next
  const char* EditFont;
  int32_t ExpValCount;
  const char* ExpValueA;
  const char16_t* ExpValueW;
  uint32_t FieldFlags;
  const void* IFieldFont;  // for rbpdfGetFont
  const char* FieldFont;
  double FontSize;
  const char* FieldNameA;
  const char16_t* FieldNameW;
  int32_t HighlightMode;
  uint32_t IsCalcField;
  const char* MapNameA;
  const char16_t* MapNameW;
  int32_t MaxLen;
  const void* const* Kids;  // for rbpdfGetFieldExKid, as is Parent
  int32_t KidCount;
  const void* Parent;
  int32_t PageNum;  // -1 without a page
  int32_t Rotate;
  int32_t TextAlign;
  uint32_t TextColor;
  int32_t TextColorSP;
  float TextScaling;
  const char* ToolTipA;
  const char16_t* ToolTipW;
  const char* UniqueNameA;
  const char16_t* UniqueNameW;
  const char* ValueA;
  const char16_t* ValueW;
  float WordSpacing;
};

// An entry of a combo box or list box. The caller sets StructSize.
struct TPDFChoiceValue {
  uint32_t StructSize;
  const char* ExpValueA;
  const char16_t* ExpValueW;
  uint32_t ExpValueLen;
  const char* ValueA;
  const char16_t* ValueW;
  uint32_t ValueLen;
  uint32_t Selected;
};

}  // namespace Vidudi
