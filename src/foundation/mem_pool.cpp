/*
 * Hands out memory by moving used_ forward through the last block; when a request does not fit, a
 * new block follows and the rest of the old one stays unused.
 */
#include "foundation/mem_pool.h"

#include <algorithm>
#include <utility>

namespace DEDIRO {

size_t CMemPool::bytesFor(size_t count, size_t itemSize) {
  if (count > SIZE_MAX / itemSize) throw CDrvException(kOutOfMemory);
  return count * itemSize;
}

void* CMemPool::Alloc(size_t size) {
  // Checked first, as the rounding below could wrap to a tiny size. With a granularity of 8, 13
  // bytes become 16.
  if (size > SIZE_MAX - granularity_) throw CDrvException(kOutOfMemory);
  size = (size + granularity_ - 1) / granularity_ * granularity_;
  if (blocks_.empty() || size > blocks_.back().size() - used_) AddBlock(size);
  return blocks_.back().data() + std::exchange(used_, used_ + size);
}

void CMemPool::AddBlock(size_t minimum) {
  blocks_.emplace_back(std::max(blockSize_, minimum));
  used_ = 0;
}

void CMemPool::FreeAll() {
  blocks_.clear();
  used_ = 0;
}

void CMemPool::MoveTo(CMemPool& destination) {
  if (this == &destination) return;
  destination.granularity_ = granularity_;
  destination.used_ = std::exchange(used_, 0);
  destination.blocks_ = std::exchange(blocks_, {});
}

}  // namespace DEDIRO
