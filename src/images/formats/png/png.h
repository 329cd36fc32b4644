// PNG: palette and gray images keep their depth, colour becomes 24-bit RGB, soft edges are laid on white.
#pragma once

#include <cstdint>
#include <span>

#include "images/decoder.h"

namespace DEDIRO {

class CPNGDecoder : public IDecoder {
 public:
  ImageFormat GetFormat() const override { return ifPNG; }

  // Appends the rows to `out` as they are compressed in the file; a PDF has them behind a PNG predictor.
  // Image() and GetStream() tell the rest. False when the file has to be decoded: it is interlaced or not
  // compressed, has anything clear or samples of 16 bits, or is damaged. Then the stream is where it was, and
  // `out` is empty.
  bool CopyRows(CStream& stream, CStream& out);

 protected:
  void readHeader(CStream& stream, int32_t page) override;
  void readResolution(CStream& stream, int32_t page, uint32_t& x, uint32_t& y) override;
  void decode(CStream& stream, int32_t page) override;

 private:
  bool readCopied(CStream& stream);
  void layOnPaper(std::span<const uint8_t> alphas);
};

}  // namespace DEDIRO
