#include "interactive/annotations/properties.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "content/canvas.h"
#include "content/numbers.h"
#include "document/removal.h"
#include "document/state/annotations.h"
#include "document/state/structure.h"
#include "interactive/annotations/appearances.h"
#include "interactive/annotations/free_text.h"
#include "interactive/checks.h"
#include "objects/annotation/kinds.h"

namespace Vidudi {
namespace {

// Null for links and pop-ups, which are no comments of their own.
CPDFAnnotation* asComment(CPDFBaseAnnot& annotation) {
  return annotation.type == atPopUp ? nullptr : dynamic_cast<CPDFAnnotation*>(&annotation);
}

CPDFFreeTextAnnot* asFreeText(CPDFBaseAnnot& annotation) {
  return dynamic_cast<CPDFFreeTextAnnot*>(&annotation);
}

// After a change of what the annotation is drawn from. Free texts and marks over text are drawn here; the
// others lose their old picture, so that the viewer draws them.
void drawAnew(Context& context, CPDFBaseAnnot& annotation) {
  if (CPDFFreeTextAnnot* text = asFreeText(annotation)) {
    text->needsAppearance = true;
  } else if (auto* mark = dynamic_cast<CPDFHighlightAnnot*>(&annotation)) {
    HighlightAnnotQuads(context, *mark);
  } else {
    annotation.appearance = nullptr;
  }
}

// For all but the main colour, which more kinds show.
template <typename Value>
void changeLook(Context& context, CPDFBaseAnnot& annotation, Value& member, Value value) {
  const bool isChanged = std::exchange(member, value) != value;
  if (isChanged && kindOf(annotation.type).drawnFrom == DrawnFrom::AllProperties)
    drawAnew(context, annotation);
}

// From now on it is what the caller wants. An imported free text that does not state its frame may show any
// in its picture, so that one has to be drawn anew also when nothing else changes.
void stateBorder(CPDFBaseAnnot& annotation) {
  const bool wasStated = std::exchange(annotation.border.isStated, true);
  CPDFFreeTextAnnot* text = asFreeText(annotation);
  if (text && !wasStated) text->needsAppearance = true;
}

void setFreeTextColor(Context& context, CPDFFreeTextAnnot& text, int32_t colorType, uint32_t rgb) {
  if (colorType == fcBackColor) changeLook(context, text, text.Background(), rgb);
  if (colorType == fcBorderColor) {
    stateBorder(text);
    changeLook(context, text, text.FrameColor(), rgb);
  }
  if (colorType == fcTextColor) changeLook(context, text, text.textColor, rgb);
}

void setMainColor(Context& context, CPDFBaseAnnot& annotation, uint32_t rgb) {
  const bool isChanged = std::exchange(annotation.color, rgb) != rgb;
  if (isChanged && kindOf(annotation.type).drawnFrom != DrawnFrom::Picture) drawAnew(context, annotation);
}

void setContents(CPDFAnnotation& comment, DEDIRO::TDualString text) {
  const bool isNew = text.toUnicode() != comment.contents.toUnicode();
  comment.contents = std::move(text);
  if (!isNew) return;
  // Both repeat the old text.
  comment.richContents.Clear();
  if (comment.popup) comment.popup->contents.Clear();
  if (CPDFFreeTextAnnot* freeText = asFreeText(comment)) freeText->needsAppearance = true;
}

}  // namespace

CPDFBaseAnnot& annotAt(const Document& doc, int32_t handle) {
  return objectAt(doc.annotations->annots, handle);
}

CPDFBaseAnnot& pageAnnotAt(Context& context, int32_t index) {
  const PageObjects& annots = currentCanvas(context).annots;
  require(index >= 0 && static_cast<size_t>(index) < annots.size(), kInvalidHandle);
  return static_cast<CPDFBaseAnnot&>(*annots[static_cast<size_t>(index)]);
}

void setAnnotBorderStyle(Context& context, CPDFBaseAnnot& annotation, int32_t style) {
  if (asFreeText(annotation) && style != bsSolid && style != bsDashed) return;
  changeLook(context, annotation, annotation.border.style, style);
  stateBorder(annotation);
}

void setAnnotBorderWidth(Context& context, CPDFBaseAnnot& annotation, double width) {
  require(width >= 0, kInvalidValue);
  changeLook(context, annotation, annotation.border.width, checkedFloat(width));
  stateBorder(annotation);
}

void setAnnotColor(Context& context, CPDFBaseAnnot& annotation, int32_t colorType, uint32_t rgb) {
  if (CPDFFreeTextAnnot* text = asFreeText(annotation))
    return setFreeTextColor(context, *text, colorType, rgb);
  require(colorType != fcTextColor, kWrongAnnotationType);
  if (colorType == fcBorderColor) {
    setMainColor(context, annotation, rgb);
  } else if (colorType == fcBackColor) {
    CPDFAnnotation* comment = asComment(annotation);
    require(comment, kWrongAnnotationType);
    changeLook(context, annotation, comment->backColor, rgb);
  }
}

void setAnnotString(CPDFBaseAnnot& annotation, int32_t stringType, DEDIRO::TDualString text) {
  CPDFAnnotation* comment = asComment(annotation);
  if (stringType == asName) {
    annotation.name = std::move(text);
  } else if (!comment) {
    require(text.empty(), kWrongAnnotationType);
  } else if (stringType == asAuthor) {
    comment->author = std::move(text);
  } else if (stringType == asSubject) {
    comment->subject = std::move(text);
  } else if (stringType == asContent) {
    setContents(*comment, std::move(text));
  }
}

void setAnnotSubject(Document& doc, CPDFBaseAnnot& annotation, DEDIRO::TDualString subject) {
  const bool isSet = !subject.empty();
  setAnnotString(annotation, asSubject, std::move(subject));
  if (isSet) doc.pdfVersion = std::max<int32_t>(doc.pdfVersion, pvPDF_1_5);
}

bool setAnnotOpenState(CPDFBaseAnnot& annotation, bool open) {
  const CPDFAnnotation* comment = asComment(annotation);
  CPDFPopupAnnot* popup = comment ? comment->popup : dynamic_cast<CPDFPopupAnnot*>(&annotation);
  if (popup) popup->open = open;
  return !annotation.IsLink();
}

void moveAnnotation(CPDFBaseAnnot& annotation, const Box& rect) {
  if (auto* comment = dynamic_cast<CPDFAnnotation*>(&annotation)) return comment->MoveTo(rect);
  annotation.rect = rect;
}

void deleteAnnotation(Document& doc, CPDFBaseAnnot& annotation) {
  doc.structure->DeleteTree();
  removeAnnotation(annotation);
}

int32_t beginAnnotAppearance(Context& context, CPDFBaseAnnot& annotation) {
  require(asComment(annotation), kInvalidHandle);
  if (CPDFFreeTextAnnot* text = asFreeText(annotation)) leaveAppearanceToCaller(context, *text);
  CPDFPage& appearance = newAppearance(context, annotation);
  DEDIRO::throwIfFailed(openCanvas(context, appearance));
  annotation.appearance = &appearance;
  return appearance.index;
}

}  // namespace Vidudi
