// Layers, which PDF calls optional content, and memberships: rules over several layers. Both share one list
// of handles, and are written once something is on them.
//
// Each function gives a handle or 0, or a negative code.
#pragma once

#include <cstdint>
#include <span>

#include "document/context.h"
#include "foundation/text/text.h"
#include "objects/layer/oc_group.h"

namespace Vidudi {

struct LayerOptions {
  bool isListed = true;  // by viewers
  bool isVisible = true;
  int32_t intent = oiView;
};

int32_t createOCG(Context& context, DEDIRO::TDualString name, const LayerOptions& options);
// The policy is an ov constant. Members are layers, not other memberships.
int32_t createOCMD(Context& context, int32_t policy, std::span<const int32_t> members);
// With its members.
void markLayerInUse(CPDFOCGroup& layer);

// What is drawn until the writer's EndLayer, or the end of the canvas, is on the layer.
int32_t beginLayer(Context& context, int32_t handle);
// An annotation, a field, an image or a template (the oo constants) as a whole.
int32_t addObjectToLayer(Context& context, int32_t handle, int32_t objectType, int32_t object);

}  // namespace Vidudi
