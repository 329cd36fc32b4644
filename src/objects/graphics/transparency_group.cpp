/*
 * Writes the dictionary of a transparency group; /CS, /I and /K appear only when set, so an unset
 * flag stays distinct from false.
 */
#include "objects/graphics/transparency_group.h"

#include "objects/core/key_writer.h"

namespace Vidudi {

int32_t CPDFTransparencyGroup::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  keys.Name("/S", "/Transparency");
  if (colorSpace) colorSpace->WriteRef(keys.Raw("/CS"));
  if (isolated) keys.Bool("/I", *isolated);
  if (knockout) keys.Bool("/K", *knockout);
  return keys.End();
}

}  // namespace Vidudi
