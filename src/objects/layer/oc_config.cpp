/*
 * Writes the layer settings of a document: one dictionary with the list of layers, the default
 * configuration inside it and references to the alternatives. AddOCGToDefaultConfig enters a layer
 * in the order list and among the exceptions to the base state. HasContent decides in AssignNumber
 * whether the whole takes an object number at all, so layers must be marked as in use before the
 * numbering.
 */
#include "objects/layer/oc_config.h"

#include <algorithm>

#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

using Kind = CPDFOCGroup::Kind;

bool isUsedGroup(const std::unique_ptr<CPDFOCGroup>& group) {
  return group->IsInUse() && group->kind == Kind::Group;
}

// The first list is the value itself and stays open to the end, whatever an imported file had.
void writeOrder(KeyWriter& keys, std::string_view key, const std::vector<TOCOrderNode>& order) {
  if (order.empty()) return;
  keys.Raw(key).Write("[");
  // Counts the open brackets. Nodes Open A, Open B, Close C give [A[B]C]: the first Open adds
  // none, as the bracket above stands for it, and a Close at depth 1 is passed over.
  int depth = 1;
  for (const TOCOrderNode& node : order) {
    if (node.kind == TOCOrderNode::Open && &node != &order.front()) {
      keys.Raw("[");
      ++depth;
    } else if (node.kind == TOCOrderNode::Close && depth > 1) {
      keys.Raw("]");
      --depth;
    }
    keys.Text("", node.label);
    for (const CPDFOCGroup* group : node.groups) keys.Ref("", group);
  }
  for (; depth > 0; --depth) keys.Raw("]");
}

}  // namespace

int32_t CPDFOCAppUsage::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  // Any other event is written as 2, which also keeps the index inside the table.
  keys.Name("/Event", kLayerEvents[event == 0 || event == 1 ? event : 2]);
  DEDIRO::CStream& out = keys.Raw("/Category[");
  for (const TPDFName& category : categories) category.Write(out);
  out.Write("]");
  keys.Refs("/OCGs", groups);
  return keys.End();
}

int32_t CPDFOCConfig::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  WriteKeys(keys);
  return keys.End();
}

// Kept apart from WriteObject because the default configuration is written in place, as the value
// of /D, and the alternatives as objects of their own.
void CPDFOCConfig::WriteKeys(KeyWriter& keys) const {
  keys.Text("/Name", name);
  keys.Text("/Creator", creator);
  WriteOCIntent(keys, intent);
  keys.Name("/BaseState", kLayerBaseStates, baseState);
  keys.Refs("/OFF", off);
  keys.Refs("/ON", on);
  keys.Refs("/Locked", locked);
  if (listMode == 1) keys.Name("/ListMode", "/VisiblePages");
  writeOrder(keys, "/Order", order);
  writeOrder(keys, "/RBGroups", radioGroups);
  keys.Refs("/AS", appUsages);
}

// The layers themselves belong to the list of the document, which shows them.
void CPDFOCConfig::VisitParts(const PartVisitor& visit) {
  for (const auto& usage : appUsages) visit(usage.get());
}

// A membership in use is enough, although /OCGs lists plain groups alone.
bool OCProperties::HasContent() const {
  return std::any_of(groups.begin(), groups.end(),
                     [](const auto& group) { return group->IsInUse() && group->kind != Kind::Placeholder; });
}

void OCProperties::AddOCGToDefaultConfig(CPDFOCGroup& group, bool addToOrder, bool visible) {
  CPDFOCConfig& config = defaultConfig;
  if (addToOrder) {
    if (config.order.empty()) config.order.push_back({.kind = TOCOrderNode::Open});
    // At the very end: a list that followed it would count as its own layers.
    config.order.back().groups.push_back(&group);
  }
  const int32_t state = visible ? CPDFOCConfig::On : CPDFOCConfig::Off;
  // A layer is listed only where it differs from the base. With the base not set, a visible one
  // goes in neither list and a hidden one into off; with Unchanged both kinds are listed.
  const int32_t base = config.baseState == CPDFOCConfig::NotSet ? CPDFOCConfig::On : config.baseState;
  if (state != base) (visible ? config.on : config.off).push_back(&group);
}

uint32_t OCProperties::AssignNumber(uint32_t next, bool defer, bool assign) {
  return HasContent() ? CBaseObject::AssignNumber(next, defer, assign) : next;
}

int32_t OCProperties::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  keys.Raw("/OCGs[");
  for (const auto& group : groups) {
    if (isUsedGroup(group)) keys.Ref("", group.get());
  }
  keys.Raw("]");
  {
    SubDict config = keys.Dict("/D");
    defaultConfig.WriteKeys(config);
  }
  keys.Refs("/Configs", configs);
  return keys.End();
}

// Memberships are written where something refers to them.
void OCProperties::VisitParts(const PartVisitor& visit) {
  defaultConfig.VisitParts(visit);
  for (const auto& config : configs) visit(config.get());
  for (const auto& group : groups) {
    if (isUsedGroup(group)) visit(group.get());
  }
}

}  // namespace Vidudi
