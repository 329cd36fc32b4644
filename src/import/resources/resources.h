// The resources of imported content: what a page, form, pattern or Type 3 font refers to by name.
//
//   open = readResources(importer, page["/Resources"], namesIn(content), target);
//
// A content takes what it names, and what the contents that it draws name without listing it themselves. Like
// all readers these throw CDrvException (import/document/import.h). What they make belongs to the document,
// and an indirect object of the input is made once. Resources have no names of their own: each content knows
// them by the names that its dictionary gave them.
#pragma once

#include "import/document/import.h"
#include "import/resources/content_names.h"
#include "objects/core/stream_object.h"
#include "objects/page/page.h"

namespace Vidudi {

// Reads into the target what the names stand for. Returns those that the dictionary does not list.
ContentNames readResources(Import& importer, const Value& resources, const ContentNames& names,
                           PageResources& target);

// Notes what a content names and does not list, for the contents that draw it.
void leaveOpen(Import& importer, const DEDIRO::CBaseObject& content, ContentNames names);

// The names in a stream that has no resources, such as a glyph. They are found once.
const ContentNames& namesOf(Import& importer, const CPDFStreamObj& stream);

}  // namespace Vidudi
