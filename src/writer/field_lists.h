// Which fields the actions of a document act on. Imported ones list names that may have come from anywhere
// (document/state/imported_fields.h), callers may list groups.
#pragma once

namespace Vidudi {

struct Document;

// Viewers know fields by their names, and look for nothing below a group.
void settleFieldLists(Document& doc);

}  // namespace Vidudi
