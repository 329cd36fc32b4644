// An owned block of bytes that can grow without being zeroed first. Streams, filters and pixel buffers hand
// their results over in it; `malloc` memory, so that it can also leave the engine as a plain pointer.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <span>
#include <utility>

#include "foundation/errors.h"

namespace DEDIRO {

class Bytes {
 public:
  Bytes() = default;
  explicit Bytes(size_t size) { resize(size); }
  explicit Bytes(std::span<const uint8_t> source) : Bytes(source.size()) {
    if (!source.empty()) std::memcpy(data_, source.data(), source.size());
  }
  Bytes(Bytes&& other) noexcept
      : data_(std::exchange(other.data_, nullptr)), size_(std::exchange(other.size_, 0)) {}
  Bytes& operator=(Bytes&& other) noexcept {
    std::swap(data_, other.data_);
    std::swap(size_, other.size_);
    return *this;
  }
  ~Bytes() { std::free(data_); }

  // New bytes are uninitialised. Throws CDrvException(kOutOfMemory) and keeps the old block.
  void resize(size_t size) {
    if (size == 0) return clear();
    void* grown = std::realloc(data_, size);
    if (!grown) throw CDrvException(kOutOfMemory);
    data_ = static_cast<uint8_t*>(grown);
    size_ = size;
  }
  void clear() {
    std::free(std::exchange(data_, nullptr));
    size_ = 0;
  }
  // Takes over a `malloc` block.
  static Bytes adopt(uint8_t* data, size_t size) {
    Bytes result;
    result.data_ = data;
    result.size_ = size;
    return result;
  }
  // Gives the block away; the caller frees it with `free`.
  uint8_t* release() {
    size_ = 0;
    return std::exchange(data_, nullptr);
  }

  uint8_t* data() { return data_; }
  const uint8_t* data() const { return data_; }
  size_t size() const { return size_; }
  bool empty() const { return size_ == 0; }
  uint8_t& operator[](size_t i) { return data_[i]; }
  uint8_t operator[](size_t i) const { return data_[i]; }
  uint8_t* begin() { return data_; }
  uint8_t* end() { return data_ + size_; }
  const uint8_t* begin() const { return data_; }
  const uint8_t* end() const { return data_ + size_; }
  operator std::span<const uint8_t>() const { return {data_, size_}; }

 private:
  uint8_t* data_ = nullptr;
  size_t size_ = 0;
};

}  // namespace DEDIRO
