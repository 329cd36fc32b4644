// CopyLimit: how much may be read of values that have been read before.
//
// Annotations, fields, actions and tags each get a copy of their texts, lists and streams. A small file in
// which thousands of them refer to one large value would take all memory. While a file has a limit
// (ObjectFile::SetCopyLimit), reading such a value once too often throws CDrvException.
#pragma once

#include <cstddef>
#include <cstdint>
#include <unordered_map>

#include "foundation/errors.h"

namespace Vidudi {

class CopyLimit {
 public:
  static constexpr size_t kItemSize = 64;  // what a reader makes of an item of a list, roughly

  explicit CopyLimit(size_t fileSize) : allowed_(kAlwaysAllowed + kCopiesOfFile * uint64_t{fileSize}) {}

  // Before the value at this place of the file is read, and afterwards.
  void Charge(const void* place) {
    const auto known = sizes_.find(place);
    if (known == sizes_.end()) return;
    spent_ += known->second;
    if (IsExceeded()) throw DEDIRO::CDrvException(kReadFailed);
  }
  void Note(const void* place, size_t size) {
    if (size >= kSmallestSize) sizes_.emplace(place, size);
  }

  bool IsExceeded() const { return spent_ > allowed_; }

 private:
  static constexpr uint64_t kAlwaysAllowed = 256 << 20;
  static constexpr uint64_t kCopiesOfFile = 16;
  static constexpr size_t kSmallestSize = 1024;

  uint64_t allowed_;
  uint64_t spent_ = 0;
  std::unordered_map<const void*, size_t> sizes_;
};

}  // namespace Vidudi
