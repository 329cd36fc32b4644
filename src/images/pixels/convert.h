// Pixel formats: any image to RGB, CMYK, gray or one bit, in place, and RowReader for those who only want to
// read rows without changing the image (encoders, the resampler).
//
// The operations throw CDrvException and then leave the image as it was. Results are top-down, in R, G, B or
// C, M, Y, K order. `alignBits` (8, 16, 24 or 32) pads the rows of the result; 8 packs them. A colour kind is
// esDeviceRGB, esDeviceCMYK or esDeviceGray (foundation/math/color.h).
#pragma once

#include <array>
#include <cstdint>

#include "foundation/math/color.h"
#include "images/pixels/pixel_buffer.h"

namespace DEDIRO {

// The one row reader: rows of any depth and layout as bytes of one colour kind.
//
//   RowReader rgb(image, esDeviceRGB);
//   std::vector<uint8_t> row(rgb.size());
//   for (uint32_t y = 0; y < image.height; ++y) rgb.read(y, row.data());
//
// Gray levels are scaled to 8 bits. A 1-bit image without palette gives white for 1 and black for 0, or the
// two packed colours of the wanted kind; `inverted` exchanges them. The image must stay as it is while the
// reader lives.
class RowReader {
 public:
  RowReader(const TImageBuffer& image, int32_t colorKind);
  RowReader(const TImageBuffer& image, int32_t colorKind, uint32_t colorOne, uint32_t colorZero);

  uint32_t bytesPerPixel() const { return bytesPerPixel_; }
  size_t size() const { return size_t{image_.width} * bytesPerPixel_; }
  void read(uint32_t y, uint8_t* to) const;
  // Up to 8 bits per pixel: what a sample value becomes.
  const uint8_t* colorOf(uint8_t sample) const { return colors_[sample].data(); }

 private:
  template <size_t bytes>
  void readIndexed(const uint8_t* from, uint8_t* to) const;

  const TImageBuffer& image_;
  const int32_t colorKind_;
  uint32_t bytesPerPixel_;
  std::array<std::array<uint8_t, 4>, 256> colors_;  // colorOf
};

// How the bytes of a pixel of 16 bits or more are laid out.
enum class PixelLayout { RGB, BGR, RGBX, BGRX, CMYK, KYMC, RGB555 };
// `count` pixels into packed bytes of a colour kind.
void convertPixels(const uint8_t* from, PixelLayout layout, size_t count, int32_t colorKind, uint8_t* to);

// Any depth to 24-bit RGB, 32-bit CMYK or 8-bit gray. The two colours, packed in the target's kind, are those
// of a 1-bit image without palette. A gray image (2 to 15 bits, no palette) stays as it is.
void ConvertToRGB(TImageBuffer& image, uint32_t colorOne = 0xFFFFFF, uint32_t colorZero = 0,
                  uint32_t alignBits = 8);
void ConvertToCMYK(TImageBuffer& image, uint32_t colorOne = 0, uint32_t colorZero = 0xFF,
                   uint32_t alignBits = 8);
void ConvertToGray(TImageBuffer& image, uint32_t colorOne = 0xFF, uint32_t colorZero = 0,
                   uint32_t alignBits = 8);
// One of the three, with white and black as the colours of a 1-bit image.
void ConvertToKind(TImageBuffer& image, int32_t colorKind, uint32_t alignBits = 8);

// Brings the palette into the colour kind and leaves the indexes; for gray the whole image becomes 8-bit
// gray.
void ConvertPalette(TImageBuffer& image, int32_t colorKind, uint32_t alignBits = 8);
// Rows top-down, padded as asked; 16 bits become 24, `bgr` pixels R, G, B.
void NormalizeRows(TImageBuffer& image, uint32_t alignBits = 8);
// Both.
void ConvertIndexed(TImageBuffer& image, int32_t colorKind, uint32_t alignBits = 8);

// Any depth to 1 bit (1 is white) by error diffusion; a 1-bit image stays.
void DitherTo1Bit(TImageBuffer& image, uint32_t alignBits = 8);

// Columns x1 to x2 - 1; rows y1 to y2 - 1 counted upwards from the bottom row.
struct TCropRect {
  int32_t x1, y1, x2, y2;
};
// A rectangle that is empty or leaves the image changes nothing.
void CropImage(TImageBuffer& image, const TCropRect& rect);

// Exchanges red and blue of 24- and 32-bit RGB pixels; no flag changes.
void SwapRedBlue(TImageBuffer& image);
// Complements every sample and `inverted`.
void InvertPixels(TImageBuffer& image);

}  // namespace DEDIRO
