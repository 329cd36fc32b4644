// TIFF: any image of the file, any compression that the library knows. Bitmaps and palettes keep their depth
// (1, 4 or 8 bits), everything else becomes 8-bit gray, 24-bit RGB or 32-bit CMYK; further samples (alpha)
// are left out, but colours multiplied by one are put on white.
#pragma once

#include "images/decoder.h"

namespace DEDIRO {

class CTIFDecoder : public IDecoder {
 public:
  ImageFormat GetFormat() const override { return ifTIFF; }

 protected:
  void readHeader(CStream& stream, int32_t page) override;
  void readResolution(CStream& stream, int32_t page, uint32_t& x, uint32_t& y) override;
  void decode(CStream& stream, int32_t page) override;
  int32_t countPages(CStream& stream) override;
};

// Whether the library can open the stream. The position stays.
bool OpensAsTIFF(CStream& stream);

}  // namespace DEDIRO
