// Changes to the list of bookmarks (objects/navigation/outline.h). A handle is an index into that list.
#pragma once

#include <cstddef>

namespace Vidudi {

struct Document;

// Its children move up to its parent, and the later bookmarks to lower handles.
void deleteBookmark(Document& doc, size_t index);

}  // namespace Vidudi
