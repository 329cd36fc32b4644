/*
 * Brings ICC profiles into the document as colour spaces, as output intents and as the default RGB
 * and CMYK spaces. A profile from a file is loaded into a local stream and checked before an
 * existing space or intent is changed. Equal profiles are recognised by their bytes, and an output
 * intent can then point to the stream inside a colour space, a link that replaceICCProfile has to
 * cut. The default spaces are settled once: from the caller's callback if there is one, else from
 * a fitting space in the document.
 */
#include "content/color/profiles.h"

#include <memory>
#include <string>
#include <utility>

#include "content/color/spaces.h"
#include "document/state/resources.h"
#include "objects/color/color_space_cie.h"
#include "objects/color/icc_header.h"

namespace Vidudi {
namespace {

using DEDIRO::CStream;

// What differs between the two defaults. The pointer to a member lets setDefaultSpace read and set
// the right field without a case for each.
struct DefaultSpace {
  IPDFColorSpace* ResourceState::*member;
  const char* name;
  int32_t deviceKind;
  int32_t requestType;
};
constexpr DefaultSpace kDefaultRGB = {&ResourceState::defaultRGB, "/DefaultRGB", esDeviceRGB, 1};
constexpr DefaultSpace kDefaultCMYK = {&ResourceState::defaultCMYK, "/DefaultCMYK", esDeviceCMYK, 2};

// PDF/X and PDF/A know profiles up to version 2.
bool isTooNewForStandards(const TICCProfileInfo& info) {
  // The header's byte 8 is the major version: a profile of version 2 passes, one of version 4 is
  // too new.
  constexpr size_t kMajorVersion = 8;
  return info.header[kMajorVersion] > 2;
}

// Into memory, once its header has shown that it is a profile.
int32_t loadProfile(CStream& profile, const char* path) {
  if (!path || !profile.Open(path, "rb")) return kCannotOpenFile;
  TICCProfileInfo info;
  if (const int32_t code = CheckICCProfileHeader(info, profile); code < 0) return code;
  // Checking the header reads from the stream, so loading has to go back to the start.
  profile.SetPos(0);
  if (const int64_t size = profile.LoadFile(); size < 0) return static_cast<int32_t>(size);
  profile.SetMemoryMode(true);
  return 0;
}

// The first space with this very profile; others would change the colours.
CICCBasedColorSpace* findProfile(Context& context, const CStream& profile) {
  for (const auto& space : context.doc.colorSpaces) {
    auto* icc = dynamic_cast<CICCBasedColorSpace*>(space.get());
    // Two empty profiles would count as equal, so callers should come with a filled one;
    // requestICCSpace tests the size first.
    if (icc && std::ranges::equal(icc->profile.Contents(), profile.Contents())) return icc;
  }
  return nullptr;
}

// Any that is for such colours.
IPDFColorSpace* findICCSpace(Context& context, const IPDFColorSpace& device) {
  for (const auto& space : context.doc.colorSpaces) {
    const auto* icc = dynamic_cast<CICCBasedColorSpace*>(space.get());
    // requestICCSpace can leave a space without a profile in the list, and that one must not
    // become a default.
    if (!icc || icc->profile.GetMemSize() == 0) continue;
    // The number alone is not enough: three components need not be RGB.
    if (icc->components == device.GetNumComponents() && icc->GetDeviceType() == device.GetKind()) {
      return space.get();
    }
  }
  return nullptr;
}

// Null when the callback gives no profile. Of equal ones the first is taken.
IPDFColorSpace* requestICCSpace(Context& context, const DefaultSpace& wanted, const void* data,
                                ProfileRequest request) {
  ColorSpaceList& spaces = context.doc.colorSpaces;
  IPDFColorSpace& device = context.doc.resources->DeviceSpace(wanted.deviceKind);
  // Asked before the space is added, when it is still the handle that the space will get. The
  // callback receives it to know which space to fill.
  const int32_t handle = nextHandle(spaces);
  auto& space = createIn<CICCBasedColorSpace>(spaces);
  space.SetResName(wanted.name);
  space.components = device.GetNumComponents();
  space.SetBase(&device);
  request(data, wanted.requestType, handle);
  // The new space is in the list itself, so the search finds at least that one; an earlier space
  // with the same bytes wins.
  if (space.profile.GetMemSize() > 0) return findProfile(context, space.profile);
  // Spaces that the callback has made keep their handles; what it has selected stays alive.
  if (spaces.back().get() == &space) {
    context.doc.resources->deletedColorSpaces.push_back(std::move(spaces.back()));
    spaces.pop_back();
  }
  return nullptr;
}

int32_t setDefaultSpace(Context& context, const DefaultSpace& wanted, const void* data,
                        ProfileRequest request, IPDFColorSpace*& space) {
  ResourceState& resources = *context.doc.resources;
  space = resources.*wanted.member;
  // A default that is set already is kept, and the callback is not asked again.
  if (!space) {
    space = request ? requestICCSpace(context, wanted, data, request)
                    : findICCSpace(context, resources.DeviceSpace(wanted.deviceKind));
  }
  // The caller's `space` is then null as well.
  if (!space) return kNoDefaultSpace;
  space->SetInUse();
  resources.*wanted.member = space;
  return 0;
}

}  // namespace

int32_t createICCBasedColorSpace(Context& context, const char* path) {
  CStream profile;
  if (const int32_t code = loadProfile(profile, path); code < 0) return code;
  Document& doc = context.doc;
  return ImageColorSpaces(doc.colorSpaces, context.names, doc.pdfVersion).CreateICCColorSpaceObj(profile);
}

IPDFColorSpace* colorSpaceOfProfile(Context& context, CStream& profile) {
  Document& doc = context.doc;
  return byHandle(
      doc.colorSpaces,
      ImageColorSpaces(doc.colorSpaces, context.names, doc.pdfVersion).CreateICCColorSpaceObj(profile));
}

int32_t replaceICCProfile(Context& context, int32_t colorSpace, const char* path) {
  auto* space = findColorSpace<CICCBasedColorSpace>(context, colorSpace);
  if (!space) return kInvalidHandle;
  CStream profile;
  if (const int32_t code = loadProfile(profile, path); code < 0) return code;
  TICCProfileInfo info;
  // loadProfile has looked at the header only; this check also supplies the number of components
  // and the version.
  if (const int32_t code = CheckICCProfile(info, profile); code < 0) return code;
  // Colours written in this space have one operand for each component, so the number must not
  // change under them.
  if (info.components != space->components) return kProfileLacksColorSpace;
  if (isTooNewForStandards(info)) return kICCVersionUnsupported;
  for (const auto& intent : context.doc.resources->outputIntents) {  // it keeps its own copy
    // Without this, an intent that shares the stream would change its profile together with the
    // space.
    if (intent->sharedProfile == &space->profile) intent->sharedProfile = nullptr;
  }
  // Emptied only after the checks have passed, so that a refused file leaves the old profile in
  // place. Without it, a shorter profile would keep the tail of the old one.
  space->profile.Truncate(0);
  return profile.WriteTo(space->profile) < 0 ? space->profile.GetError() : 0;
}

int32_t addOutputIntent(Context& context, const char* path) {
  CStream profile;
  if (const int32_t code = loadProfile(profile, path); code < 0) return code;
  // The span refers to the bytes of the local stream, which lives until the call returns.
  return addOutputIntent(context, profile.Contents());
}

int32_t addOutputIntent(Context& context, std::span<const uint8_t> bytes) {
  CStream profile(1);
  profile.SetBuffer(bytes.data(), std::ssize(bytes));
  TICCProfileInfo info;
  if (const int32_t code = CheckICCProfile(info, profile); code < 0) return code;
  const int32_t version = context.doc.pdfVersion;
  // Below this constant a newer profile is accepted.
  if (version >= pvPDFX1a_2001 && isTooNewForStandards(info)) return kICCVersionUnsupported;
  ResourceState& resources = *context.doc.resources;
  // A condition has one name, but many profiles; standards allow one of them.
  for (const auto& known : resources.outputIntents) {
    // Gives 0 and not a handle, as nothing is added. The intent that is there stays, even if its
    // bytes differ.
    if (known->condition.toAnsi() == info.description) return 0;
  }

  auto intent = std::make_unique<CPDFOutputIntent>();
  intent->colorKind = info.colorKind;
  intent->profile.components = static_cast<int32_t>(info.components);
  intent->condition.AssignAnsi(info.description);
  // The zeros are fixed text, not padding: the first intent is "ICC 001", the tenth "ICC 0010".
  intent->conditionIdentifier.AssignAnsi("ICC 00" + std::to_string(resources.outputIntents.size() + 1));
  if (profile.WriteTo(intent->profile) < 0) return intent->profile.GetError();
  const bool isForPDFA = version == pvPDFA_2005 || resources.intentsForPDFA;
  // The intent has its own copy by now; the shared stream is an addition for PDF/A, and null when
  // no space has the same bytes.
  CICCBasedColorSpace* same = isForPDFA ? findProfile(context, intent->profile) : nullptr;
  if (same) intent->sharedProfile = &same->profile;
  return addTo(resources.outputIntents, std::move(intent));
}

int32_t setDefaultRGB(Context& context, const void* data, ProfileRequest request, IPDFColorSpace*& space) {
  return setDefaultSpace(context, kDefaultRGB, data, request, space);
}

int32_t setDefaultCMYK(Context& context, const void* data, ProfileRequest request, IPDFColorSpace*& space) {
  return setDefaultSpace(context, kDefaultCMYK, data, request, space);
}

}  // namespace Vidudi
