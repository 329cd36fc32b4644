/*
 * Builds the text of a colour operator from a packed colour: the components as numbers from 0 to
 * 1, then the operator name. ColorOperator picks the shortest suitable space, and WriteColorOp
 * puts its result on a line of a stream.
 */
#include "objects/color/color_operator.h"

#include <initializer_list>
#include <string_view>

#include "foundation/syntax/format.h"
#include "public/constants.h"

namespace Vidudi {
namespace {

constexpr uint32_t kFull = 0xFF;
constexpr uint32_t kWhite = 0xFFFFFF;

// `shifts` tell where the components stand in the packed colour.
std::string operatorOf(uint32_t color, std::initializer_list<int> shifts, std::string_view name) {
  std::string text;
  for (const int shift : shifts) {
    char number[40];
    // A byte of 0x80 becomes 128 / 255, written as 0.50196.
    const int32_t length = DEDIRO::RealToStr(number, (color >> shift & kFull) / 255.0, 5);
    text.append(number, static_cast<size_t>(length));
    text += ' ';
  }
  return text.append(name);
}

}  // namespace

std::string ColorOperator(uint32_t color, int32_t space, Paint paint) {
  const bool fill = paint == Paint::Fill;
  const auto gray = [fill](uint32_t level) { return operatorOf(level, {0}, fill ? "g" : "G"); };
  // Black and white go on to the gray case, which reads the lowest byte: 0xFFFFFF gives 255 and so
  // "1 g".
  if (space == esDeviceRGB && color != 0 && color != kWhite) {
    return operatorOf(color, {0, 8, 16}, fill ? "rg" : "RG");
  }
  if (space != esDeviceCMYK) return gray(color);
  // No ink at all is white, hence the full gray level.
  if (color == 0) return gray(kFull);
  if ((color & kFull) == kFull) return gray(0);
  return operatorOf(color, {24, 16, 8, 0}, fill ? "k" : "K");
}

void WriteColorOp(DEDIRO::CStream& out, uint32_t color, int32_t space, Paint paint) {
  out.Write(ColorOperator(color, space, paint) + '\n');
}

}  // namespace Vidudi
