/*
 * Keeps the look of rich media and of certain widgets by drawing their normal appearance into the
 * page. drawLostPictures has readPictures collect everything first, and opens the canvas only if
 * there is something to draw. Each form is then placed as a template in its rectangle, inside its
 * layer if it has one. The order of /Annots is kept, so later annotations lie on top of earlier
 * ones.
 */
#include "import/interactive/lost_pictures.h"

#include <vector>

#include "content/canvas.h"
#include "content/enclose.h"
#include "import/interactive/fields.h"
#include "import/interactive/layers.h"
#include "import/interactive/look.h"
#include "interactive/widget_geometry.h"
#include "objects/layer/oc_group.h"

namespace Vidudi {
namespace {

using DEDIRO::throwIfFailed;

// The appearance is never null; the layer is null for an annotation that belongs to none.
struct Picture {
  CPDFPage* appearance;
  Box rect;
  CPDFOCGroup* layer;
};

// The content keeps its size, whatever the scale of the page.
void readPicture(Import& importer, const Dict& annotation, std::vector<Picture>& pictures) {
  // Read directly and not with readAnnotRect, which would apply the scale. A missing rectangle
  // becomes an empty one and is dropped below.
  const Box rect = annotation["/Rect"].Rect().value_or(Box{});
  const bool isHidden = annotation["/F"].Int().value_or(0) & (afHidden | afNoView);
  if (isHidden || !hasArea(rect)) return;
  // The layer is read only for a picture that will be drawn, since reading it can add layers to
  // the document.
  if (CPDFPage* appearance = readAppearance(importer, annotation, "/N"))
    pictures.push_back({appearance, rect, readOptionalContent(importer, annotation["/OC"])});
}

bool leavesPicture(Import& importer, const Dict& annotation) {
  const Value subtype = annotation["/Subtype"];
  // Other widgets are passed over here; isOnlyPicture decides about each one.
  return subtype.IsName("/RichMedia") || (subtype.IsName("/Widget") && isOnlyPicture(importer, annotation));
}

std::vector<Picture> readPictures(Import& importer, const Dict& page) {
  std::vector<Picture> pictures;
  for (const Value& value : page["/Annots"].AsArray()) {
    const Dict annotation = value.AsDict();
    if (!leavesPicture(importer, annotation)) continue;
    // Each annotation has its own guard, so that a damaged one does not cost the page the others.
    reportFailure(importer, [&] { readPicture(importer, annotation, pictures); });
  }
  return pictures;
}

}  // namespace

void drawLostPictures(Import& importer, const Dict& page, CPDFPage& canvas, size_t start) {
  const std::vector<Picture> pictures = readPictures(importer, page);
  if (pictures.empty()) return;
  Context& context = importer.context;
  // Only for the canvas that is open now. The page's own operators from `start` on are enclosed
  // before anything follows them, so that a matrix or clip they leave behind does not affect the
  // pictures.
  if (&canvas == context.doc.canvas) throwIfFailed(encloseFrom(openWriter(context).BeginOperators(), start));
  const DrawingScope scope(context, canvas);
  // Fetched after the scope has begun, so that it is the writer for `canvas`.
  CContentWriter& writer = openWriter(context);
  for (const auto& [appearance, rect, layer] : pictures) {
    if (layer) writer.BeginLayer(*layer);
    // The matrix fits the form's box, as its own matrix transforms it, to the annotation's
    // rectangle.
    writer.PlaceTemplateOnPage(CalcAPMatrix(rect, appearance->mediaBox, appearance->matrix), *appearance);
    if (layer) writer.EndLayer();
  }
}

}  // namespace Vidudi
