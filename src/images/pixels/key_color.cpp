/*
 * Merges the palette entries that repeat one colour, so that a single index stands for it.
 * UniteColor leaves the image alone unless IsRepeated finds a second entry; otherwise it builds a
 * table from old to new index and has replaceIndexes rewrite the pixels. The palette keeps its
 * entries and its order.
 */
#include "images/pixels/key_color.h"

#include <algorithm>
#include <array>
#include <numeric>

namespace DEDIRO {
namespace {

// Gives every pixel of up to 8 bits the index that stands for its own in the table.
void replaceIndexes(TImageBuffer& image, const std::array<uint8_t, 256>& indexes) {
  const uint32_t bits = image.bitsPerPixel, most = (1u << bits) - 1;
  std::array<uint8_t, 256> bytes{};  // what a byte of several pixels becomes
  // Every possible byte is worked out once. With 4 bits and index 3 replaced by 1, byte 0x35
  // becomes 0x15.
  for (uint32_t byte = 0; byte < bytes.size(); ++byte) {
    for (uint32_t shift = 0; shift < 8; shift += bits)
      bytes[byte] |= static_cast<uint8_t>(indexes[byte >> shift & most] << shift);
  }
  for (uint8_t& byte : image.writableData()) byte = bytes[byte];
}

}  // namespace

bool IsRepeated(const TImageBuffer& image, int32_t colorKind, uint32_t color) {
  const int32_t first = image.FindPaletteIndex(colorKind, color);
  if (first < 0) return false;
  const uint32_t found = image.PaletteColor(static_cast<uint32_t>(first));
  for (uint32_t i = static_cast<uint32_t>(first) + 1; i < image.paletteCount(); ++i) {
    if (image.PaletteColor(i) == found) return true;
  }
  return false;
}

void UniteColor(TImageBuffer& image, int32_t colorKind, uint32_t color) {
  if (image.bitsPerPixel > 8 || !IsRepeated(image, colorKind, color)) return;
  const auto first = static_cast<uint8_t>(image.FindPaletteIndex(colorKind, color));
  std::array<uint8_t, 256> indexes;
  std::iota(indexes.begin(), indexes.end(), uint8_t{0});
  // A palette can be longer than the table, which has only the 256 indexes a pixel can hold.
  for (uint32_t i = first; i < std::min<size_t>(image.paletteCount(), indexes.size()); ++i) {
    if (image.PaletteColor(i) == image.PaletteColor(first)) indexes[i] = first;
  }
  replaceIndexes(image, indexes);
}

}  // namespace DEDIRO
