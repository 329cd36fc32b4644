// CompressImage: pixels as the data of an image stream in a PDF.
//
//   int32_t filter = cfJPEG;                                  // what the document asks for
//   CompressImage(image, out, esDeviceRGB, filter, 1, 70);    // ... and now what the dictionary must name
#pragma once

#include <cstdint>

#include "foundation/stream.h"
#include "images/encoder.h"
#include "images/pixels/pixel_buffer.h"

namespace DEDIRO {

// The filter that fits the image best in place of the wanted one: pixels of one bit are not for JPEG, those
// of a short palette are smallest deflated, and so on.
int32_t EffectiveFilter(const TImageBuffer& image, int32_t wanted);

// Fills the memory stream `out` with the image, by the effective filter: a zlib stream for cfFlate, a whole
// JPEG or JPEG 2000 file, fax data behind CCCITTFaxEncoder::kHeaderSize bytes to skip. Rows must be top-down
// and packed, as the conversions leave them. An indexed image that becomes a JPEG is brought to the colour
// kind first. `level` as in CStream::Compress, but images are never stored plain.
//
// The pixels are used up; size, depth and palette stay, to describe the image. Throws CDrvException; an image
// that no encoder takes then keeps its pixels.
void CompressImage(TImageBuffer& image, CStream& out, int32_t colorKind, int32_t& filter, int32_t level,
                   int32_t quality);

}  // namespace DEDIRO
