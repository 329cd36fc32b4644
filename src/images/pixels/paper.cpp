/*
 * Blends samples with a flat ground by their alpha; the entries of a palette take the same path as
 * pixels.
 */
#include "images/pixels/paper.h"

#include <algorithm>

namespace DEDIRO {

void LayOnPaper(std::span<uint8_t> pixels, std::span<const uint8_t> alphas, uint8_t paper) {
  if (alphas.empty()) return;
  // Twelve bytes with four alphas give three samples per pixel.
  const size_t components = pixels.size() / alphas.size();
  uint8_t* sample = pixels.data();
  for (const uint8_t alpha : alphas) {
    for (size_t c = 0; c < components; ++c, ++sample) *sample = OnPaper(*sample, alpha, paper);
  }
}

void LayPaletteOnPaper(TImageBuffer& image, std::span<const uint8_t> alphas) {
  // Surplus alphas are dropped; entries without one keep their colour.
  const size_t covered = std::min<size_t>(alphas.size(), image.paletteCount());
  LayOnPaper(std::span(image.palette).first(covered * image.paletteEntrySize), alphas.first(covered));
}

}  // namespace DEDIRO
