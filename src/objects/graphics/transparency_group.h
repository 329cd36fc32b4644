// CPDFTransparencyGroup: the /Group entry of pages and forms, which are then painted as one object.
#pragma once

#include <optional>

#include "objects/color/color_space.h"

namespace Vidudi {

class CPDFTransparencyGroup : public DEDIRO::CBaseObject {
 public:
  IPDFColorSpace* colorSpace = nullptr;  // in which the group is blended
  std::optional<bool> isolated;
  std::optional<bool> knockout;

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override { IPDFColorSpace::VisitSpace(visit, colorSpace); }
};

}  // namespace Vidudi
