// JPEG 2000 (files with boxes and bare code streams) and the uncompressed PGX images that belong to it: 8-bit
// gray, 24-bit RGB or four components as they are.
#pragma once

#include "images/decoder.h"

namespace DEDIRO {

class CJP2Decoder : public IDecoder {
 public:
  ImageFormat GetFormat() const override { return ifJPEG2000; }

 protected:
  void readHeader(CStream& stream, int32_t page) override;
  void decode(CStream& stream, int32_t page) override;

 private:
  void decodePGX(CStream& stream);
};

}  // namespace DEDIRO
