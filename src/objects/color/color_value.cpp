#include "objects/color/color_value.h"

#include "objects/color/color_space.h"

namespace Vidudi {
namespace {

struct Operators {
  const char *rgb, *cmyk, *gray, *plain, *special;
};
constexpr Operators kFill = {"rg\n", "k\n", "g\n", "sc\n", "scn\n"};
constexpr Operators kStroke = {"RG\n", "K\n", "G\n", "SC\n", "SCN\n"};

void writeComponents(const TColorValue& color, uint32_t count, const char* name, DEDIRO::CStream& out) {
  for (uint32_t i = 0; i < count; ++i) out.Printf("%f ", color.components[i] / 255.0);
  out.Write(name);
}

void writeColor(const TColorValue& color, const Operators& names, DEDIRO::CStream& out, bool noGrayShortcut) {
  using namespace DEDIRO;
  const auto& c = color.components;
  switch (color.kind) {
    case esDeviceRGB:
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
      out.Printf("%d %d %d %s", static_cast<int8_t>(c[0]), static_cast<int8_t>(c[1]),
                 static_cast<int8_t>(c[2]), names.plain);
      return;
    case esICCBased:
    case esDeviceN:
    case esNChannel:
      return writeComponents(color, color.count, names.special, out);
    case esIndexed:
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
  const bool isInk = kind == esDeviceCMYK || (kind >= esSeparation && kind <= esNChannel);
  color.kind = kind;
  color.space = space.IsDevice() ? nullptr : &space;
  color.count = static_cast<uint32_t>(space.GetNumComponents());
  std::fill_n(color.components.begin(), color.count, isInk ? 255 : 0);
}

std::vector<float> UnpackColor(const IPDFColorSpace& space, uint32_t color) {
  const auto byte = [color](size_t index) { return static_cast<uint8_t>(color >> (8 * index)); };
  const auto signedByte = [&](size_t index) { return static_cast<float>(static_cast<int8_t>(byte(index))); };
  if (space.GetKind() == DEDIRO::esLab) return {signedByte(0), signedByte(1), signedByte(2)};
  if (space.GetKind() == DEDIRO::esIndexed) return {static_cast<float>(byte(0))};
  std::vector<float> values(space.GetNumComponents());
  const bool startsLow = values.size() == 1 || values.size() == 3;
  for (size_t i = 0; i < std::min<size_t>(values.size(), 4); ++i) {
    values[i] = static_cast<float>(byte(startsLow ? i : 3 - i)) / 255;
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
