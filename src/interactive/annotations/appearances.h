// What annotations show: templates that are drawn upright and from 0, 0, and turned with their page. That of
// a free text has its own file, free_text.h. Each function throws when drawing fails.
#pragma once

#include <cstdint>

#include "document/context.h"
#include "interactive/widget_geometry.h"
#include "objects/annotation/annotation_markup.h"

namespace Vidudi {

// As the reader sees the annotation.
BoxSize uprightSizeOf(const CPDFBaseAnnot& annotation);
// An empty template of that size, which is not open and not yet the annotation's.
CPDFPage& newAppearance(Context& context, const CPDFBaseAnnot& annotation);

// Draws a mark over its pieces of text, for the first time or anew. A rectangle that does not hold the
// drawing, such as the round ends of a highlight, is put around it.
void HighlightAnnotQuads(Context& context, CPDFHighlightAnnot& mark);

// What is drawn on the open canvas from now on is as transparent as the annotation: viewers apply its opacity
// only to what they draw themselves.
void useOpacityOf(Context& context, const CPDFBaseAnnot& annotation, int32_t blendMode = bmNotSet);

// On the open canvas: the background and the frame of a free text or a 3D model, where they have a colour.
// What is drawn afterwards is clipped to it.
void drawAnnotFrame(Context& context, const CPDFAnnotation& annotation);

}  // namespace Vidudi
