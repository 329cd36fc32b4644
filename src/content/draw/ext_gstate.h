// Extended graphics states: transparency, blending, overprinting and the like. What a state sets stays in
// effect until another one sets it again.
#pragma once

#include <cstdint>

#include "document/context.h"
#include "public/records/colors.h"

namespace Vidudi {

// The handle, which is that of an earlier state with the same values, or a negative code.
[[nodiscard]] int32_t createExtGState(Context& context, const TPDFExtGState& record);
// For what is drawn next on the open canvas; throws without one. 0 or a negative code.
[[nodiscard]] int32_t setExtGState(Context& context, int32_t handle);

}  // namespace Vidudi
