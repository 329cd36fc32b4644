// The graphics state of callers. Nothing is written here: the next drawing operation writes what has changed.
// Plain values (line width, caps, spacing ...) are set in `context.doc.gState` itself.
#pragma once

#include "document/context.h"

namespace Vidudi {

[[nodiscard]] int32_t saveGraphicState(Context& context);
[[nodiscard]] int32_t restoreGraphicState(Context& context);
[[nodiscard]] int32_t setLineDashPattern(Context& context, const char* dash, int32_t phase);
[[nodiscard]] int32_t setLineDashPatternEx(Context& context, const double* dash, uint32_t count,
                                           int32_t phase);
void setColorSpace(Context& context, int32_t space);
void setFillColorSpace(Context& context, int32_t space);
void setStrokeColorSpace(Context& context, int32_t space);
[[nodiscard]] int32_t setColors(Context& context, uint32_t color);
[[nodiscard]] int32_t setFillColor(Context& context, uint32_t color);
[[nodiscard]] int32_t setStrokeColor(Context& context, uint32_t color);
[[nodiscard]] int32_t setFillColorEx(Context& context, const uint8_t* components, uint32_t count);
[[nodiscard]] int32_t setStrokeColorEx(Context& context, const uint8_t* components, uint32_t count);

// Makes a saved state the present one. The origin of text stays, and as a rule the coordinate mode.
void restoreState(Document& doc, TGraphicState saved);

}  // namespace Vidudi
