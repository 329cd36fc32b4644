/*
 * Reads graphics states with their halftones, soft masks and fonts, and also transparency groups.
 * readExtGState collects everything in plain values, simple entries by a table of keys and then
 * those that lead to other objects, and adds a state to the document only when all were read. A
 * failure on the way therefore leaves no half-filled state behind. Transparency groups are shared
 * by content, so one that groupWith returned must not be changed afterwards.
 */
#include "import/resources/graphics_states.h"

#include <algorithm>
#include <map>
#include <memory>
#include <optional>
#include <string_view>
#include <tuple>
#include <utility>

#include "document/context.h"
#include "document/state/resources.h"
#include "import/file/keys.h"
#include "import/file/streams.h"
#include "import/resources/color_spaces.h"
#include "import/resources/fonts.h"
#include "import/resources/functions.h"
#include "import/resources/required.h"
#include "import/resources/resources.h"
#include "import/resources/xobjects.h"
#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

// Halftones.

enum HalftoneType : int32_t {
  kScreen = 1,
  kByColorant = 5,
  kThresholds = 6,
  kSquares = 10,
  kThresholds16 = 16
};

// Declared ahead because readComponents and readHalftone call each other.
CPDFHalftone* readHalftone(Import& importer, const Value& value);

void readScreen(Import& importer, const Dict& dict, CPDFHalftone& halftone) {
  readRequired(dict["/Angle"], halftone.angle, kReadFailed);
  readRequired(dict["/Frequency"], halftone.frequency, kReadFailed);
  dict["/AccurateScreens"].Get(halftone.accurateScreens);
  halftone.spotFunction = readFunctionOrName(importer, dict["/SpotFunction"]);
  // readFunctionOrName accepts an absent value, so the required entry is checked here.
  require(!halftone.spotFunction.empty(), kReadFailed);
}

void readComponents(Import& importer, const Dict& dict, CPDFHalftone& halftone) {
  for (const auto& [key, value] : dict) {
    // Whatever is not one of these keys or /Default is taken as the name of a colorant.
    if (!value || key == "/Type" || key == "/HalftoneType" || key == "/HalftoneName") continue;
    if (key == "/Default") {
      halftone.defaultHalftone = readHalftone(importer, value);
    } else {
      halftone.components.push_back({nameOfToken(key), readHalftone(importer, value)});
    }
  }
}

// Expects the type to be stored in the halftone already, since it selects the keys.
void readThresholds(const Dict& dict, CPDFHalftone& halftone) {
  const bool isSquares = halftone.halftoneType == kSquares;
  // Type 10 describes two squares by their sides; these go into the same fields as width and
  // height.
  halftone.width = readCount(dict[isSquares ? "/Xsquare" : "/Width"], kReadFailed);
  halftone.height = readCount(dict[isSquares ? "/Ysquare" : "/Height"], kReadFailed);
  // Only type 16 has a second rectangle.
  if (halftone.halftoneType == kThresholds16) {
    halftone.width2 = readCount(dict["/Width2"], kReadFailed);
    halftone.height2 = readCount(dict["/Height2"], kReadFailed);
  }
  halftone.data.AttachBuffer(decodeStream(dict));
  require(halftone.data.GetMemSize() > 0, kReadFailed);
}

CPDFHalftone* readHalftone(Import& importer, const Value& value) {
  MapSlot<CPDFHalftone> slot(importer, value, kReadFailed);
  if (slot.Known()) return slot.Known();
  // A halftone by colorant that names itself as a component would recurse without end.
  require(!slot.IsCycle(), kReadFailed);
  const Dict dict = requireDict(value, kReadFailed);
  auto& halftone = importer.context.doc.Create<CPDFHalftone>();
  const int32_t type = halftone.halftoneType = readCount(dict["/HalftoneType"], kReadFailed);
  dict["/HalftoneName"].Get(halftone.halftoneName);
  if (type == kByColorant) {
    readComponents(importer, dict, halftone);
    // Returns before /TransferFunction is read: with this type each component brings its own.
    return slot.Keep(halftone);
  }
  require(type == kScreen || type == kThresholds || type == kSquares || type == kThresholds16, kReadFailed);
  type == kScreen ? readScreen(importer, dict, halftone) : readThresholds(dict, halftone);
  halftone.transferFunction = readFunctionOrName(importer, dict["/TransferFunction"]);
  return slot.Keep(halftone);
}

// Soft masks.

CPDFSoftMask* readSoftMask(Import& importer, const Value& value) {
  MapSlot<CPDFSoftMask> slot(importer, value);
  if (slot.Known()) return slot.Known();
  const Dict dict = requireDict(value, kReadFailed);
  const Value group = dict["/G"];
  // The group has to be an object of its own; one written in place is refused.
  require(dict.Has("/S") && group.ObjectNumber() != 0, kReadFailed);
  // A reference to an object that does not exist means no mask, not a damaged one.
  if (group.IsMissingObject()) return nullptr;
  require(static_cast<bool>(group["/Subtype"]), kReadFailed);
  require(group["/Subtype"].IsName("/Form") || group["/Subtype"].IsName("/Image"), kBadObject);
  DEDIRO::CBaseResource* drawing = readXObject(importer, group);
  // Checked before the mask is created, so that none is left without a drawing.
  if (!drawing) return nullptr;

  auto& mask = importer.context.doc.Create<CPDFSoftMask>();
  mask.group = drawing;
  // Everything but /Alpha counts as luminosity.
  mask.isLuminosity = !dict["/S"].IsName("/Alpha");
  readOptional(dict["/BC"], mask.backdrop, kObjectNumberTooLarge);
  mask.transferFunction = readFunctionOrName(importer, dict["/TR"]);
  return slot.Keep(mask);
}

// Graphics states.

template <class Object>
TObjectOrName<Object> readObjectOrName(Import& importer, const Value& value,
                                       Object* (*read)(Import&, const Value&)) {
  // Three results: nothing set for an absent value, a name such as /None, or an object. The object
  // is null where read gives null, as readSoftMask may.
  requireObject(value);
  if (!value || value.IsName()) return {.name = value.Name()};
  return {.object = read(importer, value)};
}

void addBlendMode(const Value& name, ExtGStateValues& state) {
  // /Compatible is an older name for /Normal, and so gets the index 0.
  const int32_t index = name.IsName("/Compatible") ? 0 : name.NameIndex(kBlendModes);
  // kBlendModes has to follow the order of the constants from bmNormal on: index 2 gives bmNormal
  // + 2. Unknown names add nothing.
  if (index >= 0) state.blendModes.push_back(bmNormal + index);
}

void readBlendMode(const Value& value, ExtGStateValues& state) {
  // The value is one name or an array of them; the call serves the first case and the loop the
  // second, and their order is kept.
  addBlendMode(value, state);
  for (const Value& name : value.AsArray()) addBlendMode(name, state);
  if (state.blendModes.empty())
    state.blendModes = {bmNormal};  // what readers take for modes they do not know
}

void readDashPattern(const Value& value, ExtGStateValues& state) {
  const Array parts = value.AsArray();
  TGStateDash& dash = state.dash.emplace();
  // The lengths are required once /D is there, while the phase keeps its default if absent.
  readRequired(parts[0], dash.lengths, kObjectNumberTooLarge);
  parts[1].Get(dash.phase);
}

// For entries that can be read from the value alone. Those that need the importer to reach other
// objects are read in readStateValues.
constexpr KeyRow<ExtGStateValues> kStateKeys[] = {
    {"/AIS", into<&ExtGStateValues::alphaIsShape>},
    {"/BM", readBlendMode},
    {"/CA", into<&ExtGStateValues::strokeAlpha>},
    {"/ca", into<&ExtGStateValues::fillAlpha>},
    {"/D", readDashPattern},
    {"/FL", into<&ExtGStateValues::flatness>},
    {"/LC", into<&ExtGStateValues::lineCap>},
    {"/LJ", into<&ExtGStateValues::lineJoin>},
    {"/LW", into<&ExtGStateValues::lineWidth>},
    {"/ML", into<&ExtGStateValues::miterLimit>},
    {"/OP", into<&ExtGStateValues::strokeOverprint>},
    {"/op", into<&ExtGStateValues::fillOverprint>},
    {"/OPM", into<&ExtGStateValues::overprintMode>},
    {"/SA", into<&ExtGStateValues::strokeAdjustment>},
    {"/SM", into<&ExtGStateValues::smoothness>},
    {"/TK", into<&ExtGStateValues::textKnockout>},
};

TGStateFont readGStateFont(Import& importer, const Value& value) {
  const Array parts = value.AsArray();
  // An absent or empty array sets no font. Otherwise the size is required.
  if (parts.empty()) return {};
  TGStateFont font{.font = readFont(importer, parts[0])};
  readRequired(parts[1], font.size, kBadFontDictionary);
  return font;
}

ExtGStateValues readStateValues(Import& importer, const Dict& dict) {
  ExtGStateValues state;
  readKeys(dict, state, kStateKeys);
  // Opacities above 1 are cut: 1.5 becomes 1.
  state.strokeAlpha = std::min(state.strokeAlpha, 1.0f);
  state.fillAlpha = std::min(state.fillAlpha, 1.0f);
  state.renderingIntent = readRenderingIntent(dict["/RI"]);
  state.blackGeneration = readFunctionOrName(importer, dict["/BG"]);
  state.blackGeneration2 = readFunctionOrName(importer, dict["/BG2"]);
  state.undercolorRemoval = readFunctionOrName(importer, dict["/UCR"]);
  state.undercolorRemoval2 = readFunctionOrName(importer, dict["/UCR2"]);
  state.transfer = readTransferFunctions(importer, dict["/TR"]);
  state.transfer2 = readTransferFunctions(importer, dict["/TR2"]);
  state.halftone = readObjectOrName(importer, dict["/HT"], readHalftone);
  state.softMask = readObjectOrName(importer, dict["/SMask"], readSoftMask);
  state.font = readGStateFont(importer, dict["/Font"]);
  return state;
}

struct KnownGroups {
  using Entries = std::tuple<IPDFColorSpace*, std::optional<bool>, std::optional<bool>>;
  // An absent /I or /K differs from one that is false, so these give separate groups and are
  // written as they were read.
  std::map<Entries, CPDFTransparencyGroup*> byEntries;
};

CPDFTransparencyGroup* groupWith(Import& importer, const KnownGroups::Entries& entries) {
  // A new key makes a null entry, which is filled below through the reference.
  CPDFTransparencyGroup*& group = importer.State<KnownGroups>().byEntries[entries];
  if (!group) {
    group = &importer.context.doc.Create<CPDFTransparencyGroup>();
    // The members must stand in the order of Entries, as the assignment goes by position.
    std::tie(group->colorSpace, group->isolated, group->knockout) = entries;
  }
  return group;
}

}  // namespace

CPDFExtGState* readExtGState(Import& importer, const Value& value) {
  MapSlot<CPDFExtGState> slot(importer, value);
  if (slot.Known()) return slot.Known();
  ExtGStateValues values = readStateValues(importer, requireDict(value, kReadFailed));
  CPDFExtGState& state = importer.context.doc.resources->AddExtGState();
  // Assigns only the values; what AddExtGState set up in the rest of the state stays.
  static_cast<ExtGStateValues&>(state) = std::move(values);
  return slot.Keep(state);
}

CPDFTransparencyGroup* readTransparencyGroup(Import& importer, const Value& value) {
  if (!value) return nullptr;
  MapSlot<CPDFTransparencyGroup> slot(importer, value);
  if (slot.Known()) return slot.Known();
  const Dict dict = requireDict(value, kReadFailed);
  // /S may be missing, but another kind of group is refused.
  require(!dict.Has("/S") || dict["/S"].IsName("/Transparency"), kReadFailed);
  IPDFColorSpace* space = dict.Has("/CS") ? readColorSpace(importer, dict["/CS"]) : nullptr;
  std::optional<bool> isolated, knockout;
  dict["/I"].Get(isolated);
  dict["/K"].Get(knockout);
  // The slot finds the same input object again, groupWith finds other objects with equal entries.
  return slot.Keep(groupWith(importer, {space, isolated, knockout}));
}

CPDFTransparencyGroup* readGroupOfPlacedPage(Import& importer, const Value& value) {
  constexpr size_t kRGBComponents = 3;
  CPDFTransparencyGroup* group = readTransparencyGroup(importer, value);
  // A group without a color space, or with one of three components, is returned as it was read.
  const bool isOther = group && group->colorSpace && group->colorSpace->GetNumComponents() != kRGBComponents;
  // With four components, as in CMYK, the group becomes isolated. It is looked up by the changed
  // entries, so the group of the input, which others may use, is not altered.
  return isOther ? groupWith(importer, {group->colorSpace, true, group->knockout}) : group;
}

int32_t readRenderingIntent(const Value& value) {
  const int32_t intent = value.NameIndex(kRenderingIntents);
  // An absent or unknown intent is riNone, so it does not fail the graphics state.
  return intent >= 0 ? intent : riNone;
}

}  // namespace Vidudi
