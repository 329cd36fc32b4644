// Resources: makes the images, patterns and shadings that a metafile needs. They belong to the document, and
// what was made for one metafile serves all that follow.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <tuple>

#include "images/formats/image_dib.h"
#include "metafile/playback/dc_state.h"
#include "metafile/playback/dib.h"
#include "metafile/playback/output.h"
#include "objects/image/image.h"

namespace Vidudi {
class Context;
}

namespace Vidudi::emf {

// A bitmap as a record draws it. The bytes of `record` come from `dib`.
struct TEMFImage {
  DIB dib;
  DEDIRO::TEMFBitmap record;
  std::optional<DEDIRO::TCropRect> crop = {};
};

class Resources {
 public:
  Resources(Context& context, size_t recordBytes);

  // How the document wants its colours.
  int32_t ColorKind() const;
  TEMFOutput::BlackAndWhite BlackAndWhite() const;

  // These throw CDrvException. A full opacity needs no graphics state.
  DEDIRO::CBaseResource* Opacity(double opacity);
  CPDFImage& Image(const TEMFImage& image, const TEMFImage* mask);
  DEDIRO::CBaseResource& Shading(Point from, Point to, uint32_t fromColor, uint32_t toColor);

  // These two give null for a pattern that cannot be made, and throw only fatal errors and kTooEntangled.
  DEDIRO::CBaseResource* HatchPattern(uint32_t hatch, uint32_t color, double distance);
  struct MonoColors {
    uint32_t one, zero;
  };
  // `scale` is the size of a pixel on the page.
  DEDIRO::CBaseResource* BitmapPattern(const Brush& brush, MonoColors colors,
                                       std::span<const uint8_t> palette, Point scale);

 private:
  CPDFImage& imageOf(const TEMFImage& source, CPDFImage* mask);
  void spend(uint64_t pixelBytes);
  DEDIRO::CBaseResource* tile(TEMFImage image, Point scale);

  Context& context_;
  int64_t pixelBytesLeft_;
  // Spares the digest of a brush that paints again: by its bitmap, the palette and the two colours.
  std::map<std::tuple<const uint8_t*, const uint8_t*, uint32_t, uint32_t>, DEDIRO::CBaseResource*> brushes_;
};

}  // namespace Vidudi::emf
