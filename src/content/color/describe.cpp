/*
 * Turns colour spaces into the flat records that callers read, and colour components into packed
 * device colours. FillColorSpaceRecord first sets what it can ask of any space, then finds the
 * dynamic type and adds the details of that one kind. The records own nothing: their pointers lead
 * into the space, its streams and its names, so a record must not outlive them or a change of
 * their content. convertColorAt takes a bare address, makes sure that a space lives there, and
 * leaves the conversion to ConvColor.
 */
#include "content/color/describe.h"

#include <algorithm>
#include <array>
#include <iterator>

#include "objects/color/color_space_cie.h"

namespace Vidudi {
namespace {

using DEDIRO::CStream;

// Gives the address of the stream's own bytes, not a copy; the size is narrowed to the 32 bits of
// the record.
void describeBytes(const CStream& stream, const uint8_t*& bytes, uint32_t& size) {
  bytes = stream.Contents().data();
  size = static_cast<uint32_t>(stream.Contents().size());
}

void describeCIE(const CBaseCIEColorSpace& space, TPDFColorSpaceObj& record) {
  // The black point is optional. Without one the field keeps the null that the record began with.
  if (space.GetBlackPoint()) record.BlackPoint = space.GetBlackPoint()->data();
  record.WhitePoint = space.GetWhitePoint().data();
  record.Gamma = space.GetGamma();
  record.Range = space.GetRange();
  record.Matrix = space.GetMatrix();
}

void describeICC(const CICCBasedColorSpace& space, TPDFColorSpaceObj& record) {
  describeBytes(space.profile, record.Buffer, record.BufferSize);
  // A range has a lower and an upper bound for each component, so a space of 3 components needs 6
  // numbers. A shorter array is left out, because its length is not passed on and a reader would
  // run past its end.
  if (space.range.size() >= 2 * space.GetNumComponents()) record.Range = space.range.data();
  // The cast gives null for missing metadata as well as for an object that is no stream; both
  // leave the two fields empty.
  if (const auto* metadata = dynamic_cast<const CStream*>(space.metadata)) {
    describeBytes(*metadata, record.Metadata, record.MetadataSize);
  }
}

// As many as there is room for.
uint32_t copyNames(std::span<const TPDFName> names, std::span<const char*> to) {
  // The smaller number is also what is returned, so that the count in a record agrees with the
  // entries filled, even when names were dropped.
  const size_t count = std::min(names.size(), to.size());
  std::ranges::transform(names.first(count), to.begin(), plainName);
  return static_cast<uint32_t>(count);
}

}  // namespace

// "/Cyan" gives "Cyan" by starting one character later. An empty name has no "/" to skip, and a
// step of one would go past its terminator.
const char* plainName(const TPDFName& name) { return name.text().c_str() + (name.empty() ? 0 : 1); }

TPDFColorSpaceObj FillColorSpaceRecord(IPDFColorSpace& space) {
  // Zeroed, since a branch below sets only the fields of its own kind; the rest must read as null
  // or 0.
  TPDFColorSpaceObj record{};
  record.Type = space.GetKind();
  record.Alternate = space.GetDeviceType();
  record.IAlternate = space.GetBase();
  record.NumInComponents = static_cast<uint32_t>(space.GetNumComponents());
  record.NumOutComponents = static_cast<uint32_t>(space.GetDeviceComponents());
  record.IColorSpaceObj = &space;
  if (const auto* cie = dynamic_cast<CBaseCIEColorSpace*>(&space)) {
    describeCIE(*cie, record);
  } else if (const auto* icc = dynamic_cast<CICCBasedColorSpace*>(&space)) {
    describeICC(*icc, record);
  } else if (const auto* indexed = dynamic_cast<CIndexedColorSpace*>(&space)) {
    describeBytes(indexed->lookup, record.Buffer, record.BufferSize);
    // `hival` is the highest index, not the number of colours: 255 means 256 entries.
    record.NumColors = static_cast<uint32_t>(indexed->hival) + 1;
  } else if (const auto* separation = dynamic_cast<CSeparationColorSpace*>(&space)) {
    // The single name is passed as a span of length 1, so that it takes the same way as the names
    // of a DeviceN space.
    record.ColorantsCount = copyNames({&separation->colorant, 1}, record.Colorants);
    record.IFunction = separation->tintTransform;
  } else if (auto* deviceN = dynamic_cast<CDeviceNColorSpace*>(&space)) {
    record.ColorantsCount = copyNames(deviceN->colorants, record.Colorants);
    record.IFunction = deviceN->tintTransform;
    record.IAttributes = deviceN->GetAttributes();
  }
  return record;
}

TDeviceNAttributes FillDeviceNAttributes(const CDeviceNOptions& attributes) {
  TDeviceNAttributes record{};
  if (attributes.process) {
    record.IProcessColorSpace = attributes.process->space;
    record.ProcessColorantsCount = copyNames(attributes.process->components, record.ProcessColorants);
  }
  const size_t count = std::min(attributes.colorants.size(), std::size(record.Separations));
  for (size_t i = 0; i < count; ++i) record.Separations[i] = attributes.colorants[i].space;
  record.SeparationsCount = static_cast<uint32_t>(count);
  return record;
}

uint32_t ConvColor(std::span<const double> components, const IPDFColorSpace* space, int32_t destination) {
  // `in` below has room for kMaxColorants values, and more would be written behind its end. The 0
  // is also what a gray level of 0 gives, so the value alone does not tell a refusal.
  if (components.size() > kMaxColorants) return 0;
  if (!space) return DEDIRO::PackColor(components, destination);
  // Zeroed, so that a space that reads more components than were given finds 0 in the others.
  std::array<float, kMaxColorants> in{};
  std::ranges::transform(components, in.begin(), [](double value) { return static_cast<float>(value); });
  uint8_t out[4] = {};
  switch (destination) {
    case esDeviceRGB:
      space->ToRGBF(in.data(), out);
      return DEDIRO::PackRGB(out[0], out[1], out[2]);
    case esDeviceCMYK:
      space->ToCMYKF(in.data(), out);
      return DEDIRO::PackCMYK(out[0], out[1], out[2], out[3]);
    case esDeviceGray:
      space->ToGrayF(in.data(), out);
      return out[0];
    default:
      return 0;
  }
}

uint32_t convertColorAt(const double* components, uint32_t count, const void* space, int32_t destination) {
  const IPDFColorSpace* live = DEDIRO::Alive<IPDFColorSpace>::Find(space);
  // A null `space` is valid and goes on to the packing by number of components. An address that is
  // not found must stop here, or it would pass for no space at all.
  if (!components || (space && !live)) return 0;
  return ConvColor({components, count}, live, destination);
}

}  // namespace Vidudi
