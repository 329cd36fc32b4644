// Numbering and writing an object with everything that it refers to. Both walk the parts that the objects
// show (CBaseObject::VisitParts), visit each object once, and need no stack space for deep or cyclic trees.
#pragma once

#include <cstdint>

#include "objects/core/object.h"
#include "objects/core/object_writer.h"

namespace Vidudi {

// Objects that are to stand together at the front of the file are put off first, and numbered last.
enum class Numbering {
  PutOff,     // marks them as pending; nothing gets a number
  AllOthers,  // numbers what is not pending
  Pending,    // numbers what was put off
};

// Applies the numbering rule (CBaseObject::AssignNumber) to the tree and returns the next free number.
uint32_t NumberObjects(DEDIRO::CBaseObject& root, uint32_t next, Numbering step = Numbering::AllOthers);

// Writes every numbered object of the tree that has not been written yet. 0 or the first negative code.
int32_t WriteObjects(DEDIRO::CBaseObject& root, ObjectWriter& writer);

}  // namespace Vidudi
