/*
 * Picks the stream filter for an image from its depth, palette and size, then writes the pixels
 * through deflate or an encoder. CompressImage() first replaces the wanted filter by the effective
 * one, and deflate() may change it once more, so callers must read `filter` back. The pixels are
 * spent on the way, while the palette is kept.
 */
#include "images/compress.h"

#include <utility>

#include "images/pixels/convert.h"
#include "images/row_filters.h"

namespace DEDIRO {
namespace {

constexpr uint32_t kShortPalette = 64;
constexpr uint32_t kLargestJPEG = 65500;  // pixels along one side

bool isPhoto(int32_t filter) { return filter == cfJPEG || filter == cfJP2K; }

int32_t filterByPixels(const TImageBuffer& image, int32_t wanted) {
  const uint32_t colors = image.paletteCount();
  switch (image.bitsPerPixel) {
    case 1:
      if (colors > 0) return cfFlate;
      return wanted == cfFlate || wanted == cfCCITT3 ? wanted : cfCCITT4;
    case 8:
      if (colors == 0) return isPhoto(wanted) ? wanted : cfFlate;
      if (colors <= kShortPalette) return cfFlate;
      // Reached with more than 64 colours: a wanted filter above cfFlate and up to cfFlateBW turns
      // into JPEG, others stay.
      return wanted > cfFlate && wanted <= cfFlateBW ? cfJPEG : wanted;
    case 24:
    case 32:
      return wanted == cfCCITT3 || wanted == cfCCITT4 ? cfFlate : wanted;
    default:
      return cfFlate;
  }
}

void dropPixels(TImageBuffer& image) {
  // Set aside so that Free() cannot take the palette along with the pixels.
  auto palette = std::move(image.palette);
  image.Free();
  image.palette = std::move(palette);
}

// Returns the filter that was applied.
int32_t deflate(TImageBuffer& image, CStream& out, int32_t level) {
  const bool isFiltered = IsWorthFiltering(image);
  out.AttachBuffer(isFiltered ? TakeFilteredRows(image) : image.DetachData());
  const int64_t size = out.Compress(level == 0 ? 1 : level, true);
  if (size < 0) throw CDrvException(static_cast<int32_t>(size));
  return isFiltered ? kFlateOfFilteredRows : cfFlate;
}

}  // namespace

int32_t EffectiveFilter(const TImageBuffer& image, int32_t wanted) {
  const int32_t filter = filterByPixels(image, wanted);
  const bool isTooLarge = image.width > kLargestJPEG || image.height > kLargestJPEG;
  // A JPEG 70000 pixels wide becomes cfFlate; cfJP2K is not held to this limit.
  return filter == cfJPEG && isTooLarge ? cfFlate : filter;
}

void CompressImage(TImageBuffer& image, CStream& out, int32_t colorKind, int32_t& filter, int32_t level,
                   int32_t quality) {
  filter = EffectiveFilter(image, filter);
  if (filter == cfFlate) {
    filter = deflate(image, out, level);
    return;
  }
  // After EffectiveFilter() only images of 8 bits get here with a photo filter. The colour kind is
  // checked before the conversion, so a bad one throws with the pixels unchanged.
  if (isPhoto(filter) && image.bitsPerPixel > 1 && image.bitsPerPixel < 16) {
    if (colorKind < esDeviceRGB || colorKind > esDeviceGray) throw CDrvException(kInvalidColorSpace);
    ConvertToKind(image, colorKind);
  }

  std::unique_ptr<IEncoder> encoder;
  if (filter == cfJPEG) {
    encoder = std::make_unique<CJPGEncoder>(out, CJPGEncoder::Use::PDF);
  } else if (filter == cfJP2K) {
    encoder = std::make_unique<CJP2Encoder>(out);
  } else if (filter == cfCCITT3 || filter == cfCCITT4) {
    encoder = std::make_unique<CCCITTFaxEncoder>(out);
  } else {
    throw CDrvException(kUnknownError);
  }
  const int32_t code = encoder->Encode(image, filter, level, quality);
  // Comes before the check of `code`, so the pixels are gone even when the encoder has failed.
  dropPixels(image);
  if (code < 0) throw CDrvException(code);
}

}  // namespace DEDIRO
