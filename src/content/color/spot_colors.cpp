/*
 * Creates Separation and DeviceN spaces with their tint transforms, attaches the attributes of
 * DeviceN, renames inks and links pages to separation information. Arguments are checked before
 * the document changes. A finished ink space goes through addInkSpace, which gives the function to
 * the resources and the space to the list of colour spaces. Ink names are held in several places,
 * in the spaces, the DeviceN attributes and the separation information, so a new name has to reach
 * them all. Pages refer to separation information by plain pointer, and its handles are indexes
 * into a list of their own.
 */
#include "content/color/spot_colors.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "content/color/describe.h"
#include "document/state/resources.h"
#include "objects/color/color_space_special.h"
#include "objects/color/sample_ranges.h"

namespace Vidudi {
namespace {

// Relies on the order of the kind constants: whatever lies between esDeviceRGB and esICCBased is
// accepted.
bool isAlternateKind(int32_t kind) { return kind >= esDeviceRGB && kind <= esICCBased; }

bool hasEmptyName(std::span<const char* const> names) {
  return std::ranges::any_of(names, [](const char* name) { return !name || !*name; });
}

TPDFName colorantName(std::string_view name, NameEncoding encoding) {
  TPDFName result;
  result.AssignText(name, encoding == NameEncoding::UTF8);
  return result;
}

// SetBase comes first: when it refuses the alternate space, the new space and the function are
// destroyed here and the document is unchanged. The space keeps a plain pointer to the function,
// taken before ownership moves to the resources, so the function must stay there as long as the
// space is used.
int32_t addInkSpace(Context& context, std::unique_ptr<CInkColorSpace> space, IPDFColorSpace& alternate,
                    std::unique_ptr<IPDFFunction> tintTransform) {
  if (space->SetBase(&alternate) < 0) return kInvalidBaseColorSpace;
  alternate.SetInUse();
  space->tintTransform = tintTransform.get();
  addTo(context.doc.resources->functions, std::move(tintTransform));
  return addColorSpace(context, std::move(space));
}

bool renameColorant(TPDFName& name, std::string_view from, std::string_view to) {
  if (name.CompareText(from, true) != 0) return false;
  name.AssignText(to, true);
  return true;
}

// The attributes hold their own copy of each ink name, and their separation spaces hold another.
// All must change together, because addDeviceNSeparations accepts only names that agree. Returns
// false when the space lacks the ink, and then leaves the attributes alone.
bool renameInDeviceN(CDeviceNColorSpace& space, std::string_view from, std::string_view to) {
  const int64_t index = space.FindColorant(from, true);
  if (index < 0) return false;
  space.colorants[static_cast<size_t>(index)].AssignText(to, true);
  if (!space.GetAttributes()) return true;
  for (CDeviceNOptions::TColorantEntry& entry : space.GetAttributes()->colorants) {
    if (!renameColorant(entry.name, from, to)) continue;
    if (auto* separation = dynamic_cast<CSeparationColorSpace*>(entry.space))
      separation->colorant = entry.name;
  }
  return true;
}

// Null for a space that is not one of a single ink.
const TPDFName* onlyColorantOf(const IPDFColorSpace* space) {
  if (const auto* separation = dynamic_cast<const CSeparationColorSpace*>(space))
    return &separation->colorant;
  const auto* deviceN = dynamic_cast<const CDeviceNColorSpace*>(space);
  return deviceN && deviceN->colorants.size() == 1 ? &deviceN->colorants[0] : nullptr;
}

}  // namespace

int32_t createSeparationCS(Context& context, std::string_view colorant, NameEncoding encoding,
                           SpaceChoice alternate, uint32_t color) {
  if (colorant.empty()) return kEmptyText;
  if (!isAlternateKind(alternate.kind)) return kInvalidBaseColorSpace;
  IPDFColorSpace* base = findColorSpace(context, alternate);
  if (!base) return kInvalidHandle;

  auto tints = std::make_unique<CSampledFunction>();
  const auto components = static_cast<uint32_t>(base->GetNumComponents());
  // The sampled function gets as many components as the alternate space has, and is told whether
  // that space holds Lab.
  if (const int32_t code = tints->InitTintTransform(color, components, holdsLab(*base)); code < 0) {
    return code;
  }
  auto space = std::make_unique<CSeparationColorSpace>();
  space->colorant = colorantName(colorant, encoding);
  return addInkSpace(context, std::move(space), *base, std::move(tints));
}

int32_t createDeviceNColorSpace(Context& context, ColorantNames colorants, std::string_view program,
                                SpaceChoice alternate) {
  // Counted before the names are looked at, so an excessive count is refused without reading them.
  if (colorants.names.size() > kMaxColorants) return kTooManyColorants;
  if (colorants.names.empty() || hasEmptyName(colorants.names)) return kEmptyText;
  if (!isAlternateKind(alternate.kind)) return kInvalidBaseColorSpace;
  IPDFColorSpace* base = findColorSpace(context, alternate);
  if (!base) return kInvalidHandle;

  auto tints = std::make_unique<CPostScriptFunction>();
  if (tints->program.Write(program) < 0) return tints->program.GetError();
  // One input for each ink and one output for each component of the alternate space: 5 inks over
  // DeviceCMYK make 5 inputs and 4 outputs.
  const int32_t code =
      tints->InitDomainAndRange(colorants.names.size(), base->GetNumComponents(), holdsLab(*base));
  if (code < 0) return code;
  auto space = std::make_unique<CDeviceNColorSpace>();
  // The order of the names is that of the tints the program receives, so it must be kept.
  for (const char* name : colorants.names) space->colorants.push_back(colorantName(name, colorants.encoding));
  return addInkSpace(context, std::move(space), *base, std::move(tints));
}

// The new entries are collected aside and put in place only when all pairs have passed, so a
// failing call leaves the earlier separations as they were.
int32_t addDeviceNSeparations(Context& context, int32_t handle, ColorantNames colorants,
                              std::span<const int32_t> separations) {
  auto* space = findColorSpace<CDeviceNColorSpace>(context, handle);
  if (!space) return kInvalidHandle;
  if (hasEmptyName(colorants.names)) return kEmptyText;
  const bool isUTF8 = colorants.encoding == NameEncoding::UTF8;
  std::vector<CDeviceNOptions::TColorantEntry> entries;
  for (size_t i = 0; i < colorants.names.size(); ++i) {
    const char* name = colorants.names[i];
    if (space->FindColorant(name, isUTF8) < 0) return context.Fail(kNoSuchColorant, name);
    auto* separation = findColorSpace<CSeparationColorSpace>(context, separations[i]);
    if (!separation) return kInvalidHandle;
    // Being an ink of the DeviceN space is not enough: the separation at the same position must be
    // for that ink too.
    if (separation->colorant.CompareText(name, isUTF8) != 0) {
      return context.Fail(kColorantMismatch, name, plainName(separation->colorant));
    }
    // When a name comes twice the first pair stays. The second must still pass the checks above,
    // but is not entered.
    const auto isSame = [&](const auto& entry) { return entry.name.CompareText(name, isUTF8) == 0; };
    if (std::ranges::none_of(entries, isSame)) entries.push_back({separation->colorant, separation});
  }
  for (const auto& entry : entries) entry.space->SetInUse();
  // No names clear an existing list, but do not create attributes for a space that has none.
  if (!entries.empty() || space->GetAttributes()) space->MakeAttributes().colorants = std::move(entries);
  return 0;
}

int32_t addDeviceNProcessColorants(Context& context, int32_t handle, std::span<const char* const> names,
                                   SpaceChoice process) {
  auto* space = findColorSpace<CDeviceNColorSpace>(context, handle);
  if (!space) return kInvalidHandle;
  // Only the process part is removed; separations in the same attributes stay.
  if (names.empty()) {
    if (space->GetAttributes()) space->GetAttributes()->process.reset();
    return 0;
  }
  const bool isDevice = process.kind >= esDeviceRGB && process.kind <= esDeviceGray;
  // A device space has no handle and is found by kind. Any other is found by handle alone, without
  // comparing its kind, so the test below decides on the space really found.
  IPDFColorSpace* processSpace =
      isDevice ? findColorSpace(context, process) : findColorSpace(context, process.handle);
  if (!processSpace) return kInvalidHandle;
  if (!processSpace->IsDeviceBased() && processSpace->GetKind() != esICCBased) return kInvalidBaseColorSpace;
  // One name for each component: a DeviceCMYK process space needs exactly 4.
  if (names.size() != processSpace->GetNumComponents()) return kWrongComponents;
  if (hasEmptyName(names)) return kEmptyText;

  processSpace->SetInUse();
  CDeviceNOptions::TProcessColorants colorants = {processSpace, {}};
  for (const char* name : names) colorants.components.emplace_back(name, TPDFName::Form::UTF8);
  space->MakeAttributes().process = std::move(colorants);
  return 0;
}

int32_t renameSpotColor(Context& context, std::string_view colorant, std::string_view newName) {
  const ColorSpaceList& spaces = context.doc.colorSpaces;
  // Kinds from esDeviceN upwards count as DeviceN here, so the test depends on the order of the
  // constants. The name "All" is meant for a Separation space and is not allowed among the inks of
  // a DeviceN space, hence the refusal when the document has one.
  const auto isDeviceN = [](const auto& space) { return space->GetKind() >= esDeviceN; };
  if (newName == "All" && std::ranges::any_of(spaces, isDeviceN)) return kInvalidValue;
  // Must come before the loop, so that spaces, attributes and separation information all get the
  // same replacement.
  if (newName.empty()) newName = "None";
  int32_t count = 0;
  for (const auto& space : spaces) {
    if (auto* separation = dynamic_cast<CSeparationColorSpace*>(space.get())) {
      count += renameColorant(separation->colorant, colorant, newName);
    } else if (auto* deviceN = dynamic_cast<CDeviceNColorSpace*>(space.get())) {
      count += renameInDeviceN(*deviceN, colorant, newName);
    }
  }
  // Each information keeps a copy of the ink name from its creation, which would go stale here.
  // These changes are not added to the result.
  for (const auto& info : context.doc.resources->separationInfos) {
    renameColorant(info->deviceColorant, colorant, newName);
  }
  return count;
}

// ---- separation information ------------------------------------------------------------------------------

int32_t createSeparationInfo(Context& context, int32_t colorSpace) {
  IPDFColorSpace* space = findColorSpace(context, colorSpace);
  const TPDFName* colorant = onlyColorantOf(space);
  if (!colorant) return kInvalidHandle;
  auto& infos = context.doc.resources->separationInfos;
  // A space has at most one information in the list: asking again for the same space returns the
  // handle it already has.
  const auto known = std::ranges::find_if(infos, [&](const auto& info) { return info->colorSpace == space; });
  if (known != infos.end()) return static_cast<int32_t>(known - infos.begin());
  auto info = std::make_unique<CPDFSeparationInfo>();
  info->deviceColorant = *colorant;
  info->colorSpace = space;
  return addTo(infos, std::move(info));
}

int32_t setSeparationInfo(Context& context, int32_t handle) {
  if (!context.doc.canvas) return kNoOpenPage;
  CPDFSeparationInfo* info = byHandle(context.doc.resources->separationInfos, handle);
  if (!info) return kInvalidHandle;
  // The page keeps a plain pointer, not the handle, so the information must outlive its place in
  // the list; deleteAllSeparationInfo sees to that.
  context.doc.canvas->separationInfo = info;
  return 0;
}

int32_t getSeparationInfo(Context& context, const char*& colorant, int32_t& kind) {
  if (!context.doc.canvas) return kNoOpenPage;
  const auto* info = context.doc.canvas->separationInfo;
  // Without information the outputs are still set, to a null name and esSeparation, and the result
  // is 1.
  colorant = info ? plainName(info->deviceColorant) : nullptr;
  kind = info && info->colorSpace ? info->colorSpace->GetValueType() : esSeparation;
  return info ? 0 : 1;
}

int32_t deletePageSeparationInfo(Context& context) {
  if (!context.doc.canvas) return kNoOpenPage;
  // Only the link of the open page is cut. The information stays in the list, and its handle can
  // be set again.
  context.doc.canvas->separationInfo = nullptr;
  return 0;
}

int32_t deleteAllSeparationInfo(Context& context) {
  ResourceState& resources = *context.doc.resources;
  for (const auto& page : context.doc.pages) page->separationInfo = nullptr;
  // Templates and an open import may still point to them.
  for (auto& info : resources.separationInfos) {
    // Moving the owning pointer leaves the object at its address, so pointers held elsewhere stay
    // valid, while the cleared mark shows that it is no longer in use.
    info->ClearInUse();
    resources.deletedSeparationInfos.push_back(std::move(info));
  }
  // Old handles find nothing from here on, and new information starts again at handle 0.
  resources.separationInfos.clear();
  return 0;
}

}  // namespace Vidudi
