// Templates: drawings that are stored once and placed any number of times (placement.h), which PDF calls form
// XObjects. A template is drawn as the open canvas. The document owns it; its `index` is its handle.
#pragma once

#include <cstdint>

#include "document/context.h"

namespace Vidudi {

// The handle, or a negative code.
int32_t beginTemplate(Context& context, Box box, DEDIRO::Matrix matrix = {});
// 0 or a negative code.
int32_t endTemplate(Context& context);
// Empties it; it stays wherever it has been placed. The structure of a tagged document is lost.
void deleteTemplate(Context& context, CPDFPage& form);

// Throws kInvalidHandle.
CPDFPage& templateByHandle(Context& context, int32_t handle);
// The templates that the open canvas shows. Both throw without a canvas, the second also for a wrong index.
int32_t countPlacedTemplates(Context& context);
CPDFPage& placedTemplateAt(Context& context, int32_t index);

// Whether a template or pattern is the canvas, or shows it through others. Drawn on that canvas, it would
// have no end.
bool containsCanvas(const CPDFPage& form, const CPDFPage& canvas);

}  // namespace Vidudi
