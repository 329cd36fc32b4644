// The one place where every failing operation ends. It keeps the last error, decides whether processing
// stops, and tells the caller's error callback. Reporting needs no memory and cannot fail.
#pragma once

#include <array>
#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <string_view>

#include "public/records/common.h"

namespace Vidudi {

// What fills a "%s" or "%d" of a message.
struct ErrorValue {
  ErrorValue(const char* value) : text(value ? value : "") {}
  template <std::convertible_to<std::string_view> Text>
  ErrorValue(const Text& value) : text(value) {}
  template <std::integral Number>
  ErrorValue(Number value) : number(static_cast<int64_t>(value)) {}

  std::string_view text;
  int64_t number = 0;
};

// An error with its message, still without the name of the operation. A value that is missing prints as an
// empty text or 0.
struct ErrorReport {
  explicit ErrorReport(int32_t code, std::initializer_list<ErrorValue> values = {});

  int32_t code;
  std::array<char, 400> message;
};

struct ErrorState {
  uint32_t mode = emIgnoreAll;
  int32_t last = 0;  // the code reported last, 0 for none
};

// Reports the error under the operation's name and sets `stop` when the document has to be discarded. While a
// fatal error stands, which ends with the next document, nothing happens and that error is the result.
int32_t reportError(ErrorState& state, TErrorProc callback, const void* data, const ErrorReport& report,
                    const char* operation, bool& stop) noexcept;

// The text of the last error without the operation's name, or null.
const char* lastErrorMessage(const ErrorState& state);

}  // namespace Vidudi
