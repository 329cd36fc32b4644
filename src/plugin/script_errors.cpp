/*
 * Turns errors into something the script can see. Errors of the engine arrive in MyTErrorProc,
 * those of the plug-in in ReportOwnError, and both end in tellScript, which chooses between the
 * Error event, an exception and silence by the settings in the object's PDFData. The two differ in
 * ownError: the first clears it, the second sets it. The Raise functions skip that choice and go
 * to raiseException, which creates the exception by class name.
 */
#include "plugin/script_errors.h"

#include <cstdio>
#include <string>

#include "document/error_reporter.h"
#include "plugin/boundary.h"
#include "plugin/classes/main_class.h"
#include "plugin/events.h"
#include "plugin/numbers.h"

namespace plugin {

namespace {

// Without memory for its message, the exception is raised without one.
template <typename Message>
void raiseException(const char* className, Message message) {
  // The reference owns the new instance and releases it on return. If none could be made, nothing
  // is raised, and the script sees only the failure value of the method it called.
  const ObjectRef exception = contained([&] { return ObjectRef::adopt(PluginNewInstance(className)); });
  if (!exception) return;
  // The message comes as a callable so that building it, which needs memory, happens inside
  // contained. Its temporary result lives until the host call is over.
  contained([&] { REALSetPropValueString(exception.get(), "Message", message().get()); });
  RuntimeRaiseException(exception.get());
}

int32_t tellScript(const void* data, int32_t number, const char* message, int32_t type) {
  HostObject* object = scriptObject(data);
  if (!object) return 0;
  const PDFData& pdf = pdfData(object);
  TraceWrite(pdf.trace, "%s with ErrCode: %d, ErrMessage: %s ErrType: %d\n", "MyTErrorProc", number,
             message ? message : "", type);
  // The event takes precedence: when RaiseErrorEvent is set, no exception follows, even if
  // RaiseException is set too.
  if (pdf.RaiseErrorEvent) {
    const StringRef text = contained([&] { return utf8OrAnsiText(message); });
    // toInt32 keeps a large answer from turning into 0: a plain cast would cut 4294967296 to 0 and
    // let the engine go on, whereas this gives 2147483647.
    return toInt32(MainEvents::raise<"Error">(object, number, text, type));
  }
  // The engine gets 0 here and is not told to stop; the exception waits until the method returns.
  if (pdf.RaiseException) RaiseErrorException(object, number, message, type);
  return 0;
}

}  // namespace

int32_t MyTErrorProc(const void* data, int32_t number, const char* message, int32_t type) {
  if (HostObject* object = scriptObject(data)) pdfData(object).ownError = 0;
  return tellScript(data, number, message, type);
}

void ReportOwnError(HostObject* object, std::string_view method, int32_t code) {
  // The view need not end in a zero, so at most 63 characters are copied into a zeroed array,
  // which leaves a terminator in every case.
  char name[64] = {};
  method.copy(name, sizeof name - 1);
  Vidudi::ErrorState state;
  bool stop = false;
  // Set before reporting, so the code is already in place when the script's handler runs. The
  // report goes to tellScript because MyTErrorProc would reset it to 0.
  pdfData(object).ownError = code;
  contained([&] { Vidudi::reportError(state, &tellScript, object, Vidudi::ErrorReport(code), name, stop); });
}

void RaiseErrorException(HostObject* object, int32_t number, const char* message, int32_t type) {
  if (!message) message = "";
  TraceWrite(pdfData(object).trace, "%s with ErrCode: %d, ErrType: %d and ErrMessage: %s\n",
             "RaiseErrorException", number, type, message);
  // The text takes 33 characters and a terminator, for example "Error FFFFFFFF of type 00000002: "
  // for number -1 and type 2. The casts make negative numbers print as eight hex digits.
  char start[40];
  std::snprintf(start, sizeof(start), "Error %08X of type %08X: ", static_cast<uint32_t>(number),
                static_cast<uint32_t>(type));
  raiseException("VidudiErrorExceptionVeva",
                 [&] { return utf8OrAnsiText((std::string(start) + message).c_str()); });
}

void RaiseNotInitializedFunction(HostObject* object) {
  TraceWrite(pdfData(object).trace, "%s\n", "RaiseNotInitializedFunction");
  RaiseHostException("VidudiNotInitializedExceptionVeva", "vidudi not initialized.");
}

// Raises whatever the object's error settings say, since it is given no object to look them up in.
void RaiseHostException(const char* className, const char* message) {
  raiseException(className, [&] { return engineText(message); });
}

}  // namespace plugin
