// The pictures of text fields, combo boxes and list boxes.
#pragma once

#include <string>

#include "interactive/forms/appearance/field_font.h"
#include "interactive/forms/appearance/widget_canvas.h"

namespace Vidudi {

// The value of a text field, the selection of a combo box, all lines of a list box. A password does not show.
enum class WithoutValue { Nothing, DefaultValue };
std::u16string shownText(const CPDFField& widget, WithoutValue fallback);
// What the picture gets of it.
std::u16string drawnText(Context& context, const CPDFField& widget, WithoutValue fallback);

// Frame and content. `text` is what drawnText gives, `font` what PrepareFieldFont makes of it.
void drawVariableText(WidgetCanvas& canvas, const CPDFField& widget, const FieldFont& font,
                      std::u16string_view text);

// Brings the field into the form in which it is shown and stored: entries sorted, the value cut to its
// length.
void settleValue(CPDFField& widget);

}  // namespace Vidudi
