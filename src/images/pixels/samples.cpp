/*
 * Turns pixels of varied depth into whole bytes: one function replaces an image by its rows
 * converted to a device colour kind, the other spreads packed samples out to a byte apiece.
 */
#include "images/pixels/samples.h"

#include <algorithm>
#include <cstring>

#include "images/pixels/convert.h"

namespace Vidudi {

using namespace DEDIRO;

void ExpandPixels(TImageBuffer& image, int32_t colorKind) {
  const RowReader rows(image, colorKind);
  TImageBuffer result;
  result.Allocate(image.width, image.height, static_cast<uint16_t>(8 * rows.bytesPerPixel()));
  for (uint32_t y = 0; y < image.height; ++y) rows.read(y, result.writableRow(y).data());
  result.cmyk = colorKind == esDeviceCMYK;
  image = std::move(result);
}

Bytes UnpackSamples(std::span<const uint8_t> data, size_t samples, size_t rows, uint32_t bits, bool scales) {
  Bytes result(pixelBytes(samples, rows, 8));
  std::memset(result.data(), 0, result.size());
  const size_t rowSize = rowBytes(samples, bits);
  const uint32_t most = (1u << std::min(bits, 8u)) - 1;
  // Spreads the largest sample to 255: 2 bits have a largest value of 3 and a factor of 85, 4 bits
  // have 15 and 17.
  const auto factor = static_cast<uint8_t>(scales ? 255 / most : 1);
  uint8_t* to = result.data();
  for (size_t y = 0; y < rows && y * rowSize < data.size(); ++y, to += samples) {
    const auto row = data.subspan(y * rowSize, std::min(rowSize, data.size() - y * rowSize));
    const size_t available = std::min(samples, row.size() * 8 / bits);
    if (bits == 8) {
      std::memcpy(to, row.data(), available);
    } else if (bits == 16) {
      for (size_t x = 0; x < available; ++x) to[x] = row[2 * x];
    } else {
      for (size_t x = 0; x < available; ++x) {
        // The first sample sits in the highest bits: with 2 bits, x = 1 gives a shift of 4.
        const uint32_t shift = 8 - bits - static_cast<uint32_t>(x * bits % 8);
        to[x] = static_cast<uint8_t>((row[x * bits / 8] >> shift & most) * factor);
      }
    }
  }
  return result;
}

}  // namespace Vidudi
