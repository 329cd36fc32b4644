// AnnotationState: the annotations and the actions of the document.
//
//   auto& note = annotations.AddAnnot<CPDFTextAnnot>();              // the handle is its last argument
//   auto& link = annotations.AddAnnot<CPDFLinkAnnot>(atPageLink);
//   link.page = &page;
//   page.AddAnnot(link);
//   link.action = &annotations.AddAction(atURI);
//
// Both keep their handles as long as the document lives; a deleted one is no longer in use. An annotation is
// written with the page that lists it, an action with whatever refers to it.
#pragma once

#include <cstdint>
#include <vector>

#include "document/state/handles.h"
#include "objects/annotation/annotation.h"
#include "objects/navigation/action.h"

namespace Vidudi {

struct AnnotationState {
  template <class Annotation, class... Arguments>
  Annotation& AddAnnot(Arguments... arguments) {
    return createIn<Annotation>(annots, arguments..., nextHandle(annots));
  }
  CPDFBaseAnnot* FindAnnot(int64_t handle) const { return byHandle(annots, handle); }  // may be null

  // Its handle is LastAction().
  CPDFAction& AddAction(int32_t type) { return createIn<CPDFAction>(actions, type); }
  int32_t LastAction() const { return nextHandle(actions) - 1; }

  OwnedList<CPDFBaseAnnot> annots;
  OwnedList<CPDFAction> actions;
  std::vector<CPDF3DViewDict*> views3D;  // those that callers have made; the handle is the index plus 1

  // What new annotations get.
  int32_t annotFlags = afPrint;
  int32_t linkHighlightMode = hmNone;
  uint32_t iconColor = 0x99FFFF;  // of notes and attachments: pale yellow
};

}  // namespace Vidudi
