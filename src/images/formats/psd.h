// The merged image of a layered PSD file (version 1): bitmap, gray, indexed, RGB, CMYK, duotone (as gray) and
// Lab (as RGB), raw or PackBits-compressed.
#pragma once

#include "images/decoder.h"

namespace DEDIRO {

class CPSDDecoder : public IDecoder {
 public:
  ImageFormat GetFormat() const override { return ifPSD; }

 protected:
  void readHeader(CStream& stream, int32_t page) override;
  void decode(CStream& stream, int32_t page) override;
};

}  // namespace DEDIRO
