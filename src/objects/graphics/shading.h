// CPDFShading: a smooth transition of colours, painted by itself ("%s sh\n") or as a shading pattern.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "objects/color/color_space.h"
#include "objects/function/function.h"
#include "public/constants.h"

namespace Vidudi {

class CPDFShading : public DEDIRO::CBaseResource {
 public:
  CPDFShading() : CBaseResource(DEDIRO::ResourceKind::Shading) {}

  int32_t shadingType = stUnknown;
  bool antiAlias = false;
  std::optional<std::array<double, 4>> bbox;
  std::vector<double> background;
  IPDFColorSpace* colorSpace = nullptr;
  std::vector<IPDFFunction*> functions;  // one, or one for each component; meshes may do without
  std::vector<double> domain;            // of meshes: how the numbers of the data are decoded

  // Function-based.
  std::optional<std::array<double, 6>> matrix;
  // Axial and radial.
  std::vector<double> coords;  // x0 y0 x1 y1, or x0 y0 r0 x1 y1 r1
  bool extendStart = false;
  bool extendEnd = false;
  // Meshes: the vertices or patches.
  int32_t bitsPerCoordinate = 0;
  int32_t bitsPerComponent = 0;
  int32_t bitsPerFlag = 0;  // of the lattice form: the number of vertices in a row
  DEDIRO::CStream data{128};

  // Refuses an unknown type, a mesh without data, and any other shading without a function.
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

 private:
  bool isMesh() const { return shadingType >= stFreeFormGouraud; }
};

}  // namespace Vidudi
