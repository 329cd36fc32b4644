/*
 * Creates the comment annotations. Each creator checks its input, begins the annotation, fills it
 * from the comment and the current settings, and ends with finishAnnot for the handle. Notes,
 * stamps and text marks also get a pop-up directly after beginAnnot; nothing may be added between
 * the two, since callers count on its handle being the next. Free text is only flagged here and
 * drawn later from the stored properties.
 */
#include "interactive/annotations/markup.h"

#include <memory>
#include <utility>
#include <vector>

#include "content/formatted/formatted_text.h"
#include "content/numbers.h"
#include "interactive/annotations/appearances.h"
#include "interactive/checks.h"
#include "interactive/forms/fields/field_create.h"
#include "interactive/widget_geometry.h"
#include "objects/annotation/annotation_markup.h"
#include "objects/annotation/kinds.h"

namespace Vidudi {
namespace {

constexpr BoxSize kNoteIcon = {24, 24};
constexpr BoxSize kPopupWindow = {180, 120};
constexpr BoxSize kFileIcons[] = {{20, 20}, {13, 22}, {14, 20}, {28, 20}};  // by fai constant

AnnotPlace resized(const AnnotPlace& place, BoxSize size) {
  return {place.x, place.y, size.width, size.height};
}

void requireRGBPage(Context& context) {
  pageForAnnot(context);
  require(fillsWithRGB(context), kOnlyRGBColors);
}

void setComment(CPDFAnnotation& annotation, Comment comment) {
  annotation.author = std::move(comment.author);
  annotation.subject = std::move(comment.subject);
  annotation.contents = std::move(comment.text);
}

CPDFPopupAnnot& addPopup(Context& context, CPDFAnnotation& parent, const AnnotPlace& place) {
  // Calculated before the pop-up is added, so a rectangle that is refused leaves no pop-up in the
  // list.
  const Box rect = CalcAnnotRect(context, place);
  auto& popup = context.doc.annotations->AddAnnot<CPDFPopupAnnot>();
  popup.ClearInUse();
  popup.page = parent.page;
  popup.rect = rect;
  // Parent and pop-up point to each other without owning; the list of annotations holds both.
  popup.parent = &parent;
  parent.popup = &popup;
  return popup;
}

// The first edge is the top of the text.
std::vector<float> quadPointsOf(const Box& rect, int32_t rotation) {
  // For a rectangle of 10, 20, 110, 40 without rotation, the result is 10, 40, 110, 40, 10, 20,
  // 110, 20: first the upper edge, then the lower. At 90 it begins with 10, 20, 10, 40, the left
  // edge, which is then the top of the text.
  const float x1 = checkedFloat(rect[0]), y1 = checkedFloat(rect[1]);
  const float x2 = checkedFloat(rect[2]), y2 = checkedFloat(rect[3]);
  if (rotation == 90 || rotation == -270) return {x1, y1, x1, y2, x2, y1, x2, y2};
  if (rotation == 270 || rotation == -90) return {x2, y2, x2, y1, x1, y2, x1, y1};
  return {x1, y2, x2, y2, x1, y1, x2, y1};
}

}  // namespace

int32_t createNote(Context& context, const AnnotPlace& place, Comment comment, int32_t icon, bool open) {
  auto& note = beginAnnot<CPDFTextAnnot>(context, resized(place, kNoteIcon));
  // The pop-up takes the full place that the caller gave, while the note itself got the size of
  // the icon at the same corner.
  addPopup(context, note, place).open = open;
  setComment(note, std::move(comment));
  note.color = context.doc.annotations->iconColor;
  note.icon = icon;
  return finishAnnot(context, note);
}

int32_t createStamp(Context& context, const AnnotPlace& place, Comment comment, int32_t stampType) {
  requireRGBPage(context);
  auto& stamp = beginAnnot<CPDFStampAnnot>(context, place);
  addPopup(context, stamp, resized(place, kPopupWindow));
  setComment(stamp, std::move(comment));
  stamp.stampType = stampType;
  stamp.color = context.settings.forms->backColor;
  stamp.backColor = strokeColorAsRGB(context);
  return finishAnnot(context, stamp);
}

int32_t createFreeText(Context& context, const AnnotPlace& place, Comment comment, int32_t align) {
  require(!comment.text.empty(), kEmptyText);
  require(place.width > 1 && place.height > 1, kFieldTooSmall);
  requireRGBPage(context);
  auto& text = beginAnnot<CPDFFreeTextAnnot>(context, place);
  setComment(text, std::move(comment));
  text.border.SetDashPattern(context.doc.gState.dash);
  text.Background() = context.settings.forms->backColor;
  text.FrameColor() = strokeColorAsRGB(context);
  // One stroke colour serves frame and text. If it is NO_COLOR there is no frame, but textColorOf
  // still turns it into 0 for the text.
  text.textColor = text.FrameColor();
  // The font may be null; a substitute is then chosen when the text is drawn.
  text.font = context.doc.gState.font;
  text.fontStyle = context.doc.gState.fontStyle;
  text.align = align & kAlignmentBits;
  text.needsAppearance = true;
  return finishAnnot(context, text);
}

int32_t createTextMark(Context& context, const AnnotPlace& place, Comment comment, int32_t type,
                       uint32_t color) {
  requireRGBPage(context);
  require(kindOf(type).textMark != TextMark::None, kUnknownConstant);
  auto& mark = beginAnnot<CPDFHighlightAnnot>(context, place, type);
  addPopup(context, mark, resized(place, kPopupWindow));
  setComment(mark, std::move(comment));
  mark.border.width = 0;
  mark.color = color;
  // Taken from the rectangle that the annotation got, not from the caller's place, and with the
  // rotation of its page.
  mark.quadPoints = quadPointsOf(mark.rect, mark.page->rotate);
  HighlightAnnotQuads(context, mark);
  return finishAnnot(context, mark);
}

int32_t createFileAnnot(Context& context, DEDIRO::Point corner, Comment comment, int32_t icon,
                        const char* path, Compression compression) {
  pageForAnnot(context);
  // The file is read before the annotation is begun, so one that cannot be read adds nothing to
  // the page.
  std::unique_ptr<CPDFFileSpec> file = embedFile(readFileToEmbed(path), compression);
  // The icon is the index into kFileIcons below, so any value out of range has to be replaced
  // first.
  if (icon < faiGraph || icon > faiTag) icon = faiPaperClip;
  if (comment.text.empty()) comment.text = file->unicodeFileName;
  auto& annotation =
      beginAnnot<CPDFFileAttachAnnot>(context, resized({corner.x, corner.y}, kFileIcons[icon]));
  setComment(annotation, std::move(comment));
  annotation.border = {};
  annotation.color = context.doc.annotations->iconColor;
  annotation.icon = icon;
  // Ownership passes to the annotation here; the file name had to be read from the object before
  // this.
  annotation.fileSpec = std::move(file);
  return finishAnnot(context, annotation);
}

}  // namespace Vidudi
