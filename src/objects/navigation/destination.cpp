/*
 * Writes a destination as an array of page, kind of view and values, either under a key of another
 * object or as the "/D" of a named destination.
 */
#include "objects/navigation/destination.h"

#include "objects/core/standard_names.h"

namespace Vidudi {
void CPDFDestination::Write(std::string_view key, KeyWriter& keys) const {
  if (IsLost()) return;
  const auto& pages = keys.writer().pageNumbers;
  const auto index = static_cast<uint32_t>(page);
  // A page without an object number, also a negative one, is written as its plain index: page 7 of
  // a document with 3 pages gives "[7".
  const uint32_t number = index < pages.size() ? pages[index] : 0;
  DEDIRO::CStream& out = keys.Raw(key);
  if (number != 0) {
    out.Printf("[%u 0 R", number);
  } else {
    out.Printf("[%d", page);
  }

  const bool isKnown = type >= 0 && type < std::ssize(kDestinationKinds);
  const DestinationKind& kind = kDestinationKinds[isKnown ? type : dtXY_Zoom];
  out.Write(kind.name);
  for (size_t i = 0; i < kind.axes.size(); ++i) {
    if (values[i] == 0 && type != dtFit_Rect) {
      out.Write(" null");
    } else {
      out.Printf(" %f", values[i]);
    }
  }
  out.Write("]");
}

int32_t CPDFNamedDest::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  Write("/D", keys);
  return keys.End();
}

}  // namespace Vidudi
