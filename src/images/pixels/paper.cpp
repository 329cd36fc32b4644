#include "images/pixels/paper.h"

#include <algorithm>
#include <array>

#include "foundation/math/color.h"

namespace DEDIRO {
namespace {

constexpr uint32_t kWhite = PackRGB(255, 255, 255);

// Gives every pixel of up to 8 bits the index that stands for its own in the table.
void replaceIndexes(TImageBuffer& image, const std::array<uint8_t, 256>& indexes) {
  const uint32_t bits = image.bitsPerPixel, most = (1u << bits) - 1;
  std::array<uint8_t, 256> bytes{};  // what a byte of several pixels becomes
  for (uint32_t byte = 0; byte < bytes.size(); ++byte) {
    for (uint32_t shift = 0; shift < 8; shift += bits)
      bytes[byte] |= static_cast<uint8_t>(indexes[byte >> shift & most] << shift);
  }
  for (uint8_t& byte : image.writableData()) byte = bytes[byte];
}

}  // namespace

void LayOnPaper(std::span<uint8_t> pixels, std::span<const uint8_t> alphas, uint8_t paper) {
  if (alphas.empty()) return;
  const size_t components = pixels.size() / alphas.size();
  uint8_t* sample = pixels.data();
  for (const uint8_t alpha : alphas) {
    for (size_t c = 0; c < components; ++c, ++sample) *sample = OnPaper(*sample, alpha, paper);
  }
}

void LayPaletteOnPaper(TImageBuffer& image, std::span<const uint8_t> alphas) {
  const uint32_t count = image.paletteCount();
  const size_t covered = std::min<size_t>(alphas.size(), count);
  LayOnPaper(std::span(image.palette).first(covered * image.paletteEntrySize), alphas.first(covered));

  std::array<uint8_t, 256> indexes;
  const int32_t white = image.FindPaletteIndex(esDeviceRGB, kWhite);
  for (uint32_t i = 0; i < indexes.size(); ++i) {
    const bool isWhite = white >= 0 && i < count && image.PaletteColor(i) == kWhite;
    indexes[i] = static_cast<uint8_t>(isWhite ? white : static_cast<int32_t>(i));
  }
  replaceIndexes(image, indexes);
}

}  // namespace DEDIRO
