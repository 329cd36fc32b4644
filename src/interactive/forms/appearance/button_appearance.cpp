/*
 * Draws the pictures of push buttons and check boxes, one template for each state, and hangs them
 * into the stateAppearances of the widget. Each drawing starts with a WidgetCanvas, puts the frame
 * first and the content inside it, and ends with Finish, which yields the template. The Create
 * functions fill in what is lacking, whereas addButtonImage makes one state at once from an image
 * file. Push buttons get their default appearance while the caption is drawn, check boxes after
 * their four pictures are made.
 */
#include "interactive/forms/appearance/button_appearance.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "content/canvas.h"
#include "content/fonts/form_fonts.h"
#include "content/image/insert.h"
#include "images/image.h"
#include "interactive/clipped_text.h"
#include "interactive/forms/appearance/field_font.h"

namespace Vidudi {
namespace {

using DEDIRO::throwIfFailed;

// This mark is drawn by drawCross with lines of its own; the other marks are characters of the
// mark font.
constexpr char kDrawnCross = '8';
constexpr char kCircle = 'l';
constexpr int32_t kCaptionOverIcon = 6;

bool hasPictures(const CPDFField& widget) {
  return std::ranges::any_of(widget.stateAppearances,
                             [](const TStateAppearance& state) { return state.on || state.off; });
}

// Icon and caption sink to the lower right while the button is pressed.
double shiftOf(Press press) { return press == Press::Down ? 1 : 0; }

// Without a border the inset is 2. A border of 1 also gives 2, or 4 with bevels, and a beveled
// border of 3 gives 12.
double iconInset(const CPDFField& button) {
  const double inset = button.border.width > 0 ? 2.0 * button.border.width : 2;
  return button.border.HasBevels() ? 2 * inset : inset;
}

// An icon of AddButtonImage has the shape of the button; an imported one keeps its own.
void drawIcon(WidgetCanvas& canvas, const CPDFField& button, Press press, CPDFPage& icon) {
  const auto [width, height] = canvas.Size();
  const double inset = iconInset(button);
  const BoxSize shape = uprightSize(mappedBox(icon.mediaBox, icon.matrix), 0);
  // The icon is fitted into the whole button and then shrunk by the share of the height that the
  // insets leave. A 50 x 10 icon in a 100 x 20 button with inset 2 gets 2 * 16 / 20 = 1.6, so it
  // is drawn 80 x 16.
  const double scale = std::min(width / shape.width, height / shape.height) * (height - 2 * inset) / height;
  // An icon without extent gives infinity or NaN, and insets that use up the height give zero or
  // less. The negated test catches NaN as well.
  if (!(scale > 0 && std::isfinite(scale))) return;
  const double left = (width - scale * shape.width) / 2 + shiftOf(press);
  // The y axis points up, so the shift is subtracted here but added to the left edge.
  const double bottom = (height - scale * shape.height) / 2 - shiftOf(press);
  const Box place = {left, bottom, left + scale * shape.width, bottom + scale * shape.height};
  canvas.Writer().PlaceTemplateOnPage(CalcAPMatrix(place, icon.mediaBox, icon.matrix), icon);
}

void DrawButtonCaption(WidgetCanvas& canvas, CPDFField& button, Press press, std::u16string caption) {
  cutUnseenText(canvas.GetContext(), canvas.Size(), button.fontSize, caption);
  const auto [width, height] = canvas.Size();
  const FieldFont font = PrepareFieldFont(canvas.GetContext(), button, canvas.Size(), caption);
  // The default appearance is needed without a caption too. Nothing was fitted then, so the
  // button's own size goes in, where 0 stays automatic.
  setDefaultAppearance(button, *font.named, caption.empty() ? button.fontSize : font.size);
  if (caption.empty()) return;
  const double inset = (button.border.HasBevels() ? 2.0 : 1.0) * button.border.width;
  canvas.SetText(*font.shown, font.size);
  canvas.WriteBlock({.left = inset + shiftOf(press),
                     .top = (height + font.size - font.shown->GetDescent(font.size)) / 2 - shiftOf(press),
                     .width = width - 2 * inset,
                     .align = font.align},
                    caption);
}

CPDFPage& DrawButtonAP(Context& context, CPDFField& button, Press press, CPDFPage* icon,
                       const DEDIRO::TDualString& caption) {
  WidgetCanvas canvas(context, button);
  drawButton(canvas, button, press, icon, caption);
  return canvas.Finish();
}

bool isRound(const CPDFField& box) {
  // The flag may be missing on the widget itself, so the type of its parent counts as well.
  const bool isRadio = (box.data.fieldFlags & ffRadio) || (box.parent && box.parent->fieldType == ftRadioBtn);
  return isRadio && box.checkBoxChar == kCircle;
}

// A pressed mark is smaller still.
double markSize(const DRV_FONT::IFont& font, const CPDFField& box, BoxSize size, Press press) {
  const double fixed = fixedFontSize(box, size);
  const double factor = markFactor(box.checkBoxChar);
  const double side = std::min(size.width, size.height);
  // The automatic size is reckoned for a square of the shorter side. A box 10 wide and 40 high
  // thus gets the mark for a height of 10, which does not run over the sides.
  const double upright = (fixed > 0 ? fixed : automaticFontSize(font, box, {side, side})) * factor;
  // The factor applies a second time: 0.65 becomes 0.4225 of the full size. A mark with factor 1
  // stays as large as before.
  return press == Press::Down ? upright * factor : upright;
}

CPDFPage& DrawCheckBoxAP(Context& context, const CPDFField& box, Press press, Mark mark) {
  WidgetCanvas canvas(context, box);
  drawCheckBox(canvas, box, press, mark);
  return canvas.Finish();
}

}  // namespace

CPDFPage& PlaceButtonImage(Context& context, BoxSize size, const char* path) {
  DEDIRO::CStream file;
  if (!file.Open(path, "rb")) throw DEDIRO::CDrvException(kCannotOpenFile);
  DEDIRO::ImageFormatInfo image;
  throwIfFailed(DEDIRO::ReadImageFormat(file, 1, image));
  // The smaller ratio keeps the whole image visible. An image of 200 x 100 in a button of 50 x 50
  // is scaled by 0.25 to 50 x 25 and gets 12.5 free above and below.
  const double scale = std::min(size.width / image.width, size.height / image.height);
  const double width = image.width * scale;
  const double height = image.height * scale;
  // Made only after the image format has been read, so a file that cannot be read leaves no empty
  // template behind.
  CPDFPage& icon = newTemplate(context, {0, 0, size.width, size.height});
  // The insertion below is told only the context, not the page; this scope is what directs it into
  // the template.
  const DrawingScope scope(context, icon);
  throwIfFailed(
      insertImageEx(context, (size.width - width) / 2, (size.height - height) / 2, width, height, path, 1));
  return icon;
}

void drawButton(WidgetCanvas& canvas, CPDFField& button, Press press, CPDFPage* icon,
                const DEDIRO::TDualString& caption) {
  // The frame returns the box that is left for the content. The icon comes before the caption, so
  // the caption lies on top where they overlap.
  canvas.BeginContent(DrawButtonFrame(canvas.Operators(), button, canvas.Size(), press));
  if (icon) drawIcon(canvas, button, press, *icon);
  DrawButtonCaption(canvas, button, press, caption.toUnicode());
}

void drawCheckBox(WidgetCanvas& canvas, const CPDFField& box, Press press, Mark mark) {
  const BoxSize size = canvas.Size();
  const auto drawFrame = isRound(box) ? DrawRoundFieldFrame : DrawFieldFrame;
  const Box inside = drawFrame(canvas.Operators(), box, size, press);
  // Without a mark the frame is the whole picture, and no content is begun.
  if (mark == Mark::Off) return;
  canvas.BeginContent(inside);
  if (box.checkBoxChar == kDrawnCross) return drawCross(canvas.Operators(), box, size);
  DRV_FONT::IFont& font = checkMarkFont(canvas.GetContext());
  const double fontSize = markSize(font, box, size, press);
  const std::string_view text(&box.checkBoxChar, 1);
  canvas.SetText(font, fontSize);
  // Centred by the width of the character and by the height of capitals, as the position is that
  // of the baseline.
  canvas.Writer().WriteTextRun((size.width - font.GetTextWidth(text, fontSize, {})) / 2,
                               (size.height - font.GetCapHeight(fontSize)) / 2, text);
}

void CreateButtonAP(Context& context, CPDFButton& button) {
  TStateAppearance& normal = button.stateAppearances[bsUp];
  if (normal.on || normal.off) return;
  // With pictures of its other states alone, the button would not show until the mouse found it.
  const bool hasOtherStates = hasPictures(button);
  // hasOtherStates must be taken before this assignment, because from here on hasPictures is true
  // for the button.
  normal.on = &DrawButtonAP(context, button, Press::Up, button.upImage, button.caption);
  // The pressed picture is made only for highlight modes beyond hmInvert, and only when the button
  // came without any picture.
  if (hasOtherStates || button.highlightMode <= hmInvert) return;
  button.stateAppearances[bsDown].off =
      &DrawButtonAP(context, button, Press::Down, button.upImage, button.caption);
}

void CreateCheckBoxAP(Context& context, CPDFField& box) {
  if (hasPictures(box)) return;
  for (const Press press : {Press::Up, Press::Down}) {
    box.stateAppearances[press == Press::Up ? bsUp : bsDown] = {
        .on = &DrawCheckBoxAP(context, box, press, Mark::On),
        .off = &DrawCheckBoxAP(context, box, press, Mark::Off)};
  }
  box.font = &checkMarkFont(context);
  const BoxSize size = uprightSize(box.rect, box.rotate);
  // The size from which the mark is made, so that it is the same when the file is imported and changed.
  setDefaultAppearance(box, *box.font, fixedFontSize(box, size));
}

void TurnButtonPictures(Context& context, CPDFField& button, const Box& oldRect, int32_t oldAngle) {
  // Leads from the page back into the upright space of the widget as it was before the turn.
  const DEDIRO::Matrix upright = RotateAPRect(oldRect, oldAngle).inverse();
  const auto turn = [&](CPDFPage*& picture) {
    if (!picture) return;
    // The canvas takes its shape from the button, which must therefore have its new rectangle and
    // angle already; the old ones come as parameters.
    WidgetCanvas canvas(context, button);
    const DEDIRO::Matrix onPage = CalcAPMatrix(oldRect, picture->mediaBox, picture->matrix);
    // The old picture is first laid into the old rectangle on the page and then turned upright. It
    // is placed inside the new template and is itself left unchanged.
    canvas.Writer().PlaceTemplateOnPage(onPage * upright, *picture);
    picture = &canvas.Finish();
  };
  for (TStateAppearance& state : button.stateAppearances) {
    turn(state.on);
    turn(state.off);
  }
}

int32_t checkButtonForImage(const Context& context, const CPDFField& field, int32_t state) {
  // Comes first, since addButtonImage relies on it for its cast.
  if (!dynamic_cast<const CPDFButton*>(&field)) return kWrongFieldType;
  if (context.doc.gState.fillColor.kind > esDeviceGray) return kInvalidColorSpace;
  const BoxSize size = uprightSize(field.rect, field.rotate);
  // The shorter side must exceed both insets together. With a beveled border of 1 the inset is 4,
  // so a side of 8 is refused. The negated test refuses NaN too.
  if (!(std::min(size.width, size.height) > 2 * iconInset(field))) return kFieldTooSmall;
  return state >= bsUp && state <= bsRollOver ? 0 : kUnknownConstant;
}

int32_t addButtonImage(Context& context, CPDFField& field, int32_t state, std::string_view caption,
                       const char* path) {
  struct Members {
    CPDFPage* CPDFButton::*icon;
    DEDIRO::TDualString CPDFButton::*caption;
  };
  // Indexed by the state, so the rows must stay in the order bsUp, bsDown, bsRollOver.
  static constexpr Members kByState[] = {{&CPDFButton::upImage, &CPDFButton::caption},
                                         {&CPDFButton::downImage, &CPDFButton::downCaption},
                                         {&CPDFButton::rolloverImage, &CPDFButton::rolloverCaption}};
  // Also keeps the state within the bounds of the table and of stateAppearances, which are indexed
  // below without another check.
  if (const int32_t code = checkButtonForImage(context, field, state); code < 0) return code;
  auto& button = static_cast<CPDFButton&>(field);
  CPDFPage& icon = PlaceButtonImage(context, uprightSize(button.rect, button.rotate), path);
  const DEDIRO::TDualString text(caption);
  const Press press = state == bsDown ? Press::Down : Press::Up;
  button.stateAppearances[static_cast<size_t>(state)].on = &DrawButtonAP(context, button, press, &icon, text);
  // Icon and caption are stored only once the picture is made. If the image file cannot be opened,
  // both keep their old values.
  button.*kByState[state].icon = &icon;
  button.*kByState[state].caption = text;
  button.captionPos = kCaptionOverIcon;
  return 0;
}

}  // namespace Vidudi
