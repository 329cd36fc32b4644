/*
 * Writes a layer, a membership or the properties of imported marked content as one dictionary,
 * chosen by the kind of the group. Optional parts of the usage appear just where a value was
 * given. VisitParts leads on to the layers that a membership names, in its list as well as in its
 * expression, since WriteKeys refers to them.
 */
#include "objects/layer/oc_group.h"

#include <algorithm>

#include "objects/core/pdf_text.h"
#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

std::string_view stateName(bool on) { return on ? "/ON" : "/OFF"; }

// "/View<</ViewState/ON>>"
void writeState(KeyWriter& keys, std::string_view dictionary, std::string_view key, std::optional<bool> on) {
  if (on) keys.Dict(dictionary).Name(key, stateName(*on));
}

void writeUser(KeyWriter& keys, const TOCUser& user) {
  SubDict entries = keys.Dict("/User");
  entries.Name("/Type", kLayerUsers, user.type);
  // One name stands as a plain string; none or several become an array.
  if (user.names.size() == 1) return entries.Text("/Name", user.names[0]);
  entries.Raw("/Name[");
  for (const auto& name : user.names) entries.Text("", name);
  entries.Raw("]");
}

}  // namespace

void WriteOCIntent(KeyWriter& keys, int32_t intent) {
  if (intent & oiAll) {
    keys.Name("/Intent", "/All");
  } else if (intent & oiDesign) {
    // Viewing alone writes nothing; design and viewing together give the array.
    keys.Name("/Intent", intent & oiView ? "[/Design/View]" : "/Design");
  }
}

void TOCMembership::WriteKeys(KeyWriter& keys) const {
  keys.Name("/P", kLayerPolicies, policy);
  keys.Refs("/OCGs", groups);
  if (visibility.empty()) return;
  keys.Raw("/VE");
  int32_t open = 0;
  for (const TOCVisibilityNode& node : visibility) {
    // Closes the operands that this node does not belong to. Nodes or, and at depth 1, not at
    // depth 2, or at depth 1 write [or[and[not]][or]]: before the last, open falls from 3 to 1.
    // The floor of 1 keeps the outermost bracket open for a depth of 0.
    for (; open > std::max(node.depth, 1); --open) keys.Raw("]");
    keys.Raw("[");
    ++open;
    keys.Name("", kLayerOperations, node.operation);
    for (const CPDFOCGroup* group : node.groups) keys.Ref("", group);
  }
  for (; open > 0; --open) keys.Raw("]");
}

void TOCUsage::Write(KeyWriter& keys) const {
  SubDict entries = keys.DictIfAny("/Usage");
  if (creatorInfo) {
    SubDict info = entries.Dict("/CreatorInfo");
    WriteEntry(creatorInfo->creator, "/Creator", info.writer());
    info.Name("/Subtype", creatorInfo->subtype);
  }
  writeState(entries, "/Export", "/ExportState", exportState);
  if (language) {
    SubDict info = entries.Dict("/Language");
    WriteEntry(language->language, "/Lang", info.writer());
    if (language->preferred) info.Name("/Preferred", stateName(*language->preferred));
  }
  entries.DictIfAny("/PageElement").Name("/Subtype", kLayerElements, pageElement);
  if (print) {
    SubDict info = entries.Dict("/Print");
    info.Name("/Subtype", print->subtype);
    if (print->printState) info.Name("/PrintState", stateName(*print->printState));
  }
  if (user) writeUser(entries, *user);
  writeState(entries, "/View", "/ViewState", viewState);
  if (zoom) {
    SubDict range = entries.Dict("/Zoom");
    // A minimum of 0 is written, a maximum of 0 is not, because it means no limit.
    if (zoom->min >= 0) range.Real("/min", zoom->min);
    if (zoom->max > 0) range.Real("/max", zoom->max);
  }
}

int32_t CPDFOCGroup::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  if (kind == Kind::Group) {
    keys.Name("/Type", "/OCG");
    WriteEntry(name, "/Name", writer);
    WriteOCIntent(keys, intent & ~oiAll);  // "all" is a choice of configurations, no layer is meant for it
    if (usage) usage->Write(keys);
  } else if (kind == Kind::Membership) {
    keys.Name("/Type", "/OCMD");
    membership.WriteKeys(keys);
  }
  // A placeholder has passed both branches above, so these entries are its whole dictionary.
  for (const auto& item : properties) item->Write(writer);
  return keys.End();
}

void CPDFOCGroup::VisitParts(const PartVisitor& visit) {
  for (CPDFOCGroup* group : membership.groups) visit(group);
  for (const TOCVisibilityNode& node : membership.visibility) {
    for (CPDFOCGroup* group : node.groups) visit(group);
  }
}

}  // namespace Vidudi
