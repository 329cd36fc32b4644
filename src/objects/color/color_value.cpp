/*
 * Keeps colours as bytes and turns them into packed numbers, operands and content stream
 * operators. The kind of the space decides how a byte is read: as a fraction of 255, as a signed
 * Lab value or as an index. Filling and stroking share one writer and differ only in the table of
 * operator names. InitColorConverter sets kind, space and count, on which packing and writing then
 * rely.
 */
#include "objects/color/color_value.h"

#include "objects/color/color_space.h"
#include "objects/color/sample_ranges.h"

namespace Vidudi {
namespace {

struct Operators {
  const char *rgb, *cmyk, *gray, *plain, *special;
};
constexpr Operators kFill = {"rg\n", "k\n", "g\n", "sc\n", "scn\n"};
constexpr Operators kStroke = {"RG\n", "K\n", "G\n", "SC\n", "SCN\n"};

void writeComponents(const TColorValue& color, uint32_t count, const char* name, DEDIRO::CStream& out) {
  // A byte of 51 is written as 0.2, and 255 as 1.
  for (uint32_t i = 0; i < count; ++i) out.Printf("%f ", color.components[i] / 255.0);
  out.Write(name);
}

// The components are plain L*, a* and b* then, as signed bytes.
bool isLab(const TColorValue& color) {
  return color.kind == esLab || (color.kind == esICCBased && color.space && holdsLab(*color.space));
}

void writeLab(const TColorValue& color, const char* name, DEDIRO::CStream& out) {
  const auto& c = color.components;
  // The cast restores the sign: a byte of 246 is written as -10.
  out.Printf("%d %d %d %s", static_cast<int8_t>(c[0]), static_cast<int8_t>(c[1]), static_cast<int8_t>(c[2]),
             name);
}

// Of a component in the packed colour, in bits.
uint32_t shiftOf(const TColorValue& color, uint32_t component) {
  // RGB 255, 128, 0 packs to 0x0080FF, while the first of four components lands in bits 24 to 31.
  // Two inks of DeviceN take the shifts 24 and 16. The component must be below 4, or the
  // subtraction wraps; packedComponents sees to that.
  const bool startsHigh = color.count == 4 || color.kind == esDeviceN || color.kind == esNChannel;
  return 8 * (startsHigh ? 3 - component : component);
}
uint32_t packedComponents(const TColorValue& color) { return std::min(color.count, 4u); }

void writeColor(const TColorValue& color, const Operators& names, DEDIRO::CStream& out, bool noGrayShortcut) {
  using namespace DEDIRO;
  const auto& c = color.components;
  switch (color.kind) {
    case esDeviceRGB:
      // The three are equal here, so the first one alone is enough. A middle gray such as 128,
      // 128, 128 still gets the RGB operator.
      if (!noGrayShortcut && c[0] == c[1] && c[1] == c[2] && (c[0] == 0 || c[0] == 255)) {
        return writeComponents(color, 1, names.gray, out);
      }
      return writeComponents(color, 3, names.rgb, out);
    case esDeviceCMYK:
      return writeComponents(color, 4, names.cmyk, out);
    case esDeviceGray:
      return writeComponents(color, 1, names.gray, out);
    case esCalGray:
      return writeComponents(color, 1, names.plain, out);
    case esCalRGB:
      return writeComponents(color, 3, names.plain, out);
    case esLab:
      return writeLab(color, names.plain, out);
    case esICCBased:
      if (isLab(color)) return writeLab(color, names.special, out);
      return writeComponents(color, color.count, names.special, out);
    case esDeviceN:
    case esNChannel:
      return writeComponents(color, color.count, names.special, out);
    case esIndexed:
      // An index is written as it is, not divided by 255.
      out.Printf("%d %s", c[0], names.plain);
      return;
    case esSeparation:
      return writeComponents(color, 1, names.special, out);
    default:  // a pattern is selected by its name
      return;
  }
}

}  // namespace

void InitColorConverter(TColorValue& color, IPDFColorSpace& space) {
  using namespace DEDIRO;
  const int32_t kind = space.GetKind();
  // The range test depends on the ink kinds standing next to each other in the enumeration, from
  // esSeparation to esNChannel.
  const bool isInk = kind == esDeviceCMYK || (kind >= esSeparation && kind <= esNChannel);
  color.kind = kind;
  color.space = space.IsDevice() ? nullptr : &space;
  color.count = static_cast<uint32_t>(space.GetNumComponents());
  // The space may have at most 32 components, the size of the array. Entries behind count keep
  // their old values, which comparison ignores.
  std::fill_n(color.components.begin(), color.count, isInk ? 255 : 0);
}

uint32_t packColor(const TColorValue& color) {
  uint32_t packed = 0;
  for (uint32_t i = 0; i < packedComponents(color); ++i) {
    packed |= static_cast<uint32_t>(color.components[i]) << shiftOf(color, i);
  }
  return packed;
}

void setPackedColor(TColorValue& color, uint32_t packed) {
  const bool isNumber = color.count == 1 && shiftOf(color, 0) == 0;
  // A single value in the lowest byte is limited, not cut off: 300 becomes 255, where the cast
  // alone would leave 44.
  if (isNumber) packed = std::min(packed, 255u);
  // Components after the fourth are left as they were.
  for (uint32_t i = 0; i < packedComponents(color); ++i) {
    color.components[i] = static_cast<uint8_t>(packed >> shiftOf(color, i));
  }
}

std::vector<float> UnpackColor(const IPDFColorSpace& space, uint32_t packed) {
  // Its components start as zeros, so those that have no room in the packed number come out as 0.
  TColorValue color;
  color.kind = space.GetKind();
  color.count = static_cast<uint32_t>(space.GetNumComponents());
  setPackedColor(color, packed);
  std::vector<float> values;
  for (uint32_t i = 0; i < color.count; ++i) {
    const uint8_t byte = color.components[i];
    // The same byte 246 gives -10 in a Lab space, 246 as an index and about 0.96 elsewhere.
    values.push_back(holdsLab(space)                   ? static_cast<float>(static_cast<int8_t>(byte))
                     : color.kind == DEDIRO::esIndexed ? static_cast<float>(byte)
                                                       : static_cast<float>(byte) / 255);
  }
  return values;
}

void WriteFillColor(const TColorValue& color, DEDIRO::CStream& out, bool noGrayShortcut) {
  writeColor(color, kFill, out, noGrayShortcut);
}

void WriteStrokeColor(const TColorValue& color, DEDIRO::CStream& out, bool noGrayShortcut) {
  writeColor(color, kStroke, out, noGrayShortcut);
}

}  // namespace Vidudi
