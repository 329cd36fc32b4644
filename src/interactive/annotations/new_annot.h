// The steps that all new annotations share. An annotation has its handle at once, but is in use and on its
// page only when it is finished, so that a failure on the way leaves nothing in the file.
//
//   auto& note = beginAnnot<CPDFTextAnnot>(context, place);
//   note.contents = text;
//   return finishAnnot(context, note);
//
// Whatever is refused throws.
#pragma once

#include <cstdint>

#include "document/context.h"
#include "document/state/annotations.h"

namespace Vidudi {

// As for Rectangle, in the caller's coordinates.
struct AnnotPlace {
  double x = 0, y = 0;
  double width = 0, height = 0;
};

// The open page, also while a template is drawn on it.
CPDFPage& pageForAnnot(Context& context);
// On that page, so that it stands upright for the reader.
Box CalcAnnotRect(Context& context, const AnnotPlace& place);

// The colours that a caller gives are RGB only while that is the space that fills.
bool fillsWithRGB(const Context& context);
// Packed, or NO_COLOR.
uint32_t strokeColorAsRGB(Context& context);

// With its page, its rectangle, and the flags and the line width that are set.
template <class Annotation, class... Arguments>
Annotation& beginAnnot(Context& context, const AnnotPlace& place, Arguments... arguments) {
  const Box rect = CalcAnnotRect(context, place);
  AnnotationState& state = *context.doc.annotations;
  auto& annotation = state.AddAnnot<Annotation>(arguments...);
  annotation.ClearInUse();
  annotation.page = &pageForAnnot(context);
  annotation.rect = rect;
  annotation.flags = state.annotFlags;
  annotation.border.width = context.doc.gState.lineWidth;
  if (!annotation.IsLink()) annotation.opacity = context.doc.gState.opacity;
  return annotation;
}

// Puts it on its page, with its pop-up, and into the structure of a tagged document. Returns its handle.
int32_t finishAnnot(Context& context, CPDFBaseAnnot& annotation);

}  // namespace Vidudi
