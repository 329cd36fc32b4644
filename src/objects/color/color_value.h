// TColorValue: a colour in a colour space, as the document keeps it for filling and for stroking, and the
// operators that select it in a content stream.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

#include "foundation/math/color.h"
#include "foundation/stream.h"

namespace Vidudi {

class IPDFColorSpace;

struct TColorValue {
  int32_t kind = esDeviceRGB;       // EColorSpace; -1 for "no colour yet"
  IPDFColorSpace* space = nullptr;  // null for the device spaces, which have operators of their own
  std::array<uint8_t, 32> components{};
  uint32_t count = 3;

  bool operator==(const TColorValue& other) const {
    return kind == other.kind && space == other.space && count == other.count &&
           std::equal(components.begin(), components.begin() + count, other.components.begin());
  }
};

// The initial colour of the space: no light, or full ink.
void InitColorConverter(TColorValue& color, IPDFColorSpace& space);

// A colour as one number, as callers give and get it. CMYK, and the inks of DeviceN, begin in the highest
// byte, all others in the lowest. Only the first four components have room in it.
uint32_t packColor(const TColorValue& color);
void setPackedColor(TColorValue& color, uint32_t packed);
// The operands that it stands for in a space: 0..1, but plain L*, a* and b*, or an index.
std::vector<float> UnpackColor(const IPDFColorSpace& space, uint32_t packed);

// Black and white in DeviceRGB become the short gray operators, unless told otherwise.
void WriteFillColor(const TColorValue& color, DEDIRO::CStream& out, bool noGrayShortcut);
void WriteStrokeColor(const TColorValue& color, DEDIRO::CStream& out, bool noGrayShortcut);

}  // namespace Vidudi
