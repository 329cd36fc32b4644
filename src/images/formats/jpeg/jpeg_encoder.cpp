/*
 * Compresses a gray, RGB or CMYK image to stream_, one row at a time. EncoderRows supplies each
 * row in the form the file needs, and JpegWriter passes the compressed bytes on. Setup and writing
 * share one run, whose false result becomes an exception.
 */
#include <algorithm>

#include "images/encoder.h"
#include "images/encoder_rows.h"
#include "images/formats/jpeg/jpeg_library.h"

namespace DEDIRO {

void CJPGEncoder::encode(const TImageBuffer& image, int32_t, int32_t level, int32_t quality) {
  // Gray means 8 bits without a palette; indexed pixels are refused, as are rows in BGR order.
  const bool isGray = image.bitsPerPixel == 8 && image.paletteCount() == 0;
  const bool isRGB = image.bitsPerPixel == 24 && !image.bgr;
  const bool isCMYK = image.bitsPerPixel == 32 && image.cmyk && !image.bgr;
  const bool isTooLarge = std::max(image.width, image.height) > JPEG_MAX_DIMENSION;
  if (isTooLarge || (!isGray && !isRGB && !isCMYK)) throw CDrvException(kPixelFormatUnsupported);

  // The library marks CMYK files with an Adobe marker by default, and CJPGDecoder takes inks under
  // that marker for complements. Other uses get the inks unchanged.
  EncoderRows rows(image, {.complement = isCMYK && use_ == Use::File});
  JpegWriter writer(stream_);
  auto& info = writer.info;
  info.image_width = image.width;
  info.image_height = image.height;
  info.input_components = image.bitsPerPixel / 8;
  info.in_color_space = isGray ? JCS_GRAYSCALE : isRGB ? JCS_RGB : JCS_CMYK;
  const bool done = writer.run([&] {
    // Needs in_color_space to be set, and overwrites density and coding options, so those follow
    // it.
    jpeg_set_defaults(&info);
    info.density_unit = 1;  // dots per inch
    // The field has 16 bits: 70000 is stored as 65535 instead of wrapping to 4464.
    info.X_density = static_cast<UINT16>(std::min(resolutionX_, 0xFFFFu));
    info.Y_density = static_cast<UINT16>(std::min(resolutionY_, 0xFFFFu));
    info.optimize_coding = level == 3;
    // Quality 0 stands for 100. TRUE keeps the quantisation values within the 8 bits of baseline
    // files.
    jpeg_set_quality(&info, quality == 0 ? 100 : quality, TRUE);
    jpeg_start_compress(&info, TRUE);
    while (info.next_scanline < info.image_height) {
      JSAMPROW row = rows.read(info.next_scanline);
      jpeg_write_scanlines(&info, &row, 1);
    }
    jpeg_finish_compress(&info);
  });
  if (!done) throw CDrvException(kOutOfMemory);
}

}  // namespace DEDIRO
