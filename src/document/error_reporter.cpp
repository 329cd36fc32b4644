/*
 * Turns an error code into a text and a decision. An ErrorReport fills the message of its code
 * with values; reportError then stores the code in the ErrorState, works out from its type and the
 * mode whether to stop, and hands the text to the callback, which can ask to stop as well. The
 * texts are built in fixed buffers and cut where they don't fit. The state keeps the code alone,
 * so lastErrorMessage looks the text up again without its values.
 */
#include "document/error_reporter.h"

#include <algorithm>
#include <cstdio>

#include "foundation/errors.h"
#include "foundation/syntax/format.h"

namespace Vidudi {
namespace {

constexpr uint32_t kFirstMessage = 100;
constexpr uint32_t kFirstDriverMessage = 1100;

// Null for a number without a message.
const char* messageOf(int32_t code) {
  switch (errorNumber(code)) {
#define ERROR_ROW(name, number, type, message) \
  case number:                                 \
    return message;
#include "foundation/errors.inc"
#undef ERROR_ROW
  }
  return nullptr;
}

bool isDriverError(int32_t code) { return errorNumber(code) >= kFirstDriverMessage && messageOf(code); }

// What callbacks get as the number of an error: the place of its message in its table.
int32_t indexOf(int32_t code) {
  // Number 105 gives 5. Number 1103 gives 3 if it has a message, as those of the driver count from
  // 1100.
  return static_cast<int32_t>(errorNumber(code) -
                              (isDriverError(code) ? kFirstDriverMessage : kFirstMessage));
}

bool stopsProcessing(uint32_t types, uint32_t mode) {
  return types & E_FATAL_ERROR || (types & E_SYNTAX_ERROR && mode & emSyntaxError) ||
         (types & E_VALUE_ERROR && mode & emValueError) || (types & E_WARNING && mode & emWarning) ||
         (types & E_FILE_ERROR && mode & emFileError) || (types & E_FONT_ERROR && mode & emFontError);
}

// Whether the callback asks to stop. One that throws does.
bool tell(TErrorProc callback, const void* data, int32_t code, const char* text, uint32_t types) {
  try {
    return callback(data, indexOf(code), text, static_cast<int32_t>(types)) != 0;
  } catch (...) {
    return true;
  }
}

}  // namespace

ErrorReport::ErrorReport(int32_t code, std::initializer_list<ErrorValue> values) : code(code) {
  constexpr size_t kLongestValue = 128;
  size_t length = 0;
  const auto append = [&](std::string_view text) {
    // One piece adds at most 128 characters, and the last place stays free for the zero. At length
    // 399 the count becomes 0, so the rest is dropped and the subtraction cannot wrap.
    length += text.copy(&message[length], std::min(kLongestValue, message.size() - 1 - length));
  };
  const ErrorValue* next = values.begin();
  for (const char* p = messageOf(code) ? messageOf(code) : "Unknown error!"; *p; ++p) {
    if (*p != '%') {
      append({p, 1});
      continue;
    }
    const ErrorValue value = next != values.end() ? *next++ : ErrorValue(0);
    char digits[24];
    DEDIRO::IntToStr(digits, value.number);
    append(*++p == 's' ? value.text : digits);
  }
  message[length] = 0;
}

int32_t reportError(ErrorState& state, TErrorProc callback, const void* data, const ErrorReport& report,
                    const char* operation, bool& stop) noexcept {
  // Leaves `stop` as the caller had it and does not call back.
  if (isFatal(state.last)) return state.last;
  const int32_t code = report.code;
  stop = stopsProcessing(errorType(code), state.mode);
  // Set before the callback runs, so the state already holds this error by then.
  state.last = stop ? asFatal(code) : code;
  if (callback) {
    const bool isNamed = !(state.mode & emNoFuncNames);
    char text[512];
    std::snprintf(text, sizeof text, "%s%s%s", isNamed ? operation : "", isNamed ? ": " : "",
                  report.message.data());
    stop |= tell(callback, data, code, text, stop ? uint32_t{E_FATAL_ERROR} : errorType(code));
  }
  // Needed a second time, since the callback may have turned `stop` on. The result stays the plain
  // code.
  if (stop) state.last = asFatal(code);
  return code;
}

const char* lastErrorMessage(const ErrorState& state) {
  if (state.last == 0) return nullptr;
  // The only message that also reads well without the values, which have gone with their report.
  if (errorNumber(state.last) == errorNumber(kFontNotFound)) return "Font not found!";
  const char* text = messageOf(state.last);
  return text && !isDriverError(state.last) ? text : "Unknown error code";
}

}  // namespace Vidudi
