// What the readers of resources ask of their input. Each function throws CDrvException with the code that it
// is given, and with kObjectNumberTooLarge for a reference to an object that the file does not have.
#pragma once

#include <cstdint>

#include "foundation/errors.h"
#include "import/file/value.h"

namespace Vidudi {

using DEDIRO::require;

inline void requireObject(const Value& value) { require(!value.IsMissingObject(), kObjectNumberTooLarge); }

inline Dict requireDict(const Value& value, int32_t code) {
  requireObject(value);
  require(value.IsDict(), code);
  return value.AsDict();
}

// The value must be there, and of the target's kind.
template <class T>
void readRequired(const Value& value, T& target, int32_t code) {
  require(value.Get(target), code);
}

// It may be absent, but not of another kind.
template <class T>
void readOptional(const Value& value, T& target, int32_t code) {
  require(!value || value.Get(target), code);
}

// A size or a count: no negative number.
inline int32_t readCount(const Value& value, int32_t code) {
  require(value.UInt().has_value(), code);
  return *value.Int();
}

}  // namespace Vidudi
