/*
 * Writes the dictionary of a separated page: references to its plates, then the name of its ink.
 */
#include "objects/color/color_space_separation.h"

#include "objects/core/key_writer.h"

namespace Vidudi {

int32_t CPDFSeparationInfo::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  keys.Refs("/Pages", pages);
  deviceColorant.Write(keys.Raw("/DeviceColorant"));
  return keys.End();
}

}  // namespace Vidudi
