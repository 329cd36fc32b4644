/*
 * Measures bare pixels in a caller's memory and presents them as a TImageBuffer. The palette is
 * copied but the rows are not, so the caller's bytes must outlive the buffer's use of them.
 */
#include "images/formats/image_raw.h"

#include <cstdlib>

namespace DEDIRO {

size_t TRawImage::size() const {
  const auto columns = static_cast<uint64_t>(std::abs(width)), rows = static_cast<uint64_t>(std::abs(height));
  return paletteBytes() + pixelBytes(columns, rows, bitsPerPixel, alignBits());
}

void TRawImage::borrow(TImageBuffer& buffer) const {
  const bool isCMYK = colorCount & riCMYK;
  // The mask in paletteEntries lets through up to 511 entries, hence the check for 256.
  if ((isCMYK && bitsPerPixel != 32) || paletteEntries() > 256) throw CDrvException(kWrongColorCount);
  if (bytes.size() < size()) throw CDrvException(kShortBuffer);

  const auto columns = static_cast<uint32_t>(std::abs(width)), rows = static_cast<uint32_t>(std::abs(height));
  const auto stride = static_cast<int64_t>(rowBytes(columns, bitsPerPixel, alignBits()));
  // Positive heights mean that the bottom row comes first, which the negative stride expresses. A
  // row of 10 pixels of 24 bits takes 30 bytes, or 32 when aligned to 32 bits.
  buffer.Borrow(bytes.subspan(paletteBytes()), columns, rows, height > 0 ? -stride : stride,
                static_cast<uint16_t>(bitsPerPixel));
  buffer.bgr = !(colorCount & riRGB);
  buffer.cmyk = isCMYK;
  buffer.inverted = false;
  buffer.palette.clear();
  buffer.paletteEntrySize = 3;
  const size_t step = colorCount & riRGB ? 3 : 4;
  for (size_t i = 0; i < paletteBytes(); i += step) {
    buffer.palette.insert(buffer.palette.end(), &bytes[i], &bytes[i] + 3);
  }
}

}  // namespace DEDIRO
