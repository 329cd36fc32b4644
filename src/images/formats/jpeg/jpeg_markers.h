// The markers of a JPEG file, for those who look at it without the library.
#pragma once

#include <cstdint>
#include <span>

namespace DEDIRO {

enum JpegMarker : uint8_t {
  kBaseline = 0xC0,
  kHuffmanTables = 0xC4,
  kRestart0 = 0xD0,
  kRestart7 = 0xD7,
  kStart = 0xD8,
  kEnd = 0xD9,
  kScan = 0xDA,
  kQuantisationTables = 0xDB,
  kRestartInterval = 0xDD,
  kApp0 = 0xE0,
  kApp2 = 0xE2,
  kApp14 = 0xEE,
  kApp15 = 0xEF,
  kComment = 0xFE,
};

// Where the compressed data that begins at `at` meets the next marker.
size_t endOfScan(std::span<const uint8_t> file, size_t at);

// How much of the file is compressed data. What stands in front of it, between its parts and behind it is
// not.
uint64_t scanBytes(std::span<const uint8_t> file);

}  // namespace DEDIRO
