// GIF files (87a and 89a): the first image as 8-bit indexed pixels with its palette and transparent index.
#pragma once

#include "images/decoder.h"

namespace DEDIRO {

class CGIFDecoder : public IDecoder {
 public:
  ImageFormat GetFormat() const override { return ifGIF; }

 protected:
  void readHeader(CStream& stream, int32_t page) override;
  void decode(CStream& stream, int32_t page) override;

 private:
  void layOnPaper();
};

}  // namespace DEDIRO
