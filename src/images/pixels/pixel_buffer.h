// TImageBuffer: decoded pixels with their layout, palette and colour flags. Decoders fill one, every pixel
// operation, encoder and the compression take one.
//
//   TImageBuffer image;
//   image.Allocate(width, height, 24);            // or Assign(rows, ...) / Borrow(callersRows, ...)
//   std::memcpy(image.writableRow(0).data(), ...);  // row 0 is the top one, whatever the direction in memory
//
// The buffer owns its pixels, or looks at bytes of a caller (Borrow) that must outlive it; borrowed bytes are
// never changed: whoever writes to them gets a copy first. Moving the buffer moves the pixels, nothing copies
// them silently.
//
// Bits per pixel:
//   1            most significant bit first; without palette 1 is white, with `inverted` 0 is white
//   2, 4, 8      palette index, or gray level when there is no palette
//   16           a word in the machine's byte order: red in bits 10-14, green 5-9, blue 0-4
//   24           R, G, B; with `bgr` B, G, R
//   32           R, G, B, ignored; with `bgr` B, G, R, ignored; with `cmyk` C, M, Y, K; with both K, Y, M, C
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "foundation/buffer.h"
#include "foundation/errors.h"
#include "foundation/math/color.h"

namespace DEDIRO {

// No pixel buffer is larger.
constexpr uint64_t kMaxPixelBytes = 0x7FFFFFFF;
// "Out of memory!", but not fatal: nothing was asked for yet. A damaged picture must not cost the document.
constexpr int32_t kImageTooLarge = withType(E_FILE_ERROR, kOutOfMemory);

// Every byte becomes 255 minus itself.
void complement(std::span<uint8_t> samples);

// The bytes from one row to the next when rows are padded to `alignBits` (8: packed to whole bytes, 32: BMP).
// Throws kImageReadError for a width of 0 and kImageTooLarge for a row that no buffer can hold.
size_t rowBytes(uint64_t width, uint32_t bitsPerPixel, uint32_t alignBits = 8);

// The size of a whole picture; to be asked before any memory is, with the numbers just as a file gives them.
// Throws kImageReadError when width or height is 0 and kImageTooLarge above kMaxPixelBytes.
size_t pixelBytes(uint64_t width, uint64_t height, uint32_t bitsPerPixel, uint32_t alignBits = 8);

struct TImageBuffer {
  uint16_t bitsPerPixel = 0;
  bool bgr = false;       // components of pixels or palette entries are stored in reverse order
  bool cmyk = false;      // pixels or palette entries are C, M, Y, K
  bool inverted = false;  // sample values are the complements of the usual ones
  uint32_t width = 0;
  uint32_t height = 0;
  int64_t stride = 0;  // bytes from one row to the next one below it; negative: the bottom row comes first

  // Entries of `paletteEntrySize` bytes: 3 (R, G, B), 4 (C, M, Y, K) or 1 (gray, only from images of a PDF).
  // Used up to 8 bits per pixel. Ask through paletteCount and PaletteColor.
  std::vector<uint8_t> palette;
  uint8_t paletteEntrySize = 3;

  // New, uninitialised, top-down pixels; the caller fills every row. Flags and palette stay. Throws as
  // pixelBytes.
  void Allocate(uint32_t newWidth, uint32_t newHeight, uint16_t bits, uint32_t alignBits = 8);
  // Takes rows over, or looks at them. Flags and palette stay. Throws kShortBuffer when `data` does not
  // hold all rows.
  void Assign(Bytes data, uint32_t newWidth, uint32_t newHeight, int64_t newStride, uint16_t bits);
  void Borrow(std::span<const uint8_t> data, uint32_t newWidth, uint32_t newHeight, int64_t newStride,
              uint16_t bits);
  // Drops pixels and palette; size, depth and flags stay for those who describe the image later.
  void Free();

  bool hasPixels() const { return !data().empty(); }
  bool dataBorrowed() const { return !borrowed_.empty(); }
  // The pixels as they lie in memory.
  std::span<const uint8_t> data() const {
    return dataBorrowed() ? borrowed_ : std::span<const uint8_t>(owned_);
  }
  std::span<uint8_t> writableData();
  // Hands the pixels over (a copy of borrowed ones), cut to |stride| x height bytes.
  Bytes DetachData();

  // The bytes that hold row y, 0 being the top one, without padding.
  std::span<const uint8_t> row(uint32_t y) const {
    return data().subspan(rowStart(y), rowBytes(width, bitsPerPixel));
  }
  std::span<uint8_t> writableRow(uint32_t y) {
    return writableData().subspan(rowStart(y), rowBytes(width, bitsPerPixel));
  }
  // Turns the picture upside down without touching a pixel.
  void FlipRows() { stride = -stride; }

  // 0 when there is no palette, or none that the depth can use.
  uint32_t paletteCount() const {
    return bitsPerPixel <= 8 ? static_cast<uint32_t>(palette.size() / paletteEntrySize) : 0;
  }
  // 2 to 15 bits per pixel without palette.
  bool isGray() const { return bitsPerPixel >= 2 && bitsPerPixel <= 15 && paletteCount() == 0; }
  int32_t paletteKind() const {
    return paletteEntrySize == 4 ? esDeviceCMYK : paletteEntrySize == 1 ? esDeviceGray : esDeviceRGB;
  }
  // The packed colour of an entry in its own kind; an index behind the end takes the last entry.
  uint32_t PaletteColor(uint32_t index) const;
  // The first entry of that packed colour; -1 when there is none or the palette is of another kind.
  int32_t FindPaletteIndex(int32_t colorKind, uint32_t color) const;
  // The two packed RGB colours of a 1-bit image as its palette: CMYK entries for esDeviceCMYK, RGB
  // entries for RGB and gray.
  void SetMonoPalette(int32_t colorKind, uint32_t colorOne, uint32_t colorZero);

 private:
  size_t rowStart(uint32_t y) const {
    const int64_t fromFirst = stride < 0 ? static_cast<int64_t>(height) - 1 - y : y;
    return static_cast<size_t>(fromFirst * (stride < 0 ? -stride : stride));
  }
  void setLayout(size_t available, uint32_t newWidth, uint32_t newHeight, int64_t newStride, uint16_t bits);

  Bytes owned_;
  std::span<const uint8_t> borrowed_;
};

}  // namespace DEDIRO
