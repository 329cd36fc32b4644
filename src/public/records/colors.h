// Colour spaces and extended graphics states: what callers pass in and receive.
//
// Addresses (the members that begin with "I") lead to further records through rbpdfGetColorSpaceObjEx and
// rbpdfGetDeviceNAttributes. They, and all texts and tables, belong to the document and go with it.
#pragma once

#include <cstdint>

#include "public/constants.h"

namespace Vidudi {

// Added to the handle of CreateSeparationCS, and to the count of CreateDeviceNColorSpace and
// AddDeviceNSeparations: the names are UTF-8, not Windows Latin-1.
constexpr uint32_t kUTF8Names = 0x10000000;

struct TPDFColorSpaceObj {
  int32_t Type;            // an es constant
  int32_t Alternate;       // the same for the device or CIE-based space in which its values end
  const void* IAlternate;  // the base or alternate space, or null
  const uint8_t* Buffer;   // the ICC profile, or the colours of an Indexed space
  uint32_t BufferSize;
  // Null where the space has none.
  const float* BlackPoint;  // 3 numbers
  const float* WhitePoint;  // 3
  const float* Gamma;       // one for each component
  const float* Range;       // Lab: 4; ICCBased: two for each component
  const float* Matrix;      // 9
  uint32_t NumInComponents;
  uint32_t NumOutComponents;
  uint32_t NumColors;         // of an Indexed space
  const char* Colorants[32];  // UTF-8
  uint32_t ColorantsCount;
  const uint8_t* Metadata;
  uint32_t MetadataSize;
  const void* IFunction;    // the tint transform
  const void* IAttributes;  // of a DeviceN space, or null
  const void* IColorSpaceObj;
  uint32_t Reserved[9];
};

struct TDeviceNAttributes {
  const void* IProcessColorSpace;
  const char* ProcessColorants[8];
  uint32_t ProcessColorantsCount;
  const void* Separations[32];  // colour spaces
  uint32_t SeparationsCount;
  const void* IMixingHints;  // always null
  uint32_t Reserved[4];
};

// The values of an extended graphics state. The initial values mean "not set".
struct TPDFExtGState {
  static constexpr int32_t kNotSet = 0x7FFFFFFF;

  int32_t AutoStrokeAdjust = kNotSet;
  int32_t BlendMode = bmNotSet;
  float FlatnessTol = -1;
  int32_t OverPrintFill = kNotSet;
  int32_t OverPrintStroke = kNotSet;
  int32_t OverPrintMode = kNotSet;
  int32_t RenderingIntent = riNone;
  float SmoothnessTol = -1;
  float FillAlpha = -1;
  float StrokeAlpha = -1;
  int32_t AlphaIsShape = kNotSet;
  int32_t TextKnockout = kNotSet;
  uint32_t Reserved[9] = {};
};

}  // namespace Vidudi
