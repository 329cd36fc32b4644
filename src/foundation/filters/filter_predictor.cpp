/*
 * Turns samples stored as differences from their neighbours back into plain values, inside the
 * caller's buffer. UndoPredictor checks the parameters, works out the sizes of a row and a pixel
 * and chooses the method. TIFF rows depend only on themselves and keep their length. PNG rows also
 * need the finished row above and lose their type byte, so the result is shorter and rows must be
 * handled from the top down.
 */
#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "foundation/errors.h"
#include "foundation/filters/filters.h"

namespace DEDIRO {
namespace {

constexpr uint64_t kMaxRow = 0x7FFFFFFF;

void undoTiffBytes(std::span<uint8_t> data, size_t row, size_t pixel) {
  for (size_t start = 0; start < data.size(); start += row) {
    const size_t end = std::min(start + row, data.size());
    // Goes left to right because the byte one pixel back must be restored already: with 3 bytes a
    // pixel, 10 20 30 1 1 1 becomes 10 20 30 11 21 31. Sums wrap at 256.
    for (size_t i = start + pixel; i < end; ++i) data[i] = static_cast<uint8_t>(data[i] + data[i - pixel]);
  }
}

void undoTiffBits(std::span<uint8_t> data, size_t row, size_t pixel, size_t rowBits) {
  const auto mask = [](size_t bit) { return 0x80 >> bit % 8; };
  for (size_t start = 0; start < data.size(); start += row) {
    uint8_t* line = &data[start];
    // Leaves out the padding bits at the end of a row, and what is missing of a last row cut
    // short.
    const size_t end = std::min(rowBits, (data.size() - start) * 8);
    for (size_t bit = pixel; bit < end; ++bit) {
      const size_t left = bit - pixel;
      // Adding one-bit samples is an exclusive or with the restored bit one pixel to the left: 1 0
      // 1 with one colour becomes 1 1 0.
      if (line[left / 8] & mask(left)) line[bit / 8] = static_cast<uint8_t>(line[bit / 8] ^ mask(bit));
    }
  }
}

// Picks the neighbour nearest to left + up - corner; ties prefer left, then up. For 10, 20 and 12
// the estimate is 18, the distances are 8, 2 and 6, and the result is 20.
uint8_t paeth(int left, int up, int corner) {
  const int estimate = left + up - corner;
  const int toLeft = std::abs(estimate - left);
  const int toUp = std::abs(estimate - up);
  const int toCorner = std::abs(estimate - corner);
  return static_cast<uint8_t>(toLeft <= toUp && toLeft <= toCorner ? left : toUp <= toCorner ? up : corner);
}

// Reverses the filter of one row in place; `above` is the finished row before it, or null for the first.
bool undoPngRow(uint8_t type, uint8_t* __restrict row, size_t length, const uint8_t* __restrict above,
                size_t pixel) {
  switch (type) {
    case 0:
      return true;
    case 1:
      for (size_t i = pixel; i < length; ++i) row[i] = static_cast<uint8_t>(row[i] + row[i - pixel]);
      return true;
    case 2:
      // Without a row above, its bytes count as 0 and the row stays as it is.
      for (size_t i = 0; above && i < length; ++i) row[i] = static_cast<uint8_t>(row[i] + above[i]);
      return true;
    case 3:
      for (size_t i = 0; i < length; ++i) {
        // The sum is wider than a byte, so 200 and 100 average to 150 and do not wrap first.
        const unsigned sum = (i >= pixel ? row[i - pixel] : 0u) + (above ? above[i] : 0u);
        row[i] = static_cast<uint8_t>(row[i] + sum / 2);
      }
      return true;
    case 4:
      for (size_t i = 0; i < length; ++i) {
        const bool inside = i >= pixel;
        row[i] = static_cast<uint8_t>(row[i] + paeth(inside ? row[i - pixel] : 0, above ? above[i] : 0,
                                                     inside && above ? above[i - pixel] : 0));
      }
      return true;
    default:
      return false;
  }
}

// Removes the type bytes on the way. A last row that was cut short keeps what there is of it.
int64_t undoPng(std::span<uint8_t> data, size_t row, size_t pixel) {
  const uint8_t* above = nullptr;
  size_t written = 0;
  for (size_t at = 0; at < data.size();) {
    const uint8_t type = data[at++];
    const size_t length = std::min(row, data.size() - at);
    uint8_t* line = data.data() + written;
    // Rows close up over the type bytes, so the first moves by 1 byte, the second by 2. Source and
    // target may overlap, hence memmove.
    std::memmove(line, data.data() + at, length);
    if (!undoPngRow(type, line, length, above, pixel)) return kInvalidStreamValues;
    // The next row starts right behind this one. Only the last can be short, so `above` covers the
    // full length of any row that uses it.
    above = line;
    at += length;
    written += length;
  }
  return static_cast<int64_t>(written);
}

}  // namespace

int64_t UndoPredictor(std::span<uint8_t> data, uint32_t predictor, uint32_t bitsPerComponent, uint32_t colors,
                      uint32_t columns) {
  const auto length = static_cast<int64_t>(data.size());
  if (predictor <= 1) return length;
  const bool tiff = predictor == 2;
  // 10 to 15 are treated alike: the type byte in front of each row decides.
  if (!tiff && (predictor < 10 || predictor > 15)) return kDecompressFailed;
  // A row of 0 bytes would keep the TIFF loops from ever advancing.
  if (tiff && (colors == 0 || columns == 0)) return length;
  if (tiff && bitsPerComponent != 1 && bitsPerComponent != 8) return kDecompressFailed;

  const uint64_t pixelBits = uint64_t{colors} * bitsPerComponent;
  // The first test keeps the product in the second below 2^63, so it cannot overflow.
  if (pixelBits > kMaxRow || pixelBits * columns > kMaxRow * 8) return kInvalidStreamValues;
  const auto rowBits = static_cast<size_t>(pixelBits * columns);
  const size_t row = (rowBits + 7) / 8;
  // Rounded up to whole bytes: 3 colours of 4 bits are 12 bits, so a PNG filter looks 2 bytes
  // back.
  const auto pixel = static_cast<size_t>((pixelBits + 7) / 8);
  if (!tiff) return undoPng(data, row, std::max<size_t>(pixel, 1));
  if (bitsPerComponent == 8) {
    undoTiffBytes(data, row, pixel);
  } else {
    // Here the distance to the left neighbour is in bits; at one bit per component that is the
    // number of colours.
    undoTiffBits(data, row, colors, rowBits);
  }
  return length;
}

}  // namespace DEDIRO
