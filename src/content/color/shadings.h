// Shadings: smooth transitions from one colour to another, along an axis or between two circles. A shading
// paints all that the clipping path leaves open. The document owns it.
//
// The caller's transformation does not apply to a shading; his coordinate mode and origin do.
#pragma once

#include <cstdint>

#include "document/context.h"
#include "objects/graphics/shading.h"

namespace Vidudi {

struct Gradient {
  double exponent = 1;      // 1 is even; a larger one keeps to the first colour for longer
  uint32_t startColor = 0;  // packed for the space that fills now
  uint32_t endColor = 0;
  bool extendStart = false;  // the colour goes on beyond that end
  bool extendEnd = false;
};

struct Circle {
  DEDIRO::Point center;
  double radius;
};

// An axial shading between two points of the content itself. Throws.
CPDFShading& createShadingObj(Context& context, DEDIRO::Point start, DEDIRO::Point end,
                              const Gradient& gradient);

// These give a handle or 0, or a negative code.
int32_t createAxialShading(Context& context, DEDIRO::Point start, DEDIRO::Point end,
                           const Gradient& gradient);
int32_t createRadialShading(Context& context, const Circle& start, const Circle& end,
                            const Gradient& gradient);
int32_t applyShading(Context& context, int32_t handle);

}  // namespace Vidudi
