// The checks of callers' arguments that all interactive features share. Each throws the error of its check.
#pragma once

#include <cstdint>

#include "document/state/handles.h"
#include "foundation/errors.h"

namespace Vidudi {

using DEDIRO::require;

// Neither null nor empty.
template <typename Char>
const Char* requireText(const Char* text) {
  require(text && *text, kEmptyText);
  return text;
}

template <class T>
T& objectAt(const OwnedList<T>& list, int64_t handle, int32_t error = kInvalidHandle) {
  T* object = byHandle(list, handle);
  if (!object) throw DEDIRO::CDrvException(error);
  return *object;
}

// Where the caller wants a result.
template <class T>
T& outputAt(T* pointer) {
  if (!pointer) throw DEDIRO::CDrvException(kNullPointer);
  return *pointer;
}

}  // namespace Vidudi
