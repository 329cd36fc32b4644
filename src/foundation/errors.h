// Engine error codes. A code is the negation of (message number | type flags). errors.inc names every error
// once, with the type that it usually has:
//
//   return kNoOpenPage;
//   return withType(E_WARNING, kNoOpenPage);  // where it is reported as another type
//   throw CDrvException(kBadXRef);            // from deep inside a reader
#pragma once

#include <cstdint>

#include "public/constants.h"

namespace Vidudi {
inline namespace constants {

constexpr uint32_t kErrorTypes = 0x7E000000;

constexpr int32_t errorCode(uint32_t type, uint32_t number) { return -static_cast<int32_t>(type | number); }
constexpr uint32_t errorNumber(int32_t code) { return (0u - static_cast<uint32_t>(code)) & ~kErrorTypes; }
constexpr uint32_t errorType(int32_t code) { return (0u - static_cast<uint32_t>(code)) & kErrorTypes; }
constexpr int32_t withType(uint32_t type, int32_t code) { return errorCode(type, errorNumber(code)); }

// A fatal error discards the document.
constexpr bool isFatal(int32_t code) { return code < 0 && (errorType(code) & E_FATAL_ERROR) != 0; }
constexpr int32_t asFatal(int32_t code) { return withType(errorType(code) | E_FATAL_ERROR, code); }

#define ERROR_ROW(name, number, type, message) constexpr int32_t name = errorCode(type, number);
#include "foundation/errors.inc"
#undef ERROR_ROW

}  // namespace constants
}  // namespace Vidudi

namespace DEDIRO {

// Thrown deep inside an operation; the public operation catches and reports it.
class CDrvException {
 public:
  explicit CDrvException(int32_t code) : code_(code) {}
  int32_t code() const { return code_; }

 private:
  int32_t code_;
};

inline void require(bool condition, int32_t code) {
  if (!condition) throw CDrvException(code);
}

// Gives back a result of 0 or more.
template <typename Result>
Result throwIfFailed(Result result) {
  if (result < 0) throw CDrvException(static_cast<int32_t>(result));
  return result;
}

}  // namespace DEDIRO
