/*
 * Turns the flat list of bookmarks into the linked tree that the file needs, and writes it.
 * AssignNumber derives the tree in three steps that build on each other: circles and bad parents
 * are removed, the nodes are linked, and the visible descendants are counted. WriteObject of the
 * root and of the bookmarks only reads these links, so a change to a parent or to `open` after the
 * numbering does not reach them.
 */
#include "objects/navigation/outline.h"

#include "objects/core/key_writer.h"
#include "objects/core/pdf_text.h"

namespace Vidudi {

int32_t TBookmark::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  keys.Int("/F", style, 0);
  if (color != 0) keys.Color("/C", color);
  keys.Ref("/Parent", links_.parent);
  if (action && action->IsInUse()) {
    keys.Ref("/A", action);
  } else if (namedDest) {
    // A named destination that is not in use still keeps `dest` from being written.
    if (namedDest->IsInUse()) keys.Text("/Dest", namedDest->name);
  } else if (!isHeading) {
    dest.Write("/Dest", keys);
  }
  WriteEntry(title, "/Title", writer);
  // The sign tells the state: two visible children give 2 if the bookmark is open and -2 if it is
  // closed.
  keys.Int("/Count", open ? links_.visible : -links_.visible, 0);
  keys.Ref("/First", links_.first);
  keys.Ref("/Last", links_.last);
  keys.Ref("/Next", links_.next);
  keys.Ref("/Prev", links_.previous);
  return keys.End();
}

uint32_t Outlines::AssignNumber(uint32_t next, bool defer, bool assign) {
  if (items.empty()) return next;
  const uint32_t behind = CBaseObject::AssignNumber(next, defer, assign);
  // The number did not move on, so this call does not derive the tree.
  if (behind == next) return next;
  breakCycles();
  link();
  countVisible();
  return behind;
}

// A caller may give a bookmark any parent, also one of its own descendants. The bookmark that closes such a
// circle moves to the top level, as does one whose parent does not exist.
void Outlines::breakCycles() {
  constexpr size_t kUnseen = SIZE_MAX;
  std::vector<size_t> seenFrom(items.size(), kUnseen);
  for (size_t start = 0; start < items.size(); ++start) {
    // Marks each bookmark with the walk that reached it. Meeting the mark of the same walk means a
    // circle; an older mark means that the way up from there is already sound. If 0 has parent 1
    // and 1 has parent 0, the walk from 0 returns to 0 at bookmark 1, which moves to the top.
    for (size_t at = start; seenFrom[at] == kUnseen;) {
      seenFrom[at] = start;
      int32_t& parent = items[at]->parent;
      at = static_cast<size_t>(parent);
      if (parent >= 0 && at < items.size() && seenFrom[at] != start) continue;
      parent = TBookmark::kTopLevel;
      break;
    }
  }
}

void Outlines::link() {
  links_ = {};
  for (const auto& item : items) item->links_ = {};
  for (const auto& item : items) {
    OutlineNode* parent = this;
    // The index needs no check here, since breakCycles has replaced those out of range.
    if (item->parent >= 0) parent = items[static_cast<size_t>(item->parent)].get();
    Links& family = parent->links_;
    item->links_.parent = parent;
    item->links_.previous = family.last;
    (family.last ? family.last->links_.next : family.first) = item.get();
    family.last = item.get();
  }
}

void Outlines::countVisible() {
  std::vector<TBookmark*> parentsFirst;
  parentsFirst.reserve(items.size());
  const auto addChildren = [&](const OutlineNode& node) {
    for (OutlineNode* child = node.links_.first; child; child = child->links_.next) {
      parentsFirst.push_back(static_cast<TBookmark*>(child));
    }
  };
  addChildren(*this);
  // The list grows during this loop, level by level, hence the index instead of an iterator.
  for (size_t i = 0; i < parentsFirst.size(); ++i) addChildren(*parentsFirst[i]);
  // Backwards, children come before their parents, so a count is complete when it is added further
  // up. A closed chapter with two children adds 1 to the root, an open one 3.
  for (auto item = parentsFirst.rbegin(); item != parentsFirst.rend(); ++item) {
    const Links& links = (*item)->links_;
    links.parent->links_.visible += 1 + ((*item)->open ? links.visible : 0);
  }
}

int32_t Outlines::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  keys.Int("/Count", links_.visible, 0);
  keys.Ref("/First", links_.first);
  keys.Ref("/Last", links_.last);
  return keys.End();
}

void Outlines::VisitParts(const PartVisitor& visit) {
  for (const auto& item : items) visit(item.get());
}

}  // namespace Vidudi
