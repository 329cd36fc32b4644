// Engine error codes. A code is the negation of (message number | type flags); the number is the place of
// its text in the message table of the document's error reporter.
#pragma once

#include <cstdint>

namespace DEDIRO {

enum ErrorType : uint32_t {
  E_WARNING = 0x02000000,
  E_SYNTAX_ERROR = 0x04000000,
  E_VALUE_ERROR = 0x08000000,
  E_FONT_ERROR = 0x10000000,
  E_FATAL_ERROR = 0x20000000,
  E_FILE_ERROR = 0x40000000,
};

constexpr int32_t errorCode(uint32_t type, uint32_t number) { return -static_cast<int32_t>(type | number); }

// The codes that many areas share. An area with codes of its own declares them beside its classes.
constexpr int32_t kOutOfMemory = errorCode(E_FATAL_ERROR, 113);
constexpr int32_t kCompressFailed = errorCode(E_FATAL_ERROR, 114);
constexpr int32_t kUnknownError = errorCode(E_FATAL_ERROR, 105);
constexpr int32_t kCannotWriteFile = errorCode(E_FATAL_ERROR, 424);
constexpr int32_t kCannotOpenFile = errorCode(E_FILE_ERROR, 106);
constexpr int32_t kReadFailed = errorCode(E_FILE_ERROR, 162);
constexpr int32_t kDecompressFailed = errorCode(E_FILE_ERROR, 170);
constexpr int32_t kInvalidStreamValues = errorCode(E_FILE_ERROR, 172);
constexpr int32_t kNoTempFile = errorCode(E_FILE_ERROR, 264);

// Thrown by driver code deep inside an operation; the public operation catches and reports it.
class CDrvException {
 public:
  explicit CDrvException(int32_t code) : code_(code) {}
  int32_t code() const { return code_; }

 private:
  int32_t code_;
};

}  // namespace DEDIRO
