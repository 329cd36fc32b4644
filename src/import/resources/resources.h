// The resources of imported content: what a page, form, pattern or Type 3 font refers to by name.
//
//   readResources(importer, page["/Resources"], page["/Contents"], target);
//
// Like all readers these throw CDrvException (import/document/import.h). What they make belongs to the
// document, and an indirect object of the input is made once. Resources have no names of their own: each
// content knows them by the names that its dictionary gave them.
#pragma once

#include "import/document/import.h"
#include "objects/core/object.h"
#include "objects/page/page_resources.h"

namespace Vidudi {

// Reads the dictionary into the target, and then the resources of all that it lists. Called while another
// dictionary is being read, it only notes the work: files list all their forms in one dictionary that each of
// them has as its own, and no depth would be enough for that.
//
// Of a long list that other contents share, the target gets only what the streams of `contents` name; all of
// it when that value is null.
void readResources(Import& importer, const Value& resources, const Value& contents, PageResources& target);
// Before the resources of a page are read: an appearance that has none may name any of them.
void noteBorrowingAppearances(Import& importer, const Value& annotations);

// For the readers of objects that lead to such content. If the work that is still to be done fails, the map
// forgets the entry, so that nobody gets an object whose resources are missing.
void forgetOnFailure(Import& importer, ObjectMap::Entry& entry);
template <class Role>
void forgetOnFailure(Import& importer, const Value& value) {
  if (value.ObjectNumber() != 0) forgetOnFailure(importer, importer.map.EntryOf<Role>(value.ObjectNumber()));
}

}  // namespace Vidudi
