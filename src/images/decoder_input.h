// How the decoders take bytes from a CStream. All of them throw CDrvException.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "foundation/buffer.h"
#include "foundation/stream.h"
#include "images/pixels/pixel_buffer.h"

namespace DEDIRO {

inline int64_t bytesLeft(const CStream& stream) { return stream.GetSize() - stream.GetPos(); }

// Exactly `count` bytes, or `failure`.
template <typename T>
void readExactly(CStream& stream, T* to, int64_t count, int32_t failure) {
  if (stream.Read(to, count) != count) throw CDrvException(failure);
}

// Everything from the stream's position on: the bytes of a memory stream in place, a copy of a file's.
class RestOfStream {
 public:
  explicit RestOfStream(CStream& stream) {
    if (stream.IsMemoryMode()) {
      bytes_ = stream.Contents().subspan(static_cast<size_t>(std::min(stream.GetPos(), stream.GetSize())));
    } else {
      stream.ReadAlloc(loaded_, bytesLeft(stream));
      bytes_ = loaded_;
    }
  }
  std::span<const uint8_t> bytes() const { return bytes_; }
  // The copy, empty for a memory stream.
  Bytes& loaded() { return loaded_; }

 private:
  Bytes loaded_;
  std::span<const uint8_t> bytes_;
};

// Refuses a picture that the file's bytes cannot hold: `perByte` is the most that the compression gets out of
// one byte. Half of the data may be missing, as cut files are still shown.
inline void requirePlausible(uint64_t needed, uint64_t available, uint64_t perByte) {
  if (needed / 2 > available * perByte) throw CDrvException(kImageReadError);
}

// Formats that need next to nothing for an empty sheet may always ask for this much: twice it holds A3 at
// 600 dots per inch in gray, or Legal in colour.
constexpr uint64_t kBlankSheet = uint64_t{1} << 26;

}  // namespace DEDIRO
