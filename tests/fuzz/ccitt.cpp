// The first bytes choose the parameters and the size of the picture, the rest is fax data.
#include "images/formats/ccitt.h"

#include "foundation/errors.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size < 5) return 0;
  DEDIRO::TDecodeParms parms;
  parms.k = data[0] % 3 - 1;
  parms.endOfLine = data[0] & 4;
  parms.encodedByteAlign = data[0] & 8;
  parms.endOfBlock = data[0] & 16;
  parms.blackIs1 = data[0] & 32;
  parms.columns = data[1];
  const uint32_t width = data[2] * (data[0] & 64 ? 64u : 1u), rows = data[3];
  try {
    DEDIRO::DecodeCCITTFax({data + 4, size - 4}, width, rows, parms);
  } catch (const DEDIRO::CDrvException&) {
  }
  return 0;
}
