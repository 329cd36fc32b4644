// The outline of a document: the bookmarks that a viewer shows beside the pages.
//
//   TBookmark& chapter = outlines.Add();   // its handle is its index in `items`
//   chapter.title.AssignAnsi("Chapter 1");
//   outlines.Add().parent = 0;
//
// The bookmarks are a flat list in which each names its parent; those of one parent follow each other in the
// order of the list. The links of the tree are derived when the outline is numbered.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/text/text.h"
#include "objects/core/object.h"
#include "objects/navigation/action.h"
#include "objects/navigation/destination.h"

namespace Vidudi {

// What the root of the outline and the bookmarks have in common.
class OutlineNode : public DEDIRO::CBaseObject {
 protected:
  friend class Outlines;
  struct Links {
    OutlineNode* parent = nullptr;
    OutlineNode* first = nullptr;
    OutlineNode* last = nullptr;
    OutlineNode* previous = nullptr;
    OutlineNode* next = nullptr;
    int32_t visible = 0;  // descendants that show while this node is open
  };
  Links links_;
};

// A bookmark does the first that it has of: an action in use, namedDest, dest.
class TBookmark : public OutlineNode {
 public:
  static constexpr int32_t kTopLevel = -1;

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override { visit(action); }

  DEDIRO::TDualString title;
  int32_t parent = kTopLevel;  // index of a bookmark
  bool open = false;           // shows its children
  uint32_t style = 0;          // 1 italic, 2 bold
  uint32_t color = 0;          // packed RGB
  CPDFAction* action = nullptr;
  const CPDFNamedDest* namedDest = nullptr;
  CPDFDestination dest;
  bool isHeading = false;  // imported without a destination: `dest` is not written
};

// It counts as an object only while there are bookmarks.
class Outlines : public OutlineNode {
 public:
  TBookmark& Add() { return *items.emplace_back(std::make_unique<TBookmark>()); }

  uint32_t AssignNumber(uint32_t next, bool defer, bool assign) override;
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

  std::vector<std::unique_ptr<TBookmark>> items;

 private:
  void breakCycles();
  void link();
  void countVisible();
};

}  // namespace Vidudi
