/*
 * Writes a shading as a dictionary, or as a stream if it is a mesh, and reports its colour space
 * and functions. isMesh decides which data is required, which keys are used and how the object
 * ends.
 */
#include "objects/graphics/shading.h"

#include "objects/core/stream_object.h"

namespace Vidudi {

int32_t CPDFShading::WriteObject(ObjectWriter& writer) {
  constexpr std::array<double, 6> kIdentity = {1, 0, 0, 1, 0, 0};
  if (shadingType <= stUnknown || shadingType > stTensorProduct) return kUnknownError;
  // Checked before ObjectDict begins the object. Meshes can carry colours in their data; the other
  // types get them from functions.
  if (isMesh() ? data.GetSize() == 0 : functions.empty()) return kUnknownError;
  ObjectDict keys(writer, GetNumber());
  keys.Name("/Type", "/Shading");
  keys.Int("/ShadingType", shadingType);
  keys.Bool("/AntiAlias", antiAlias, false);
  if (bbox) keys.Reals("/BBox", *bbox);
  keys.Reals("/Background", background);
  if (colorSpace) colorSpace->WriteRef(keys.Raw("/ColorSpace"));
  if (isMesh()) {
    keys.Int("/BitsPerCoordinate", bitsPerCoordinate);
    keys.Int("/BitsPerComponent", bitsPerComponent);
    // One member serves two keys, as a lattice has rows instead of flags.
    keys.Int(shadingType == stLatticeFormGouraud ? "/VerticesPerRow" : "/BitsPerFlag", bitsPerFlag);
  } else if (shadingType != stFunctionBased) {
    keys.Reals("/Coords", coords);
  }
  keys.Reals(isMesh() ? "/Decode" : "/Domain", domain);
  // Left out when both are false, which is the default of the format.
  if ((shadingType == stAxial || shadingType == stRadial) && (extendStart || extendEnd)) {
    keys.Raw("/Extend").Printf("[%s %s]", extendStart ? "true" : "false", extendEnd ? "true" : "false");
  }
  WriteFunctionRefs(keys, functions);
  // The identity is the default too.
  if (shadingType == stFunctionBased && matrix && *matrix != kIdentity)
    keys.Reals("/Matrix", *matrix, kExactDecimals);
  return isMesh() ? keys.EndWithStream(data) : keys.End();
}

void CPDFShading::VisitParts(const PartVisitor& visit) {
  IPDFColorSpace::VisitSpace(visit, colorSpace);
  for (IPDFFunction* function : functions) visit(function);
}

}  // namespace Vidudi
