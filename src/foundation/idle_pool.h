// IdlePool: objects that wait for their next use, by any thread, where making one costs as much as using it.
//
//   static Immortal<IdlePool<libdeflate_decompressor, libdeflate_free_decompressor>> idle;
//   const auto decompressor = idle->take(libdeflate_alloc_decompressor);   // goes back at the end of its
//   scope
#pragma once

#include <array>
#include <memory>
#include <mutex>

namespace DEDIRO {

// Never destroyed (foundation/immortal.h).
template <class T, void (*Free)(T*)>
class IdlePool {
 public:
  struct GiveBack {
    IdlePool* pool;
    void operator()(T* object) const { pool->giveBack(object); }
  };
  using Loan = std::unique_ptr<T, GiveBack>;

  // Null when `make` gives none.
  Loan take(auto make) {
    {
      const std::lock_guard lock(mutex_);
      if (count_ > 0) return Loan(idle_[--count_], {this});
    }
    return Loan(make(), {this});
  }

 private:
  void giveBack(T* object) {
    {
      const std::lock_guard lock(mutex_);
      if (count_ < idle_.size()) {
        idle_[count_++] = object;
        return;
      }
    }
    Free(object);
  }

  std::mutex mutex_;
  std::array<T*, 16> idle_{};
  size_t count_ = 0;
};

}  // namespace DEDIRO
