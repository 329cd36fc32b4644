// The host calls the plug-in from C: no exception may leave a function of the class records. What fails in
// there gives the zero value of its result, as when the host cannot make a string or an object.
#pragma once

#include <new>

#include "plugin/script_errors.h"

namespace plugin {

// For work whose caller deals with the zero value, and for the telling of errors itself.
template <typename Work>
auto contained(Work work) noexcept {
  try {
    return work();
  } catch (...) {
    return decltype(work())();
  }
}

// For a function that answers the script, but has no document whose Error event could tell of a failure.
template <typename Work>
auto raising(Work work) noexcept {
  try {
    return work();
  } catch (const std::bad_alloc&) {
    RaiseHostException("OutOfMemoryException", "Out of memory!");
  } catch (...) {
    RaiseHostException("RuntimeException", "Unknown error!");
  }
  return decltype(work())();
}

}  // namespace plugin
