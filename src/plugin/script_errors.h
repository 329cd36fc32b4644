// How failures reach the script: as the event Error or as an exception.
//
// Raising an exception does not leave the calling function: that returns its failure value, and the host
// delivers the exception when the method returns. Raising and reporting never throw.
#pragma once

#include <string_view>

#include "plugin/host_interface.h"
#include "plugin/script_values.h"

namespace plugin {

// The engine's error callback, with the script object as user data. A result other than 0, from the script's
// handler, stops the engine.
int32_t MyTErrorProc(const void* data, int32_t number, const char* message, int32_t type);

// An error of the plug-in itself, delivered as those of the engine are.
void ReportOwnError(HostObject* object, std::string_view method, int32_t code);

void RaiseErrorException(HostObject* object, int32_t number, const char* message, int32_t type);
// For a method of an object without an engine instance.
void RaiseNotInitializedFunction(HostObject* object);
void RaiseHostException(const char* className, const char* message);
inline void RaiseNilObjectException(const char* message) {
  RaiseHostException("NilObjectException", message);
}
inline void RaiseOutOfBoundsException(const char* message) {
  RaiseHostException("OutOfBoundsException", message);
}

}  // namespace plugin
