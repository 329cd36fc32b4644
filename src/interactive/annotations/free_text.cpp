/*
 * Draws free-text annotations from their stored properties and writes the default appearance
 * string beside the picture. The flag needsAppearance drives the work: CreateFreeTextAP does
 * nothing while it is clear, and clears it once the picture is in place. The frame is settled
 * first, because both the string and the drawing read its width; opacity, frame and text then go
 * into a new template in that order. leaveAppearanceToCaller writes the string alone and clears
 * the flag, so a later pass does not draw over the caller's picture.
 */
#include "interactive/annotations/free_text.h"

#include <algorithm>
#include <string>

#include "content/canvas.h"
#include "content/draw/graphics_state.h"
#include "content/fonts/form_fonts.h"
#include "content/formatted/formatted_text.h"
#include "content/text/own_direction.h"
#include "document/state/annotations.h"
#include "foundation/syntax/format.h"
#include "interactive/annotations/appearances.h"
#include "interactive/clipped_text.h"
#include "objects/color/color_operator.h"

namespace Vidudi {
namespace {

using DRV_FONT::IFont;

double fontSizeOf(const CPDFFreeTextAnnot& annotation) {
  constexpr double kLargestAutomaticSize = 12;
  if (annotation.fontSize > 0) return annotation.fontSize;
  // Without a size of its own, the text gets 0.8 of the upright height, but at most 12: a box 10
  // high gives 8, one 20 high gives 12 and not 16.
  return std::min(0.8 * uprightSizeOf(annotation).height, kLargestAutomaticSize);
}

IFont& fontOf(Context& context, const CPDFFreeTextAnnot& annotation) {
  IFont* font = annotation.font;
  // No font, a CID font and an imported font all lead to the default font of the form.
  return font && !font->IsCIDFont() && !font->IsImported() ? *font : defaultFormFont(context);
}

uint32_t textColorOf(const CPDFFreeTextAnnot& annotation) {
  return annotation.textColor == NO_COLOR ? 0 : annotation.textColor;
}

// Nothing stated is a frame of 1 point for a viewer that draws the text itself. With a picture there may be
// none, and a change must not bring one.
void settleFrame(CPDFFreeTextAnnot& annotation) {
  if (!annotation.border.isStated && annotation.appearance) annotation.border.width = 0;
  // Without this mark, a second pass would find the picture that the first one made and set the
  // 1-point frame to 0.
  annotation.border.isStated = true;
}

// Viewers take its colour for the border, if there is one, and its font from those of the form.
void setDefaultAppearance(Context& context, CPDFFreeTextAnnot& annotation) {
  const IFont& own = fontOf(context, annotation);
  // A form font is matched only to a font in cpPDFDocEnc; otherwise, or when none is similar, the
  // default serves.
  IFont* similar = own.GetCodePage() == cpPDFDocEnc ? formFontLike(context, own) : nullptr;
  IFont& font = similar ? *similar : defaultFormFont(context);
  const bool hasFrame = annotation.FrameColor() != NO_COLOR && annotation.border.width > 0;
  const uint32_t color = hasFrame ? annotation.FrameColor() : textColorOf(annotation);
  char size[32];
  DEDIRO::RealToStr(size, fontSizeOf(annotation), 1);
  annotation.defaultAppearance =
      ColorOperator(color, esDeviceRGB, Paint::Fill) + " " + font.UseResName() + " " + size + " Tf";
  annotation.namedFont = &font;
}

void drawText(Context& context, const CPDFFreeTextAnnot& annotation) {
  std::u16string text = annotation.contents.toUnicode();
  const auto [width, height] = uprightSizeOf(annotation);
  const double border = annotation.border.width;
  // The column lies between the borders: with a border of 3, a width of 6 leaves nothing to write
  // in.
  if (text.empty() || width <= 2 * border || height <= 0) return;
  // The cut comes before the choice of font, so that only the remaining text has a say in it.
  cutUnseenText(context, {width, height}, fontSizeOf(annotation), text);
  IFont& font = fontForText(context, fontOf(context, annotation), text);
  TGraphicState& state = context.doc.gState;
  state.font = &font;
  state.fontSize = fontSizeOf(annotation);
  state.fontStyle = annotation.fontStyle;
  DEDIRO::throwIfFailed(setFillColor(context, textColorOf(annotation)));
  CContentWriter& writer = openWriter(context);
  const OwnDirection direction(context, text);
  writeTextBlock(
      context, writer, state,
      {.left = border, .top = height - border, .width = width - 2 * border, .align = annotation.align}, text);
  writer.Flush();
  if (font.GetNewMissingGlyphs() > 0)
    context.Warn(kGlyphsMissing, font.GetBaseFont(), font.GetMissingGlyphs());
}

}  // namespace

void CreateFreeTextAP(Context& context, CPDFFreeTextAnnot& annotation) {
  if (!annotation.needsAppearance) return;
  settleFrame(annotation);
  setDefaultAppearance(context, annotation);
  // Never into the old template: an imported one may be that of other annotations too.
  CPDFPage& appearance = newAppearance(context, annotation);
  const DrawingScope canvas(context, appearance);
  useOpacityOf(context, annotation);
  drawAnnotFrame(context, annotation);
  drawText(context, annotation);
  // Attached only after the drawing: if that throws, the annotation keeps its former appearance
  // and the flag, and a later pass tries again.
  annotation.appearance = &appearance;
  annotation.needsAppearance = false;
}

void createFreeTextAppearances(Context& context) {
  for (const auto& annotation : context.doc.annotations->annots) {
    auto* text = dynamic_cast<CPDFFreeTextAnnot*>(annotation.get());
    if (text && text->IsInUse()) CreateFreeTextAP(context, *text);
  }
}

void leaveAppearanceToCaller(Context& context, CPDFFreeTextAnnot& annotation) {
  if (annotation.needsAppearance) setDefaultAppearance(context, annotation);
  annotation.needsAppearance = false;
}

}  // namespace Vidudi
