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

namespace Vidudi {
namespace {

// Null for links and pop-ups, which are no comments of their own.
CPDFAnnotation* asComment(CPDFBaseAnnot& annotation) {
  return annotation.type == atPopUp ? nullptr : dynamic_cast<CPDFAnnotation*>(&annotation);
}

CPDFFreeTextAnnot* asFreeText(CPDFBaseAnnot& annotation) {
  return dynamic_cast<CPDFFreeTextAnnot*>(&annotation);
}

// Viewers draw these from their properties; an old picture would hide the new ones.
bool isShape(const CPDFBaseAnnot& annotation) {
  switch (annotation.type) {
    case atCircle:
    case atInk:
    case atLine:
    case atPolygon:
    case atPolyLine:
    case atSquare:
      return true;
    default:
      return false;
  }
}

// Other kinds do not show the property, or have a picture that nobody could draw again.
template <typename Value>
void changeLook(CPDFBaseAnnot& annotation, Value& member, Value value) {
  if (std::exchange(member, value) == value) return;
  if (CPDFFreeTextAnnot* text = asFreeText(annotation)) {
    text->needsAppearance = true;
  } else if (isShape(annotation)) {
    annotation.appearance = nullptr;
  }
}

void setFreeTextColor(CPDFFreeTextAnnot& text, int32_t colorType, uint32_t rgb) {
  if (colorType == fcBackColor) changeLook(text, text.color, rgb);
  if (colorType == fcBorderColor) changeLook(text, text.backColor, rgb);
  if (colorType == fcTextColor) changeLook(text, text.textColor, rgb);
}

void setMainColor(Context& context, CPDFBaseAnnot& annotation, uint32_t rgb) {
  if (annotation.color == rgb) return;
  changeLook(annotation, annotation.color, rgb);
  auto* mark = dynamic_cast<CPDFHighlightAnnot*>(&annotation);
  if (mark) drawTextMark(context, *mark);
  if (annotation.type == atText) annotation.appearance = nullptr;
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

template <class Numbers>
Numbers movedPoints(Numbers points, const DEDIRO::Matrix& move) {
  using Number = typename Numbers::value_type;
  for (size_t i = 0; i + 1 < points.size(); i += 2) {
    const auto [x, y] = move.apply(static_cast<double>(points[i]), static_cast<double>(points[i + 1]));
    points[i] = static_cast<Number>(x);
    points[i + 1] = static_cast<Number>(y);
  }
  return points;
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

void setAnnotBorderStyle(CPDFBaseAnnot& annotation, int32_t style) {
  if (asFreeText(annotation) && style != bsSolid && style != bsDashed) return;
  changeLook(annotation, annotation.border.style, style);
  annotation.border.isStated = true;
}

void setAnnotBorderWidth(CPDFBaseAnnot& annotation, double width) {
  require(width >= 0, kInvalidValue);
  changeLook(annotation, annotation.border.width, checkedFloat(width));
  annotation.border.isStated = true;
}

void setAnnotColor(Context& context, CPDFBaseAnnot& annotation, int32_t colorType, uint32_t rgb) {
  if (CPDFFreeTextAnnot* text = asFreeText(annotation)) return setFreeTextColor(*text, colorType, rgb);
  require(colorType != fcTextColor, kWrongAnnotationType);
  if (colorType == fcBorderColor) {
    setMainColor(context, annotation, rgb);
  } else if (colorType == fcBackColor) {
    CPDFAnnotation* comment = asComment(annotation);
    require(comment, kWrongAnnotationType);
    changeLook(annotation, comment->backColor, rgb);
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
  const DEDIRO::Matrix move = CalcAPMatrix(rect, annotation.rect, {});
  annotation.rect = rect;
  if (auto* mark = dynamic_cast<CPDFHighlightAnnot*>(&annotation)) {
    mark->quadPoints = movedPoints(std::move(mark->quadPoints), move);
  } else if (auto* polygon = dynamic_cast<CPDFPolyLAnnot*>(&annotation)) {
    polygon->vertices = movedPoints(std::move(polygon->vertices), move);
  } else if (auto* line = dynamic_cast<CPDFLineAnnot*>(&annotation)) {
    line->line = movedPoints(line->line, move);
  } else if (auto* ink = dynamic_cast<CPDFInkAnnot*>(&annotation)) {
    for (std::vector<float>& stroke : ink->strokes) stroke = movedPoints(std::move(stroke), move);
  }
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
