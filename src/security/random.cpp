/*
 * Calls getrandom until the whole buffer is filled, since one call may give less.
 */
#include "security/random.h"

#include <sys/random.h>

#include <cerrno>

#include "foundation/errors.h"

namespace DEDIRO {

void RandBytes(std::span<uint8_t> output) {
  while (!output.empty()) {
    const ssize_t count = getrandom(output.data(), output.size(), 0);
    // A signal came before any byte was read; ask again.
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) throw CDrvException(kUnknownError);
    output = output.subspan(static_cast<size_t>(count));
  }
}

}  // namespace DEDIRO
