// CPDFHalftone: how a press turns gray into dots. It comes from imported files and is passed on.
#pragma once

#include <optional>
#include <vector>

#include "foundation/text/text.h"
#include "objects/graphics/ext_gstate_value.h"

namespace Vidudi {

class CPDFHalftone : public DEDIRO::CBaseObject {
 public:
  struct Component {
    TPDFName colorant;
    CPDFHalftone* halftone = nullptr;
  };

  int32_t halftoneType = 0;  // 1, 5, 6, 10 or 16
  DEDIRO::TDualString halftoneName;

  // Type 1: a screen of dots.
  std::optional<bool> accurateScreens;
  std::optional<float> angle;
  std::optional<float> frequency;
  TFunctionOrName spotFunction;
  // Type 5: a halftone for each colorant.
  CPDFHalftone* defaultHalftone = nullptr;
  std::vector<Component> components;
  // Types 6, 10 and 16: the thresholds, and the size of the cell; Xsquare and Ysquare of type 10. The second
  // cell belongs to type 16 and may be missing.
  DEDIRO::CStream data{128};
  int32_t width = 0;
  int32_t height = 0;
  int32_t width2 = 0;
  int32_t height2 = 0;

  TFunctionOrName transferFunction;  // all types but 5

  // Refuses an unknown type and a threshold type without data.
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

 private:
  bool hasThresholds() const { return halftoneType >= 6; }
};

}  // namespace Vidudi
