// Memory for passwords and keys: it is overwritten with zeros before it is given back.
#pragma once

#include <string.h>

#include <array>
#include <cstdint>
#include <memory>
#include <type_traits>
#include <vector>

namespace DEDIRO {

// A plain record (an array, a key schedule) that wipes itself.
template <typename Record>
struct Secret : Record {
  static_assert(std::is_trivially_copyable_v<Record>);
  Secret() : Record{} {}
  Secret(const Record& value) : Record(value) {}
  Secret(const Secret&) = default;
  Secret& operator=(const Secret&) = default;
  ~Secret() { explicit_bzero(static_cast<Record*>(this), sizeof(Record)); }
};

template <size_t kSize>
using SecretArray = Secret<std::array<uint8_t, kSize>>;

// Also wipes the blocks that a vector leaves behind when it grows.
template <typename T>
struct WipingAllocator {
  using value_type = T;
  WipingAllocator() = default;
  template <typename Other>
  WipingAllocator(const WipingAllocator<Other>&) {}
  T* allocate(size_t count) { return std::allocator<T>().allocate(count); }
  void deallocate(T* block, size_t count) {
    explicit_bzero(block, count * sizeof(T));
    std::allocator<T>().deallocate(block, count);
  }
  bool operator==(const WipingAllocator&) const = default;
};

using SecretOctets = std::vector<uint8_t, WipingAllocator<uint8_t>>;

}  // namespace DEDIRO
