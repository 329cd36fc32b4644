// The headers of a JPEG 2000 file, read without the library. That asks for memory for every sample, precinct
// and code block that the headers announce, so they are checked before it sees them. Both functions read from
// the stream's position on and throw CDrvException.
#pragma once

#include <cstdint>

#include "foundation/stream.h"

namespace DEDIRO {

constexpr uint32_t kJP2SignatureBox = 0x0000000C;  // the first bytes of a file with boxes

struct JPEG2000Size {
  uint64_t width = 0, height = 0;
  uint64_t tiles = 0, tileWidth = 0, tileHeight = 0;
  uint32_t components = 0, precision = 0;
  uint32_t paletteColumns = 0;  // the components that a palette makes of an index
  int64_t codeStream = 0;       // where it begins in the stream
};
JPEG2000Size readJPEG2000Size(CStream& stream);

// Refuses a file that asks for more than its bytes can describe. The position stays.
void checkJPEG2000Cost(CStream& stream);

}  // namespace DEDIRO
