// Windows bitmaps: files, and the headerless bitmaps (DIB) of memory and metafile records. 1 to 32 bits per
// pixel, run-length compression, bit fields; a JPEG or PNG inside a bitmap is reported, not decoded (see
// OpenEmbeddedImage).
//
// Pixels stay as the file has them where TImageBuffer can say it (bottom-up, blue first); 16-bit pixels and
// bit fields become 24-bit RGB.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "images/decoder.h"

namespace DEDIRO {

struct BitmapHeader {
  uint32_t size = 0;  // 12 is the old core header
  uint32_t width = 0, height = 0;
  bool bottomUp = true;
  uint16_t bitsPerPixel = 0;
  uint32_t compression = 0;
  int32_t perMetreX = 0, perMetreY = 0;
  uint32_t colorsUsed = 0;

  bool isCore() const { return size == 12; }
};

class CBMPDecoder : public IDecoder {
 public:
  ImageFormat GetFormat() const override { return ifBMP; }

  struct Embedded {
    ImageFormat format = ifUnknown;  // ifJPEG, ifPNG or none
    int64_t offset = 0;              // from the stream's position
  };
  Embedded GetEmbeddedCompression(CStream& stream) const;

 protected:
  CBMPDecoder(std::span<const uint8_t> logicalPalette, bool hasFileHeader)
      : logicalPalette_(logicalPalette), hasFileHeader_(hasFileHeader) {}

  void readHeader(CStream& stream, int32_t page) override;
  void readResolution(CStream& stream, int32_t page, uint32_t& x, uint32_t& y) override;
  void decode(CStream& stream, int32_t page) override;

 public:
  CBMPDecoder() = default;

 private:
  void readColorProfile(CStream& stream, int64_t headerAt, int64_t end);
  void readPalette(CStream& stream, const BitmapHeader& header, int64_t room);
  void dropMonoPalette(const BitmapHeader& header);
  void readRows(CStream& stream, const BitmapHeader& header);
  void expandRuns(CStream& stream, const BitmapHeader& header);
  // Where the components of a pixel are.
  struct BitFields {
    uint32_t red = 0, green = 0, blue = 0, alpha = 0;
  };
  void expandBitFields(const BitFields& masks);
  // The fourth byte of 32-bit pixels counts.
  bool blendsAlpha() const { return (blendFunction_ & 0x01000000) != 0; }

  std::span<const uint8_t> logicalPalette_;
  bool hasFileHeader_ = true;
  uint32_t blendFunction_ = 0;
};

// The page of Decode is the raster operation or alpha-blend function that the bitmap is drawn with.
class CDIBDecoder : public CBMPDecoder {
 public:
  // `logicalPalette`: the metafile's current palette, entries of 4 bytes beginning with R, G, B, for bitmaps
  // whose colours are indexes into it. It must outlive the decoder.
  explicit CDIBDecoder(std::span<const uint8_t> logicalPalette = {}) : CBMPDecoder(logicalPalette, false) {}
};

}  // namespace DEDIRO
