#include "document/error_reporter.h"

#include "foundation/errors.h"
#include "foundation/syntax/format.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

constexpr uint32_t kTypes = 0x7E000000;
constexpr size_t kLongestMessage = 512;

struct Message {
  const char* text;  // null for a number without a message
  int32_t index;     // what the callback gets as the error number
};

Message findMessage(uint32_t number) {
  const char* text = nullptr;
  switch (number) {
#define ERROR_ROW(name, row, type, message) \
  case row:                                 \
    text = message;                         \
    break;
#include "foundation/errors.inc"
#undef ERROR_ROW
  }
  return {text, static_cast<int32_t>(number - (text && number >= 1100 ? 1100 : 100))};
}

std::string formatMessage(const char* text, const char* operation, bool withName, va_list values) {
  char buffer[kLongestMessage + 1];
  FormatV(buffer, buffer + kLongestMessage, text ? text : "Unknown error!", values);
  return withName ? std::string(operation) + ": " + buffer : buffer;
}

bool stopsProcessing(uint32_t types, uint32_t mode) {
  return types & E_FATAL_ERROR || (types & E_SYNTAX_ERROR && mode & emSyntaxError) ||
         (types & E_VALUE_ERROR && mode & emValueError) || (types & E_WARNING && mode & emWarning) ||
         (types & E_FILE_ERROR && mode & emFileError) || (types & E_FONT_ERROR && mode & emFontError);
}

}  // namespace

int32_t reportError(ErrorState& state, TErrorProc callback, const void* data, int32_t code,
                    const char* operation, va_list values, bool& stop) {
  if (isFatal(state.last)) return state.last;
  const uint32_t error = static_cast<uint32_t>(-code);
  const uint32_t types = error & kTypes;
  const int32_t fatal = errorCode(error | E_FATAL_ERROR, 0);
  stop = stopsProcessing(types, state.mode);
  state.last = stop ? fatal : code;
  if (callback) {
    const Message message = findMessage(error & ~kTypes);
    state.message = formatMessage(message.text, operation, !(state.mode & emNoFuncNames), values);
    // The callback may start a new document or report again; its text must outlive that.
    const std::string text = state.message;
    const int32_t answer =
        callback(data, message.index, text.c_str(),
                 static_cast<int32_t>(stop ? static_cast<uint32_t>(E_FATAL_ERROR) : types));
    stop = stop || answer != 0;
  }
  if (stop) state.last = fatal;
  return code;
}

const char* lastErrorMessage(ErrorState& state) {
  if (state.last == 0) return nullptr;
  const char* text = errorNumber(state.last) < 1100 ? findMessage(errorNumber(state.last)).text : nullptr;
  return text ? text : "Unknown error code";
}

}  // namespace Vidudi
