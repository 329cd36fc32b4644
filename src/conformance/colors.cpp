#include "conformance/colors.h"

#include <algorithm>

#include "content/color/profiles.h"
#include "document/state/resources.h"
#include "interactive/retire.h"
#include "objects/color/color_space_cie.h"
#include "objects/color/icc_header.h"

namespace Vidudi {
namespace {

using DEDIRO::CDrvException;

bool isUsable(DEDIRO::CStream& profile, size_t components) {
  constexpr int32_t kNewestVersion = 2;
  TICCProfileInfo info;
  return CheckICCProfileHeader(info, profile) >= 0 && info.components == components &&
         ReadICCHeader(info, profile) <= kNewestVersion;
}
bool isUsable(CICCBasedColorSpace& space) { return isUsable(space.profile, space.components); }

bool isUsable(CPDFOutputIntent& intent) {
  auto* shared = dynamic_cast<DEDIRO::CStream*>(intent.sharedProfile);
  return isUsable(shared ? *shared : intent.profile, static_cast<size_t>(intent.profile.components));
}

int32_t profileTypeOf(const IPDFColorSpace& space) {
  switch (space.GetDeviceType()) {
    case esDeviceGray:
      return ictGray;
    case esDeviceRGB:
      return ictRGB;
    case esDeviceCMYK:
      return ictCMYK;
    case esLab:
      return ictLab;
    default:
      throw CDrvException(kUnknownError);
  }
}

TNeededIntent intentFor(uint32_t colorUsage) {
  const bool usesRGB = colorUsage & (cuDeviceRGB | cuRGBSpace);
  const bool usesCMYK = colorUsage & (cuDeviceCMYK | cuCMYKSpace);
  if (usesRGB && usesCMYK) throw CDrvException(kMixedDeviceSpaces);
  return usesRGB ? niRGB : usesCMYK ? niCMYK : colorUsage & cuGray ? niGray : niNone;
}

// Every intent covers gray.
bool covers(const CPDFOutputIntent& intent, TNeededIntent needed) {
  if (intent.colorKind == esDeviceRGB) return needed != niCMYK;
  if (intent.colorKind == esDeviceCMYK) return needed != niRGB;
  return intent.colorKind == esDeviceGray && needed != niRGB && needed != niCMYK;
}

}  // namespace

void deleteTransferFunctions(Check& check) {
  const auto& states = check.context.doc.resources->extGStates;
  // Without /Identity or the /Default of the device the pages look the same.
  const auto changesColors = [](const TFunctionOrName& function) { return function.name.empty(); };
  size_t count = 0;
  bool isSeen = false;
  for (const auto& state : states) {
    for (const auto* functions : {&state->transfer, &state->transfer2}) {
      count += functions->size();
      isSeen = isSeen || std::ranges::any_of(*functions, changesColors);
    }
  }
  if (count == 0) return;
  if (isSeen) check.Require(coDeleteTransferFuncs, kHasTransferFunctions);
  for (const auto& state : states) {
    state->transfer.clear();
    state->transfer2.clear();
  }
  check.context.Warn(kTransferFunctionsRemoved, count);
}

void checkProfileVersions(Check& check) {
  const ColorSpaceList& spaces = check.context.doc.colorSpaces;
  for (size_t handle = 0; handle < spaces.size(); ++handle) {
    auto* space = dynamic_cast<CICCBasedColorSpace*>(spaces[handle].get());
    // One without a profile is left of a default space that the caller has declined.
    if (!space || space->profile.GetMemSize() == 0 || isUsable(*space)) continue;
    check.Require(coReplaceV4ICCProfiles, kICCVersionUnsupported);
    const bool isAnswered =
        check.onReplaceProfile &&
        check.onReplaceProfile(check.data, profileTypeOf(*space), static_cast<int32_t>(handle)) >= 0;
    check.EndIfStopped();
    if (!isAnswered || !isUsable(*space)) throw CDrvException(kICCVersionUnsupported);
  }
}

DefaultSpaceSource defaultSpacesOf(Check& check, PlainColors meaning) {
  return [&check, meaning](int32_t kind, IPDFColorSpace*& space) {
    const auto& intents = check.context.doc.resources->outputIntents;
    const bool hasIntent =
        meaning == PlainColors::OfIntent && !intents.empty() && intents[0]->colorKind == kind;
    if (hasIntent) return kNoDefaultSpace;
    const auto setDefault = kind == esDeviceRGB ? setDefaultRGB : setDefaultCMYK;
    return setDefault(check.context, check.data, check.onReplaceProfile, space);
  };
}

void deleteUnusableIntents(Document& doc) {
  auto& intents = doc.resources->outputIntents;
  if (intents.size() != 1 || !isUsable(*intents[0])) retireAll(doc, intents);
}

bool isCoveredByIntent(const Document& doc, uint32_t colorUsage) {
  const auto& intents = doc.resources->outputIntents;
  return !intents.empty() && covers(*intents[0], intentFor(colorUsage));
}

TNeededIntent settleIntentForPDFA(Document& doc, uint32_t colorUsage) {
  if (isCoveredByIntent(doc, colorUsage)) return niNone;
  retireAll(doc, doc.resources->outputIntents);
  return intentFor(colorUsage);
}

}  // namespace Vidudi
