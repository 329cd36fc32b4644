/*
 * Turns the description of a colour space, a bare name or an array led by its family name, into an
 * object of the document. readColorSpace is the way in, and readFamily picks the reader of the
 * family. Readers of spaces built on others come back to readColorSpace for their bases, so slots
 * keyed on the value both reuse what was read before and stop a space that leads back to itself.
 * Device spaces are borrowed from the resources of the document, while the others are built here
 * and handed over to its list. Malformed input ends in an exception.
 */
#include "import/resources/color_spaces.h"

#include <algorithm>
#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "document/context.h"
#include "document/state/resources.h"
#include "foundation/text/chars.h"
#include "import/document/shared_streams.h"
#include "import/resources/functions.h"
#include "import/resources/required.h"
#include "objects/color/color_space_cie.h"
#include "objects/color/color_space_special.h"
#include "objects/core/stream_object.h"

namespace Vidudi {
namespace {

using DEDIRO::throwIfFailed;
using OwnedSpace = std::unique_ptr<IPDFColorSpace>;

// In the order of EColorSpace, but for the last.
constexpr std::string_view kFamilies[] = {"/DeviceRGB", "/DeviceCMYK", "/DeviceGray", "/CalGray",
                                          "/CalRGB",    "/Lab",        "/ICCBased",   "/Pattern",
                                          "/Indexed",   "/Separation", "/DeviceN",    "/CalCMYK"};
// The place of /CalCMYK in kFamilies, behind the eleven names 0 to 10 that match the enumeration.
// A family put in ahead of it moves this number too.
constexpr int32_t kCalCMYK = 11;  // never defined: readers take it for DeviceCMYK

// Whatever is neither RGB nor grey becomes CMYK, so the caller has to make sure beforehand that
// the kind is a device space.
OwnedSpace makeDeviceSpace(int32_t kind) {
  if (kind == esDeviceRGB) return std::make_unique<CRGBColorSpace>();
  if (kind == esDeviceGray) return std::make_unique<CGrayColorSpace>();
  return std::make_unique<CCMYKColorSpace>();
}

// Borrowed from the resources of the document: nothing is created, and nothing is added to the
// list of colour spaces.
IPDFColorSpace* deviceSpace(Import& importer, int32_t kind) {
  return &importer.context.doc.resources->DeviceSpace(kind);
}

// The document owns the space from here on, and callers go on with a plain pointer. Spaces are
// handed over when complete, so one whose reading throws leaves nothing in the list.
IPDFColorSpace* addSpace(Import& importer, OwnedSpace space) {
  return importer.context.doc.colorSpaces.emplace_back(std::move(space)).get();
}

// Common to all that stand on another space. A pattern space is refused as a base, and so is
// whatever SetBase itself rejects.
void readBase(Import& importer, const Value& value, IPDFColorSpace& space) {
  IPDFColorSpace* base = readColorSpace(importer, value);
  require(base->GetKind() != esPattern, kInvalidColorSpace);
  throwIfFailed(space.SetBase(base));
}

// CIE-based spaces.

// None when the value is absent.
template <size_t count>
std::optional<std::array<float, count>> readTuple(const Value& value) {
  if (!value) return std::nullopt;
  const std::vector<float> numbers = value.Numbers<float>();
  // Too few numbers are an error, surplus ones are ignored: of four numbers for a white point the
  // first three count, while two are refused.
  require(numbers.size() >= count, kInvalidColorSpace);
  std::array<float, count> tuple;
  std::copy_n(numbers.begin(), count, tuple.begin());
  return tuple;
}

template <class Space>
std::unique_ptr<Space> readCIEColorSpace(const Value& operand) {
  const Dict dict = requireDict(operand, kObjectNumberTooLarge);
  const auto whitePoint = readTuple<3>(dict["/WhitePoint"]);
  // The white point is the one entry that a CIE-based space must have. An absent black point is
  // passed on as none.
  require(whitePoint.has_value(), kInvalidColorSpace);
  auto space = std::make_unique<Space>();
  space->SetPoints(*whitePoint, readTuple<3>(dict["/BlackPoint"]));
  return space;
}

OwnedSpace readCalGray(const Value& dict) {
  auto space = readCIEColorSpace<CCalGrayColorSpace>(dict);
  // A gamma that cannot be read or is not above zero leaves the space with the value it was made
  // with, and the import goes on.
  if (float gamma = 0; dict["/Gamma"].Get(gamma) && gamma > 0) space->SetGamma(gamma);
  return space;
}

OwnedSpace readCalRGB(const Value& dict) {
  auto space = readCIEColorSpace<CCalRGBColorSpace>(dict);
  // Absent entries are handed on as none, but one that is present and too short fails the import.
  space->gamma = readTuple<3>(dict["/Gamma"]);
  space->matrix = readTuple<9>(dict["/Matrix"]);
  return space;
}

OwnedSpace readLab(const Value& dict) {
  auto space = readCIEColorSpace<CLabColorSpace>(dict);
  space->range = readTuple<4>(dict["/Range"]);
  return space;
}

// The profile is all there is to such a space: those that name the same stream are one.
IPDFColorSpace* readICCBased(Import& importer, const Value& profile) {
  // Keyed on the profile and not on the array around it, so that two arrays [/ICCBased 7 0 R] give
  // the same space.
  MapSlot<IPDFColorSpace, CICCBasedColorSpace> slot(importer, profile, kInvalidColorSpace);
  if (slot.Known()) return slot.Known();
  // The alternate is read while this slot is still open. One that names the same profile again
  // arrives here and is refused.
  require(!slot.IsCycle(), kInvalidColorSpace);
  const Dict dict = requireDict(profile, kObjectNumberTooLarge);
  // A stream has to be an object of its own, and a direct dictionary has the number 0.
  require(dict.ObjectNumber() != 0, kObjectNumberTooLarge);
  auto space = std::make_unique<CICCBasedColorSpace>();
  const size_t count = space->components = static_cast<size_t>(readCount(dict["/N"], kInvalidColorSpace));
  // Must hold before the count chooses a device space and sets the length of the range below.
  require(count == 1 || count == 3 || count == 4, kInvalidColorSpace);
  if (dict.Has("/Alternate")) {
    readBase(importer, dict["/Alternate"], *space);
  } else {
    space->SetBase(deviceSpace(importer, DeviceSpaceFor(count).GetKind()));
  }
  if (dict["/Range"].Get(space->range)) {
    // A lower and an upper bound for each component: with /N 3 at least six numbers are needed,
    // and a seventh is dropped.
    require(space->range.size() >= 2 * count, kInvalidColorSpace);
    space->range.resize(2 * count);
  }
  space->profile.AttachBuffer(decodeStream(dict));
  require(space->profile.GetMemSize() > 0, kInvalidColorSpace);
  space->metadata = readMetadata(importer, dict["/Metadata"]);
  return slot.Keep(addSpace(importer, std::move(space)));
}

// Spaces that are built on others.

OwnedSpace readPatternColorSpace(Import& importer, const Array& operands) {
  auto space = std::make_unique<CPatternColorSpace>();
  // The underlying space is optional. Without one the pattern space stays without a base.
  if (operands[1]) readBase(importer, operands[1], *space);
  return space;
}

// The table is a stream, which gets decoded, or a string, whose bytes are taken as they are.
DEDIRO::Bytes readLookup(const Value& table) {
  if (table.IsDict()) return decodeStream(table.AsDict());
  const std::string colors = table.String();
  return DEDIRO::Bytes(DEDIRO::octetsOf(colors));
}

OwnedSpace readIndexed(Import& importer, const Array& operands) {
  constexpr int32_t kHighestIndex = 255;
  auto space = std::make_unique<CIndexedColorSpace>();
  // The base comes first, because its number of components decides how many colours the table
  // holds.
  readBase(importer, operands[1], *space);
  requireObject(operands[2]);
  const int32_t highest = readCount(operands[2], kInvalidColorSpace);
  DEDIRO::Bytes table = readLookup(operands[3]);
  const size_t colors = table.size() / space->GetBase()->GetNumComponents();
  // At least one whole colour is needed, which also keeps the subtraction below from wrapping
  // around.
  require(highest <= kHighestIndex && colors > 0, kInvalidColorSpace);
  // The highest index is cut down to what the table can serve. With three components and 30 bytes
  // there are 10 colours, so a stated 15 becomes 9.
  space->hival = static_cast<int32_t>(std::min(static_cast<size_t>(highest), colors - 1));
  space->lookup.AttachBuffer(std::move(table));
  return space;
}

// Separation and DeviceN spaces have the alternate space and the tint transform at the same places
// of their arrays.
void readInks(Import& importer, const Array& operands, CInkColorSpace& space) {
  readBase(importer, operands[2], space);
  space.tintTransform = readFunction(importer, operands[3]);
}

OwnedSpace readSeparation(Import& importer, const Array& operands) {
  auto space = std::make_unique<CSeparationColorSpace>();
  readRequired(operands[1], space->colorant, kObjectNumberTooLarge);
  readInks(importer, operands, *space);
  return space;
}

CDeviceNOptions::TProcessColorants readProcessDict(Import& importer, const Value& value) {
  const Dict dict = requireDict(value, kInvalidColorSpace);
  // readColorantNames would also take a single name, but here only an array will do.
  require(dict["/Components"].IsArray(), kInvalidColorSpace);
  return {readColorSpace(importer, dict["/ColorSpace"]), readColorantNames(dict["/Components"])};
}

CDeviceNOptions::TMixingHints readMixingHints(Import& importer, const Value& value) {
  const Dict dict = requireDict(value, kInvalidColorSpace);
  CDeviceNOptions::TMixingHints hints;
  for (const auto& [ink, solidity] : dict["/Solidities"].AsDict()) {
    hints.solidities.push_back({nameOfToken(ink), solidity.Real().value_or(0)});
  }
  if (dict.Has("/PrintingOrder")) hints.printingOrder = readColorantNames(dict["/PrintingOrder"]);
  for (const auto& [ink, gain] : dict["/DotGain"].AsDict()) {
    // An ink whose gain is no dictionary, such as a mere name, keeps its entry but gets no
    // function.
    hints.dotGain.push_back({nameOfToken(ink), gain.IsDict() ? readFunction(importer, gain) : nullptr});
  }
  return hints;
}

constexpr size_t kColorantSize = 256;  // with the space of its own that each has as a rule

std::vector<CDeviceNOptions::TColorantEntry> readDeviceNColorants(Import& importer, const Value& value) {
  // As an object of its own it can lead back to itself through spaces that are none.
  using Colorants = std::vector<CDeviceNOptions::TColorantEntry>;
  const Dict dict = requireDict(value, kInvalidColorSpace);
  // Stands before the look into the slot, because a list found there is copied for the caller as
  // well and has to be charged each time.
  dict.ChargeCopy(kColorantSize);
  MapSlot<Colorants> slot(importer, value, kInvalidColorSpace);
  if (slot.Known()) return *slot.Known();
  require(!slot.IsCycle(), kInvalidColorSpace);
  Colorants colorants;
  for (const auto& [ink, space] : dict) {
    if (space) colorants.push_back({nameOfToken(ink), readColorSpace(importer, space)});
  }
  // Only an object with a number can be named from elsewhere, so a direct dictionary is not kept.
  if (value.ObjectNumber() != 0) slot.Keep(importer.context.doc.Create<Colorants>(colorants));
  return colorants;
}

void readDeviceNAttrs(Import& importer, const Value& value, CDeviceNColorSpace& space) {
  // Nothing is ever kept in this slot. It is there to notice a colorant that is itself a DeviceN
  // space with these same attributes.
  MapSlot<CDeviceNColorSpace, CDeviceNOptions> slot(importer, value, kInvalidColorSpace);
  require(!slot.IsCycle(), kInvalidColorSpace);
  const Dict dict = requireDict(value, kInvalidColorSpace);
  if (dict["/Subtype"].IsName("/NChannel")) {
    space.SetNChannel();
    // Gives an NChannel space its attributes even when none of the entries below is present.
    space.MakeAttributes();
  }
  if (dict.Has("/Colorants"))
    space.MakeAttributes().colorants = readDeviceNColorants(importer, dict["/Colorants"]);
  if (dict.Has("/Process")) space.MakeAttributes().process = readProcessDict(importer, dict["/Process"]);
  if (dict.Has("/MixingHints"))
    space.MakeAttributes().mixingHints = readMixingHints(importer, dict["/MixingHints"]);
}

OwnedSpace readDeviceN(Import& importer, const Array& operands) {
  auto space = std::make_unique<CDeviceNColorSpace>();
  space->colorants = readColorantNames(operands[1]);
  require(!space->colorants.empty(), kInvalidColorSpace);
  // Checked before the alternate space and the tint transform are read.
  require(space->colorants.size() <= kMaxColorants, kTooManyColorants);
  readInks(importer, operands, *space);
  if (operands[4]) readDeviceNAttrs(importer, operands[4], *space);
  return space;
}

// The number is an index into kFamilies, and a name not found there ends in the default branch.
// The operands still have the family name at 0, so parameters begin at 1.
IPDFColorSpace* readFamily(Import& importer, int32_t family, const Array& operands) {
  switch (family) {
    case esDeviceRGB:
    case esDeviceCMYK:
    case esDeviceGray:
      return deviceSpace(importer, family);
    case kCalCMYK:
      return deviceSpace(importer, esDeviceCMYK);
    case esCalGray:
      return addSpace(importer, readCalGray(operands[1]));
    case esCalRGB:
      return addSpace(importer, readCalRGB(operands[1]));
    case esLab:
      return addSpace(importer, readLab(operands[1]));
    case esICCBased:
      return readICCBased(importer, operands[1]);
    case esPattern:
      return addSpace(importer, readPatternColorSpace(importer, operands));
    case esIndexed:
      return addSpace(importer, readIndexed(importer, operands));
    case esSeparation:
      return addSpace(importer, readSeparation(importer, operands));
    case esDeviceN:
      return addSpace(importer, readDeviceN(importer, operands));
    default:
      throw DEDIRO::CDrvException(kInvalidColorSpace);
  }
}

}  // namespace

IPDFColorSpace* readColorSpace(Import& importer, const Value& value) {
  MapSlot<IPDFColorSpace> slot(importer, value, kInvalidColorSpace);
  if (slot.Known()) return slot.Known();
  require(!slot.IsCycle(), kInvalidColorSpace);
  requireObject(value);
  const Array operands = value.AsArray();
  const Value family = value.IsArray() ? operands[0] : value;
  // [[/Lab ...]] is read as its inner array, and the result is kept for the outer one too.
  if (family.IsArray()) return slot.Keep(readColorSpace(importer, family));  // one pair of brackets too many
  return slot.Keep(readFamily(importer, family.NameIndex(kFamilies), operands));
}

IPDFColorSpace* readColorSpaceResource(Import& importer, const Value& value) {
  IPDFColorSpace* space = readColorSpace(importer, value);
  if (!space->IsDevice()) return space;
  // The second type sets this slot apart from that of readColorSpace, which holds the shared space
  // for the same value. An entry named twice thus gets one device object of its own.
  MapSlot<IPDFColorSpace, CDeviceColorSpace> slot(importer, value);
  return slot.Known() ? slot.Known() : slot.Keep(addSpace(importer, makeDeviceSpace(space->GetKind())));
}

std::vector<TPDFName> readColorantNames(const Value& value) {
  requireObject(value);
  if (value.IsName()) return {value.Name()};
  require(value.IsArray(), kReadFailed);
  std::vector<TPDFName> names;
  for (const Value& item : value.AsArray()) {
    // Items that are no names are left out, so the list can be shorter than the array, or empty.
    if (item.IsName()) names.push_back(item.Name());
  }
  return names;
}

}  // namespace Vidudi
