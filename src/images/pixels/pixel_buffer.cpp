/*
 * Checks the measurements of pixel buffers and manages whether pixels are owned or borrowed.
 * Allocate ends in Assign, and Assign and Borrow both let setLayout test the numbers before any
 * member changes, so a throw leaves the image as it was. Writing and detaching go through
 * writableData, which turns borrowed bytes into an owned copy first.
 */
#include "images/pixels/pixel_buffer.h"

#include <algorithm>
#include <cstring>

namespace DEDIRO {

void complement(std::span<uint8_t> samples) {
  for (uint8_t& sample : samples) sample = static_cast<uint8_t>(~sample);
}

size_t rowBytes(uint64_t width, uint32_t bitsPerPixel, uint32_t alignBits) {
  if (width == 0 || bitsPerPixel == 0) throw CDrvException(kImageReadError);
  // Dividing the limit keeps the product below from overflowing, however large the width is.
  if (width > kMaxPixelBytes * 8 / bitsPerPixel) throw CDrvException(kImageTooLarge);
  const uint64_t padding = alignBits - 1;
  // Five pixels of 24 bits are 120 bits; padding to 32 makes them 128, so the row takes 16 bytes.
  const uint64_t bytes = ((width * bitsPerPixel + padding) & ~padding) / 8;
  if (bytes > kMaxPixelBytes) throw CDrvException(kImageTooLarge);
  return static_cast<size_t>(bytes);
}

size_t pixelBytes(uint64_t width, uint64_t height, uint32_t bitsPerPixel, uint32_t alignBits) {
  const uint64_t row = rowBytes(width, bitsPerPixel, alignBits);
  if (height == 0) throw CDrvException(kImageReadError);
  if (height > kMaxPixelBytes / row) throw CDrvException(kImageTooLarge);
  return static_cast<size_t>(row * height);
}

void TImageBuffer::Allocate(uint32_t newWidth, uint32_t newHeight, uint16_t bits, uint32_t alignBits) {
  Bytes pixels(pixelBytes(newWidth, newHeight, bits, alignBits));
  const size_t padded = rowBytes(newWidth, bits, alignBits);
  // Nothing may write the bits behind the last pixel.
  if (const size_t full = size_t{newWidth} * bits / 8; full < padded) {
    // A partly used last byte is cleared as well: ten pixels of 1 bit fill one byte, and clearing
    // starts at the second.
    for (uint8_t* row = pixels.begin(); row < pixels.end(); row += padded) {
      std::memset(row + full, 0, padded - full);
    }
  }
  Assign(std::move(pixels), newWidth, newHeight, static_cast<int64_t>(padded), bits);
}

void TImageBuffer::Assign(Bytes data, uint32_t newWidth, uint32_t newHeight, int64_t newStride,
                          uint16_t bits) {
  setLayout(data.size(), newWidth, newHeight, newStride, bits);
  borrowed_ = {};
  owned_ = std::move(data);
}

void TImageBuffer::Borrow(std::span<const uint8_t> data, uint32_t newWidth, uint32_t newHeight,
                          int64_t newStride, uint16_t bits) {
  setLayout(data.size(), newWidth, newHeight, newStride, bits);
  owned_.clear();
  borrowed_ = data;
}

void TImageBuffer::setLayout(size_t available, uint32_t newWidth, uint32_t newHeight, int64_t newStride,
                             uint16_t bits) {
  // Called only for its exceptions. A height of 0 must not get past here, since newHeight - 1
  // would wrap around.
  pixelBytes(newWidth, newHeight, bits);
  const uint64_t needed = rowBytes(newWidth, bits);
  // Negated as an unsigned number, because the lowest int64_t has no positive counterpart.
  const uint64_t step = newStride < 0 ? -static_cast<uint64_t>(newStride) : static_cast<uint64_t>(newStride);
  // The last row may lack its padding: three rows of 10 bytes with a stride of 12 need 34 bytes,
  // not 36. The limit on the step keeps the product within 64 bits.
  if (step < needed || step > kMaxPixelBytes || available < step * (newHeight - 1) + needed) {
    throw CDrvException(kShortBuffer);
  }
  width = newWidth;
  height = newHeight;
  stride = newStride;
  bitsPerPixel = bits;
}

void TImageBuffer::Free() {
  owned_.clear();
  borrowed_ = {};
  palette.clear();
}

std::span<uint8_t> TImageBuffer::writableData() {
  if (dataBorrowed()) {
    // The copy has to be made before borrowed_ is emptied, because that view is the only way to
    // the caller's bytes.
    owned_ = Bytes(borrowed_);
    borrowed_ = {};
  }
  return {owned_.data(), owned_.size()};
}

Bytes TImageBuffer::DetachData() {
  writableData();
  const size_t rows = static_cast<size_t>(stride < 0 ? -stride : stride) * height;
  // Only ever shortens: a buffer whose last row came without padding stays smaller than rows.
  if (owned_.size() > rows) owned_.resize(rows);
  return std::exchange(owned_, Bytes());
}

uint32_t TImageBuffer::PaletteColor(uint32_t index) const {
  const uint32_t count = paletteCount();
  if (count == 0) return 0;
  const uint8_t* entry = &palette[size_t{std::min(index, count - 1)} * paletteEntrySize];
  switch (paletteEntrySize) {
    case 1:
      return entry[0];
    case 4:
      // The two entries of a 1-bit image are never reversed.
      return bgr && bitsPerPixel != 1 ? PackCMYK(entry[3], entry[2], entry[1], entry[0])
                                      : PackCMYK(entry[0], entry[1], entry[2], entry[3]);
    default:
      return bgr ? PackRGB(entry[2], entry[1], entry[0]) : PackRGB(entry[0], entry[1], entry[2]);
  }
}

int32_t TImageBuffer::FindPaletteIndex(int32_t colorKind, uint32_t color) const {
  if (colorKind != paletteKind()) return -1;
  // Bits above the colour are ignored; for gray, 0x1FF is looked up as 0xFF.
  if (colorKind == esDeviceRGB) color &= 0xFFFFFF;
  if (colorKind == esDeviceGray) color &= 0xFF;
  for (uint32_t i = 0; i < paletteCount(); ++i) {
    if (PaletteColor(i) == color) return static_cast<int32_t>(i);
  }
  return -1;
}

void TImageBuffer::SetMonoPalette(int32_t colorKind, uint32_t colorOne, uint32_t colorZero) {
  if (colorKind < esDeviceRGB || colorKind > esDeviceGray) throw CDrvException(kUnknownConstant);
  std::vector<uint8_t> entries;
  // Zero comes first because the sample value is the index of its entry.
  for (uint32_t color : {colorZero, colorOne}) {
    if (colorKind == esDeviceCMYK) {
      color = ConvertColor(esDeviceRGB, esDeviceCMYK, color);
      // C sits in the highest byte of a packed colour but red in the lowest, so the two loops run
      // in opposite directions: RGB 0x0000FF becomes the entry 255, 0, 0.
      for (int shift = 24; shift >= 0; shift -= 8) entries.push_back(static_cast<uint8_t>(color >> shift));
    } else {
      for (int shift = 0; shift <= 16; shift += 8) entries.push_back(static_cast<uint8_t>(color >> shift));
    }
  }
  palette = std::move(entries);
  paletteEntrySize = colorKind == esDeviceCMYK ? 4 : 3;
  cmyk = colorKind == esDeviceCMYK;
  bgr = false;
}

}  // namespace DEDIRO
