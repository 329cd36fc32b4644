// Decodes the fax data of /CCITTFaxDecode streams: Group 3 one-dimensional (K = 0) and mixed (K > 0), Group 4
// (K < 0). It keeps going through damaged data; what cannot be read is white.
#pragma once

#include <cstdint>
#include <span>

#include "foundation/buffer.h"
#include "foundation/filters/filters.h"

namespace DEDIRO {

struct TFaxImage {
  Bytes pixels;         // packed rows, top row first, 1 is white whatever /BlackIs1 says
  size_t consumed = 0;  // bytes of the data
};

// Always gives `rows` rows; /Rows is not consulted. With /BlackIs1 the caller exchanges the meaning of 0
// and 1. Throws CDrvException when the size is unusable.
TFaxImage DecodeCCITTFax(std::span<const uint8_t> data, uint32_t width, uint32_t rows,
                         const TDecodeParms& parms);

// The step of the filter chain (TImageDecoders::ccitt).
int64_t DecodeCCITTFilter(TDecodeData& record, const TDecodeParms* parms);

}  // namespace DEDIRO
