/*
 * Sets up the stream for one widget, writes text and fills into it and closes what was opened. A
 * constructor either creates a template or saves the state of a page and moves its origin to the
 * widget. BeginContent then opens the clip, SetText chooses the font that the measuring and
 * writing methods rely on, and Finish closes the levels noted in the flags. BeginContent and
 * Finish are meant to run once per canvas.
 */
#include "interactive/forms/appearance/widget_canvas.h"

#include <algorithm>

#include "content/fonts/form_fonts.h"
#include "content/text/own_direction.h"
#include "content/writer/operators.h"
#include "interactive/forms/appearance/field_font.h"

namespace Vidudi {
namespace {

CPDFPage& BeginFieldAP(Context& context, const CPDFField& widget, BoxSize size) {
  constexpr uint32_t kGrowBy = 256;
  auto& appearance = context.doc.Create<CPDFPage>(kGrowBy, DEDIRO::ResourceKind::Template);
  appearance.mediaBox = {0, 0, size.width, size.height};
  if (widget.rotate != 0) appearance.SetRotationMatrix(widget.rotate, size.width, size.height);
  appearance.SetInUse();
  return appearance;
}

void writeRectangle(DEDIRO::CStream& out, const Box& box, std::string_view operation) {
  writeOperator(out, kPointDecimals, operation, box[0], box[1], box[2] - box[0], box[3] - box[1]);
}

}  // namespace

TColorValue deviceColor(uint32_t packed, int32_t space) {
  TColorValue color;
  if (packed == NO_COLOR) return color;
  color.kind = space == esDeviceRGB || space == esDeviceCMYK ? space : esDeviceGray;
  color.count = space == esDeviceRGB ? 3 : space == esDeviceCMYK ? 4 : 1;
  // RGB is packed with red in the lowest byte, CMYK with cyan in the highest: 0x10203040 gives
  // 0x10, 0x20, 0x30, 0x40. Gray takes the lowest byte.
  for (uint32_t i = 0; i < color.count; ++i) {
    color.components[i] = static_cast<uint8_t>(packed >> (space == esDeviceCMYK ? 24 - 8 * i : 8 * i));
  }
  return color;
}

// Members are initialised in the order of their declaration, so size_ has to stay before page_,
// and page_ and state_ before writer_.
WidgetCanvas::WidgetCanvas(Context& context, const CPDFField& widget)
    : context_(context),
      widget_(widget),
      size_(uprightSize(widget.rect, widget.rotate)),
      page_(BeginFieldAP(context, widget, size_)),
      isAppearance_(true) {}

WidgetCanvas::WidgetCanvas(Context& context, const CPDFField& widget, CPDFPage& page)
    : context_(context),
      widget_(widget),
      size_(uprightSize(widget.rect, widget.rotate)),
      page_(page),
      isAppearance_(false) {
  // This opens a level on the page itself, for which Finish writes the last Q.
  writeSaveAndMatrix(page.content, RotateAPRect(widget.rect, widget.rotate));
  writeRectangle(page.content, {0, 0, size_.width, size_.height},
                 "re W n\n");  // as the box of a template does
}

void WidgetCanvas::BeginContent(const Box& clip) {
  DEDIRO::CStream& out = Operators();
  const int32_t type = widget_.fieldType;
  isMarked_ = isAppearance_ && (type == ftText || type == ftComboBox || type == ftListBox);
  isClipped_ = true;
  out.Write(isMarked_ ? "/Tx BMC\nq\n" : "q\n");
  writeRectangle(out, clip, "re W n\n");
}

void WidgetCanvas::Fill(const Box& box, uint32_t rgb) {
  state_.fillColor = deviceColor(rgb, esDeviceRGB);
  writer_.Rectangle(box[0], box[1], box[2] - box[0], box[3] - box[1]);
  writer_.PaintPath(fmFill);
}

// Has to be called before text is measured or written, as those methods dereference the font, and
// again after Fill, which changes the colour.
void WidgetCanvas::SetText(DRV_FONT::IFont& font, double size, double leading) {
  state_.font = &font;
  state_.fontSize = size;
  state_.leading = static_cast<float>(leading);
  state_.spacing = spacingOf(widget_);
  state_.fillColor = deviceColor(widget_.textColor, widget_.textColorSpace);
}

double WidgetCanvas::TextWidth(std::u16string_view text) const {
  return measureLine(context_, *state_.font, text, state_.fontSize, state_.spacing);
}

void WidgetCanvas::WriteText(double x, double y, std::u16string_view text) {
  const OwnDirection direction(context_, text);
  if (fallbackFontsFor(context_, *state_.font, text).empty()) {
    writer_.WriteTextRun(x, y, text, context_.settings.bidiMode);
    return;
  }
  // Only a block of text can change its font on the way.
  const double firstLine = std::max<double>(state_.fontSize, state_.leading);
  WriteBlock({.left = x, .top = y + firstLine, .width = kNeverWraps}, text);
}

void WidgetCanvas::WriteBlock(const TextBlock& block, std::u16string_view text) {
  const OwnDirection direction(context_, text);
  writeTextBlock(context_, writer_, state_, block, text);
}

CPDFPage& WidgetCanvas::Finish() {
  DEDIRO::CStream& out = Operators();
  // Closes in the reverse order of opening: the clip lies inside the marked content, and both lie
  // inside the level of the page.
  if (isClipped_) out.Write("Q\n");
  if (isMarked_) out.Write("EMC\n");
  if (!isAppearance_) out.Write("Q\n");
  if (DRV_FONT::IFont* font = state_.font; font && font->GetNewMissingGlyphs() > 0) {
    context_.Warn(kGlyphsMissing, font->GetBaseFont(), font->GetMissingGlyphs());
  }
  DEDIRO::throwIfFailed(writer_.GetError());
  // Readers divide by the sides of an appearance, and fail at what is drawn in one without an area.
  if (isAppearance_ && std::min(size_.width, size_.height) < kSmallestOperand) out.Truncate(0);
  return page_;
}

}  // namespace Vidudi
