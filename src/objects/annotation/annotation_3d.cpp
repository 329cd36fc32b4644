/*
 * Writes the entries of a 3D annotation on top of those of a markup: the model stream, the default
 * view, the activation and the box of the view. The stream and the view are separate objects,
 * which VisitParts reports.
 */
#include "objects/annotation/annotation_3d.h"

#include "objects/annotation/view3d_names.h"

namespace Vidudi {

void T3DActivation::Write(KeyWriter& keys) const {
  // If all four are zero the dictionary is left out, and with it the toolbar and model tree
  // settings.
  if (activation == 0 && activationState == 0 && deactivation == 0 && deactivationState == 0) return;
  SubDict entries = keys.Dict("/3DA");
  entries.Name("/A", k3DActivations, activation);
  entries.Name("/AIS", k3DActivationStates, activationState);
  entries.Name("/D", k3DDeactivations, deactivation);
  entries.Name("/DIS", k3DDeactivationStates, deactivationState);
  entries.Bool("/TB", toolbar, true);
  entries.Bool("/NP", modelTree, false);
}

uint32_t CPDF3DAnnot::AssignNumber(uint32_t next, bool defer, bool assign) {
  // Without a model the annotation takes no object number and hands back `next` unchanged.
  return stream ? CPDFAnnotation::AssignNumber(next, defer, assign) : next;
}

void CPDF3DAnnot::VisitParts(const PartVisitor& visit) {
  CPDFAnnotation::VisitParts(visit);
  visit(stream);
  if (defaultView) visit(defaultView->view.get());
}

void CPDF3DAnnot::writeKeys(KeyWriter& keys) const {
  CPDFAnnotation::writeKeys(keys);
  // An empty dictionary stands in for the missing appearance.
  if (!appearance) keys.Dict("/AP");
  if (refDict) {
    keys.Dict("/3DD").Ref("/3DD", stream);
  } else {
    keys.Ref("/3DD", stream);
  }
  if (defaultView) defaultView->Write("/3DV", keys);
  if (activation) activation->Write(keys);
  keys.Bool("/3DI", interactive, true);
  if (!viewBox) return;
  // Two units of room below the model, as it has always been written.
  const auto& [x1, y1, x2, y2] = *viewBox;
  keys.Reals("/3DB", {x1, y1 - 2, x2, y2});
}

}  // namespace Vidudi
