/*
 * Begins and deletes the structure tree of a document. A new tree starts with the keys of all
 * content reset, since old ones would refer to entries that it does not have. Deletion only moves
 * the tree aside and locks the state, so that a later creation is refused.
 */
#include "document/tagging.h"

#include "document/cpdf.h"
#include "document/state/annotations.h"
#include "document/state/findings.h"
#include "document/state/forms.h"
#include "document/state/resources.h"
#include "document/state/structure.h"
#include "foundation/errors.h"

namespace Vidudi {
namespace {

constexpr int32_t kNoKey = -1;

void forgetKeysOf(const OwnedList<CPDFPage>& contents) {
  for (const auto& content : contents) {
    if (!content) continue;
    content->structParents = kNoKey;
    content->structParent = kNoKey;
  }
}

}  // namespace

int32_t createStructureTree(Document& doc) {
  StructureState& structure = *doc.structure;
  if (structure.tree) return 0;
  // Tagged pages that came while there was no tree have lost their tags, so a new tree could not
  // describe them.
  if (structure.locked || (structure.inputHasTree && doc.findings->pagesImported)) return kStructureDiscarded;
  structure.Root().marked = true;
  forgetStructParents(doc);
  return 0;
}

void forgetStructParents(Document& doc) {
  forgetKeysOf(doc.pages);
  forgetKeysOf(doc.templates);
  forgetKeysOf(doc.resources->namedTemplates);
  // The loop relies on Find to give null past the last handle.
  for (int32_t handle = 0; CPDFImage* image = doc.images.list.Find(handle); ++handle)
    image->structParent = kNoKey;
  for (const auto& annotation : doc.annotations->annots) annotation->structParent = kNoKey;
  for (const auto& field : doc.forms->fields) field->structParent = kNoKey;
}

int32_t CPDF::CreateStructureTree() {
  return Guarded("CreateStructureTree", [](Context& context) { return createStructureTree(context.doc); });
}
int32_t CPDF::DeleteStructureTree() {
  return Guarded("DeleteStructureTree", [](Context& context) { context.doc.structure->DeleteTree(); });
}

}  // namespace Vidudi
