// Making form fields on the open page. Nothing is drawn yet: appearances are made when the document is
// written.
//
//   CPDFPage& page = pageForField(context);
//   CPDFField& field = addWidget(context, page, ftSignature, {.name = "signed", .size = {120, 40}});
//
// Failures are thrown; a failed check leaves the form as it was.
#pragma once

#include <cstdint>
#include <string_view>

#include "document/context.h"
#include "interactive/widget_geometry.h"
#include "objects/form/field.h"

namespace Vidudi {

// What new fields get. The colours are in the space of the fill colour.
struct FormSettings {
  uint32_t backColor = NO_COLOR;
  uint32_t borderColor = 0;
  uint32_t textColor = 0;
  int32_t borderStyle = bsSolid;  // also of annotations
  int32_t checkBoxStyle = ccCheck;
};

// In the caller's coordinates.
struct FieldPlace {
  std::string_view name;
  int32_t parent = -1;  // a handle
  double x = 0;
  double y = 0;
  BoxSize size;
};

// The page of the open canvas. An XFA form takes no new fields.
CPDFPage& pageForField(Context& context);
// Links a field into the tree, the page and the structure, with the colours and the border that are set.
CPDFField& addWidget(Context& context, CPDFPage& page, int32_t type, const FieldPlace& place);

CPDFField& createButton(Context& context, const FieldPlace& place, DEDIRO::TDualString caption);
CPDFField& createCheckBox(Context& context, const FieldPlace& place, std::string_view exportValue,
                          bool checked);
// With its first button, which has the next handle.
CPDFField& createRadioButton(Context& context, const FieldPlace& place, std::string_view exportValue,
                             bool checked);
// `type` is ftComboBox or ftListBox.
CPDFField& createChoiceField(Context& context, int32_t type, const FieldPlace& place, bool sorted);
CPDFField& createTextField(Context& context, const FieldPlace& place, bool multiline, int32_t maxLength);
// The first one is the field that signing fills.
CPDFField& createSignatureField(Context& context, const FieldPlace& place);
CPDFField& createGroupField(Context& context, std::string_view name, int32_t parent);

}  // namespace Vidudi
