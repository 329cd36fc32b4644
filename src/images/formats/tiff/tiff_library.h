// The TIFF library over CStream, for the files tiff*.cpp. Offsets count from the start of the stream.
#pragma once

#include <tiffio.h>

#include <cstdint>
#include <memory>

#include "foundation/stream.h"

namespace DEDIRO {

struct TiffClose {
  void operator()(TIFF* file) const { TIFFClose(file); }
};
using TiffFile = std::unique_ptr<TIFF, TiffClose>;

// Null when the stream is no TIFF. `mode` is "r" or "w". The library asks for no more than `mostMemory` at
// once.
TiffFile openTIFF(CStream& stream, const char* mode, int64_t mostMemory);

// The value of a tag, or of its default.
template <typename T>
T tiffValue(TIFF* file, uint32_t tag, T otherwise) {
  T value{};
  return TIFFGetFieldDefaulted(file, tag, &value) ? value : otherwise;
}

}  // namespace DEDIRO
