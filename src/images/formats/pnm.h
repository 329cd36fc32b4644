// Portable bitmaps, graymaps and pixmaps, plain (P1 to P3) and raw (P4 to P6). Bitmaps give 1 bit per pixel
// with 0 as white (`inverted`), the others 8 or 24 bits.
#pragma once

#include "images/decoder.h"

namespace DEDIRO {

class CPGMDecoder : public IDecoder {
 public:
  ImageFormat GetFormat() const override { return ifPNG; }

 protected:
  void readHeader(CStream& stream, int32_t page) override;
  void decode(CStream& stream, int32_t page) override;
};

}  // namespace DEDIRO
