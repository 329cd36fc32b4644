// 3D annotations: a model from a U3D file, and the views from which it is shown.
// The handles of views count from 1. Whatever is refused throws.
#pragma once

#include <cstdint>

#include "interactive/annotations/new_annot.h"
#include "objects/annotation/annotation_3d.h"

namespace Vidudi {

struct ModelSource {
  DEDIRO::TDualString author;
  DEDIRO::TDualString name;
  const char* modelPath;
  const char* imagePath;  // of the poster; may be null or empty
};

// The handle of the annotation.
int32_t create3DAnnot(Context& context, const AnnotPlace& place, ModelSource source);
// It has a model.
CPDF3DAnnot& annot3DAt(const Document& doc, int32_t handle);

// One more view of its model, or the one with which the annotation begins, which may exist already.
int32_t add3DView(Document& doc, CPDF3DAnnot& annotation);
int32_t default3DView(Document& doc, CPDF3DAnnot& annotation);
CPDF3DViewDict& view3DAt(const Document& doc, int32_t handle);

// The field of view of an orthographic projection is its scale.
void set3DProjection(CPDF3DViewDict& view, int32_t type, T3DScale scale, double fieldOfView);

}  // namespace Vidudi
