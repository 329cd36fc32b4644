/*
 * Writes the form's "/XFA" entry as a single reference or as an array that alternates names and
 * references.
 */
#include "objects/form/xfa_stream.h"

#include <algorithm>

#include "foundation/errors.h"

namespace Vidudi {

int32_t WriteXFA(KeyWriter& form, const XFAPackets& packets) {
  if (packets.empty()) return 0;
  if (packets.size() == 1) {
    form.Ref("/XFA", packets[0].get());
    return 0;
  }
  const auto hasNoName = [](const auto& packet) { return packet->name.empty(); };
  // Checked before the bracket is written, so a refusal leaves no unfinished array behind.
  if (std::any_of(packets.begin(), packets.end(), hasNoName)) return kUnknownError;
  form.Raw("/XFA[");
  for (const auto& packet : packets) {
    form.Text("", packet->name);
    form.Ref("", packet.get());
  }
  form.Raw("]");
  return 0;
}

}  // namespace Vidudi
