/*
 * Walks an object tree with a stack on the heap, for numbering and for writing alike. Each pass
 * decides through its callback whether to go on below an object, and does so only when the visit
 * changed the object's marks or wrote it.
 */
#include "objects/core/object_tree.h"

#include <algorithm>
#include <vector>

namespace Vidudi {
namespace {

// Visits the tree, parents first. `enter` returns whether the parts of an object are to be visited too.
template <typename Enter>
void walk(DEDIRO::CBaseObject& root, Enter enter) {
  std::vector<DEDIRO::CBaseObject*> open = {&root};
  while (!open.empty()) {
    DEDIRO::CBaseObject* object = open.back();
    open.pop_back();
    if (!enter(*object)) continue;
    const auto first = static_cast<ptrdiff_t>(open.size());
    object->VisitParts([&](DEDIRO::CBaseObject* part) {
      if (part && part->IsInUse()) open.push_back(part);
    });
    // The stack gives back its last entry first. Parts A, B are turned into B, A so that A, with
    // all below it, comes before B.
    std::reverse(open.begin() + first, open.end());
  }
}

}  // namespace

uint32_t NumberObjects(DEDIRO::CBaseObject& root, uint32_t next, Numbering step) {
  const bool defer = step != Numbering::AllOthers;
  const bool assign = step != Numbering::PutOff;
  walk(root, [&](DEDIRO::CBaseObject& object) {
    const bool wasNumbered = object.IsNumbered();
    const bool wasPending = object.IsPending();
    next = object.AssignNumber(next, defer, assign);
    // An object whose marks did not change ends the descent; this is what stops cycles.
    return object.IsNumbered() != wasNumbered || object.IsPending() != wasPending;
  });
  return next;
}

int32_t WriteObjects(DEDIRO::CBaseObject& root, ObjectWriter& writer) {
  int32_t result = 0;
  walk(root, [&](DEDIRO::CBaseObject& object) {
    // After an error the rest of the stack is emptied without output. beginWriting comes last
    // because it sets the mark even when it is only asked.
    if (result < 0 || !object.IsNumbered() || !object.beginWriting()) return false;
    result = object.WriteObject(writer);
    return result >= 0;
  });
  return result;
}

}  // namespace Vidudi
