/*
 * Reads JPEG headers, resolution and pixels through JpegReader. Each entry point builds its own
 * reader and parses the header again, so nothing of the library's state survives between calls.
 * Decoding writes straight into the rows of image_, then turns stored complements into inks and
 * hands the colour profile to profile_.
 */
#include "images/formats/jpeg/jpeg.h"

#include "images/formats/jpeg/jpeg_library.h"

namespace DEDIRO {
namespace {

enum DensityUnit { kPerInch = 1, kPerCentimetre = 2 };

// Only files with the Adobe marker store the complements of the inks.
bool storesInvertedInks(const jpeg_decompress_struct& info) {
  return info.num_components == 4 && info.saw_Adobe_marker;
}

}  // namespace

void CJPGDecoder::readHeader(CStream& stream, int32_t) {
  JpegReader reader(stream);
  reader.readHeader(false);
  describe(reader.info.image_width, reader.info.image_height,
           8 * static_cast<uint32_t>(reader.info.num_components));
  image_.cmyk = reader.info.num_components == 4;
  invertedCMYK_ = storesInvertedInks(reader.info);
}

void CJPGDecoder::readResolution(CStream& stream, int32_t, uint32_t& x, uint32_t& y) {
  JpegReader reader(stream);
  reader.readHeader(false);
  const auto dotsPerInch = [&](uint32_t density) {
    // Rounds to whole dots per inch: 118 per centimetre gives (29972 + 50) / 100 = 300.
    if (reader.info.density_unit == kPerCentimetre) density = (density * 254 + 50) / 100;
    // Values below 72 are reported as 0. 28 per centimetre gives 71 and so becomes 0 too.
    return density < 72 ? 0 : density;
  };
  x = dotsPerInch(reader.info.X_density);
  y = dotsPerInch(reader.info.Y_density);
}

void CJPGDecoder::decode(CStream& stream, int32_t page) {
  JpegReader reader(stream);
  reader.readHeader(true);
  auto& info = reader.info;
  const int components = info.num_components;
  // Checked before Allocate, so that a header with huge dimensions cannot claim the memory first.
  // 4000 x 3000 pixels of three components add 36,000,000 bytes to what the reader keeps.
  reader.requireMemory(reader.keptBytes() +
                       uint64_t{info.image_width} * info.image_height * static_cast<uint64_t>(components));
  if (components != 1 && components != 3 && components != 4) throw CDrvException(kColorDepthUnsupported);

  image_.Allocate(info.image_width, info.image_height, static_cast<uint16_t>(8 * components));
  image_.cmyk = components == 4;
  uint8_t* const rows = image_.writableData().data();
  const size_t stride = static_cast<size_t>(image_.stride);
  const bool done = reader.run([&] {
    jpeg_start_decompress(&info);
    while (info.output_scanline < info.output_height) {
      JSAMPROW row = rows + info.output_scanline * stride;
      jpeg_read_scanlines(&info, &row, 1);
    }
  });
  if (!done) throw CDrvException(kReadFailed);

  invertedCMYK_ = storesInvertedInks(info);
  // The flag is set even with kAsStored, so it tells how the file stores its inks, not whether
  // they were complemented here.
  if (invertedCMYK_ && page != kAsStored) complement(image_.writableData());
  // The segments belong to the reader and must be joined while it exists.
  joinProfile(reader.profileSegments(), profile_);
}

}  // namespace DEDIRO
