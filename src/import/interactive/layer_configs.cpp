// The configurations of an input's layers, and how its default one joins that of the document.
#include <algorithm>
#include <iterator>
#include <memory>
#include <string_view>
#include <unordered_set>
#include <utility>
#include <vector>

#include "document/context.h"
#include "document/state/layers.h"
#include "import/file/keys.h"
#include "import/interactive/layers.h"
#include "import/resources/color_spaces.h"
#include "import/resources/required.h"
#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

using Layers = std::vector<CPDFOCGroup*>;
using LayerSet = std::unordered_set<const CPDFOCGroup*>;

// Kept once for each import, so that readOCProperties does its work a single time however many
// layers ask for it.
struct PropertiesState {
  bool areRead = false;
};

// A missing value is as good as an empty array, but a value of another type is an error.
Array optionalArray(const Value& value) {
  require(!value || value.IsArray(), kObjectNumberTooLarge);
  return value.AsArray();
}

// An indirect list is read once, so that none can contain itself.
void readOrderLevel(Import& importer, const Value& list, std::unordered_set<uint32_t>& seen,
                    std::vector<TOCOrderNode>& nodes) {
  // Bounds the recursion. The numbers in `seen` cover indirect lists alone, so direct arrays
  // within arrays have only this limit.
  const Nesting nesting(importer, kObjectNumberTooLarge);
  // Flattens the tree. Each level begins with Open, its caller adds Close, and what follows a
  // sublist goes into that Close node. [A [B] C] becomes Open {A}, Open {B}, Close {C}. The
  // outermost level gets no Close.
  nodes.push_back({.kind = TOCOrderNode::Open});
  for (const Value& item : list.AsArray()) {
    if (item.IsString()) {
      // A label belongs to the layers after it. With [A (X) B] the node already holds A, so X
      // starts a new one: Open {A}, then Continue with label X and {B}. Without this, A would come
      // under X as well.
      if (!nodes.back().groups.empty()) nodes.push_back({.kind = TOCOrderNode::Continue});
      nodes.back().label = item.Text();
    } else if (item.IsArray()) {
      // A list that is shared by two places therefore appears at the first of them only. Direct
      // lists have number 0 and are not recorded.
      if (item.ObjectNumber() != 0 && !seen.insert(item.ObjectNumber()).second) continue;
      readOrderLevel(importer, item, seen, nodes);
      nodes.push_back({.kind = TOCOrderNode::Close});
    } else if (CPDFOCGroup* layer = readOCG(importer, item)) {
      nodes.back().groups.push_back(layer);
    }
  }
}

std::vector<TOCOrderNode> readOCOrder(Import& importer, const Value& list) {
  std::vector<TOCOrderNode> nodes;
  // The outermost list is entered here because no caller does so. For a direct list this is 0,
  // which the check in readOrderLevel never looks up.
  std::unordered_set<uint32_t> seen = {list.ObjectNumber()};
  require(!list || list.IsArray(), kObjectNumberTooLarge);
  // An empty list stays: without it a configuration would have that of the default one.
  if (list) readOrderLevel(importer, list, seen, nodes);
  return nodes;
}

void readOCUsageApp(Import& importer, const Dict& dict, CPDFOCAppUsage& usage) {
  indexInto<&CPDFOCAppUsage::event, kLayerEvents>(dict["/Event"], usage);
  // Asked for first, so that a missing /Category leaves the default categories alone.
  if (dict.Has("/Category")) usage.categories = readColorantNames(dict["/Category"]);
  usage.groups = readOCGs(importer, dict["/OCGs"]);
}

constexpr std::string_view kListModes[] = {"/AllPages", "/VisiblePages"};

// Single values, where the input replaces what is there. The lists are read in readOCConfig,
// because they are appended.
constexpr KeyRow<CPDFOCConfig> kConfigKeys[] = {
    {"/BaseState", indexInto<&CPDFOCConfig::baseState, kLayerBaseStates>},
    {"/Creator", into<&CPDFOCConfig::creator>},
    {"/ListMode", indexInto<&CPDFOCConfig::listMode, kListModes>},
    {"/Name", into<&CPDFOCConfig::name>},
};

template <class T>
void append(std::vector<T>& list, std::vector<T> more) {
  std::ranges::move(more, std::back_inserter(list));
}

void appendOrder(std::vector<TOCOrderNode>& order, std::vector<TOCOrderNode> more) {
  // A list from readOCOrder begins with Open and has no Close for it. Joined as it is, the second
  // list would sit one level inside the first. Open {A} and Open {B} thus become Open {A},
  // Continue {B}, which puts both on one level.
  if (!order.empty() && !more.empty()) more.front().kind = TOCOrderNode::Continue;
  append(order, std::move(more));
}

// Adds to the lists of the configuration.
void readOCConfig(Import& importer, const Value& value, CPDFOCConfig& config) {
  if (!value) return;
  const Dict dict = requireDict(value, kObjectNumberTooLarge);
  readKeys(dict, config, kConfigKeys);
  // Added to the bits that are there, unlike the keys of the table, which overwrite.
  config.intent |= readOCIntent(dict["/Intent"]);
  append(config.locked, readOCGs(importer, dict["/Locked"]));
  append(config.off, readOCGs(importer, dict["/OFF"]));
  append(config.on, readOCGs(importer, dict["/ON"]));
  appendOrder(config.order, readOCOrder(importer, dict["/Order"]));
  appendOrder(config.radioGroups, readOCOrder(importer, dict["/RBGroups"]));
  for (const Value& usage : optionalArray(dict["/AS"])) {
    // The usage is made in its place in the configuration first and then filled.
    if (usage.IsDict()) readOCUsageApp(importer, usage.AsDict(), createIn<CPDFOCAppUsage>(config.appUsages));
  }
}

// A layer whose intent the configuration does not have is always shown. No intent means viewing.
int32_t joinIntents(int32_t own, int32_t input) {
  // Also covers two configurations without any intent, which stay so. If only one lacks it, oiView
  // stands in: 0 and oiDesign give oiView and oiDesign together, so that the layers of both sides
  // remain subject to the configuration.
  if (own == input) return own;
  return (own != 0 ? own : int32_t{oiView}) | (input != 0 ? input : int32_t{oiView});
}

// The layers that the document had keep their states and their places; the new ones get those of the input.
void joinConfig(CPDFOCConfig& input, const Layers& newLayers, OCProperties& properties) {
  const LayerSet isNew(newLayers.begin(), newLayers.end());
  const LayerSet on(input.on.begin(), input.on.end());
  const LayerSet off(input.off.begin(), input.off.end());
  for (CPDFOCGroup* layer : newLayers) {
    // Being listed as off decides first. Otherwise a layer is visible unless the base state is
    // Off, in which case it has to be listed as on. The result is a plain state for each layer, as
    // the document's base state may differ from the input's.
    const bool isVisible =
        !off.contains(layer) && (input.baseState != CPDFOCConfig::Off || on.contains(layer));
    properties.AddOCGToDefaultConfig(*layer, false, isVisible);
  }
  const auto isOld = [&](const CPDFOCGroup* layer) { return !isNew.contains(layer); };
  // With merging, the input's lists can name layers of the document, which already have their lock
  // and their place there.
  std::erase_if(input.locked, isOld);
  // Only the layers go. The nodes stay even when they become empty, since Open and Close must
  // still pair up and labels may have sublists below them.
  for (TOCOrderNode& node : input.order) std::erase_if(node.groups, isOld);

  CPDFOCConfig& own = properties.defaultConfig;
  if (!input.name.empty()) own.name = input.name;
  if (!input.creator.empty()) own.creator = input.creator;
  // The default value does not tell whether the input stated it, so it never replaces the
  // document's choice.
  if (input.listMode != CPDFOCConfig().listMode) own.listMode = input.listMode;
  own.intent = joinIntents(own.intent, input.intent);
  append(own.locked, std::move(input.locked));
  appendOrder(own.order, std::move(input.order));
  appendOrder(own.radioGroups, std::move(input.radioGroups));
  append(own.appUsages, std::move(input.appUsages));
}

// The groups also hold memberships and placeholders, which do not count as layers.
bool isLayer(const std::unique_ptr<CPDFOCGroup>& group) { return group->kind == CPDFOCGroup::Kind::Group; }

void readDefaultConfig(Import& importer, const Dict& dict, OCProperties& properties) {
  // Both values must be taken before the loop below, which adds the input's layers to the same
  // list.
  const bool isFirst = std::ranges::none_of(properties.groups, isLayer);
  const size_t oldCount = properties.groups.size();
  // Called for its effect: each listed layer is created, or matched by name, and entered in the
  // importer's map, so that the configuration finds it.
  for (const Value& layer : optionalArray(dict["/OCGs"])) readOCG(importer, layer);
  // With no earlier layers there is nothing to reconcile, and the input's configuration fills the
  // default one directly.
  if (isFirst) return readOCConfig(importer, dict["/D"], properties.defaultConfig);

  CPDFOCConfig config;
  readOCConfig(importer, dict["/D"], config);
  Layers newLayers;
  // Runs after the configuration was read, so it also catches layers that only the configuration
  // names. Layers merged by name added nothing to the list and are not among them.
  for (size_t i = oldCount; i < properties.groups.size(); ++i)
    newLayers.push_back(properties.groups[i].get());
  // If every layer was merged into one of the document, the input's default configuration has no
  // effect.
  if (!newLayers.empty()) joinConfig(config, newLayers, properties);
}

}  // namespace

void readOCProperties(Import& importer) {
  // Set before the work begins, so a failure is not repeated by each later layer.
  if (std::exchange(importer.State<PropertiesState>().areRead, true)) return;
  const Dict dict = importer.file.Catalog()["/OCProperties"].AsDict();
  if (!dict) return;
  OCProperties& properties = importer.context.doc.layers->properties;
  withCopyLimit(importer, [&] {
    readDefaultConfig(importer, dict, properties);
    // Unlike the default one, these configurations are not joined: each becomes a further one in
    // the document.
    for (const Value& config : optionalArray(dict["/Configs"])) {
      if (config) readOCConfig(importer, config, createIn<CPDFOCConfig>(properties.configs));
    }
  });
}

}  // namespace Vidudi
