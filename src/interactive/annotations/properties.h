// Changes to annotations of every kind, made here or imported. After a change that shows, free text and marks
// over text are drawn anew; notes and shapes lose their appearance, so that the viewer draws them. The
// pictures of all others stay. Whatever is refused throws.
#pragma once

#include <cstdint>

#include "document/context.h"
#include "objects/annotation/annotation.h"

namespace Vidudi {

// Also a deleted one.
CPDFBaseAnnot& annotAt(const Document& doc, int32_t handle);
// In the list of the open canvas.
CPDFBaseAnnot& pageAnnotAt(Context& context, int32_t index);

void setAnnotBorderStyle(Context& context, CPDFBaseAnnot& annotation, int32_t style);
void setAnnotBorderWidth(Context& context, CPDFBaseAnnot& annotation, double width);
// By an fc constant.
void setAnnotColor(Context& context, CPDFBaseAnnot& annotation, int32_t colorType, uint32_t rgb);
// By an `as` constant.
void setAnnotString(CPDFBaseAnnot& annotation, int32_t stringType, DEDIRO::TDualString text);
void setAnnotSubject(Document& doc, CPDFBaseAnnot& annotation, DEDIRO::TDualString subject);
// Of its pop-up. False for a link, which can have none.
bool setAnnotOpenState(CPDFBaseAnnot& annotation, bool open);

// With the points of its drawing, from which viewers may draw it. The appearance stays, and is stretched.
void moveAnnotation(CPDFBaseAnnot& annotation, const Box& rect);

// With its pop-up. The structure of a tagged document is lost.
void deleteAnnotation(Document& doc, CPDFBaseAnnot& annotation);

// Opens a new template as its appearance, and gives its handle.
int32_t beginAnnotAppearance(Context& context, CPDFBaseAnnot& annotation);

}  // namespace Vidudi
