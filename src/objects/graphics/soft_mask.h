// CPDFSoftMask: a drawing whose alpha or luminosity says how much of what is painted shows.
#pragma once

#include <vector>

#include "objects/graphics/ext_gstate_value.h"

namespace Vidudi {

class CPDFSoftMask : public DEDIRO::CBaseObject {
 public:
  bool isLuminosity = false;             // else alpha
  DEDIRO::CBaseObject* group = nullptr;  // required: a form with a transparency group
  std::vector<float> backdrop;           // a colour of the space of that group
  TFunctionOrName transferFunction;

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;
};

}  // namespace Vidudi
