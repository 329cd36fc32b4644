// Tiling patterns: drawings that are repeated to paint an area. A pattern is drawn like a template, as the
// open canvas. The document owns it; its `index` is its handle.
//
// Each function gives a handle or 0, or a negative code.
#pragma once

#include <cstdint>

#include "document/context.h"
#include "objects/page/pattern.h"

namespace Vidudi {

// An uncoloured pattern is painted in a colour of the space that fills now.
int32_t beginPattern(Context& context, int32_t patternType, int32_t tilingType, double width, double height);
int32_t endPattern(Context& context);
// In place of the fill colour, the stroke colour or both (cmFill ...), until a colour is set again. Only an
// uncoloured pattern uses the packed colour.
int32_t applyPattern(Context& context, int32_t handle, int32_t colorMode, uint32_t color);

// Hatching. The colours are RGB, and are written in the device space `colorKind`; the background may be
// NO_COLOR.
int32_t createStdPattern(Context& context, int32_t style, double lineWidth, double distance,
                         uint32_t lineColor, uint32_t backColor, int32_t colorKind);

}  // namespace Vidudi
