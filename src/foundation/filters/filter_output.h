// What the decoders of filters.h share: the buffer they write to and the way they report failure.
#pragma once

#include <algorithm>
#include <cstring>
#include <new>

#include "foundation/buffer.h"
#include "foundation/filters/filters.h"

namespace DEDIRO {

// Grows in large steps, up to `most` bytes.
class FilterOutput {
 public:
  explicit FilterOutput(uint64_t capacity, uint64_t most = kMostDecoded)
      : most_(most), buffer_(static_cast<size_t>(std::min(capacity, most) + 1)) {}

  // Room for n more bytes, and for the zero behind them.
  uint8_t* reserve(uint64_t n) {
    const uint64_t needed = size_ + n;
    if (needed > most_) throw CDrvException(kOutOfMemory);
    if (needed >= buffer_.size()) {
      const uint64_t grown = std::max<uint64_t>(needed + 65536, buffer_.size() * 3 / 2);
      buffer_.resize(static_cast<size_t>(std::min(grown, most_) + 1));
    }
    return buffer_.data() + size_;
  }
  void commit(size_t n) { size_ += n; }

  uint8_t* data() { return buffer_.data(); }
  size_t size() const { return size_; }
  size_t spare() const { return buffer_.size() - 1 - size_; }

  // Hands the bytes over; no output is no buffer.
  int64_t finish(Bytes& output) {
    const size_t length = size_;
    if (length == 0) {
      output.clear();
      return 0;
    }
    if (spare() > 1024) buffer_.resize(length + 1);
    buffer_[length] = 0;
    output = Bytes::adopt(buffer_.release(), length);
    return static_cast<int64_t>(length);
  }

 private:
  uint64_t most_;
  Bytes buffer_;
  size_t size_ = 0;
};

// Runs a decoder and turns what it throws into its code.
template <class Decoder>
int64_t CodeOf(Decoder decoder) {
  try {
    return decoder();
  } catch (const CDrvException& exception) {
    return exception.code();
  } catch (const std::bad_alloc&) {
    return kOutOfMemory;
  }
}

inline void SetConsumed(size_t* consumed, size_t value) {
  if (consumed) *consumed = value;
}

}  // namespace DEDIRO
