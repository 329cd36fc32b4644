// What the structure tree writes.
#include <algorithm>
#include <string>
#include <vector>

#include "foundation/immortal.h"
#include "objects/page/page.h"
#include "objects/structure/struct_tree.h"

namespace Vidudi {
namespace {

using DEDIRO::CBaseObject;

// Of the page on which an element begins; -1 for what no page shows.
int32_t pageIndexOf(const CPDFStructElem* element) {
  // The element's own page wins. Failing that, only a first kid that is an object reference lends
  // its page. Index -1 sorts before page 0 when the root orders its kids.
  const CPDFPage* page = element->page;
  const auto* object = element->kids.empty() ? nullptr : std::get_if<CPDFStructOBJR>(&element->kids[0]);
  if (!page && object) page = object->page;
  return page ? page->index : -1;
}

// The number test holds only once numbers have been assigned, so the kids can be filtered no
// earlier than when the tree is written.
bool isInFile(const CBaseObject* object) { return object && object->IsInUse() && object->GetNumber() > 0; }

bool hasTarget(const CPDFStructMCID&) { return true; }
// Without a stream the marks lie in the content of a page, and the kid stays. A stream that did
// not make it into the file takes the kid with it.
bool hasTarget(const CPDFStructMCR& kid) { return !kid.stream || isInFile(kid.stream); }
bool hasTarget(const CPDFStructOBJR& kid) { return isInFile(kid.object); }
bool hasTarget(const CPDFStructElemRef& kid) { return isInFile(kid.element); }

// `space` separates a number from what stands before it.
void write(KeyWriter& keys, const CPDFStructMCID& kid, const char* space) {
  // A bare number would run into the token before it, so the caller passes a space unless a
  // bracket stands there. The two overloads that write dictionaries ignore `space`, because a
  // dictionary opens with a delimiter of its own.
  keys.writer().Out().Printf("%s%d", space, kid.mcid);
}
void write(KeyWriter& keys, const CPDFStructElemRef& kid, const char* space) {
  keys.writer().Out().Printf("%s%u 0 R", space, kid.element->GetNumber());
}
void write(KeyWriter& keys, const CPDFStructMCR& kid, const char*) {
  // The key is empty because writeKids has already written /K, and inside an array a kid has no
  // key at all.
  SubDict reference = keys.Dict("");
  reference.Name("/Type", "/MCR");
  reference.Int("/MCID", kid.mcid);
  reference.Ref("/Pg", kid.page);
  reference.Ref("/Stm", kid.stream);
  reference.Ref("/StmOwn", kid.streamOwner);
}
void write(KeyWriter& keys, const CPDFStructOBJR& kid, const char*) {
  SubDict reference = keys.Dict("");
  reference.Name("/Type", "/OBJR");
  reference.Ref("/Obj", kid.object);
  reference.Ref("/Pg", kid.page);
}

// Kids are filtered before anything is written, because the number of those left decides the form.
// MCIDs 3 and 4 give "/K[3 4]"; if one of two kids has lost its target, the other is written as
// "/K 3", and with none left the key is missing.
void writeKids(KeyWriter& keys, const std::vector<StructKid>& all) {
  std::vector<const StructKid*> kids;
  for (const StructKid& kid : all) {
    if (std::visit([](const auto& value) { return hasTarget(value); }, kid)) kids.push_back(&kid);
  }
  if (kids.empty()) return;
  const bool several = kids.size() > 1;
  DEDIRO::CStream& out = keys.Raw(several ? "/K[" : "/K");
  for (const StructKid* kid : kids) {
    const char* space = several && kid == kids[0] ? "" : " ";
    std::visit([&](const auto& value) { write(keys, value, space); }, *kid);
  }
  if (several) out.Write("]");
}

// A lone class is written as a plain name, several as an array in which a revision follows the
// name it belongs to, as in "/C[/A 2/B]". The slash of the next name ends the number, so only the
// number needs a space before it.
void writeClasses(KeyWriter& keys, const std::vector<TStructClassName>& classes) {
  if (classes.size() == 1) return keys.Name("/C", classes[0].name);
  if (classes.empty()) return;
  DEDIRO::CStream& out = keys.Raw("/C[");
  for (const TStructClassName& entry : classes) {
    entry.name.Write(out);
    if (entry.revision) out.Printf(" %d", *entry.revision);
  }
  out.Write("]");
}

}  // namespace

int32_t CPDFStructElem::WriteObject(ObjectWriter& writer) {
  // Elements without details read from one shared empty set, so the lines below need no test for
  // null. It must stay unchanged, since all such elements see it.
  static const DEDIRO::Immortal<StructDetails> kNone;
  const StructDetails& more = details ? *details : *kNone;
  ObjectDict element(writer, GetNumber());
  if (more.attributes) more.attributes->WriteEntry(element);
  element.Text("/ActualText", more.actualText);
  element.Text("/Alt", more.alternate);
  writeClasses(element, more.classes);
  element.Text("/E", more.expansion);
  element.Text("/ID", more.id);
  writeKids(element, kids);
  element.Text("/Lang", more.language);
  // Parent, page and kids are written by their object numbers, so the whole tree must be numbered
  // before its first element is written.
  element.Ref("/P", parent);
  element.Ref("/Pg", page);
  if (more.revision) element.Int("/R", *more.revision);
  element.Name("/S", type);
  element.Text("/T", more.title);
  return element.End();
}

void CPDFStructElem::VisitParts(const PartVisitor& visit) {
  // Attributes that several elements share come up here once for each of these elements.
  if (details && details->attributes) details->attributes->VisitEntry(visit);
}

// The object is an array whose index is the MCID, so a missing element must keep its place as
// null. Elements 12, none and 15 give "[12 0 R null 15 0 R]". Leaving the gap out would lead MCID
// 2 to the wrong element.
int32_t CPDFStructElemChildren::WriteObject(ObjectWriter& writer) {
  writer.BeginObjRaw(GetNumber());
  // The first separator is the opening bracket itself. With no elements the loop never writes it,
  // which is why the end then writes "[]".
  const char* space = "[";
  for (const CPDFStructElem* element : elements) {
    if (element) {
      writer.Out().Printf("%s%u 0 R", space, element->GetNumber());
    } else {
      writer.Out().Printf("%snull", space);
    }
    space = " ";
  }
  writer.Out().Write(elements.empty() ? "[]" : "]");
  return writer.EndObjRaw();
}

uint32_t StructParentTree::AssignNumber(uint32_t next, bool defer, bool assign) {
  // An unchanged number means that this call assigned none, so the list and the nodes stay as they
  // are.
  if (CBaseObject::AssignNumber(next, defer, assign) == next) return next;
  written_.clear();
  // The map hands out its keys in ascending order, as a number tree requires. Entries with neither
  // children nor an element are left out, and children take precedence over an element.
  for (const auto& [key, entry] : entries) {
    if (entry.children) {
      written_.emplace_back(key, entry.children.get());
    } else if (entry.element) {
      written_.emplace_back(key, entry.element);
    }
  }
  // The nodes are numbered from the same `next` that was offered to this object, not from the
  // number after it. WriteObject in turn leaves all output to tree_.
  return tree_.NumberNodes(written_.size(), next);
}

int32_t StructParentTree::WriteObject(ObjectWriter& writer) {
  // The object numbers are looked up only now, so it does not matter whether the targets were
  // numbered before or after this tree. The index runs over written_, whose size must still be the
  // one given to NumberNodes.
  return tree_.WriteNumbers(
      writer, [&](size_t i) { return written_[i].first; },
      [&](size_t i) { return written_[i].second->GetNumber(); });
}

void StructParentTree::VisitParts(const PartVisitor& visit) {
  // An entry for a single object passes null here. Its element is not visited, because the root
  // visits the elements itself.
  for (const auto& [key, entry] : entries) visit(entry.children.get());
}

// By the bytes in the file, because other objects refer to an ID by them: it must keep its form.
void StructIDTree::Collect(const std::deque<CPDFStructElem>& elements) {
  // An ID that is raw is compared by its stored bytes, any other by its converted PDF text. Equal
  // IDs all stay in the list, in the order of the elements. The pointers remain valid while
  // elements are only appended, because a deque does not move them then.
  std::vector<std::pair<std::string, const CPDFStructElem*>> found;
  for (const CPDFStructElem& element : elements) {
    if (!element.details || element.details->id.empty()) continue;
    const DEDIRO::TDualString& id = element.details->id;
    found.emplace_back(id.isRaw() ? id.ansi() : id.toPDFText(), &element);
  }
  std::stable_sort(found.begin(), found.end(), [](auto& a, auto& b) { return a.first < b.first; });
  sorted_.clear();
  for (const auto& [bytes, element] : found) sorted_.push_back(element);
}

uint32_t StructIDTree::AssignNumber(uint32_t next, bool defer, bool assign) {
  // Collect must have run before, since the nodes are laid out for the size of sorted_. The root
  // sees to that in its own AssignNumber.
  if (CBaseObject::AssignNumber(next, defer, assign) == next) return next;
  return tree_.NumberNodes(sorted_.size(), next);
}

int32_t StructIDTree::WriteObject(ObjectWriter& writer) {
  return tree_.WriteNames(
      writer, [&](size_t i) -> auto& { return sorted_[i]->details->id; },
      [&](size_t i) { return sorted_[i]->GetNumber(); });
}

void CPDFStructTreeRoot::WriteMarkInfo(KeyWriter& catalogue) const {
  SubDict info = catalogue.Dict("/MarkInfo");
  info.Bool("/Marked", marked);
  info.Bool("/Suspects", suspects, false);
  info.Bool("/UserProperties", userProperties, false);
}

uint32_t CPDFStructTreeRoot::AssignNumber(uint32_t next, bool defer, bool assign) {
  // This happens only until the root has its number. The IDs must be collected first because
  // VisitParts passes idTree_ on only when Collect has found something.
  if (!IsNumbered()) {
    idTree_.Collect(elements_);
    // The sort is stable, so elements of one page keep the order in which they were made: pages 2,
    // none, 0, 2 become none, 0, 2, 2. Page indexes must be final by now.
    std::ranges::stable_sort(ownKids_, {}, pageIndexOf);
  }
  return CBaseObject::AssignNumber(next, defer, assign);
}

// Parts that were not visited have no number and get no key.
int32_t CPDFStructTreeRoot::WriteObject(ObjectWriter& writer) {
  ObjectDict root(writer, GetNumber());
  root.Name("/Type", "/StructTreeRoot");
  root.RefIfNumbered("/ClassMap", classMap);
  // Imported kids come first in their own order; only the elements made here were sorted by page.
  std::vector<CPDFStructElem*> all = kids;
  all.insert(all.end(), ownKids_.begin(), ownKids_.end());
  if (all.size() == 1) {
    root.Ref("/K", all[0]);
  } else {
    root.Refs("/K", all);
  }
  root.RefIfNumbered("/IDTree", idTree_);
  root.RefIfNumbered("/ParentTree", parentTree);
  // The next key lies one above the highest in use, not at the number of entries: keys 0 and 7
  // give 8. GetNextKey counts in 64 bits, so the highest 32-bit key does not overflow.
  if (!parentTree.entries.empty()) root.Int("/ParentTreeNextKey", parentTree.GetNextKey());
  root.RefIfNumbered("/RoleMap", roleMap);
  return root.End();
}

void CPDFStructTreeRoot::VisitParts(const PartVisitor& visit) {
  if (!classMap.mappings.empty()) visit(&classMap);
  // The deque holds imported elements as well as those made here, so the lists of kids need not be
  // followed.
  for (CPDFStructElem& element : elements_) visit(&element);
  if (!idTree_.empty()) visit(&idTree_);
  if (!parentTree.entries.empty()) visit(&parentTree);
  if (!roleMap.mappings.empty()) visit(&roleMap);
}

}  // namespace Vidudi
