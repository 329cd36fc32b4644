/*
 * Holds what colour spaces have in common: the chain from a space to its base, questions about
 * kind and components that are answered along this chain, and the conversion of colours for the
 * device spaces. A space that cannot convert by itself hands its values to the one that through()
 * names, until a device space produces the bytes. The comparisons of kinds rely on the order of
 * the constants: device spaces first, then the CIE-based ones up to esICCBased, then the others.
 */
#include "objects/color/color_space.h"

#include <algorithm>
#include <string_view>

#include "foundation/immortal.h"
#include "objects/core/standard_names.h"

namespace Vidudi {

using namespace DEDIRO;

namespace {

constexpr int32_t kMaxLevel = 8;

// Rounds to the nearest byte and clips: 0.5 gives 128. Negative values and NaN fail both
// comparisons and give 0.
uint8_t toByte(float value) {
  const float scaled = value * 255.0f + 0.5f;
  return scaled >= 255 ? 255 : scaled > 0 ? static_cast<uint8_t>(scaled) : 0;
}

// Red stands in the lowest byte: 0x0000FF is written as 255, 0, 0.
size_t writeRGB(uint32_t rgb, uint8_t* out) {
  for (int i = 0; i < 3; ++i) out[i] = static_cast<uint8_t>(rgb >> 8 * i);
  return 3;
}

// The other way round than RGB: cyan stands in the highest byte, black in the lowest.
size_t writeCMYK(uint32_t cmyk, uint8_t* out) {
  for (int i = 0; i < 4; ++i) out[i] = static_cast<uint8_t>(cmyk >> (24 - 8 * i));
  return 4;
}

}  // namespace

IPDFColorSpace::IPDFColorSpace(int32_t kind)
    : CBaseResource(ResourceKind::ColorSpace), kind_(kind), level_(kind < esICCBased ? 0 : 1) {}

// Levels fall from each space to its base, so that no chain is endless. A space on which others are built
// therefore keeps its level.
int32_t IPDFColorSpace::SetBase(IPDFColorSpace* base) {
  const int32_t level = base ? base->level_ + 1 : 1;
  // If A has level 1 and B is built on it, B gets level 2. Putting A on B would need level 3,
  // which is refused because A is already a base.
  if (base == this || level > kMaxLevel || (isBase_ && level > level_)) return kInvalidColorSpace;
  if (!isBase_) level_ = level;
  if (base) base->isBase_ = true;
  base_ = base;
  return 0;
}

// An ICCBased space uses its alternate only when the number of components agrees: with 4
// components and an RGB alternate, device CMYK is taken. Other spaces without a base fall back to
// gray.
const IPDFColorSpace& IPDFColorSpace::through() const {
  if (kind_ != esICCBased) return base_ ? *base_ : DeviceSpaceFor(1);
  const size_t components = GetNumComponents();
  return base_ && base_->GetNumComponents() == components ? *base_ : DeviceSpaceFor(components);
}

// A Pattern without a base reports its own kind.
int32_t IPDFColorSpace::GetValueType() const {
  if (kind_ == esIndexed) return through().kind_;
  return kind_ == esPattern && base_ ? base_->GetValueType() : kind_;
}

int32_t IPDFColorSpace::GetDeviceType() const {
  return kind_ < esICCBased || kind_ == esPattern ? kind_ : through().GetDeviceType();
}

size_t IPDFColorSpace::GetDeviceComponents() const {
  return kind_ < esICCBased || kind_ == esPattern ? GetNumComponents() : through().GetDeviceComponents();
}

// Four components are taken for inks, which darken as they grow. Kinds above esICCBased count as
// inks too, except Indexed, which follows its base.
bool IPDFColorSpace::IsAdditive() const {
  if (kind_ == esIndexed) return through().IsAdditive();
  return kind_ <= esICCBased && GetNumComponents() != 4;
}

bool IPDFColorSpace::IsDeviceBased() const {
  return IsDevice() || (kind_ == esIndexed && through().IsDeviceBased());
}

// Rounds to bytes first, which suits spaces whose floats run from 0 to 1; those with other ranges
// or a need for precision override it.
size_t IPDFColorSpace::ConvertF(const float* in, ColorTarget to, uint8_t* out) const {
  uint8_t bytes[kMaxColorants] = {};
  std::transform(in, in + GetNumComponents(), bytes, toByte);
  return Convert(bytes, to, out);
}

void IPDFColorSpace::WriteRef(CStream& out) const {
  const auto kind = static_cast<size_t>(kind_);
  if (kind < std::size(kNamedSpaces) && !kNamedSpaces[kind].empty()) {
    out.Write(kNamedSpaces[kind]);
  } else {
    // The space in front parts the reference from a key or name before it. The number must have
    // been assigned by then.
    out.Printf(" %u 0 R", GetNumber());
  }
}

void IPDFColorSpace::VisitSpace(const PartVisitor& visit, IPDFColorSpace* space) {
  // Device spaces are referred to by name and need no object.
  if (!space || space->IsDevice()) return;
  space->SetInUse();
  visit(space);
}

// Device spaces --------------------------------------------------------------------------------------------

int32_t CDeviceColorSpace::WriteObject(ObjectWriter& writer) {
  writer.BeginObjRaw(GetNumber());
  WriteRef(writer.Out());
  return writer.EndObjRaw();
}

size_t CGrayColorSpace::Convert(const uint8_t* in, ColorTarget to, uint8_t* out) const {
  const uint8_t gray = in[0];
  // Gray becomes black ink alone: 55 gives 0, 0, 0, 200.
  if (to == ColorTarget::CMYK) return writeCMYK(255u - gray, out);
  if (to == ColorTarget::RGB) return writeRGB(PackRGB(gray, gray, gray), out);
  out[0] = gray;
  return 1;
}

size_t CRGBColorSpace::Convert(const uint8_t* in, ColorTarget to, uint8_t* out) const {
  const uint32_t rgb = PackRGB(in[0], in[1], in[2]);
  if (to == ColorTarget::CMYK) return writeCMYK(ConvertColor(esDeviceRGB, esDeviceCMYK, rgb), out);
  if (to != ColorTarget::Gray) return writeRGB(rgb, out);
  out[0] = GrayOfRGB(in[0], in[1], in[2]);
  return 1;
}

size_t CCMYKColorSpace::Convert(const uint8_t* in, ColorTarget to, uint8_t* out) const {
  if (to == ColorTarget::RGB) {
    return writeRGB(CMYKToRGB(in[0] / 255.0, in[1] / 255.0, in[2] / 255.0, in[3] / 255.0), out);
  }
  if (to != ColorTarget::Gray) return writeCMYK(PackCMYK(in[0], in[1], in[2], in[3]), out);
  // The colour weights add up to 100 and black counts in full, so all inks at 255 give 510. The
  // limit keeps this from wrapping round; the result is then 0.
  const int ink = (30 * in[0] + 59 * in[1] + 11 * in[2] + 100 * in[3]) / 100;
  out[0] = static_cast<uint8_t>(255 - std::min(ink, 255));
  return 1;
}

size_t CCMYKColorSpace::ConvertF(const float* in, ColorTarget to, uint8_t* out) const {
  // Toward RGB the floats are used as they are, without the rounding to bytes.
  if (to != ColorTarget::RGB) return IPDFColorSpace::ConvertF(in, to, out);
  return writeRGB(CMYKToRGB(in[0], in[1], in[2], in[3]), out);
}

const IPDFColorSpace& DeviceSpaceFor(size_t components) {
  static const DEDIRO::Immortal<CGrayColorSpace> gray;
  static const DEDIRO::Immortal<CRGBColorSpace> rgb;
  static const DEDIRO::Immortal<CCMYKColorSpace> cmyk;
  // Two components are treated as gray too, of which the conversion reads the first.
  if (components < 3) return *gray;
  return components == 3 ? static_cast<const IPDFColorSpace&>(*rgb) : *cmyk;
}

}  // namespace Vidudi
