// The operator that selects a packed colour of a device space, for appearance streams and for the "/DA" of
// fields and annotations.
//
//   ColorOperator(0x0000FF, esDeviceRGB, Paint::Fill)    "1 0 0 rg"
//   ColorOperator(0xFFFFFF, esDeviceRGB, Paint::Stroke)  "1 G"
//
// Black and white become gray, and so does every CMYK colour with all of its black. Any space but RGB and
// CMYK counts as gray. For the components alone, as an array, there is KeyWriter::Color.
#pragma once

#include <cstdint>
#include <string>

#include "foundation/stream.h"

namespace Vidudi {

enum class Paint { Fill, Stroke };

std::string ColorOperator(uint32_t color, int32_t space, Paint paint);
// The same with a line end.
void WriteColorOp(DEDIRO::CStream& out, uint32_t color, int32_t space, Paint paint);

}  // namespace Vidudi
