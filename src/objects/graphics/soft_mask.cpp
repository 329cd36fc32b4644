#include "objects/graphics/soft_mask.h"

namespace Vidudi {

int32_t CPDFSoftMask::WriteObject(ObjectWriter& writer) {
  if (!group) return kUnknownError;
  ObjectDict keys(writer, GetNumber());
  keys.Name("/Type", "/Mask");
  keys.Name("/S", isLuminosity ? "/Luminosity" : "/Alpha");
  keys.Ref("/G", group);
  keys.Reals("/BC", backdrop);
  transferFunction.Write(keys, "/TR");
  return keys.End();
}

void CPDFSoftMask::VisitParts(const PartVisitor& visit) {
  if (group) group->SetInUse();  // no content names it: the mask itself is its use
  visit(group);
  transferFunction.Visit(visit);
}

}  // namespace Vidudi
