/*
 * Adds up the compressed bytes of a JPEG file by hopping from marker to marker, with one search
 * that serves both to end a scan and to find the next marker.
 */
#include "images/formats/jpeg/jpeg_markers.h"

#include <cstring>

namespace DEDIRO {

size_t endOfScan(std::span<const uint8_t> file, size_t at) {
  while (at + 1 < file.size()) {
    const void* found = std::memchr(file.data() + at, 0xFF, file.size() - at - 1);
    if (!found) break;
    at = static_cast<size_t>(static_cast<const uint8_t*>(found) - file.data());
    const uint8_t next = file[at + 1];
    if (next != 0 && next != 0xFF && (next < kRestart0 || next > kRestart7)) return at;
    // Of FF FF the second byte may begin a marker, so one byte is passed; FF 00 and restarts go
    // whole.
    at += next == 0xFF ? 1 : 2;
  }
  return file.size();
}

uint64_t scanBytes(std::span<const uint8_t> file) {
  uint64_t total = 0;
  // Like the library, this passes what is not a marker.
  for (size_t at = endOfScan(file, 0); at + 4 <= file.size() && file[at + 1] != kEnd;
       at = endOfScan(file, at)) {
    const uint8_t marker = file[at + 1];
    at += 2;
    if (marker == kStart) continue;
    at += static_cast<size_t>(file[at] << 8 | file[at + 1]);
    if (marker == kScan && at < file.size()) total += endOfScan(file, at) - at;
  }
  return total;
}

}  // namespace DEDIRO
