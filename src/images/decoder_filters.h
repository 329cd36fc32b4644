// The image steps of the filter chain of PDF streams (TImageDecoders): /DCTDecode and /JPXDecode data as
// pixels.
#pragma once

#include <cstdint>

#include "foundation/filters/filters.h"

namespace DEDIRO {

// Inks stay as the stream has them: the image's /Decode tells what they mean.
int64_t DecodeDCTFilter(TDecodeData& record);
int64_t DecodeJPXFilter(TDecodeData& record);

}  // namespace DEDIRO
