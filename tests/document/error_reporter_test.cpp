/*
 * Checks how an error code becomes the number, type and text that a callback receives, when the
 * running operation is told to stop, and what is remembered for later. A table of cases goes
 * through report, which calls reportError with remember as the callback; remember stores its
 * arguments in a Call and gives the planned answer. The ErrorState passes from one report to the
 * next, so a fatal error in it decides what happens to later ones.
 */
#include "document/error_reporter.h"

#include <gtest/gtest.h>

#include "foundation/errors.h"

using namespace Vidudi;
using namespace DEDIRO;

namespace {

// The answer is set by the test; the other members are filled by the callback.
struct Call {
  int32_t answer = 0;
  int32_t number = 0;
  std::string message = {};
  uint32_t type = 0;
};

int32_t remember(const void* data, int32_t number, const char* message, int32_t type) {
  Call& call = *static_cast<Call*>(const_cast<void*>(data));
  call.number = number;
  call.message = message;
  call.type = static_cast<uint32_t>(type);
  return call.answer;
}

// Without a Call no callback is passed. The value replaces the %d of a message, so 7 gives "7
// annotations".
int32_t report(ErrorState& state, Call* call, bool& stop, int32_t code, int32_t value = 0) {
  return reportError(state, call ? remember : nullptr, call, ErrorReport(code, {value}), "Work", stop);
}

}  // namespace

TEST(ErrorReporter, TellsTheCallback) {
  struct Case {
    uint32_t mode;
    uint32_t type;
    uint32_t number;
    int32_t answer;
    int32_t shownNumber;
    uint32_t shownType;
    const char* message;
    bool stops;
  };
  // An operation stops for one of three reasons: the mode contains the type of the error, the
  // callback answers other than 0, or the error is fatal in itself.
  const Case cases[] = {
      {emIgnoreAll, E_SYNTAX_ERROR, 100, 0, 0, E_SYNTAX_ERROR, "Work: No open page!", false},
      {emSyntaxError, E_SYNTAX_ERROR, 100, 0, 0, E_FATAL_ERROR, "Work: No open page!", true},
      {emAllErrors & ~emSyntaxError, E_SYNTAX_ERROR, 100, 0, 0, E_SYNTAX_ERROR, "Work: No open page!", false},
      {emNoFuncNames, E_SYNTAX_ERROR, 100, 0, 0, E_SYNTAX_ERROR, "No open page!", false},
      {emIgnoreAll, E_WARNING, 302, 1, 202, E_WARNING,
       "Work: Print flag of 7 annotations changed to printable!", true},
      {emNoFuncNames, E_WARNING, 302, 0, 202, E_WARNING, "Print flag of 7 annotations changed to printable!",
       false},
      {emIgnoreAll, E_FATAL_ERROR, 1104, 0, 4, E_FATAL_ERROR, "Work: The output stream cannot be NULL!",
       true},
      {emIgnoreAll, E_FILE_ERROR, 50, 0, -50, E_FILE_ERROR, "Work: Unknown error!", false},
      {emIgnoreAll, E_FILE_ERROR, 215, 0, 115, E_FILE_ERROR, "Work: Unknown error!", false},
  };
  for (const Case& c : cases) {
    ErrorState state{.mode = c.mode};
    Call call{.answer = c.answer};
    bool stop = false;
    const int32_t code = errorCode(c.type, c.number);
    EXPECT_EQ(report(state, &call, stop, code, 7), code) << c.message;
    EXPECT_EQ(call.number, c.shownNumber) << c.message;
    EXPECT_EQ(call.type, c.shownType) << c.message;
    EXPECT_EQ(call.message, c.message);
    EXPECT_EQ(stop, c.stops) << c.message;
    // The fatal bit is added to the remembered code when the operation stops, while the returned
    // code stays as it was.
    EXPECT_EQ(state.last, c.stops ? errorCode(c.type | E_FATAL_ERROR, c.number) : code) << c.message;
  }
}

TEST(ErrorReporter, AFatalErrorStands) {
  ErrorState state;
  bool stop = false;
  report(state, nullptr, stop, kOutOfMemory);
  EXPECT_TRUE(stop);
  Call call;
  stop = false;
  // Returns the first error, calls nobody and leaves stop alone, so the later failure cannot hide
  // the cause.
  EXPECT_EQ(report(state, &call, stop, kReadFailed), kOutOfMemory);
  EXPECT_EQ(call.message, "");
  EXPECT_FALSE(stop);
  EXPECT_STREQ(lastErrorMessage(state), "Out of memory!");
}

TEST(ErrorReporter, LastMessage) {
  struct Case {
    int32_t code;
    const char* message;
  };
  // The state keeps only the code and not the value, so the %d stays in the text. Code 0 means no
  // error and gives no message.
  for (const Case& c : {Case{0, nullptr},
                        {kFontNotFound, "Font not found!"},
                        {errorCode(E_WARNING, 302), "Print flag of %d annotations changed to printable!"},
                        {errorCode(E_FATAL_ERROR, 1104), "Unknown error code"},
                        {errorCode(E_FATAL_ERROR, 50), "Unknown error code"}}) {
    ErrorState state{.last = c.code};
    EXPECT_STREQ(lastErrorMessage(state), c.message);
  }
}
