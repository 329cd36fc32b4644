// 3D annotations: a model that the viewer shows in a rectangle of the page.
//
// The model is a stream of the document, which several annotations may show.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "objects/annotation/annotation.h"
#include "objects/annotation/view3d.h"

namespace Vidudi {

// When the model comes to life and when it rests again. 0 leaves a choice to the viewer.
struct T3DActivation {
  int32_t activation = 0;         // 1 when the page is opened, 2 when it is visible, 3 by the user
  int32_t activationState = 0;    // 1 instantiated, 2 live
  int32_t deactivation = 0;       // 1 when the page is closed, 2 when it is no longer visible, 3 by the user
  int32_t deactivationState = 0;  // 1 not instantiated, 2 instantiated, 3 live
  bool toolbar = true;
  bool modelTree = false;

  // Nothing when all four choices are left to the viewer.
  void Write(KeyWriter& keys) const;
};

// It is not written without a model.
class CPDF3DAnnot : public CPDFAnnotation {
 public:
  explicit CPDF3DAnnot(int32_t annotHandle) : CPDFAnnotation(at3D, annotHandle) {}
  uint32_t AssignNumber(uint32_t next, bool defer, bool assign) override;
  void VisitParts(const PartVisitor& visit) override;

  CPDF3DStream* stream = nullptr;  // the model
  bool refDict = false;            // refers to the model as another annotation shows it
  std::optional<T3DViewRef> defaultView;
  std::optional<T3DActivation> activation;
  bool interactive = true;
  std::optional<std::array<double, 4>> viewBox;

 protected:
  void writeKeys(KeyWriter& keys) const override;
};

}  // namespace Vidudi
