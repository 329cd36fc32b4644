/*
 * Builds the name trees of the catalogue and writes them. The constructor of NamesDictionary
 * collects the objects, settles and sorts their names, and decides whether there is a dictionary
 * at all; numbering and writing come later and rely on the sorted entries. The entries only point
 * to names and objects of the document, which must outlive the trees.
 */
#include "writer/names.h"

#include <algorithm>

#include "document/document.h"
#include "document/state/catalog.h"
#include "document/state/navigation.h"
#include "document/state/resources.h"
#include "objects/core/key_writer.h"
#include "objects/core/unique_names.h"

namespace Vidudi {

void NamedObjectTree::Add(DEDIRO::TDualString& name, DEDIRO::CBaseObject& object) {
  if (!object.IsInUse()) return;
  entries_.push_back({&name, &object});
  SetInUse();
}

void NamedObjectTree::SettleNames() {
  // The names are passed as pointers into the objects, so a change made here is seen by whatever
  // reads the name from its object.
  std::vector<DEDIRO::TDualString*> names;
  for (const Entry& entry : entries_) names.push_back(entry.name);
  numberRepeatedNames(names);
  useOneForm(names);
}

void NamedObjectTree::Sort() {
  const auto nameOf = [](const Entry& entry) -> DEDIRO::TDualString& { return *entry.name; };
  // Numbering uses these runs and writing finds entries by their index, so nothing may be added or
  // renamed afterwards.
  runs_ = sortByName(entries_, nameOf);
}

uint32_t NamedObjectTree::AssignNumber(uint32_t next, bool defer, bool assign) {
  // When the base class returns next unchanged, the tree has taken no number and its nodes get
  // none either. Otherwise the nodes are numbered behind the tree itself.
  if (CBaseObject::AssignNumber(next, defer, assign) == next) return next;
  return tree_.NumberNodes(runs_, next);
}

int32_t NamedObjectTree::WriteObject(ObjectWriter& writer) {
  const auto nameOf = [this](size_t i) -> const DEDIRO::TDualString& { return *entries_[i].name; };
  return tree_.WriteNames(writer, nameOf, [this](size_t i) { return entries_[i].object->GetNumber(); });
}

void NamedObjectTree::VisitParts(const PartVisitor& visit) {
  for (const Entry& entry : entries_) visit(entry.object);
}

NamesDictionary::NamesDictionary(Document& doc) {
  for (const auto& script : doc.catalog->javaScripts) {
    // A script without text is left out before the names are settled, so its name does not count
    // as a repeated one.
    if (!script->text.empty()) scripts_.Add(script->name, *script);
  }
  for (const auto& dest : doc.navigation->namedDests.all()) dests_.Add(dest->name, *dest);
  for (const auto& page : doc.resources->namedTemplates) templates_.Add(page->templateName, *page);
  // A script may be given the name of another, and merged files may bring templates of one name. Destinations
  // keep theirs, because other files refer to them.
  for (NamedObjectTree* tree : {&scripts_, &templates_}) tree->SettleNames();
  for (NamedObjectTree* tree : {&scripts_, &dests_, &templates_}) tree->Sort();

  TEmbeddedFileList& attachments = doc.catalog->attachments;
  // Readers look for the files of a collection, also of an empty one.
  if (attachments.collection || std::ranges::any_of(attachments.files, &CPDFFileSpec::IsInUse))
    attachments_ = &attachments;
  if (!scripts_.IsInUse() && !dests_.IsInUse() && !templates_.IsInUse() && !attachments_) ClearInUse();
}

int32_t NamesDictionary::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  keys.Ref("/JavaScript", &scripts_);
  keys.Ref("/Dests", &dests_);
  keys.Ref("/EmbeddedFiles", attachments_);
  keys.Ref("/Templates", &templates_);
  return keys.End();
}

}  // namespace Vidudi
