// The host calls the plug-in from C: no exception may leave a function of the class records. What fails in
// there gives the zero value of its result, as when the host cannot make a string or an object.
#pragma once

namespace plugin {

template <typename Work>
auto contained(Work work) noexcept {
  try {
    return work();
  } catch (...) {
    return decltype(work())();
  }
}

}  // namespace plugin
