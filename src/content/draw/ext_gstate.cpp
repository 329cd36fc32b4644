#include "content/draw/ext_gstate.h"

#include "content/canvas.h"
#include "document/state/resources.h"

namespace Vidudi {
namespace {

// With one value for "not set", so that equal states are found.
ExtGStateValues valuesOf(TPDFExtGState record) {
  for (float* value : {&record.FlatnessTol, &record.SmoothnessTol, &record.FillAlpha, &record.StrokeAlpha}) {
    if (!(*value >= 0)) *value = -1;
  }
  return ExtGStateValues(record);
}

}  // namespace

int32_t createExtGState(Context& context, const TPDFExtGState& record) {
  const ExtGStateValues values = valuesOf(record);
  if (values == ExtGStateValues()) return kEmptyGraphicsState;
  ResourceState& resources = *context.doc.resources;
  for (const auto& known : resources.extGStates) {
    if (static_cast<const ExtGStateValues&>(*known) == values) return known->handle;
  }
  CPDFExtGState& state = resources.AddExtGState();
  static_cast<ExtGStateValues&>(state) = values;
  state.CreateResName("GS", context.names);
  return state.handle;
}

int32_t setExtGState(Context& context, int32_t handle) {
  CContentWriter& writer = openWriter(context);
  CPDFExtGState* state = byHandle(context.doc.resources->extGStates, handle);
  if (!state) return kInvalidHandle;
  writer.Flush();  // text that waits keeps the old state
  context.doc.gState.extGState = state;
  return 0;
}

}  // namespace Vidudi
