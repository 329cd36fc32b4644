/*
 * Packs large stream contents one after another into shared blocks; a hold that is not null keeps
 * its whole block alive, even after the store has moved on to a newer one.
 */
#include "objects/image/image_store.h"

#include <sys/mman.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace Vidudi {
namespace {

constexpr size_t kLargePage = size_t{2} << 20;
constexpr size_t kBlock = size_t{32} << 20;  // costs memory only where it is used
constexpr size_t kWorthKeeping = size_t{256} << 10;

}  // namespace

ImageStore::Hold ImageStore::Keep(DEDIRO::CStream& content) {
  const auto bytes = content.Contents();
  if (bytes.size() < kWorthKeeping) return nullptr;
  if (bytes.size() > size_ - used_) {
    // Whole large pages, as aligned_alloc wants a multiple of the alignment: 33 MiB gives 34, 5
    // MiB gives the minimum of 32.
    const size_t size = std::max(kBlock, (bytes.size() + kLargePage - 1) / kLargePage * kLargePage);
    auto* block = static_cast<uint8_t*>(std::aligned_alloc(kLargePage, size));
    if (!block) return nullptr;
    madvise(block, size, MADV_HUGEPAGE);  // a wish; small pages do as well
    block_.reset(block, std::free);
    size_ = size;
    used_ = 0;
  }
  uint8_t* const place = block_.get() + used_;
  const auto size = static_cast<int64_t>(bytes.size());
  std::memcpy(place, bytes.data(), bytes.size());
  used_ += bytes.size();
  content.SetBuffer(place, size);
  return block_;
}

}  // namespace Vidudi
