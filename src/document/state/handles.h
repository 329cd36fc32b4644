// Handles: callers know an object of the document by its index in the list that owns it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

namespace Vidudi {

template <class T>
using OwnedList = std::vector<std::unique_ptr<T>>;

// Null for a handle outside the list.
template <class T>
T* byHandle(const OwnedList<T>& list, int64_t handle) {
  return handle >= 0 && static_cast<size_t>(handle) < list.size() ? list[static_cast<size_t>(handle)].get()
                                                                  : nullptr;
}

// The handle that the next object of the list gets.
template <class T>
int32_t nextHandle(const OwnedList<T>& list) {
  return static_cast<int32_t>(list.size());
}

// Hands the object to the list and returns its handle.
template <class T, class Object>
int32_t addTo(OwnedList<T>& list, std::unique_ptr<Object> object) {
  list.push_back(std::move(object));
  return nextHandle(list) - 1;
}

// Makes an object at the end of the list.
template <class Object, class T, class... Arguments>
Object& createIn(OwnedList<T>& list, Arguments&&... arguments) {
  list.push_back(std::make_unique<Object>(std::forward<Arguments>(arguments)...));
  return static_cast<Object&>(*list.back());
}

}  // namespace Vidudi
