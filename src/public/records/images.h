// An image as a caller receives it, described and, as far as it was asked for, decoded.
#pragma once

#include <cstddef>
#include <cstdint>

#include "public/constants.h"

namespace Vidudi {

// Pointers lead into the image, and hold until it is asked again or changed. Those without a type are
// handles.
struct TPDFImage {
  const uint8_t* Buffer = nullptr;
  size_t BufSize = 0;
  uint32_t Filter = 0;     // EFilter of the data in Buffer; 0: these are pixels, in packed rows
  uint32_t OrgFilter = 0;  // the last one of the stream
  const uint8_t* JBIG2Globals = nullptr;
  size_t JBIG2GlobalsSize = 0;
  uint32_t BitsPerPixel = 0;
  int32_t ColorSpace = 0;  // EColorSpace
  int32_t NumComponents = 0;
  bool MinIsWhite = false;              // of bitmaps: 0 is white
  const uint8_t* ColorTable = nullptr;  // in ColorSpace; entries of 3 bytes for RGB, 4 for CMYK, 1 for gray
  uint32_t ColorCount = 0;
  uint32_t Width = 0;
  uint32_t Height = 0;
  size_t ScanLineLength = 0;
  bool InlineImage = false;
  bool Interpolate = false;
  bool Transparent = false;            // something of it is left out: a colour, or what a mask says
  const uint8_t* ColorMask = nullptr;  // the least and the greatest transparent value of each component
  void* MaskImage = nullptr;
  void* SoftMask = nullptr;
  int32_t Intent = 4;                // 4: none
  int32_t SMaskInData = 0x7FFFFFFF;  // this: none
  void* OC = nullptr;
  const uint8_t* Metadata = nullptr;
  size_t MetadataSize = 0;
  void* Image = nullptr;
  float ResolutionX = 0;  // where it is drawn, dots per inch; the caller knows
  float ResolutionY = 0;
};

}  // namespace Vidudi
