// TRawImage: bare pixels from a caller's memory.
#pragma once

#include <cstdint>
#include <span>

#include "images/pixels/pixel_buffer.h"

namespace DEDIRO {

// Flags in the colour count.
enum RawImageFlags : uint16_t {
  riByteAligned = 0x1000,  // rows end on whole bytes, else on 32 bits
  riRGB = 0x2000,          // R, G, B and 3 bytes for a palette entry, else B, G, R and 4 bytes
  riCMYK = 0x4000,         // of 32 bits: C, M, Y, K with riRGB, else K, Y, M, C
};

struct TRawImage {
  std::span<const uint8_t> bytes;  // the palette, then the rows
  uint32_t bitsPerPixel = 0;
  uint32_t colorCount = 0;  // palette entries of images of 2 to 15 bits, at most 256, and flags
  int64_t width = 0;        // the sign does not count
  int64_t height = 0;       // negative: the top row comes first

  uint32_t paletteEntries() const { return hasPalette() ? colorCount & 0x1FF : 0; }
  size_t paletteBytes() const { return size_t{paletteEntries()} * (colorCount & riRGB ? 3 : 4); }
  // What the image takes of `bytes`. Throws for a size that no image has.
  size_t size() const;
  // Lets the buffer look at the pixels. Throws CDrvException.
  void borrow(TImageBuffer& buffer) const;

 private:
  bool hasPalette() const { return bitsPerPixel >= 2 && bitsPerPixel <= 15; }
  uint32_t alignBits() const { return colorCount & riByteAligned ? 8 : 32; }
};

}  // namespace DEDIRO
