// PNG: palette and gray images keep their depth, colour becomes 24-bit RGB, soft edges are laid on white.
#pragma once

#include "images/decoder.h"

namespace DEDIRO {

class CPNGDecoder : public IDecoder {
 public:
  ImageFormat GetFormat() const override { return ifPNG; }

 protected:
  void readHeader(CStream& stream, int32_t page) override;
  void readResolution(CStream& stream, int32_t page, uint32_t& x, uint32_t& y) override;
  void decode(CStream& stream, int32_t page) override;
};

}  // namespace DEDIRO
