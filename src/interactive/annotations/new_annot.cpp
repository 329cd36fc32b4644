#include "interactive/annotations/new_annot.h"

#include <algorithm>
#include <cmath>

#include "content/canvas.h"
#include "content/color/spaces.h"
#include "content/draw/graphics_state.h"
#include "content/marks/annotation_tags.h"
#include "interactive/checks.h"
#include "interactive/widget_geometry.h"

namespace Vidudi {
namespace {

void AddAnnotStructElem(Context& context, CPDFBaseAnnot& annotation) {
  annotation.structParent = tagAnnotation(context, annotation, *annotation.page);
  if (annotation.structParent >= 0) annotation.page->tabOrder = toStructure;
}

void putOnPage(CPDFBaseAnnot& annotation) {
  annotation.page->AddAnnot(annotation);
  annotation.SetInUse();
}

}  // namespace

CPDFPage& pageForAnnot(Context& context) {
  CPDFPage* page = currentCanvas(context).GetPage();
  if (!page) throw DEDIRO::CDrvException(kNoOpenPage);
  return *page;
}

Box CalcAnnotRect(Context& context, const AnnotPlace& place) {
  const CPDFPage& page = pageForAnnot(context);
  require(std::isfinite(place.x + place.y + place.width + place.height), kNotANumber);
  const Box drawn =
      CalcFieldRect(openWriter(context).GetPageMatrix(), place.x, place.y, {place.width, place.height});
  return uprightForReader(page, context.doc.gState.pageCoords, drawn);
}

bool fillsWithRGB(const Context& context) { return context.doc.gState.fillColor.kind == esDeviceRGB; }

uint32_t strokeColorAsRGB(Context& context) {
  constexpr uint32_t kNoColorInRGB = NO_COLOR & 0xFFFFFF;  // what three components keep of it
  const TColorValue& color = context.doc.gState.strokeColor;
  const uint32_t packed = packColor(color);
  if (packed == NO_COLOR || packed == kNoColorInRGB) return NO_COLOR;
  if (color.kind <= esDeviceGray) return DEDIRO::ConvertColor(color.kind, esDeviceRGB, packed);
  uint8_t rgb[3] = {};
  colorSpaceOf(context, color).ToRGB(color.components.data(), rgb);
  return DEDIRO::PackRGB(rgb[0], rgb[1], rgb[2]);
}

int32_t finishAnnot(Context& context, CPDFBaseAnnot& annotation) {
  putOnPage(annotation);
  const auto* markup = dynamic_cast<const CPDFAnnotation*>(&annotation);
  if (markup && markup->popup) putOnPage(*markup->popup);
  AddAnnotStructElem(context, annotation);
  return annotation.handle;
}

}  // namespace Vidudi
