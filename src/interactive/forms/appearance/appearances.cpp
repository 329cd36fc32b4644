/*
 * Goes through the form fields in use and picks the drawing by field type. Text fields, combo
 * boxes and list boxes are drawn here: the value is settled, a font is fitted to the text, the
 * default appearance is written, and then the picture is made. Buttons, check boxes and signatures
 * go to functions of their own.
 */
#include "interactive/forms/appearance/appearances.h"

#include <string>

#include "document/state/forms.h"
#include "interactive/forms/appearance/button_appearance.h"
#include "interactive/forms/appearance/text_appearance.h"
#include "interactive/forms/fields/field_values.h"
#include "interactive/forms/signature_field.h"

namespace Vidudi {
namespace {

void createVariableTextAP(Context& context, CPDFField& widget) {
  if (widget.appearance) {
    if (widget.fieldType == ftText)
      setDefaultAppearance(widget, fontOfField(context, widget), widget.fontSize);
    return;
  }
  settleValue(widget);
  const std::u16string text = drawnText(context, widget, WithoutValue::Nothing);
  const FieldFont font = PrepareFieldFont(context, widget, uprightSize(widget.rect, widget.rotate), text);
  // An automatic size is written as 0, so that a viewer fits the text anew after a change, while
  // the picture below uses the size worked out now.
  setDefaultAppearance(widget, *font.named, font.isAutomatic ? 0 : font.size);
  // A blank picture keeps the default away also when the file is read again and flattened.
  if (text.empty() && !hasFrame(widget) && !hidesDefault(widget)) return;
  WidgetCanvas canvas(context, widget);
  drawVariableText(canvas, widget, font, text);
  widget.appearance = &canvas.Finish();
}

}  // namespace

void CreateFormFields(Context& context) {
  const FormState* forms = context.doc.forms.Find();
  if (!forms) return;
  for (const auto& field : forms->fields) {
    if (!field->IsInUse()) continue;
    switch (field->fieldType) {
      case ftButton:
        CreateButtonAP(context, static_cast<CPDFButton&>(*field));
        break;
      case ftCheckBox:
        // Size 0 makes fixedFontSize report an automatic size, so in a form with XFA the mark
        // follows the box.
        if (!forms->xfa.empty()) field->fontSize = 0;
        CreateCheckBoxAP(context, *field);
        break;
      case ftComboBox:
      case ftListBox:
      case ftText:
        createVariableTextAP(context, *field);
        break;
      case ftSignature:
        CreateSigFieldAppearance(context, *field);
        break;
      default:
        break;
    }
  }
}

}  // namespace Vidudi
