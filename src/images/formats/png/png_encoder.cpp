/*
 * Writes an image buffer to the stream as a PNG that is not interlaced. The colour type is settled
 * first, so that an unsupported layout throws before a byte is written; then the rows are fetched
 * one by one, with channels swapped or bits complemented where the buffer differs from what PNG
 * stores.
 */
#include "images/encoder.h"
#include "images/encoder_rows.h"
#include "images/formats/png/png_library.h"
#include "images/resolution.h"

namespace DEDIRO {
namespace {

int colorTypeOf(const TImageBuffer& image) {
  if (image.bitsPerPixel == 1) return PNG_COLOR_TYPE_GRAY;
  // An 8-bit image with a palette falls through to the throw, since no palette is written here.
  if (image.bitsPerPixel == 8 && image.paletteCount() == 0) return PNG_COLOR_TYPE_GRAY;
  if (image.bitsPerPixel == 24) return PNG_COLOR_TYPE_RGB;
  if (image.bitsPerPixel == 32 && !image.cmyk) return PNG_COLOR_TYPE_RGB_ALPHA;
  throw CDrvException(kPixelFormatUnsupported);
}

}  // namespace

void CPNGEncoder::encode(const TImageBuffer& image, int32_t, int32_t, int32_t) {
  const int colorType = colorTypeOf(image), depth = image.bitsPerPixel == 1 ? 1 : 8;
  EncoderRows rows(image, {.swapRedBlue = image.bitsPerPixel >= 24 && image.bgr,
                           .complement = image.bitsPerPixel == 1 && image.inverted});
  // Like `rows`, built outside run(): a jump out of the lambda would skip their destructors.
  PngWriter writer(stream_);
  const bool done = writer.run([&] {
    png_set_compression_strategy(writer.png, 0);
    png_set_pHYs(writer.png, writer.info, toDotsPerMetre(resolutionX_), toDotsPerMetre(resolutionY_),
                 PNG_RESOLUTION_METER);
    png_set_IHDR(writer.png, writer.info, image.width, image.height, depth, colorType, PNG_INTERLACE_NONE,
                 PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    png_write_info(writer.png, writer.info);
    for (uint32_t y = 0; y < image.height; ++y) png_write_row(writer.png, rows.read(y));
    png_write_end(writer.png, writer.info);
  });
  if (!done) throw CDrvException(kCompressFailed);
}

}  // namespace DEDIRO
