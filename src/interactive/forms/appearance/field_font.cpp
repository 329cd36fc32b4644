/*
 * Works out the font, size and alignment with which a widget shows its text, and writes the
 * default appearance to match. PrepareFieldFont settles the font, takes the fixed size or
 * estimates one from the height of the box, and lets fitToWidget adjust it by field type. A font
 * or size that is inherited or substituted is stored in the widget, so later calls find it there.
 */
#include "interactive/forms/appearance/field_font.h"

#include <algorithm>
#include <string>

#include "content/fonts/form_fonts.h"
#include "content/formatted/formatted_text.h"
#include "foundation/syntax/format.h"
#include "interactive/forms/fields/field_tree.h"
#include "interactive/forms/fields/field_values.h"
#include "objects/color/color_operator.h"

namespace Vidudi {
namespace {

using DRV_FONT::IFont;

constexpr double kLargestAutomaticSize = 12;  // of captions, lists and texts of several lines

std::string numberText(double value, int decimals = 5) {
  char text[32];
  DEDIRO::RealToStr(text, value, decimals);
  return text;
}

// What the border takes of the width and of the height.
double borders(const CPDFField& widget) { return std::max(2.0 * widget.border.width, 2.0); }
// A width of 100 with a border of 1 leaves 100 - 2 - 4 = 94 for the text.
double textWidthIn(const CPDFField& widget, BoxSize box) { return box.width - borders(widget) - 4; }

double firstGuess(const CPDFField& widget, BoxSize box) {
  // A height of 20 with a border of 1 gives 18, or 16 with bevels. A box too low for its border
  // gets 1, so the size never becomes zero or negative.
  const double size = box.height - (widget.border.HasBevels() ? 4.0 * widget.border.width : borders(widget));
  return size >= 0.01 ? size : 1;
}

void fitOneLine(Context& context, FieldFont& font, const CPDFField& widget, BoxSize box,
                std::u16string_view text) {
  const double width = measureLine(context, *font.shown, text, font.size, spacingOf(widget));
  const double room = textWidthIn(widget, box);
  if (width <= 0 || width <= room) return;
  // Holds for fixed sizes as well: they are not shrunk, but the beginning of the text stays
  // visible.
  font.align = taLeft;
  // Shrinks in proportion. A text 188 wide at size 12 with room for 94 gets size 6. A single
  // character keeps its size, and 1 is the lower limit.
  if (font.isAutomatic && text.size() > 1) font.size = std::max(room / width * font.size, 1.0);
}

// In small steps when little is missing.
void fitLines(Context& context, FieldFont& font, const CPDFField& widget, BoxSize box,
              std::u16string_view text) {
  TGraphicState state;
  state.font = font.shown;
  state.spacing = spacingOf(widget);
  const double room = box.height - borders(widget) - 2;
  for (font.size = std::min(font.size, kLargestAutomaticSize); !text.empty();) {
    state.fontSize = font.size;
    const double height = textBlockHeight(context, state, textWidthIn(widget, box), text, 2 * room);
    // Goes down by 2 while the text is more than twice too high and the size is above 3, otherwise
    // by 0.5. The loop ends when the text fits or the next size would be below 1.
    const double smaller = font.size - (height > 2 * room && font.size > 3 ? 2 : 0.5);
    if (!(height > room) || smaller < 1) return;
    font.size = smaller;
  }
}

void fitToWidget(Context& context, FieldFont& font, const CPDFField& widget, BoxSize box,
                 std::u16string_view text) {
  switch (widget.fieldType) {
    case ftButton:
      if (font.isAutomatic) font.size = std::min(font.size, kLargestAutomaticSize);
      return fitOneLine(context, font, widget, box, text);
    case ftText:
      if (font.isAutomatic) font.lineHeight = 0;
      if (!(flagsInEffect(widget) & ffMultiline)) return fitOneLine(context, font, widget, box, text);
      if (font.isAutomatic) fitLines(context, font, widget, box, text);
      return;
    case ftListBox:
      // Up to 12 the line height from PrepareFieldFont still fits. Beyond that the size is cut to
      // 12, and the line height has to be reckoned again for it.
      if (!font.isAutomatic || font.size <= kLargestAutomaticSize) return;
      font.size = kLargestAutomaticSize;
      font.lineHeight = font.size - font.shown->GetDescent(font.size);
      return;
    default:
      return;
  }
}

}  // namespace

DRV_FONT::TextSpacing spacingOf(const CPDFField& widget) {
  return {widget.charSpacing, widget.wordSpacing, widget.textScaling};
}

double markFactor(char mark) {
  if (mark == '4' || mark == '5') return 0.9;
  if (mark == 'l') return 0.65;
  return mark == 'n' ? 0.75 : 1;
}

double automaticFontSize(const IFont& font, const CPDFField& widget, BoxSize box) {
  const double size = firstGuess(widget, box);
  const double lineHeight = font.GetLineHeight(size);
  // Scales the guess so that one line fills the height. If size 18 has a line height of 21.6, the
  // result is 18 / 21.6 * 18 = 15, whose line is 18 high when line height grows in proportion to
  // size.
  return lineHeight > 0 ? size / lineHeight * size : size;
}

double fixedFontSize(const CPDFField& widget, BoxSize box) {
  if (!(widget.fontSize > 0.01)) return 0;
  if (widget.fontSize <= box.height) return widget.fontSize;
  // In a box 20 high a size of 30 becomes 18, while 10 stays. In a box 2 high nothing would be
  // left, so it becomes 1.
  return box.height - 2 >= 0.5 ? box.height - 2 : 1;
}

IFont& fontOfField(Context& context, CPDFField& widget) {
  if (const CPDFField& owner = ownerOf(widget); !widget.font && owner.font) {
    // Font and size are taken over together, so an inherited font replaces the size that the
    // widget had.
    widget.font = owner.font;
    widget.fontSize = owner.fontSize;
  }
  if (!widget.font) widget.font = &defaultFormFont(context);
  return *widget.font;
}

FieldFont PrepareFieldFont(Context& context, CPDFField& widget, BoxSize box, std::u16string_view text) {
  // fontOfField must stay to the left of the &&: it gives the widget a font even when the text is
  // empty, and the next line dereferences it.
  if (!takesFieldText(fontOfField(context, widget)) && !text.empty()) widget.font = &defaultFormFont(context);
  IFont& shown = fontForText(context, *widget.font, text);
  const double fixed = fixedFontSize(widget, box);
  // The exact comparison works because fixedFontSize returns a literal 0 for automatic and
  // otherwise a size above 0.01.
  const bool isAutomatic = fixed == 0;
  FieldFont font{.named = widget.font,
                 .shown = &shown,
                 .size = isAutomatic ? automaticFontSize(shown, widget, box) : fixed,
                 .isAutomatic = isAutomatic,
                 .lineHeight = shown.GetLineHeight(isAutomatic ? firstGuess(widget, box) : fixed),
                 .align = widget.textAlign};
  fitToWidget(context, font, widget, box, text);
  return font;
}

void setDefaultAppearance(CPDFField& widget, IFont& font, double size) {
  std::string& text = widget.defaultAppearance;
  // Starts the string anew, so earlier content is lost. addSpacingOperators only appends and has
  // to come afterwards, once for each new string.
  text = font.UseResName() + " " + numberText(size, 2) + " Tf ";
  text +=
      ColorOperator(widget.textColor == NO_COLOR ? 0 : widget.textColor, widget.textColorSpace, Paint::Fill);
  if (widget.fieldType != ftButton && widget.fieldType != ftCheckBox) addSpacingOperators(widget);
}

void addSpacingOperators(CPDFField& widget) {
  std::string& text = widget.defaultAppearance;
  // Only what differs from the initial state is written: 0 for both spacings and 100 percent for
  // the scaling.
  if (widget.charSpacing != 0) text += " " + numberText(widget.charSpacing) + " Tc";
  if (widget.textScaling != 100) text += " " + numberText(widget.textScaling) + " Tz";
  if (widget.wordSpacing != 0) text += " " + numberText(widget.wordSpacing) + " Tw";
}

}  // namespace Vidudi
