#include "document/error_reporter.h"

#include "document/error_messages.h"
#include "foundation/errors.h"
#include "foundation/syntax/format.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

constexpr uint32_t kTypes = 0x7E000000;
constexpr size_t kLongestMessage = 512;
constexpr size_t kNameFormat = 4;  // "%s: "

struct Message {
  const char* text;  // null for a number without a message
  int32_t index;     // what the callback gets as the error number
};

Message findMessage(uint32_t number) {
  if (number >= kFirstDriverMessage && number < kFirstDriverMessage + kDriverMessages.size()) {
    return {kDriverMessages[number - kFirstDriverMessage],
            static_cast<int32_t>(number - kFirstDriverMessage)};
  }
  const int32_t index = static_cast<int32_t>(number - kFirstMessage);
  return {number - kFirstMessage < kMessages.size() ? kMessages[number - kFirstMessage] : nullptr, index};
}

std::string formatMessage(const char* text, const char* operation, bool withName, va_list values) {
  char buffer[kLongestMessage + 1];
  FormatV(buffer, buffer + kLongestMessage, text ? text + kNameFormat : "Unknown error!", values);
  return withName ? std::string(operation) + ": " + buffer : buffer;
}

bool stopsProcessing(uint32_t types, uint32_t mode) {
  return types & E_FATAL_ERROR || (types & E_SYNTAX_ERROR && mode & emSyntaxError) ||
         (types & E_VALUE_ERROR && mode & emValueError) || (types & E_WARNING && mode & emWarning) ||
         (types & E_FILE_ERROR && mode & emFileError) || (types & E_FONT_ERROR && mode & emFontError);
}

}  // namespace

bool isFatal(int32_t code) { return code < 0 && static_cast<uint32_t>(-code) & E_FATAL_ERROR; }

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
  const uint32_t index = (static_cast<uint32_t>(-state.last) & ~kTypes) - kFirstMessage;
  if (index >= kMessages.size() || !kMessages[index]) return "Unknown error code";
  state.message = kMessages[index] + kNameFormat;
  return state.message.c_str();
}

}  // namespace Vidudi
