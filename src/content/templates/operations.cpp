// The operations on templates.
#include "content/canvas.h"
#include "content/templates/placement.h"
#include "content/templates/templates.h"
#include "document/cpdf.h"
#include "document/state/resources.h"

namespace Vidudi {
namespace {

// A missing canvas is reported before a wrong handle.
CPDFPage& templateToPlace(Context& context, int32_t handle) {
  currentCanvas(context);
  return templateByHandle(context, handle);
}

const Box& boxOfTemplate(Context& context, int32_t handle) {
  if (!context.HasDocument()) throw DEDIRO::CDrvException(kNoDocument);
  return templateByHandle(context, handle).mediaBox;
}

}  // namespace

int32_t CPDF::BeginTemplate(double width, double height) {
  return Guarded("BeginTemplate", [&](Context& context) {
    return beginTemplate(context, {0, 0, width, height});
  });
}

int32_t CPDF::BeginTemplateEx(const TPDFRect* box, const TPDFMatrix* matrix) {
  return Guarded("BeginTemplateEx", [&](Context& context) {
    if (!box) return kNoBoundingBox;
    return beginTemplate(context, {box->Left, box->Bottom, box->Right, box->Top},
                         matrix ? *matrix : TPDFMatrix());
  });
}

int32_t CPDF::EndTemplate() { return Guarded("EndTemplate", endTemplate); }

int32_t CPDF::EditTemplate(int32_t index) {
  return Guarded("EditTemplate",
                 [&](Context& context) { return openCanvas(context, placedTemplateAt(context, index)); });
}

int32_t CPDF::EditTemplate2(int32_t handle) {
  return Guarded("EditTemplate2",
                 [&](Context& context) { return openCanvas(context, templateByHandle(context, handle)); });
}

int32_t CPDF::DeleteTemplate(int32_t handle) {
  return Guarded("DeleteTemplate",
                 [&](Context& context) { deleteTemplate(context, templateByHandle(context, handle)); });
}

int32_t CPDF::DeleteTemplateEx(int32_t index) {
  return Guarded("DeleteTemplateEx",
                 [&](Context& context) { deleteTemplate(context, placedTemplateAt(context, index)); });
}

int32_t CPDF::GetTemplCount() { return Guarded("GetTemplCount", countPlacedTemplates); }

int32_t CPDF::GetTemplHandle() {
  return Guarded("GetTemplHandle", [](Context& context) {
    return isOpen(context, DEDIRO::ResourceKind::Template) ? context.doc.canvas->index : kNoOpenTemplate;
  });
}

double CPDF::GetTemplWidth(int32_t handle) {
  return AnswerOrCode("GetTemplWidth", [&](Context& context) {
    const Box& box = boxOfTemplate(context, handle);
    return box[2] - box[0];
  });
}

double CPDF::GetTemplHeight(int32_t handle) {
  return AnswerOrCode("GetTemplHeight", [&](Context& context) {
    const Box& box = boxOfTemplate(context, handle);
    return box[3] - box[1];
  });
}

int32_t CPDF::PlaceTemplate(int32_t handle, double x, double y, double width, double height) {
  return Guarded("PlaceTemplate", [&](Context& context) {
    return placeTemplate(context, templateToPlace(context, handle), {x, y, width, height});
  });
}

int32_t CPDF::PlaceTemplateEx(int32_t handle, double x, double y, double width, double height) {
  return Guarded("PlaceTemplateEx", [&](Context& context) {
    return placeTemplateEx(context, templateToPlace(context, handle), {x, y, width, height});
  });
}

int32_t CPDF::PlaceTemplByMatrix(int32_t handle) {
  return Guarded("PlaceTemplByMatrix", [&](Context& context) {
    return placeTemplByMatrix(context, templateToPlace(context, handle));
  });
}

int32_t CPDF::AutoTemplate(int32_t handle, double x, double y, double width, double height) {
  return Guarded("AutoTemplate", [&](Context& context) {
    addAutoTemplate(context, templateByHandle(context, handle), {x, y, width, height});
  });
}

int32_t CPDF::ClearAutoTemplates() {
  return Guarded("ClearAutoTemplates",
                 [](Context& context) { context.doc.resources->autoTemplates.clear(); });
}

}  // namespace Vidudi
