/*
 * Writes a picture as a JP2 file from the stream's position on. The pixels are first spread over
 * one plane of integers for each component, for the layouts that componentsOf accepts; then the
 * settings follow from the level and the size, and the library compresses everything in one go.
 * Four components need a byte of the finished header changed afterwards, and the stream is left at
 * its end.
 */
#include <array>

#include "images/encoder.h"
#include "images/encoder_rows.h"
#include "images/formats/jpeg2000/jpeg2000_library.h"

namespace DEDIRO {
namespace {

// The library does not name the colour space of inks. This is the last byte of its number in the file.
constexpr int64_t kColorSpaceAt = 76;
constexpr uint8_t kCMYK = 12;

uint32_t componentsOf(const TImageBuffer& image) {
  if (image.bitsPerPixel == 1) return 1;
  if (image.bitsPerPixel == 8 && image.paletteCount() == 0) return 1;
  if (image.bitsPerPixel == 24 && !image.bgr) return 3;
  if (image.bitsPerPixel == 32 && image.cmyk && !image.bgr) return 4;
  throw CDrvException(kPixelFormatUnsupported);
}

OpjImage toLibraryImage(const TImageBuffer& image) {
  const uint32_t count = componentsOf(image);
  std::array<opj_image_cmptparm_t, 4> parameters{};
  for (auto& p : parameters) {
    p.dx = p.dy = 1;
    p.w = image.width;
    p.h = image.height;
    p.prec = image.bitsPerPixel == 1 ? 1 : 8;
  }
  const OPJ_COLOR_SPACE space = count == 1 ? OPJ_CLRSPC_GRAY : count == 3 ? OPJ_CLRSPC_SRGB : OPJ_CLRSPC_CMYK;
  OpjImage result(opj_image_create(count, parameters.data(), space));
  if (!result) throw CDrvException(kOutOfMemory);
  // The sizes in the parameters are those of the components; opj_image_create leaves the area of
  // the image itself at zero.
  result->x1 = image.width;
  result->y1 = image.height;
  EncoderRows rows(image, {.complement = image.bitsPerPixel == 1 && image.inverted});
  for (uint32_t y = 0; y < image.height; ++y) {
    const uint8_t* from = rows.read(y);
    for (uint32_t c = 0; c < count; ++c) {
      OPJ_INT32* to = result->comps[c].data + size_t{y} * image.width;
      for (uint32_t x = 0; x < image.width; ++x) {
        to[x] = image.bitsPerPixel == 1 ? from[x / 8] >> (7 - x % 8) & 1 : from[size_t{x} * count + c];
      }
    }
  }
  return result;
}

}  // namespace

void CJP2Encoder::encode(const TImageBuffer& image, int32_t, int32_t level, int32_t) {
  const OpjImage pixels = toLibraryImage(image);
  opj_cparameters_t parameters;
  opj_set_default_encoder_parameters(&parameters);
  parameters.tcp_numlayers = 1;
  parameters.tcp_rates[0] = 0;
  parameters.cp_disto_alloc = 1;
  parameters.irreversible = level == 3 && image.bitsPerPixel > 1;
  // The colour transform takes exactly three components, so gray and inks go without.
  parameters.tcp_mct = pixels->numcomps == 3;
  // The smallest resolution must keep a pixel.
  const uint32_t shorter = std::min(image.width, image.height);
  // With a shorter side of 20 and 6 resolutions, 20 >> 5 is 0 and 20 >> 4 is 1, so 5 remain.
  while (parameters.numresolution > 1 && shorter >> (parameters.numresolution - 1) == 0)
    --parameters.numresolution;

  const int64_t start = stream_.GetPos();
  const OpjCodec codec(opj_create_compress(OPJ_CODEC_JP2));
  const OpjStream out(stream_, false);
  if (!codec || !opj_setup_encoder(codec.get(), &parameters, pixels.get())) throw CDrvException(kOutOfMemory);
  if (!opj_start_compress(codec.get(), pixels.get(), out.get()) || !opj_encode(codec.get(), out.get()) ||
      !opj_end_compress(codec.get(), out.get())) {
    throw CDrvException(kCompressFailed);
  }
  // Not before opj_end_compress, since until then the header may still stand in the library's
  // buffer.
  if (pixels->numcomps == 4) {
    stream_.Seek(start + kColorSpaceAt);
    stream_.Write(&kCMYK, 1);
  }
  stream_.Seek(stream_.GetSize());  // the library came back to write lengths
}

}  // namespace DEDIRO
