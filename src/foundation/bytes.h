// Reading and building binary data of file formats.
//
// ByteReader looks at bytes that came from outside: every access is checked with 64-bit sums, and one that
// leaves the data throws the code that the reader was made with. ByteWriter appends to a vector.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "foundation/errors.h"

namespace DEDIRO {

class ByteReader {
 public:
  // `failure` is the engine code thrown by any access outside the data.
  ByteReader(std::span<const uint8_t> data, int32_t failure) : data_(data), failure_(failure) {}

  uint64_t size() const { return data_.size(); }
  bool has(uint64_t offset, uint64_t length) const { return length <= size() && offset <= size() - length; }
  std::span<const uint8_t> bytes(uint64_t offset, uint64_t length) const {
    if (!has(offset, length)) throw CDrvException(failure_);
    return data_.subspan(offset, length);
  }
  // A reader of a part; offsets start at 0 again.
  ByteReader part(uint64_t offset, uint64_t length) const { return {bytes(offset, length), failure_}; }
  ByteReader from(uint64_t offset) const { return part(offset, offset <= size() ? size() - offset : 1); }

  uint8_t u8(uint64_t at) const { return bytes(at, 1)[0]; }

  // Big-endian (fonts, PSD, ICC).
  uint16_t u16(uint64_t at) const { return static_cast<uint16_t>(big(at, 2)); }
  int16_t i16(uint64_t at) const { return static_cast<int16_t>(big(at, 2)); }
  uint32_t u24(uint64_t at) const { return big(at, 3); }
  uint32_t u32(uint64_t at) const { return big(at, 4); }
  int32_t i32(uint64_t at) const { return static_cast<int32_t>(big(at, 4)); }

  // Little-endian (BMP, GIF).
  uint16_t u16le(uint64_t at) const { return static_cast<uint16_t>(little(at, 2)); }
  uint32_t u32le(uint64_t at) const { return little(at, 4); }
  int32_t i32le(uint64_t at) const { return static_cast<int32_t>(little(at, 4)); }

 private:
  uint32_t big(uint64_t at, unsigned n) const {
    uint32_t value = 0;
    for (uint8_t byte : bytes(at, n)) value = value << 8 | byte;
    return value;
  }
  uint32_t little(uint64_t at, unsigned n) const {
    const auto part = bytes(at, n);
    uint32_t value = 0;
    for (unsigned i = n; i > 0; --i) value = value << 8 | part[i - 1];
    return value;
  }

  std::span<const uint8_t> data_;
  int32_t failure_;
};

class ByteWriter {
 public:
  size_t size() const { return data_.size(); }
  void reserve(size_t n) { data_.reserve(n); }
  void u8(uint32_t v) { data_.push_back(static_cast<uint8_t>(v)); }
  void u16(uint32_t v) { u8(v >> 8), u8(v); }
  void u24(uint32_t v) { u8(v >> 16), u16(v); }
  void u32(uint32_t v) { u16(v >> 16), u16(v); }
  void bytes(std::span<const uint8_t> part) { data_.insert(data_.end(), part.begin(), part.end()); }
  void pad(size_t alignment) {
    while (data_.size() % alignment != 0) data_.push_back(0);
  }
  // Overwrites what was written before; the place must exist.
  void setU16(size_t at, uint32_t v) {
    data_.at(at) = static_cast<uint8_t>(v >> 8);
    data_.at(at + 1) = static_cast<uint8_t>(v);
  }
  void setU32(size_t at, uint32_t v) { setU16(at, v >> 16), setU16(at + 2, v); }

  const std::vector<uint8_t>& data() const { return data_; }
  std::vector<uint8_t> take() { return std::move(data_); }

 private:
  std::vector<uint8_t> data_;
};

}  // namespace DEDIRO
