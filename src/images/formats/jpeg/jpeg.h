// JPEG: decoding to 8-bit gray, 24-bit RGB or 32-bit CMYK, and placing a JPEG unchanged.
#pragma once

#include "images/decoder.h"

namespace DEDIRO {

// Four components are delivered as inks, whatever form the file stores them in; Decode with kAsStored keeps
// them as they are (for the data of PDF streams, where /Decode tells).
class CJPGDecoder : public IDecoder {
 public:
  static constexpr int32_t kAsStored = -1;

  ImageFormat GetFormat() const override { return ifJPEG; }

 protected:
  void readHeader(CStream& stream, int32_t page) override;
  void readResolution(CStream& stream, int32_t page, uint32_t& x, uint32_t& y) override;
  void decode(CStream& stream, int32_t page) override;
};

// Copies the JPEG at the source's position without loss and without its metadata; its colour profile goes to
// the decoder's GetStream(). No pixel is decoded: the compressed data of a baseline file is copied as it is,
// other files are written anew as baseline from their coefficients. Returns 0 or a negative code.
int32_t TransferJPEGCoefficients(IDecoder& decoder, CStream& source, CStream& destination);

}  // namespace DEDIRO
