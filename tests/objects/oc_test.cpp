// Layers.
#include <gtest/gtest.h>

#include "objects/layer/oc_config.h"
#include "support/object_frame.h"
#include "support/pdf_check.h"

using namespace Vidudi;
using DEDIRO::TDualString;
using Kind = CPDFOCGroup::Kind;

namespace {

// A group must be marked as in use to be written: the Membership test clears the mark on one
// group, and it drops out of the list.
std::unique_ptr<CPDFOCGroup> layer(const char* name, Kind kind = Kind::Group) {
  auto group = std::make_unique<CPDFOCGroup>(kind);
  group->SetInUse();
  group->name.AssignAnsi(name);
  return group;
}

// Cuts the keys of the first object out of the frame's text. Objects that were added along with it
// follow later and are ignored, and a nested dictionary does no harm, because the search ends only
// at a ">>" followed by "\rendobj".
std::string entriesOf(DEDIRO::CBaseObject& object) {
  ObjectFrame frame;
  EXPECT_EQ(frame.Add(object), 0);
  const std::string text = frame.Text();
  const size_t begin = text.find("<<") + 2;
  return text.substr(begin, text.find(">>\rendobj") - begin);
}

// A configuration is written as bare keys here, without an object around it, so the whole text of
// the frame is the result.
std::string entriesOf(const CPDFOCConfig& config) {
  ObjectFrame frame;
  KeyWriter keys(frame);
  config.WriteKeys(keys);
  return frame.Text();
}

}  // namespace

TEST(OCGroup, Intent) {
  // View alone is the default of the PDF format and is left out, as are 0 and oiAll. One other
  // intent is written as a name, two as an array.
  for (const auto& [intent, written] : {std::pair(0, ""),
                                        {int(oiView), ""},
                                        {int(oiDesign), "/Intent/Design"},
                                        {int(oiAll), ""},
                                        {oiDesign | oiView, "/Intent[/Design/View]"}}) {
    auto group = layer("a");
    group->intent = intent;
    EXPECT_EQ(entriesOf(*group), "/Type/OCG/Name(a)" + std::string(written));
  }
}

TEST(OCGroup, Membership) {
  auto a = layer("a"), b = layer("b"), c = layer("c"), deleted = layer("d");
  deleted->ClearInUse();
  auto rule = layer("", Kind::Membership);
  // The released group gets no entry in /OCGs, but the array stays an array even with one member
  // left.
  rule->membership = {.groups = {a.get(), deleted.get()}, .policy = ovAllOn};
  EXPECT_EQ(entriesOf(*rule), "/Type/OCMD/P/AllOn/OCGs[6 0 R]");

  // The old group a was already added to the first frame, so the second one gets a new object.
  a = layer("a");
  rule = layer("", Kind::Membership);
  // The entry with 0 comes out as the outer /And, the one with 2 as an /Or nested in it. Group a
  // occurs in both and is referred to by the same number, 6.
  rule->membership.visibility = {{0, {a.get(), b.get()}}, {2, {c.get(), a.get()}}};
  EXPECT_EQ(entriesOf(*rule), "/Type/OCMD/VE[/And 6 0 R 7 0 R[/Or 8 0 R 6 0 R]]");
}

TEST(OCGroup, Usage) {
  auto group = layer("a");
  group->usage = std::make_unique<TOCUsage>();
  // A usage in which nothing is set leaves no /Usage key at all.
  EXPECT_EQ(entriesOf(*group), "/Type/OCG/Name(a)");

  group = layer("a");
  group->usage = std::make_unique<TOCUsage>();
  TOCUsage& usage = *group->usage;
  usage.creatorInfo = {TDualString("me"), TPDFName("Artwork")};
  // False is not the same as unset: it is written as /OFF, while an unset state writes no key.
  usage.exportState = false;
  usage.language = {TDualString("de"), true};
  usage.pageElement = 2;
  usage.print = {TPDFName("Watermark"), true};
  usage.user = {.type = 1, .names = {TDualString("x"), TDualString("y")}};
  usage.viewState = true;
  // A zoom with its initial values still writes its lower limit, but no upper one.
  usage.zoom.emplace();
  EXPECT_EQ(entriesOf(*group),
            "/Type/OCG/Name(a)/Usage<</CreatorInfo<</Creator(me)/Subtype/Artwork>>/Export<</ExportState/OFF>>"
            "/Language<</Lang(de)/Preferred/ON>>/PageElement<</Subtype/HF>>"
            "/Print<</Subtype/Watermark/PrintState/ON>>/User<</Type/Org/Name[(x)(y)]>>/View<</ViewState/ON>>"
            "/Zoom<</min 0>>>>");
}

TEST(OCConfig, NestedListsAreAlwaysClosed) {
  using Node = TOCOrderNode;
  // Builds the order from a flat list of nodes. Open begins a list in front of its own node, and
  // Close ends one in front of its node, so b after an Open lies one level below a.
  const auto order = [](std::initializer_list<std::pair<int32_t, const char*>> nodes) {
    CPDFOCConfig config;
    for (const auto& [kind, label] : nodes) config.order.push_back({kind, TDualString(label), {}});
    return entriesOf(config);
  };
  EXPECT_EQ(order({}), "");
  // Three levels are open at the end, and the writer has to add all the missing brackets.
  EXPECT_EQ(order({{Node::Open, "a"}, {Node::Open, "b"}, {Node::Open, "c"}}), "/Order[(a)[(b)[(c)]]]");
  EXPECT_EQ(order({{Node::Open, "a"}, {Node::Open, "b"}, {Node::Close, "c"}}), "/Order[(a)[(b)](c)]");
  // At the outermost level Close has nothing to end and must not write a bracket.
  EXPECT_EQ(order({{Node::Close, "a"}, {Node::Close, "b"}, {Node::Continue, "c"}}), "/Order[(a)(b)(c)]");
}

// Which state lists a new layer enters: those that differ from the state all layers have.
TEST(OCProperties, StatesOfNewLayers) {
  // Returns "on", "off", both or nothing, depending on which lists of the default configuration
  // have got an entry. The group must be in the order in every case.
  const auto lists = [](int32_t baseState, bool visible) {
    OCProperties layers;
    CPDFOCGroup group;
    layers.defaultConfig.baseState = baseState;
    layers.AddOCGToDefaultConfig(group, true, visible);
    EXPECT_EQ(layers.defaultConfig.order.size(), 1u);
    return std::string(layers.defaultConfig.on.empty() ? "" : "on") +
           (layers.defaultConfig.off.empty() ? "" : "off");
  };
  // NotSet behaves like On, so only a hidden layer is listed. With Unchanged there is no known
  // state to rely on, and both a visible and a hidden layer are listed.
  for (const auto& [base, visible, hidden] : {std::tuple(CPDFOCConfig::NotSet, "", "off"),
                                              {CPDFOCConfig::On, "", "off"},
                                              {CPDFOCConfig::Off, "on", ""},
                                              {CPDFOCConfig::Unchanged, "on", "off"}}) {
    EXPECT_EQ(lists(base, true), visible);
    EXPECT_EQ(lists(base, false), hidden);
  }
}

TEST(OCProperties, ADocumentWithLayers) {
  ObjectFrame frame;
  OCProperties layers;
  // The placeholder alone writes nothing. It stays at index 0, so the visible layer is groups[1]
  // and the hidden one groups[2].
  layers.groups.push_back(layer("nothing", Kind::Placeholder));
  EXPECT_EQ(frame.Add(layers), 0);
  EXPECT_EQ(frame.Text(), "");

  for (const bool visible : {true, false}) {
    layers.groups.push_back(layer(visible ? "shown" : "hidden"));
    layers.AddOCGToDefaultConfig(*layers.groups.back(), true, visible);
  }
  auto usage = std::make_unique<CPDFOCAppUsage>();
  usage->categories = {TPDFName("Print"), TPDFName("View")};
  usage->groups = {layers.groups[1].get()};
  layers.defaultConfig.appUsages.push_back(std::move(usage));
  layers.configs.push_back(std::make_unique<CPDFOCConfig>());
  layers.configs[0]->name.AssignAnsi("other");
  layers.configs[0]->baseState = CPDFOCConfig::Off;
  EXPECT_EQ(frame.Add(layers), 0);

  const auto content = [](const char* name, const char* rectangle) {
    return "/OC/" + std::string(name) + " BDC " + rectangle + " re f EMC ";
  };
  const std::string path = TestFile("layers.pdf");
  ASSERT_TRUE(frame.Save(path, {.catalog = "/OCProperties " + ObjectFrame::Ref(layers),
                                .resources = "/Properties<</A " + ObjectFrame::Ref(*layers.groups[1]) +
                                             "/B " + ObjectFrame::Ref(*layers.groups[2]) + ">>",
                                .content = content("A", "20 20 10 10") + content("B", "50 50 100 100")}));
  EXPECT_TRUE(IsValidPdf(path));
  // Only the small one is painted.
  const std::string box = OutputOf("gs -q -sDEVICE=bbox -dBATCH -dNOPAUSE " + path);
  // Square A covers 20 to 30, and the expected box is one point larger on each side. Had the
  // hidden B been painted, the box would reach to about 150.
  EXPECT_NE(box.find("%%BoundingBox: 19 19 31 31"), std::string::npos) << box;
}
