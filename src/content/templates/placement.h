// Templates on the open canvas. Each function gives 0 or a negative code, and throws without a canvas.
#pragma once

#include <cstdint>

#include "document/context.h"

namespace Vidudi {

// The corner is the lower left one, or the upper left one in top-down coordinates. A side of 0 is in
// proportion to the other, and with both 0 the template has its own size. A negative side mirrors; one from
// -1 to above -2 is the factor itself.
struct Placement {
  double x = 0, y = 0;
  double width = 0, height = 0;
};

// The origin of the template, not the corner of its box, comes to lie on the point. Sides below 1 count as 0.
int32_t placeTemplate(Context& context, CPDFPage& form, const Placement& placement);
// For imported pages: as a viewer shows them, turned, cropped and in their user unit.
int32_t placeTemplateEx(Context& context, CPDFPage& form, const Placement& placement);
// Without the caller's transformation, and mirrored about the point.
int32_t placeTemplateScaled(Context& context, CPDFPage& form, const Placement& placement);
// Through the caller's transformation alone.
int32_t placeTemplByMatrix(Context& context, CPDFPage& form);

// The template goes on every page that is appended. One that is listed already keeps its place.
void addAutoTemplate(Context& context, CPDFPage& form, const Placement& placement);
int32_t placeAutoTemplates(Context& context);

}  // namespace Vidudi
