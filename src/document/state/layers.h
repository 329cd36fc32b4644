// LayerState: the layers of the document, which PDF calls optional content.
//
//   CPDFOCGroup& layer = layers.Add();
//   layers.properties.AddOCGToDefaultConfig(layer, listed, visible);
//
// Layers and memberships share one list, `properties.groups`. Both are written once they are in use.
#pragma once

#include <cstdint>

#include "document/state/handles.h"
#include "objects/layer/oc_config.h"
#include "objects/layer/oc_group.h"

namespace Vidudi {

struct LayerState {
  // Its handle is Count() - 1. It has no resource name yet.
  CPDFOCGroup& Add(CPDFOCGroup::Kind kind = CPDFOCGroup::Kind::Group) {
    return createIn<CPDFOCGroup>(properties.groups, kind);
  }
  CPDFOCGroup* Find(int64_t handle) const { return byHandle(properties.groups, handle); }  // may be null
  int32_t Count() const { return nextHandle(properties.groups); }

  OCProperties properties;
};

}  // namespace Vidudi
