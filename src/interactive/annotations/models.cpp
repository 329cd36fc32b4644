/*
 * Makes 3D annotations from a model file and an optional image, and manages their views and
 * projections. A view's handle is its position in views3D, counted from 1. That list only points
 * to the views, which belong to the annotation's stream or to its default view reference. Entries
 * must therefore not be removed or reordered, or handles already given out would lead to other
 * views.
 */
#include "interactive/annotations/models.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

#include "content/canvas.h"
#include "interactive/annotations/appearances.h"
#include "interactive/checks.h"
#include "interactive/forms/appearance/button_appearance.h"
#include "interactive/forms/fields/field_create.h"

namespace Vidudi {
namespace {

CPDF3DStream& readModel(Document& doc, const char* path) {
  DEDIRO::CStream file;
  require(path && file.Open(path, "rb"), kCannotOpenFile);
  const int64_t size = file.LoadFile();
  // LoadFile gives a size or a negative error code, and that code is what the caller receives. The
  // model object is created only after this, so a failed read leaves none.
  require(size >= 0, static_cast<int32_t>(size));
  auto& model = doc.Create<CPDF3DStream>();
  model.AttachBuffer(file.DetachBuffer());
  return model;
}

// What is shown until the model comes to life. The image may be null.
void drawPoster(Context& context, CPDF3DAnnot& annotation, const char* imagePath) {
  const auto [width, height] = uprightSizeOf(annotation);
  const double border = annotation.border.width;
  CPDFPage& poster = newAppearance(context, annotation);
  const DrawingScope canvas(context, poster);
  if (imagePath) {
    // There must be room inside the border on both sides: with a border of 2, a box 4 wide is
    // refused and one 5 wide leaves 1 for the image.
    require(std::min(width, height) > 2 * border, kFieldTooSmall);
    CPDFPage& image = PlaceButtonImage(context, {width - 2 * border, height - 2 * border}, imagePath);
    // The image is not scaled here, only moved in by the border, as it was already made for the
    // inner size.
    openWriter(context).PlaceTemplate({1, 0, 0, 1, border, border}, image);
  }
  // Drawn after the image, so the frame lies on top.
  drawAnnotFrame(context, annotation);
  annotation.appearance = &poster;
}

int32_t newViewHandle(Document& doc, CPDF3DViewDict& view) {
  doc.annotations->views3D.push_back(&view);
  // The size after adding is the handle: the first view gets 1, and 0 stays free to mean no view.
  return static_cast<int32_t>(doc.annotations->views3D.size());
}

}  // namespace

int32_t create3DAnnot(Context& context, const AnnotPlace& place, ModelSource source) {
  pageForAnnot(context);
  require(fillsWithRGB(context), kInvalidColorSpace);
  // A null path and an empty one both mean that there is no image; the background colour is used
  // only then.
  const bool hasImage = source.imagePath && *source.imagePath;
  auto& annotation = beginAnnot<CPDF3DAnnot>(context, place);
  annotation.author = std::move(source.author);
  annotation.name = std::move(source.name);
  annotation.contents.AssignAnsi("3D Model");
  annotation.border.SetDashPattern(context.doc.gState.dash);
  annotation.FrameColor() = strokeColorAsRGB(context);
  annotation.Background() = hasImage ? NO_COLOR : context.settings.forms->backColor;
  annotation.stream = &readModel(context.doc, source.modelPath);
  drawPoster(context, annotation, hasImage ? source.imagePath : nullptr);
  // The version is raised when it is lower, but a higher one is kept.
  context.doc.pdfVersion = std::max<int32_t>(context.doc.pdfVersion, pvPDF_1_5);
  return finishAnnot(context, annotation);
}

CPDF3DAnnot& annot3DAt(const Document& doc, int32_t handle) {
  auto* annotation = dynamic_cast<CPDF3DAnnot*>(doc.annotations->FindAnnot(handle));
  // A wrong handle, another kind of annotation and a 3D annotation without a stream all end here.
  // Callers can therefore use the stream without a test.
  if (!annotation || !annotation->stream) throw DEDIRO::CDrvException(kInvalidHandle);
  return *annotation;
}

int32_t add3DView(Document& doc, CPDF3DAnnot& annotation) {
  return newViewHandle(doc, createIn<CPDF3DViewDict>(annotation.stream->views));
}

int32_t default3DView(Document& doc, CPDF3DAnnot& annotation) {
  if (!annotation.defaultView) annotation.defaultView = T3DViewRef();
  std::unique_ptr<CPDF3DViewDict>& view = annotation.defaultView->view;
  if (!view) {
    view = std::make_unique<CPDF3DViewDict>();
    return newViewHandle(doc, *view);
  }
  const auto& known = doc.annotations->views3D;
  const auto found = std::ranges::find(known, view.get());
  // A default view may exist without being in the list; it is then added. One already listed keeps
  // its handle: found at index 2, it gives 3.
  return found == known.end() ? newViewHandle(doc, *view) : static_cast<int32_t>(found - known.begin()) + 1;
}

CPDF3DViewDict& view3DAt(const Document& doc, int32_t handle) {
  const auto& views = doc.annotations->views3D;
  require(handle != 0, kNull3DView);
  require(handle > 0 && handle <= std::ssize(views), kInvalidHandle);
  return *views[static_cast<size_t>(handle) - 1];
}

void set3DProjection(CPDF3DViewDict& view, int32_t type, T3DScale scale, double fieldOfView) {
  const bool isPerspective = type == pt3DPerspective;
  // The limit of 180 applies to perspective alone. For other types the same argument is a scale,
  // which has only to be finite and not negative.
  require(std::isfinite(fieldOfView) && fieldOfView >= 0 && (!isPerspective || fieldOfView <= 180),
          kBadFieldOfView);
  // Starting from the existing projection keeps the value of the kind not chosen now, since only
  // one of fieldOfView and orthoScale is overwritten.
  T3DProjection projection = view.projection.value_or(T3DProjection());
  projection.type = type;
  projection.clipping = false;
  projection.scale = scale;
  (isPerspective ? projection.fieldOfView : projection.orthoScale) = fieldOfView;
  view.projection = projection;
}

}  // namespace Vidudi
