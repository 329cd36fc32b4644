// Whether a document is tagged. Its tree is in StructureState; content/ makes the elements.
#pragma once

#include <cstdint>

namespace Vidudi {

struct Document;

// Does nothing when there is a tree. Fails when a part of the document could not be in it.
int32_t createStructureTree(Document& doc);

// No page, template, image, annotation or field is part of a structure afterwards.
void forgetStructParents(Document& doc);

}  // namespace Vidudi
