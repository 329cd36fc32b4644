/*
 * Settles what colour means in a document under a conformance check. Transfer functions are
 * cleared, and profiles that do not fit go back to the caller for replacement. Plain colours are
 * resolved by DefaultSpaces, which defaultSpacesFor wraps in a callback: it looks first at the
 * intent of the file that a content came from, then at the document's intent, and last asks the
 * caller. The code that compares with the document's intent reads the first of the list, so
 * deleteUnusableIntents, which leaves at most one, belongs before it. Failures are thrown or
 * handed back as codes.
 */
#include "conformance/colors.h"

#include <algorithm>
#include <array>
#include <string>
#include <unordered_map>

#include "content/color/profiles.h"
#include "document/state/resources.h"
#include "interactive/retire.h"
#include "objects/color/color_space_cie.h"
#include "objects/color/icc_header.h"

namespace Vidudi {
namespace {

using DEDIRO::CDrvException;

// The header check comes first because it fills info, whose component count is compared next. A
// profile with four components in a space of three is refused, whatever its version.
bool isUsable(DEDIRO::CStream& profile, size_t components) {
  constexpr int32_t kNewestVersion = 2;
  TICCProfileInfo info;
  return CheckICCProfileHeader(info, profile) >= 0 && info.components == components &&
         ReadICCHeader(info, profile) <= kNewestVersion;
}
bool isUsable(CICCBasedColorSpace& space) { return isUsable(space.profile, space.components); }

// The shared profile goes before the intent's own. The cast gives null for a null pointer too, so
// an intent without a shared one falls back to its own.
DEDIRO::CStream& profileOf(CPDFOutputIntent& intent) {
  auto* shared = dynamic_cast<DEDIRO::CStream*>(intent.sharedProfile);
  return shared ? *shared : intent.profile;
}
bool isUsable(CPDFOutputIntent& intent) {
  return isUsable(profileOf(intent), static_cast<size_t>(intent.profile.components));
}

// Compared byte by byte: two profiles that describe the same colours but differ in one byte count
// as different.
bool isSame(const DEDIRO::CStream& profile, const DEDIRO::CStream& other) {
  return std::ranges::equal(profile.Contents(), other.Contents());
}

// As viewers take plain RGB of which nobody says anything.
bool isSRGB(CPDFOutputIntent& intent) {
  // The search is case-sensitive, and a profile that fails the check counts as not sRGB.
  TICCProfileInfo info;
  return CheckICCProfile(info, profileOf(intent)) >= 0 && info.description.find("sRGB") != std::string::npos;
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

// RGB with gray gives niRGB, and gray alone gives niGray. RGB with CMYK throws, because covers()
// knows no intent that suits both.
TNeededIntent intentFor(uint32_t colorUsage) {
  const bool usesRGB = colorUsage & (cuDeviceRGB | cuRGBSpace);
  const bool usesCMYK = colorUsage & (cuDeviceCMYK | cuCMYKSpace);
  if (usesRGB && usesCMYK) throw CDrvException(kMixedDeviceSpaces);
  return usesRGB ? niRGB : usesCMYK ? niCMYK : colorUsage & cuGray ? niGray : niNone;
}

// Every intent covers gray.
bool covers(const CPDFOutputIntent& intent, TNeededIntent needed) {
  // niNone and niGray pass with all three kinds. An intent of some other kind covers nothing, not
  // even niNone.
  if (intent.colorKind == esDeviceRGB) return needed != niCMYK;
  if (intent.colorKind == esDeviceCMYK) return needed != niRGB;
  return intent.colorKind == esDeviceGray && needed != niRGB && needed != niCMYK;
}

// What the file of an imported content says of its plain colours; null for nothing. When neither the document
// nor the caller has said anything yet, the intent to come speaks for all but RGB that is not sRGB.
CPDFOutputIntent* intentOfFile(const Check& check, const PageResources& content) {
  CPDFOutputIntent* own = content.fileIntent;
  TICCProfileInfo info;
  if (!own || !isUsable(*own) || CheckICCProfile(info, own->profile) < 0) return nullptr;
  // Example: a file brings a usable CMYK intent. With a callback, or with an intent in the
  // document, that intent is returned; with neither, the result is null and its colours stay
  // plain.
  const bool isSpokenFor = check.onReplaceProfile || !check.context.doc.resources->outputIntents.empty();
  return isSpokenFor || (own->colorKind == esDeviceRGB && !isSRGB(*own)) ? own : nullptr;
}

// Keeps what it has learnt from one content to the next, so one object has to serve a whole pass.
// It holds a reference to the check and a bare pointer to the document's intent, taken once:
// neither may go while it is in use.
class DefaultSpaces {
 public:
  DefaultSpaces(Check& check, ColorMeaning meaning) : check_(check), meaning_(meaning) {
    const auto& intents = check.context.doc.resources->outputIntents;
    if (!intents.empty()) intent_ = intents[0].get();
  }

  // Gives 0 with a space, kNoDefaultSpace when the colour is to stay plain, or the code of a
  // failed request. An intent counts only for colours of its own kind: RGB in a file with a CMYK
  // intent passes on to the document's intent.
  int32_t Find(const PlainColors& colors, IPDFColorSpace*& space) {
    CPDFOutputIntent* own = intentOfFile(check_, colors.resources);
    if (own && own->colorKind == colors.kind) return findForFile(*own, space);
    if (meaning_ == ColorMeaning::OfIntent && intent_ && intent_->colorKind == colors.kind) {
      return findBesideIntent(colors, space);
    }
    return colors.use == PlainColors::BehindOtherSpaces ? kNoDefaultSpace : ask(colors.kind, space);
  }

 private:
  int32_t findForFile(CPDFOutputIntent& own, IPDFColorSpace*& space) {
    // The new entry starts as null and stays so when the document's intent has the same profile.
    // Later contents of that file then find the null and get kNoDefaultSpace, with no second
    // comparison and no second space.
    const auto [known, isNew] = spaces_.try_emplace(&own);
    const bool isCovered =
        isNew && meaning_ == ColorMeaning::OfIntent && intent_ && isSame(own.profile, profileOf(*intent_));
    if (isNew && !isCovered) known->second = colorSpaceOfProfile(check_.context, own.profile);
    space = known->second;
    return space ? 0 : kNoDefaultSpace;
  }

  // The intent speaks for its own file, for what is drawn here and, when it is the caller's, for all files
  // that have none.
  int32_t findBesideIntent(const PlainColors& colors, IPDFColorSpace*& space) {
    // Find has already dealt with a file intent that counts and is of this kind. What is left here
    // is content whose file intent was passed over, under a document intent that was itself
    // imported.
    const bool isOther = colors.resources.fileIntent && intent_->isImported;
    if (!isOther || colors.use == PlainColors::OnlyChosen) return kNoDefaultSpace;
    const int32_t code = ask(colors.kind, space);
    if (code == 0) {
      const auto* icc = dynamic_cast<const CICCBasedColorSpace*>(space);
      // A profile equal to that of the intent would say nothing new, so the colours stay plain.
      return icc && isSame(icc->profile, profileOf(*intent_)) ? kNoDefaultSpace : 0;
    }
    if (colors.kind == esDeviceRGB && !isSRGB(*intent_)) check_.intentMisleads = true;
    return code;
  }

  // A caller who has no profile is not asked for each content again.
  int32_t ask(int32_t kind, IPDFColorSpace*& space) {
    // Without a callback only OfAnyProfile goes on, and setDefault then gets a null callback.
    if (!check_.onReplaceProfile && meaning_ != ColorMeaning::OfAnyProfile) return kNoDefaultSpace;
    // Index 1 is RGB and 0 is everything else, so a caller who declines CMYK is still asked for
    // RGB.
    bool& isDeclined = declined_[kind == esDeviceRGB];
    if (isDeclined) return kNoDefaultSpace;
    const auto setDefault = kind == esDeviceRGB ? setDefaultRGB : setDefaultCMYK;
    const int32_t code = setDefault(check_.context, check_.data, check_.onReplaceProfile, space);
    isDeclined = code == kNoDefaultSpace;
    return code;
  }

  Check& check_;
  ColorMeaning meaning_;
  CPDFOutputIntent* intent_ = nullptr;  // of the document
  // By the intent of a file; null where the document's says the same.
  std::unordered_map<const CPDFOutputIntent*, IPDFColorSpace*> spaces_;
  std::array<bool, 2> declined_{};  // for CMYK and RGB
};

}  // namespace

void deleteTransferFunctions(Check& check) {
  const auto& states = check.context.doc.resources->extGStates;
  // Without /Identity or the /Default of the device the pages look the same.
  const auto changesColors = [](const TFunctionOrName& function) { return function.name.empty(); };
  // Everything is counted before anything is cleared, so a refusal leaves the states as they were.
  // Example: a single /Identity gives a count of 1 with isSeen false; it goes without the option,
  // and the warning reports 1.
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
  // The size is read anew on each turn, so spaces that the callback adds are checked as well.
  for (size_t handle = 0; handle < spaces.size(); ++handle) {
    auto* space = dynamic_cast<CICCBasedColorSpace*>(spaces[handle].get());
    // One without a profile is left of a default space that the caller has declined.
    if (!space || space->profile.GetMemSize() == 0 || isUsable(*space)) continue;
    check.Require(coReplaceV4ICCProfiles, kICCVersionUnsupported);
    const bool isAnswered =
        check.onReplaceProfile &&
        check.onReplaceProfile(check.data, profileTypeOf(*space), static_cast<int32_t>(handle)) >= 0;
    check.EndIfStopped();
    // The answer alone is not enough: the same space object is examined again. The callback
    // therefore has to change the profile inside it.
    if (!isAnswered || !isUsable(*space)) throw CDrvException(kICCVersionUnsupported);
  }
}

// What has been learnt lives in the closure, so another call of this function starts with nothing
// known. Calling it changes that state, hence mutable.
DefaultSpaceSource defaultSpacesFor(Check& check, ColorMeaning meaning) {
  return
      [defaults = DefaultSpaces(check, meaning)](const PlainColors& colors, IPDFColorSpace*& space) mutable {
        return defaults.Find(colors, space);
      };
}

bool hasOwnMeaning(const Check& check, ColorMeaning meaning, const CPDFPage& content) {
  if (content.GetDefaultRGB() || content.GetDefaultCMYK()) return true;
  CPDFOutputIntent* own = intentOfFile(check, content);
  if (meaning != ColorMeaning::OfIntent) return own;
  // With OfIntent the document must have an intent, as the first one is read without a test.
  CPDFOutputIntent& intent = *check.context.doc.resources->outputIntents[0];
  if (own) return !isSame(own->profile, profileOf(intent));
  return content.fileIntent && intent.isImported && check.onReplaceProfile;
}

void deleteUnusableIntents(Document& doc) {
  auto& intents = doc.resources->outputIntents;
  // Two intents both go, even if one of them is usable.
  if (intents.size() != 1 || !isUsable(*intents[0])) retireAll(doc, intents);
}

bool isCoveredByIntent(const Document& doc, uint32_t colorUsage) {
  const auto& intents = doc.resources->outputIntents;
  // Worked out before the list is looked at, so RGB beside CMYK throws even where there is no
  // intent.
  const TNeededIntent needed = intentFor(colorUsage);
  return !intents.empty() && covers(*intents[0], needed);
}

// A CMYK intent in a document that uses RGB is retired, and the answer is niRGB. niNone does not
// prove that an intent exists: a document without colours and without an intent gets it too.
TNeededIntent settleIntentForPDFA(Document& doc, uint32_t colorUsage) {
  if (isCoveredByIntent(doc, colorUsage)) return niNone;
  retireAll(doc, doc.resources->outputIntents);
  return intentFor(colorUsage);
}

}  // namespace Vidudi
