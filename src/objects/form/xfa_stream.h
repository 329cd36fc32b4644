// XFA forms: XML packets that an imported document has beside its form fields, for viewers that know them.
#pragma once

#include <memory>
#include <vector>

#include "foundation/text/text.h"
#include "objects/core/stream_object.h"

namespace Vidudi {

// One packet. The form owns its packets, in the order of the file.
class CPDFXFAStream : public CPDFStreamObj {
 public:
  DEDIRO::TDualString name;
};
using XFAPackets = std::vector<std::unique_ptr<CPDFXFAStream>>;

// "/XFA" of the form's dictionary: the only packet, or each with its name; nothing without packets. 0, or
// kUnknownError when one of several has no name.
int32_t WriteXFA(KeyWriter& form, const XFAPackets& packets);

}  // namespace Vidudi
