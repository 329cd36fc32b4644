// JPEG 2000 (files with boxes and bare code streams) and the uncompressed PGX images that belong to it: 8-bit
// gray, 24-bit RGB or four components as they are.
#pragma once

#include "images/decoder.h"

namespace DEDIRO {

class CJP2Decoder : public IDecoder {
 public:
  // In place of the page: two components are delivered too, side by side. It takes the colour space of a PDF
  // stream to say what they mean; as a picture, 16 bits a pixel would pass for RGB.
  static constexpr int32_t kAsInks = -1;

  ImageFormat GetFormat() const override { return ifJPEG2000; }

 protected:
  void readHeader(CStream& stream, int32_t page) override;
  void decode(CStream& stream, int32_t page) override;

 private:
  void decodePGX(CStream& stream);
};

}  // namespace DEDIRO
