// CMemPool: many small allocations that are released together. Nothing is freed by itself, nothing is
// destroyed: use it for plain records and bytes, embedded in the object that they belong to.
#pragma once

#include <cstdint>
#include <vector>

#include "foundation/buffer.h"

namespace DEDIRO {

class CMemPool {
 public:
  // Requests are rounded up to `granularity`; larger ones than a block get a block of their own.
  explicit CMemPool(size_t granularity = 8, size_t blockSize = 4096)
      : granularity_(granularity), blockSize_(blockSize) {}

  // Never null; throws CDrvException(kOutOfMemory). The bytes are not initialised.
  void* Alloc(size_t size);
  template <class T>
  T* AllocArray(size_t count) {
    return static_cast<T*>(Alloc(bytesFor(count, sizeof(T))));
  }
  void FreeAll();
  // Replaces the destination's blocks by those of this pool, which is left empty.
  void MoveTo(CMemPool& destination);
  size_t blocks() const { return blocks_.size(); }

 private:
  static size_t bytesFor(size_t count, size_t itemSize);
  void AddBlock(size_t minimum);

  size_t granularity_;
  size_t blockSize_;
  size_t used_ = 0;  // bytes handed out from the last block
  std::vector<Bytes> blocks_;
};

}  // namespace DEDIRO
