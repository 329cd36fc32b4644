/*
 * Writes a stream as one indirect object, then closes it even when writing failed, and returns the
 * result.
 */
#include "objects/core/stream_object.h"

namespace Vidudi {

int32_t CPDFStreamObj::WriteObject(ObjectWriter& writer) {
  writer.BeginObj(GetNumber());
  const int32_t result = writer.WriteStream(
      *this, {.compress = compress ? writer.GetCompressLevel() : 0, .metadata = isMetadata});
  Close();
  return result;
}

}  // namespace Vidudi
