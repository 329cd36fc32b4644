// StructureState: the logical structure of a tagged document.
//
// A structure has to describe all of the document. Once a part of it is missing, because the tree was deleted
// or pages came without the tags that they had, no new tree is begun.
#pragma once

#include <memory>
#include <utility>

#include "document/state/handles.h"
#include "objects/structure/struct_tree.h"

namespace Vidudi {

struct StructureState {
  // The tree that is there, or a new one.
  CPDFStructTreeRoot& Root() {
    if (!tree) tree = std::make_unique<CPDFStructTreeRoot>();
    return *tree;
  }
  void DeleteTree() {
    if (!tree) return;
    deleted.push_back(std::move(tree));
    locked = true;
  }

  std::unique_ptr<CPDFStructTreeRoot> tree;  // null: the document is not tagged
  bool locked = false;                       // no tree may be begun
  bool inputHasTree = false;                 // a file that was opened for import is tagged
  OwnedList<CPDFStructTreeRoot> deleted;     // an open page or an import may still point into them
};

}  // namespace Vidudi
