/*
 * Adds colour spaces to the document's list and finds those already there, so that equal ones are
 * shared. An ICC profile is checked first, then compared with the known ones, and copied into a
 * new space only if none matches. Handles are positions in the list, so they hold only as long as
 * its order stays the same.
 */
#include "objects/image/image_color_spaces.h"

#include <algorithm>

#include "objects/color/icc_header.h"

namespace Vidudi {

using namespace DEDIRO;

namespace {

constexpr int32_t kFirstStandard = 10;  // PDF/X and PDF/A; they know profiles up to version 2
constexpr CBaseCIEColorSpace::Triple kD50 = {0.9642f, 1, 0.82491f};
constexpr CLabColorSpace::Range kBytes = {-128, 127, -128, 127};

}  // namespace

int32_t ImageColorSpaces::add(std::unique_ptr<IPDFColorSpace> space) {
  space->CreateResName("CS", names_);
  list_.push_back(std::move(space));
  return static_cast<int32_t>(list_.size() - 1);
}

int32_t ImageColorSpaces::CreateICCColorSpaceObj(CStream& profile) {
  TICCProfileInfo info;
  if (const int32_t code = CheckICCProfile(info, profile); code < 0) return code;
  if (info.components != 1 && info.components != 3 && info.components != 4) return kWrongColorCount;
  // Byte 8 of an ICC header is the major version.
  const uint8_t majorVersion = info.header[8];
  if (pdfVersion_ >= kFirstStandard && majorVersion > 2) return kICCVersionUnsupported;

  const auto bytes = profile.Contents();
  const auto isSame = [&](const std::unique_ptr<IPDFColorSpace>& space) {
    const auto* known = dynamic_cast<const CICCBasedColorSpace*>(space.get());
    // The component count is compared first, which spares comparing the bytes of most unlike
    // profiles.
    return known && known->components == info.components &&
           std::ranges::equal(known->profile.Contents(), bytes);
  };
  const auto same = std::ranges::find_if(list_, isSame);
  if (same != list_.end()) return static_cast<int32_t>(same - list_.begin());
  auto space = std::make_unique<CICCBasedColorSpace>();
  space->components = info.components;
  if (info.colorKind == esLab) {
    // This may append the Lab space to the list, so the handle of the new space is taken
    // afterwards, in add.
    space->SetBase(&FindLabColorSpace(kD50, kBytes));
    space->range = {0, 100, kBytes[0], kBytes[1], kBytes[2], kBytes[3]};
  }
  if (space->profile.Write(bytes.data(), std::ssize(bytes)) < 0) return space->profile.GetError();
  return add(std::move(space));
}

CLabColorSpace& ImageColorSpaces::FindLabColorSpace(const CBaseCIEColorSpace::Triple& whitePoint,
                                                    const CLabColorSpace::Range& range) {
  for (const auto& space : list_) {
    auto* lab = dynamic_cast<CLabColorSpace*>(space.get());
    if (lab && lab->IsEqual(whitePoint, range)) return *lab;
  }
  auto lab = std::make_unique<CLabColorSpace>();
  // The reference outlives the move: the list takes over the pointer, and the object stays where
  // it is.
  CLabColorSpace& result = *lab;
  lab->SetPoints(whitePoint);
  lab->range = range;
  add(std::move(lab));
  return result;
}

}  // namespace Vidudi
