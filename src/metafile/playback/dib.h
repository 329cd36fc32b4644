// DIB: a bitmap inside a record. It points into the metafile.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "metafile/playback/record.h"

namespace Vidudi::emf {

struct DIB {
  std::span<const uint8_t> info;  // header and colour table
  std::span<const uint8_t> bits;

  // Both in one piece, as the decoder takes them; `room` holds them where the record has a gap between them.
  std::span<const uint8_t> Joined(std::vector<uint8_t>& room) const;
};

// The bitmap whose four words (offset and size of its header, and of its rows) stand at `at`.
DIB ReadDIB(const Record& record, uint64_t at);

struct DIBFormat {
  uint32_t width, height, bitsPerPixel;
};
// Throws for a header that the decoder refuses.
DIBFormat ReadDIBFormat(const DIB& dib);

// How much room the pixels take once they are unpacked, of a JPEG or PNG inside too. `joined` is the bitmap
// in one piece.
uint64_t UnpackedSizeOf(std::span<const uint8_t> joined);

}  // namespace Vidudi::emf
