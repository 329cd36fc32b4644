// NamesDictionary: "/Names" of the catalogue, with the trees in which a viewer finds the document's scripts,
// destinations, attachments and page templates by their names.
//
// It is made when the document is closed and refers to the document's objects. A tree without entries is not
// in use, and without any tree the dictionary is not.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "foundation/text/text.h"
#include "objects/core/name_tree.h"
#include "objects/core/object.h"

namespace Vidudi {

struct Document;

class NamedObjectTree : public DEDIRO::CBaseObject {
 public:
  NamedObjectTree() { ClearInUse(); }
  // The name is that of the object itself: when the tree has to change its form, whatever refers to the
  // object by its name writes the same bytes.
  void Add(DEDIRO::TDualString& name, DEDIRO::CBaseObject& object);
  // Before anything is written, in this order. The first gives the entries different names of one form.
  void SettleNames();
  void Sort();

  uint32_t AssignNumber(uint32_t next, bool defer, bool assign) override;
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

 private:
  struct Entry {
    DEDIRO::TDualString* name;
    DEDIRO::CBaseObject* object;
  };
  std::vector<Entry> entries_;
  Runs runs_;
  NameTree tree_;
};

class NamesDictionary : public DEDIRO::CBaseObject {
 public:
  explicit NamesDictionary(Document& doc);

  int32_t WriteObject(ObjectWriter& writer) override;
  // The scripts run when the document opens. The other trees may be large and wait behind the pages.
  void VisitParts(const PartVisitor& visit) override { visit(&scripts_); }
  std::array<DEDIRO::CBaseObject*, 3> LargeTrees() { return {&dests_, attachments_, &templates_}; }

 private:
  NamedObjectTree scripts_;
  NamedObjectTree dests_;
  NamedObjectTree templates_;
  DEDIRO::CBaseObject* attachments_ = nullptr;
};

}  // namespace Vidudi
