// In which font and size a widget shows its text, and the default appearance ("/DA") that tells a viewer so.
#pragma once

#include <cstdint>
#include <string_view>

#include "document/context.h"
#include "interactive/widget_geometry.h"
#include "objects/form/field.h"

namespace Vidudi {

struct FieldFont {
  DRV_FONT::IFont* named;  // in the default appearance
  DRV_FONT::IFont* shown;  // another one for a text with characters that the first lacks
  double size;
  bool isAutomatic;
  double lineHeight;  // of a list, or of a text of several lines; 0 for the font size
  int32_t align;      // a text that is too wide begins at the left edge
};

DRV_FONT::TextSpacing spacingOf(const CPDFField& widget);

// For a push button, a text field or a choice field. A widget without a font that takes the text gets one.
FieldFont PrepareFieldFont(Context& context, CPDFField& widget, BoxSize box, std::u16string_view text);
// The font of a widget that keeps its appearance.
DRV_FONT::IFont& fontOfField(Context& context, CPDFField& widget);

// The mark of a check box does not fill the size that it is given.
double markFactor(char mark);
// The size that fills the widget with one line.
double automaticFontSize(const DRV_FONT::IFont& font, const CPDFField& widget, BoxSize box);
double fixedFontSize(const CPDFField& widget, BoxSize box);  // 0 when it is automatic

// The size 0 stands for automatic.
void setDefaultAppearance(CPDFField& widget, DRV_FONT::IFont& font, double size);
// Appends to the default appearance what it lacks for a button: the spacing and the scaling.
void addSpacingOperators(CPDFField& widget);

}  // namespace Vidudi
