/*
 * Writes a halftone with the keys that its type allows and reports the objects it refers to. The
 * type steers both methods: type 5 only collects other halftones, type 1 describes a screen, and
 * the rest carry thresholds in a stream.
 */
#include "objects/graphics/halftone.h"

namespace Vidudi {

int32_t CPDFHalftone::WriteObject(ObjectWriter& writer) {
  const int32_t type = halftoneType;
  if (type != 1 && type != 5 && type != 6 && type != 10 && type != 16) return kUnknownError;
  // Both checks come before ObjectDict, so a refused halftone has not begun its object.
  if (hasThresholds() && data.GetSize() == 0) return kUnknownError;
  ObjectDict keys(writer, GetNumber());
  keys.Name("/Type", "/Halftone");
  keys.Int("/HalftoneType", type);
  keys.Text("/HalftoneName", halftoneName);
  if (type == 5) {
    keys.Ref("/Default", defaultHalftone);
    for (const Component& component : components) {
      keys.Ref(component.colorant.token(), component.halftone);
    }
    // Leaves early because a collection has neither a cell nor a transfer function of its own.
    return keys.End();
  }
  if (type == 1) {
    if (accurateScreens) keys.Bool("/AccurateScreens", *accurateScreens);
    if (angle) keys.Real("/Angle", *angle);
    if (frequency) keys.Real("/Frequency", *frequency);
    spotFunction.Write(keys, "/SpotFunction");
  } else {
    keys.Int(type == 10 ? "/Xsquare" : "/Width", width);
    keys.Int(type == 10 ? "/Ysquare" : "/Height", height);
    // A width2 of 0 means there is no second cell.
    if (type == 16 && width2 != 0) {
      keys.Int("/Width2", width2);
      keys.Int("/Height2", height2);
    }
  }
  transferFunction.Write(keys, "/TransferFunction");
  return hasThresholds() ? keys.EndWithStream(data) : keys.End();
}

void CPDFHalftone::VisitParts(const PartVisitor& visit) {
  if (halftoneType == 5) {
    visit(defaultHalftone);
    for (const Component& component : components) visit(component.halftone);
    return;
  }
  if (halftoneType == 1) spotFunction.Visit(visit);
  transferFunction.Visit(visit);
}

}  // namespace Vidudi
