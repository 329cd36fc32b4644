// Alive: tells whether an address that has travelled through a caller, as a number, is that of a living
// object.
//
//   class Space {
//     DEDIRO::Alive<Space> alive_{this};
//   };
//   if (Space* space = DEDIRO::Alive<Space>::Find(address)) ...
//
// All engines of the process share the list of each class.
#pragma once

#include <mutex>
#include <unordered_map>

#include "foundation/immortal.h"

namespace DEDIRO {

template <class T>
class Alive {
 public:
  explicit Alive(T* object) : object_(object) {
    const std::lock_guard lock(list().mutex);
    list().objects.emplace(object, object);
  }
  Alive(const Alive&) = delete;
  Alive& operator=(const Alive&) = delete;
  ~Alive() {
    const std::lock_guard lock(list().mutex);
    list().objects.erase(object_);
  }

  // Null where no such object lives.
  static T* Find(const void* address) {
    const std::lock_guard lock(list().mutex);
    const auto found = list().objects.find(address);
    return found == list().objects.end() ? nullptr : found->second;
  }

 private:
  struct List {
    std::mutex mutex;
    std::unordered_map<const void*, T*> objects;
  };
  static List& list() {
    static Immortal<List> instance;
    return *instance;
  }

  T* object_;
};

}  // namespace DEDIRO
