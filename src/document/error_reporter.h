// The one place where every failing operation ends. It keeps the last error, decides whether processing
// stops, and tells the caller's error callback.
#pragma once

#include <cstdarg>
#include <cstdint>
#include <string>

#include "public/constants.h"
#include "public/records.h"

namespace Vidudi {

struct ErrorState {
  uint32_t mode = emIgnoreAll;
  int32_t last = 0;  // the code reported last, 0 for none
  std::string message;
};

// Reports the code under the operation's name and sets `stop` when the document has to be discarded. While a
// fatal error stands, nothing happens and that error is the result.
int32_t reportError(ErrorState& state, TErrorProc callback, const void* data, int32_t code,
                    const char* operation, va_list values, bool& stop);

// The text of the last error without the operation's name, or null. Valid until the next error.
const char* lastErrorMessage(ErrorState& state);

}  // namespace Vidudi
