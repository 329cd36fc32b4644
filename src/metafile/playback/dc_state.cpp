#include "metafile/playback/dc_state.h"

#include <cmath>
#include <iterator>
#include <limits>

namespace Vidudi::emf {
namespace {

constexpr uint32_t kPaletteIndex = 0x1000000;
constexpr uint32_t kDefaultPalette[] = {0x000000, 0x000080, 0x008000, 0x008080, 0x800000, 0x800080,
                                        0x808000, 0xC0C0C0, 0xC0DCC0, 0xF0CAA6, 0xF0FBFF, 0xA4A0A0,
                                        0x808080, 0x0000FF, 0x00FF00, 0x00FFFF, 0xFF0000, 0xFF00FF,
                                        0xFFFF00, 0xFFFFFF, 0x000000, 0x000000};

// An empty window or viewport keeps the factor that there is.
void updateFactor(Mapping::Axis& axis) {
  const double factor = axis.viewportExtent / axis.windowExtent;
  if (std::isnormal(factor)) axis.factor = factor;
}

// A viewport that does not begin at 0 keeps its middle.
void shrinkViewport(Mapping::Axis& axis, double factor) {
  const double extent = std::abs(factor / axis.factor) * axis.viewportExtent;
  if (std::abs(axis.viewportOrigin) >= std::numeric_limits<float>::epsilon())
    axis.viewportOrigin += (axis.viewportExtent - extent) / 2;
  axis.viewportExtent = extent;
  updateFactor(axis);
}

}  // namespace

void Mapping::Recalculate() {
  updateFactor(x);
  updateFactor(y);
  if (mode != MM_ISOTROPIC) return;
  if (std::abs(y.factor) > std::abs(x.factor))
    shrinkViewport(y, x.factor);
  else
    shrinkViewport(x, y.factor);
}

// A window of one unit does not mean that a unit fills the picture: it counts on the viewport of a new
// device.
void Mapping::SetWindowExtent(Point extent) {
  if (!hasOwnViewport && std::abs(extent.x) == 1 && std::abs(extent.y) == 1) SetViewportExtent({1, 1});
  x.windowExtent = extent.x;
  y.windowExtent = extent.y;
  Recalculate();
}

void Mapping::SetViewportExtent(Point extent) {
  hasOwnViewport = true;
  x.viewportExtent = extent.x;
  y.viewportExtent = extent.y;
  Recalculate();
}

Matrix Mapping::ToDevice() const {
  return world * Matrix{x.factor,
                        0,
                        0,
                        y.factor,
                        x.viewportOrigin - x.windowOrigin * x.factor,
                        y.viewportOrigin - y.windowOrigin * y.factor};
}

uint32_t ResolveColor(uint32_t word, uint32_t paletteSize) {
  const uint32_t index = word - kPaletteIndex;
  return index < paletteSize && index < std::size(kDefaultPalette) ? kDefaultPalette[index] : word & kWhite;
}

}  // namespace Vidudi::emf
