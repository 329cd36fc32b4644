#include "security/lib_error.h"

namespace Pki {
namespace {

thread_local TLibErrorState lastError;

}  // namespace

void fail(Reason reason, Module module) {
  LibSetError(reason, module);
  throw LibError(reason, module);
}

TLibErrorState LibGetError() { return lastError; }

int32_t LibSetError(Reason reason, Module module, uint8_t function, int32_t value) {
  lastError = {static_cast<uint32_t>(reason), value};
  LibSetErrorLocation(module, function);
  return value;
}

void LibSetErrorLocation(Module module, uint8_t function) {
  lastError.state =
      (lastError.state & 0xFFFF) | static_cast<uint32_t>(module) << 16 | uint32_t{function} << 24;
}

}  // namespace Pki
