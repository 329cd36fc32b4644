/*
 * Writes the CIE-based colour spaces and converts their colours for display. CalGray and Lab go
 * through the converter made from the white and black points to RGB, and a device space then makes
 * the wanted target of it. CalRGB values are handled as device RGB, and ICCBased ones by the
 * alternate or a device space; the profile is written to the file but not evaluated here.
 */
#include "objects/color/color_space_cie.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "objects/core/key_writer.h"

namespace Vidudi {

using namespace DEDIRO;

// Of a Lab space that names none. It is written all the same, as Ghostscript shows no colour without it.
constexpr float kStandardRange[] = {-100, 100, -100, 100};

// The converter is rebuilt with the points so that the two agree. A missing black point counts as
// zero in it, but stays unset and is not written.
void CBaseCIEColorSpace::SetPoints(const Triple& whitePoint, const std::optional<Triple>& blackPoint) {
  whitePoint_ = whitePoint;
  blackPoint_ = blackPoint;
  cie_ = CCIEConverter(whitePoint, blackPoint.value_or(Triple{}));
}

int32_t CBaseCIEColorSpace::WriteObject(ObjectWriter& writer) {
  const int32_t kind = GetKind();
  writer.BeginObjRaw(GetNumber());
  writer.Out().Write(kind == esCalGray ? "[/CalGray" : kind == esCalRGB ? "[/CalRGB" : "[/Lab");
  {
    SubDict keys = KeyWriter(writer).Dict("");
    keys.Reals("/WhitePoint", whitePoint_);
    if (blackPoint_) keys.Reals("/BlackPoint", *blackPoint_);
    if (const float* gamma = GetGamma()) {
      if (kind == esCalGray) {
        // CalGray has a single number here, CalRGB an array of three.
        keys.Real("/Gamma", *gamma);
      } else {
        keys.Reals("/Gamma", std::span(gamma, 3));
      }
    }
    if (const float* matrix = GetMatrix()) keys.Reals("/Matrix", std::span(matrix, 9));
    if (kind == esLab) keys.Reals("/Range", std::span(GetRange() ? GetRange() : kStandardRange, 4));
  }
  writer.Out().Write("]");
  return writer.EndObjRaw();
}

CCalGrayColorSpace::CCalGrayColorSpace() : CBaseCIEColorSpace(esCalGray) {
  // Fills the table for a linear curve; the reset then leaves the gamma as not given while the
  // table stays usable.
  SetGamma(1);
  gamma_.reset();
}

void CCalGrayColorSpace::SetGamma(float gamma) {
  gamma_ = gamma;
  // The powers are worked out once, so that converting a colour is a lookup. With gamma 2, byte
  // 128 gives about 0.252.
  for (size_t i = 0; i < light_.size(); ++i) light_[i] = std::pow(static_cast<float>(i) / 255.0f, gamma);
}

size_t CCalGrayColorSpace::Convert(const uint8_t* in, ColorTarget to, uint8_t* out) const {
  const float light = light_[in[0]];
  const uint32_t rgb = cie().RelativeToRGB(light, light, light);
  const uint8_t bytes[3] = {static_cast<uint8_t>(rgb), static_cast<uint8_t>(rgb >> 8),
                            static_cast<uint8_t>(rgb >> 16)};
  if (to == ColorTarget::RGB) {
    std::copy(bytes, bytes + 3, out);
    return 3;
  }
  // The light is the same in all three channels, and green stands for the gray level. For
  // ColorTarget::Device this gives one byte.
  return DeviceSpaceFor(1).Convert(&bytes[1], to, out);
}

size_t CCalRGBColorSpace::Convert(const uint8_t* in, ColorTarget to, uint8_t* out) const {
  return DeviceSpaceFor(3).Convert(in, to, out);
}

// The comparison is exact, and a space with a black point does not match.
bool CLabColorSpace::IsEqual(const Triple& whitePoint, const Range& wanted) const {
  return !GetBlackPoint() && GetWhitePoint() == whitePoint && limits() == wanted;
}

size_t CLabColorSpace::Convert(const uint8_t* in, ColorTarget to, uint8_t* out) const {
  // Undoes the byte form: 255 is L* 100, and 128 is 0 for a* and b*.
  const float lab[3] = {static_cast<float>(in[0]) / 2.55f, static_cast<float>(in[1] - 128),
                        static_cast<float>(in[2] - 128)};
  return ConvertF(lab, to, out);
}

size_t CLabColorSpace::ConvertF(const float* in, ColorTarget to, uint8_t* out) const {
  const Range limit = limits();
  // Only a* and b* are limited to the range; L* goes in as it is.
  const uint32_t rgb = cie().LabToRGB(in[0], std::max(limit[0], std::min(in[1], limit[1])),
                                      std::max(limit[2], std::min(in[2], limit[3])));
  const uint8_t bytes[3] = {static_cast<uint8_t>(rgb), static_cast<uint8_t>(rgb >> 8),
                            static_cast<uint8_t>(rgb >> 16)};
  return DeviceSpaceFor(3).Convert(bytes, to, out);
}

// ICCBased -------------------------------------------------------------------------------------------------

size_t CICCBasedColorSpace::Convert(const uint8_t* in, ColorTarget to, uint8_t* out) const {
  return through().Convert(in, to, out);
}

// Passing the floats on matters: an alternate such as Lab takes plain values, which rounding to
// bytes as 0 to 1 would destroy.
size_t CICCBasedColorSpace::ConvertF(const float* in, ColorTarget to, uint8_t* out) const {
  return through().ConvertF(in, to, out);
}

// Readers know the device spaces by the number of components; one that does not fit would mislead them.
IPDFColorSpace* CICCBasedColorSpace::writtenAlternate() const {
  // through() yields the base only when its components fit, so the equality also proves that there
  // is one.
  return GetBase() == &through() && !GetBase()->IsDeviceBased() ? GetBase() : nullptr;
}

int32_t CICCBasedColorSpace::WriteObject(ObjectWriter& writer) {
  writer.BeginObjRaw(GetNumber());
  // The array and the end of the object are written in one go; the profile stream is an object
  // with its own number.
  writer.Out().Printf("[/ICCBased %u 0 R]\nendobj\n", profile.GetNumber());
  return writer.Out().GetError();
}

int32_t CICCBasedColorSpace::Profile::WriteObject(ObjectWriter& writer) {
  ObjectDict keys(writer, GetNumber());
  keys.Int("/N", static_cast<int64_t>(space_.components));
  keys.Ref("/Alternate", space_.writtenAlternate());  // not in the file when only an intent uses the profile
  // A range needs a pair for each component, so 6 numbers for 3 components; other lengths are left
  // out.
  if (space_.range.size() == 2 * space_.components) keys.Reals("/Range", space_.range);
  keys.Ref("/Metadata", space_.metadata);
  return keys.EndWithStream(*this);
}

void CICCBasedColorSpace::VisitParts(const PartVisitor& visit) {
  visit(&profile);
  visit(metadata);
  // Asks the same question as the writing of "/Alternate", so that a space is marked as used
  // exactly when the profile refers to it.
  VisitSpace(visit, writtenAlternate());
}

}  // namespace Vidudi
