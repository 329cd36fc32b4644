// Colour spaces and colours for callers of the engine. The records point into the spaces.
#pragma once

#include <cstdint>
#include <span>

#include "objects/color/color_space_special.h"
#include "public/records/colors.h"

namespace Vidudi {

TPDFColorSpaceObj FillColorSpaceRecord(IPDFColorSpace& space);
TDeviceNAttributes FillDeviceNAttributes(const CDeviceNOptions& attributes);

// A name without its "/"; it lives as long as the name.
const char* plainName(const TPDFName& name);

// The components as a packed colour of a device space; 0 for any other destination. Without a space their
// number tells whether they are gray, RGB or CMYK.
uint32_t ConvColor(std::span<const double> components, const IPDFColorSpace* space, int32_t destination);
// The same with what callers have: the address of a space, or null. 0 for one that does not live.
uint32_t convertColorAt(const double* components, uint32_t count, const void* space, int32_t destination);

}  // namespace Vidudi
