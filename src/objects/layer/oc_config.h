// Which layers a document has, and which of them are on.
//
//   OCProperties layers;                       // one for each document
//   layers.groups.push_back(std::make_unique<CPDFOCGroup>());
//   layers.AddOCGToDefaultConfig(*layers.groups.back(), true, visible);
//   catalogue.RefIfNumbered("/OCProperties", layers);   // nothing while no layer is in use
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/text/text.h"
#include "objects/core/key_writer.h"
#include "objects/core/object.h"
#include "objects/core/pdf_name.h"
#include "objects/layer/oc_group.h"

namespace Vidudi {

// Which usage hints (TOCUsage) of which layers a viewer follows by itself, and when.
class CPDFOCAppUsage : public DEDIRO::CBaseObject {
 public:
  int32_t WriteObject(ObjectWriter& writer) override;

  int32_t event = 2;                 // 0 exporting, 1 printing, 2 viewing
  std::vector<TPDFName> categories;  // the keys of the hints
  std::vector<CPDFOCGroup*> groups;
};

// One piece of a nested list of layers. The pieces stand in the order of the text.
struct TOCOrderNode {
  enum Kind : int32_t { Close, Open, Continue };

  int32_t kind = Continue;  // ends the innermost list, begins a list inside it, or neither
  DEDIRO::TDualString label = {};
  std::vector<CPDFOCGroup*> groups = {};
};

// A set of layer states.
class CPDFOCConfig : public DEDIRO::CBaseObject {
 public:
  enum State : int32_t { Off, On, Unchanged, NotSet };

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;
  void WriteKeys(KeyWriter& keys) const;

  DEDIRO::TDualString name;
  DEDIRO::TDualString creator;
  int32_t intent = 0;          // TOCGIntent
  int32_t baseState = NotSet;  // of the layers in neither list; not set means on
  std::vector<CPDFOCGroup*> off;
  std::vector<CPDFOCGroup*> on;
  std::vector<CPDFOCGroup*> locked;
  int32_t listMode = 2;                   // 1: the viewer lists only the layers of the pages it shows
  std::vector<TOCOrderNode> order;        // how it lists them; layers that are missing here are not listed
  std::vector<TOCOrderNode> radioGroups;  // lists of layers of which one at most is on
  std::vector<std::unique_ptr<CPDFOCAppUsage>> appUsages;
};

// The layers of a document. It counts as an object only while there are any.
class OCProperties : public DEDIRO::CBaseObject {
 public:
  bool HasContent() const;
  // A new layer: whether viewers list it, and whether it is on.
  void AddOCGToDefaultConfig(CPDFOCGroup& group, bool addToOrder, bool visible);

  uint32_t AssignNumber(uint32_t next, bool defer, bool assign) override;
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

  std::vector<std::unique_ptr<CPDFOCGroup>> groups;  // with the memberships; the index is the handle
  CPDFOCConfig defaultConfig;
  std::vector<std::unique_ptr<CPDFOCConfig>> configs;  // alternatives to it
};

}  // namespace Vidudi
