/*
 * Decides what text a text field, combo box or list box shows, and draws it. settleValue first
 * brings the stored value into shape, drawnText derives the text from it, and drawVariableText
 * draws the frame and then the content in the manner of the field type. Values and entries may
 * belong to the owner of a widget rather than to the widget, so they are looked up through ownerOf
 * and the functions for what is in effect.
 */
#include "interactive/forms/appearance/text_appearance.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "fontdriver/text/unicode.h"
#include "interactive/clipped_text.h"
#include "interactive/forms/appearance/frames.h"
#include "interactive/forms/fields/field_tree.h"
#include "interactive/forms/fields/field_values.h"

namespace Vidudi {
namespace {

using DEDIRO::TDualString;
using DRV_FONT::characterLength;

// Packed with red in the lowest byte, as deviceColor reads it: red 0x99, green 0xC1, blue 0xDA, a
// light blue.
constexpr uint32_t kSelectionColor = 0xDAC199;
constexpr double kLeastMargin = 2;

// A limit of 0 or less means that there is none.
void cutText(TDualString& text, int32_t characters) {
  if (characters <= 0 || text.length() <= static_cast<size_t>(characters)) return;
  if (!text.isUnicode())
    return text.TakeAnsi(text.ansi().substr(0, static_cast<size_t>(characters)), text.isRaw());
  const std::u16string_view units = text.unicode();
  size_t end = 0;
  // Counts characters, not units, so that a surrogate pair is never split. With a limit of 2, a
  // letter, a pair and another letter are cut after 3 units.
  for (; characters > 0 && end < units.size(); --characters) end += characterLength(units.substr(end));
  text.TakeUnicode(std::u16string(units.substr(0, end)));
}

// What follows a line end would lie below the field.
std::u16string inOneLine(std::u16string text) {
  std::ranges::replace_if(
      text, [](char16_t unit) { return unit == u'\r' || unit == u'\n'; }, u' ');
  return text;
}

void drawComb(WidgetCanvas& canvas, const FieldFont& font, int32_t cells, int32_t align,
              std::u16string_view text) {
  const double cell = canvas.Size().width / cells;
  const double y = (canvas.Size().height - font.shown->GetAscent(font.size)) / 2;
  // An amount ends in the last cell.
  const auto characters = static_cast<int64_t>(DRV_FONT::Utf16ToUtf32(text).size());
  // With 5 cells, a right-aligned "123" starts in cell 2, counted from 0. Text with more
  // characters than cells starts in the first one and loses its end.
  const int64_t first = align == taRight ? std::max<int64_t>(cells - characters, 0) : 0;
  for (int64_t i = first; i < cells && !text.empty(); ++i) {
    const std::u16string_view character = text.substr(0, characterLength(text));
    canvas.WriteText(i * cell + (cell - canvas.TextWidth(character)) / 2, y, character);
    text.remove_prefix(character.size());
  }
}

void drawTextValue(WidgetCanvas& canvas, const CPDFField& widget, const FieldFont& font,
                   std::u16string_view text) {
  const bool isMultiline = flagsInEffect(widget) & ffMultiline;
  canvas.SetText(*font.shown, font.size, isMultiline ? font.lineHeight : 0);
  if (const int32_t cells = combCells(widget); cells > 0)
    return drawComb(canvas, font, cells, widget.textAlign, text);

  const auto [width, height] = canvas.Size();
  const double left = std::max(2.0 * widget.border.width, kLeastMargin);
  TextBlock block{.left = left, .width = width - left - 3, .align = font.align};
  if (isMultiline) {
    block.top = height - (widget.borderColor == NO_COLOR ? kLeastMargin : widget.border.width + 1);
  } else {
    block.top = (font.size + height - font.shown->GetDescent(font.size)) / 2;
    // Left-aligned text stays on one line and is clipped at the right. For the other alignments
    // the true width is kept, since the text is placed by it.
    if (font.align == taLeft) block.width = kNeverWraps;
  }
  canvas.WriteBlock(block, text);
}

void drawComboValue(WidgetCanvas& canvas, const CPDFField& widget, const FieldFont& font,
                    std::u16string_view text) {
  const double left = std::max<double>(widget.border.width, kLeastMargin);
  const double room = canvas.Size().width - left - widget.border.width;
  double size = font.size;
  canvas.SetText(*font.shown, size);
  // Shrinks the font in proportion until the value fits: 100 units of text in a room of 80 take
  // size 12 to 9.6. A room of 0 or less would give no usable size, so the size then stays.
  if (const double width = canvas.TextWidth(text); width > room && room > 0) {
    size *= room / width;
    canvas.SetText(*font.shown, size);
  }
  canvas.WriteText(left, (canvas.Size().height - size) / 2 - font.shown->GetDescent(size), text);
}

// The list scrolls until its first selected line shows; without a selection or a position, to its end.
int64_t firstVisibleLine(const CPDFField& list, int64_t lines) {
  // The list must not be empty, or the clamp below would have its bounds reversed.
  // drawVariableText sees to it: shownText ends each entry with a line feed, so no text means no
  // entries.
  const int64_t last = std::ssize(list.data.choiceValues) - 1;
  const int64_t top = std::clamp<int64_t>(list.data.topIndex, 0, last);
  const TChoiceValue* selected = firstSelected(list);
  if (!selected && top > 0) return top;
  const int64_t wanted = selected ? selected - list.data.choiceValues.data() : last;
  // Moves the top no further than needed. With 5 visible lines and entry 9 selected, a top of 0
  // becomes 5, and a top of 7 stays.
  return std::clamp(top, wanted - lines + 1, wanted);
}

void drawListLines(WidgetCanvas& canvas, const CPDFField& widget, const FieldFont& font) {
  const auto [width, height] = canvas.Size();
  const CPDFField& list = ownerOf(widget);
  const double border = widget.border.width;
  const double step = font.lineHeight > 0 ? font.lineHeight : font.size;
  // Bounded before the cast, because a quotient too large for the integer would be undefined. At
  // least one line is needed for the range in firstVisibleLine.
  const auto lines = static_cast<int64_t>(std::fmax(std::fmin(height / step, INT32_MAX), 1));
  const auto first = list.data.choiceValues.begin() + firstVisibleLine(list, lines);
  // One more line than fits is drawn, so that the last one can show in part; the clip cuts the
  // rest.
  const auto end = first + std::min(lines + 1, list.data.choiceValues.end() - first);

  double y = height - font.size + font.shown->GetDescent(font.size);
  for (auto line = first; line != end; ++line, y -= step) {
    if (line->selected) canvas.Fill({border, y, width - border, y + step}, kSelectionColor);
  }
  // Has to follow the bars: Fill leaves its own colour in the graphics state, and this puts the
  // text colour back.
  canvas.SetText(*font.shown, font.size);
  y = height - font.size - border;
  for (auto line = first; line != end; ++line, y -= step) {
    canvas.WriteText(std::max(border, kLeastMargin), y, inOneLine(line->value.toUnicode()));
  }
}

}  // namespace

void settleValue(CPDFField& widget) {
  CPDFField& owner = ownerOf(widget);
  if (widget.fieldType != ftText) {
    if (flagsInEffect(widget) & ffSorted) SortItems(owner);
    return;
  }
  // A multiline field cannot be a comb. The flag is cleared in both places, as either may hold it.
  if (flagsInEffect(widget) & ffMultiline) {
    widget.data.fieldFlags &= ~ffComb;
    owner.data.fieldFlags &= ~ffComb;
  }
  cutText(widget.data.value.empty() ? owner.data.value : widget.data.value, maxLengthInEffect(widget));
}

std::u16string shownText(const CPDFField& widget, WithoutValue fallback) {
  const CPDFField& owner = ownerOf(widget);
  std::u16string text;
  // Browsers would take stars in the place of a password for what has been typed.
  if (widget.fieldType == ftText && (flagsInEffect(widget) & ffPassword)) return text;
  if (widget.fieldType == ftListBox) {
    for (const TChoiceValue& line : owner.data.choiceValues) text += line.value.toUnicode() + u'\n';
    return text;
  }
  const TChoiceValue* selected = firstSelected(owner);
  // A selected entry takes precedence over the stored value.
  text = (selected ? selected->value : textInEffect(widget, &TFieldData::value)).toUnicode();
  if (widget.fieldType != ftText) return inOneLine(text);
  if (text.empty() && fallback == WithoutValue::DefaultValue && !hidesDefault(widget))
    text = textInEffect(widget, &TFieldData::defValue).toUnicode();
  if (!(flagsInEffect(widget) & ffMultiline)) text = inOneLine(text);
  return text;
}

std::u16string drawnText(Context& context, const CPDFField& widget, WithoutValue fallback) {
  std::u16string text = shownText(widget, fallback);
  // A list box draws the lines that it has room for. Its font is to have the characters of all.
  if (widget.fieldType != ftListBox)
    cutUnseenText(context, uprightSize(widget.rect, widget.rotate), widget.fontSize, text);
  return text;
}

void drawVariableText(WidgetCanvas& canvas, const CPDFField& widget, const FieldFont& font,
                      std::u16string_view text) {
  // The frame is written while the argument is evaluated, so it lies before the clip and outside
  // the marked part. An empty text still opens that part, and Finish closes it.
  canvas.BeginContent(DrawFieldFrame(canvas.Operators(), widget, canvas.Size(), Press::Up));
  if (text.empty()) return;
  switch (widget.fieldType) {
    case ftComboBox:
      return drawComboValue(canvas, widget, font, text);
    case ftListBox:
      return drawListLines(canvas, widget, font);
    default:
      return drawTextValue(canvas, widget, font, text);
  }
}

}  // namespace Vidudi
