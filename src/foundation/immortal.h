// Immortal: what all engines of the process share. It is never destroyed, as documents may still be written
// while the process ends, by other threads or by the destructors of the program.
//
//   static Immortal<std::mutex> mutex;
//   const std::lock_guard lock(*mutex);
#pragma once

#include <cstddef>
#include <memory>
#include <new>
#include <utility>

namespace DEDIRO {

template <class T>
class Immortal {
 public:
  template <class... Arguments>
  explicit Immortal(Arguments&&... arguments) {
    new (place_) T(std::forward<Arguments>(arguments)...);
  }
  Immortal(const Immortal&) = delete;
  Immortal& operator=(const Immortal&) = delete;

  T& operator*() { return *std::launder(reinterpret_cast<T*>(place_)); }
  const T& operator*() const { return *std::launder(reinterpret_cast<const T*>(place_)); }
  T* operator->() { return &**this; }
  const T* operator->() const { return &**this; }

 private:
  alignas(T) std::byte place_[sizeof(T)];
};

}  // namespace DEDIRO
