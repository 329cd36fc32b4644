// Small things that several object classes share.
#pragma once

#include <cstdint>

#include "foundation/stream.h"
#include "objects/core/key_writer.h"
#include "objects/core/object.h"

namespace Vidudi {

// A stream as an indirect object of its own: page contents, metadata, scripts. Its memory is released as soon
// as it has been written.
class CPDFStreamObj : public DEDIRO::CBaseObject, public DEDIRO::CStream {
 public:
  explicit CPDFStreamObj(uint32_t growBy = 128) : CStream(growBy) {}
  int32_t WriteObject(ObjectWriter& writer) override;

  bool isMetadata = false;  // an XMP packet
  bool compress = true;     // as the document is set
};

// The functions of a shading: a reference to the only one, or an array of several. Nothing without a
// function.
template <class List>
void WriteFunctionRefs(KeyWriter& keys, const List& functions) {
  if (functions.size() == 1) {
    keys.Ref("/Function", &**functions.begin());
  } else {
    keys.Refs("/Function", functions);
  }
}

}  // namespace Vidudi
