#include "conformance/colors.h"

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
  size_t count = 0;
  for (const auto& state : states) count += state->transfer.size() + state->transfer2.size();
  if (count == 0) return;
  check.Require(coDeleteTransferFuncs, kHasTransferFunctions);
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

DefaultSpaceSource defaultSpacesOf(Check& check) {
  return [&check](int32_t kind, IPDFColorSpace*& space) {
    const auto setDefault = kind == esDeviceRGB ? setDefaultRGB : setDefaultCMYK;
    return setDefault(check.context, check.data, check.onReplaceProfile, space);
  };
}

void deleteUnusableIntents(Document& doc) {
  auto& intents = doc.resources->outputIntents;
  if (intents.size() != 1 || !isUsable(*intents[0])) retireAll(doc, intents);
}

TNeededIntent settleIntentForPDFA(Document& doc, uint32_t colorUsage) {
  const TNeededIntent needed = intentFor(colorUsage);
  deleteUnusableIntents(doc);
  auto& intents = doc.resources->outputIntents;
  if (!intents.empty() && covers(*intents[0], needed)) return niNone;
  retireAll(doc, intents);
  return needed;
}

}  // namespace Vidudi
