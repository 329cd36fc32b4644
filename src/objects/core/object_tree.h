// Numbering and writing an object with everything that it refers to. Both walk the parts that the objects
// show (CBaseObject::VisitParts), visit each object once, and need no stack space for deep or cyclic trees.
#pragma once

#include <cstdint>

#include "foundation/object.h"
#include "objects/core/object_writer.h"

namespace Vidudi {

// Applies the numbering rule (CBaseObject::AssignNumber) to the tree and returns the next free number.
uint32_t NumberObjects(DEDIRO::CBaseObject& root, uint32_t next, bool defer, bool assign);

// Writes every numbered object of the tree that has not been written yet. 0 or the first negative code.
int32_t WriteObjects(DEDIRO::CBaseObject& root, ObjectWriter& writer);

}  // namespace Vidudi
