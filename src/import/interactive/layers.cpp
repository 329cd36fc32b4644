/*
 * Turns the layers, memberships and property lists of an input into groups of the document, and
 * remembers in importer.map which value became which group. readLayer and readOptionalContent
 * first let readOCProperties bring in the layers that the catalogue lists, and then read their own
 * value; readPropertyList goes through readOptionalContent. readOCG and readOCGs skip that step,
 * because readOCProperties itself depends on them. The indexes for names and memberships are kept
 * as state of the import. Readers that can fail run before a layer or membership is added, so that
 * a damaged dictionary leaves no half-filled group behind.
 */
#include "import/interactive/layers.h"

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <tuple>
#include <unordered_map>
#include <utility>

#include "document/context.h"
#include "document/state/layers.h"
#include "import/document/raw_copy.h"
#include "import/file/keys.h"
#include "import/resources/required.h"
#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

using Kind = CPDFOCGroup::Kind;

// Usage.

std::optional<bool> stateOf(const Value& value) {
  // Three results: absent means that nothing is stated, /ON is true, and any other value counts as
  // off.
  return value ? std::optional(value.IsName("/ON")) : std::nullopt;
}

void readCreatorInfo(const Value& value, TOCUsage& usage) {
  const Value subtype = value["/Subtype"];
  TOCCreatorInfo info{value["/Creator"].Text(), subtype.Name()};
  // The subtype is accepted as a string too. Name() has been tried for it above, and this replaces
  // the result.
  if (subtype.IsString()) info.subtype.Assign(subtype.Text().toAnsi());
  // Both parts are needed; with one missing the whole entry is dropped.
  if (!info.creator.empty() && !info.subtype.empty()) usage.creatorInfo = std::move(info);
}

void readExport(const Value& value, TOCUsage& usage) { usage.exportState = stateOf(value["/ExportState"]); }

void readLanguage(const Value& value, TOCUsage& usage) {
  TOCLanguage language{value["/Lang"].Text(), stateOf(value["/Preferred"])};
  if (!language.language.empty()) usage.language = std::move(language);
}

void readPageElement(const Value& value, TOCUsage& usage) {
  // Both spellings are accepted. /Subtype is read last, so a usable value there wins.
  for (const std::string_view key : {"/SubType", "/Subtype"})
    indexInto<&TOCUsage::pageElement, kLayerElements>(value[key], usage);
}

void readPrint(const Value& value, TOCUsage& usage) {
  TOCPrint print{value["/Subtype"].Name(), stateOf(value["/PrintState"])};
  // Either part is worth keeping by itself, unlike in readCreatorInfo and readUser, which need
  // both.
  if (!print.subtype.empty() || print.printState) usage.print = std::move(print);
}

void readUser(const Value& value, TOCUsage& usage) {
  TOCUser user{value["/Type"].NameIndex(kLayerUsers), value["/Name"].Texts()};
  // A negative type means that the name is not in kLayerUsers.
  if (user.type >= 0 && !user.names.empty()) usage.user = std::move(user);
}

void readView(const Value& value, TOCUsage& usage) { usage.viewState = stateOf(value["/ViewState"]); }

void readZoom(const Value& value, TOCUsage& usage) {
  if (!value.IsDict()) return;
  // Created with its defaults first, so that a missing limit keeps its default.
  usage.zoom = TOCZoom();
  value["/min"].Get(usage.zoom->min);
  value["/max"].Get(usage.zoom->max);
}

constexpr KeyRow<TOCUsage> kUsageKeys[] = {
    {"/CreatorInfo", readCreatorInfo},
    {"/Export", readExport},
    {"/Language", readLanguage},
    {"/PageElement", readPageElement},
    {"/Print", readPrint},
    {"/User", readUser},
    {"/View", readView},
    {"/Zoom", readZoom},
};

std::unique_ptr<TOCUsage> readOCUsage(const Value& value) {
  // A layer without /Usage has none, which differs from one with an empty dictionary. A value that
  // is no dictionary throws.
  if (!value) return nullptr;
  auto usage = std::make_unique<TOCUsage>();
  readKeys(requireDict(value, kObjectNumberTooLarge), *usage, kUsageKeys);
  return usage;
}

// Layers.

// The first layer of each name in the document.
struct LayerNames {
  std::unordered_map<std::u16string, CPDFOCGroup*> layers;
  // The handles below this number have been entered in the map.
  int32_t known = 0;
};

// Extends the index only by what was added since the last call. If it knew 3 layers and there are
// now 5, just handles 3 and 4 are looked at. Layers created by this import are found as well, so
// two layers of one name in the input also become one.
CPDFOCGroup* findOCGByName(Import& importer, const DEDIRO::TDualString& name) {
  LayerNames& names = importer.State<LayerNames>();
  const LayerState& layers = *importer.context.doc.layers;
  for (; names.known < layers.Count(); ++names.known) {
    CPDFOCGroup* layer = layers.Find(names.known);
    // emplace does not replace an entry, which is what keeps the first layer of each name.
    if (layer->kind == Kind::Group) names.layers.emplace(layer->name.toUnicode(), layer);
  }
  const auto found = names.layers.find(name.toUnicode());
  return found == names.layers.end() ? nullptr : found->second;
}

CPDFOCGroup& createLayer(Import& importer, const Dict& dict) {
  // Comes before Add, because a malformed /Usage throws.
  std::unique_ptr<TOCUsage> usage = readOCUsage(dict["/Usage"]);
  CPDFOCGroup& layer = importer.context.doc.layers->Add();
  layer.name = dict["/Name"].Text();
  layer.intent = readOCIntent(dict["/Intent"]);
  layer.usage = std::move(usage);
  return layer;
}

// The last step for each layer or membership read: later references to the same value find the
// group in the map and are not read again.
CPDFOCGroup* keep(Import& importer, const Value& value, CPDFOCGroup& group) {
  group.SetInUse();
  importer.map.Set<CPDFOCGroup>(value, &group);
  return &group;
}

// Memberships.

void readVisibilityExpr(Import& importer, const Value& value, int32_t depth,
                        std::vector<TOCVisibilityNode>& nodes) {
  constexpr size_t kMostNodes = 4096;
  const Nesting nesting(importer, kReadFailed);
  require(value.IsArray(), kObjectNumberTooLarge);
  const Array operands = value.AsArray();
  const int32_t operation = operands[0].NameIndex(kLayerOperations);
  // An unknown operator has a negative index. The limit holds for the whole expression, since all
  // levels fill one list: 4096 nodes pass and the next one fails.
  require(operation >= 0 && nodes.size() < kMostNodes, kReadFailed);
  // The whole array is passed on. The operator's name and nested arrays are no layers, so readOCG
  // gives null for them and they drop out; the loop below takes up the nested arrays.
  nodes.push_back({.operation = operation, .groups = readOCGs(importer, value), .depth = depth});
  for (const Value& operand : operands) {
    if (operand.IsArray()) readVisibilityExpr(importer, operand, depth + 1, nodes);
  }
}

// Those that do the same with the same lists of the file are one.
struct KnownMemberships {
  using Entries = std::tuple<const void*, int32_t, const void*>;  // the places of the lists, and the policy
  std::map<Entries, CPDFOCGroup*> byEntries;
};

CPDFOCGroup* readMembership(Import& importer, const Value& value) {
  const Dict dict = value.AsDict();
  const Value layers = dict["/OCGs"], expression = dict["/VE"];
  TOCMembership membership;
  // The policy has to be known before the lookup, being part of the key.
  indexInto<&TOCMembership::policy, kLayerPolicies>(dict["/P"], membership);
  // A reference to the entry, filled in once the group exists. If a reader throws before that, it
  // stays null and the next membership with this key is read afresh.
  CPDFOCGroup*& known = importer.State<KnownMemberships>()
                            .byEntries[{layers.Identity(), membership.policy, expression.Identity()}];
  if (known) return keep(importer, value, *known);
  membership.groups = readOCGs(importer, layers);
  if (expression) readVisibilityExpr(importer, expression, 0, membership.visibility);
  CPDFOCGroup& group = importer.context.doc.layers->Add(Kind::Membership);
  group.membership = std::move(membership);
  known = &group;
  return keep(importer, value, group);
}

// Runs a reader once the layers that the catalogue lists are there. What it adds to them is unknown to the
// input's configurations, and is shown whatever the base state of the document's is.
template <class Reader>
CPDFOCGroup* readAfterListedLayers(Import& importer, Reader read) {
  readOCProperties(importer);
  LayerState& layers = *importer.context.doc.layers;
  // Counted after the listed layers have come in, so that only those added by the reader are
  // treated below.
  const int32_t listed = layers.Count();
  CPDFOCGroup* result = read();
  for (int32_t handle = listed; handle < layers.Count(); ++handle) {
    CPDFOCGroup& layer = *layers.Find(handle);
    // A layer merged into an earlier one added no handle, and so keeps its state.
    if (layer.kind == Kind::Group) layers.properties.AddOCGToDefaultConfig(layer, false, true);
  }
  return result;
}

}  // namespace

int32_t readOCIntent(const Value& value) {
  const auto bitOf = [](const Value& name) -> int32_t {
    if (name.IsName("/All")) return oiAll;
    if (name.IsName("/Design")) return oiDesign;
    return name.IsName("/View") ? int32_t{oiView} : 0;
  };
  if (!value.IsArray()) return bitOf(value);
  const Array names = value.AsArray();
  // An empty array is oiEmpty, while a missing value or one with only unknown names gives 0. The
  // names of an array add up: [/View /Design] sets both bits.
  int32_t intent = names.empty() ? int32_t{oiEmpty} : 0;
  for (const Value& name : names) intent |= bitOf(name);
  return intent;
}

CPDFOCGroup* readOCG(Import& importer, const Value& value) {
  if (CPDFOCGroup* known = importer.map.Find<CPDFOCGroup>(value))
    return known->kind == Kind::Group ? known : nullptr;
  // A layer is identified by its object, so a direct dictionary cannot be one.
  if (!value.IsDict() || value.ObjectNumber() == 0) return nullptr;
  const Dict dict = value.AsDict();
  if (dict["/Type"].IsName("/OCMD")) return nullptr;
  if (importer.Wants2(if2MergeLayers)) {
    // When merging, the name is what identifies a layer, so one without a name is refused.
    if (!dict.Has("/Name")) return nullptr;
    if (CPDFOCGroup* namesake = findOCGByName(importer, dict["/Name"].Text()))
      return keep(importer, value, *namesake);
  }
  return keep(importer, value, createLayer(importer, dict));
}

std::vector<CPDFOCGroup*> readOCGs(Import& importer, const Value& value) {
  std::vector<CPDFOCGroup*> groups;
  forEachItem(value, [&](const Value& item) {
    if (CPDFOCGroup* group = readOCG(importer, item)) groups.push_back(group);
  });
  return groups;
}

CPDFOCGroup* readLayer(Import& importer, const Value& value) {
  return readAfterListedLayers(importer, [&] { return readOCG(importer, value); });
}

CPDFOCGroup* readOptionalContent(Import& importer, const Value& value) {
  if (!value.IsDict()) return nullptr;
  const Value type = value["/Type"];
  const bool isMembership = type.IsName("/OCMD");
  // A membership may be a direct dictionary, a layer may not. Tested out here so that a value of
  // no use does not bring in the input's layers.
  if (!isMembership && value.ObjectNumber() == 0) return nullptr;
  return readAfterListedLayers(importer, [&]() -> CPDFOCGroup* {
    // Looked up only now, because reading the listed layers may just have entered this very value.
    if (CPDFOCGroup* known = importer.map.Find<CPDFOCGroup>(value)) return known;
    if (isMembership) return readMembership(importer, value);
    return type.IsName("/OCG") ? readOCG(importer, value) : nullptr;
  });
}

CPDFOCGroup* readPropertyList(Import& importer, const Value& value) {
  // Gives placeholders a key of their own in the map. Under the ordinary key, readOCG and
  // readOptionalContent would find them too and take them for layers or memberships.
  struct PlaceholderRole {};
  if (CPDFOCGroup* known = importer.map.Find<CPDFOCGroup, PlaceholderRole>(value)) return known;
  if (CPDFOCGroup* layer = readOptionalContent(importer, value)) return layer;
  if (!value) return nullptr;
  CPDFOCGroup& placeholder = importer.context.doc.layers->Add(Kind::Placeholder);
  // An /OCG gets here when it could not be read as a layer, for example as a direct dictionary.
  // Its entries are not copied as properties of marked content.
  if (!value["/Type"].IsName("/OCG")) placeholder.properties = readDataDict(importer, value.AsDict());
  importer.map.Set<CPDFOCGroup, PlaceholderRole>(value, &placeholder);
  return &placeholder;
}

}  // namespace Vidudi
