#include "import/interactive/look.h"

#include <algorithm>

#include "import/file/keys.h"
#include "import/resources/xobjects.h"

namespace Vidudi {
namespace {

void readBorderStyle(const Import& import, const Dict& style, TBorder& border) {
  static constexpr std::string_view kStyles[] = {"/S", "/B", "/I", "/U", "/D"};
  const auto scale = static_cast<float>(import.scaleX);
  if (style["/W"].Get(border.width)) border.width *= scale;
  indexInto<&TBorder::style, kStyles>(style["/S"], border);
  // A pattern means nothing to the other styles.
  if (border.style != bsDashed) return border.dashPattern.clear();
  if (!style["/D"].Get(border.dashPattern)) return;
  for (float& length : border.dashPattern) length *= scale;
}

}  // namespace

std::optional<Box> readAnnotRect(const Import& import, const Value& value) {
  const std::optional<Box> rect = value.Rect();
  if (!rect) return std::nullopt;
  const auto& [x1, y1, x2, y2] = *rect;
  return Box{x1 * import.scaleX, y1 * import.scaleY, x2 * import.scaleX, y2 * import.scaleY};
}

std::vector<float> readPoints(const Import& import, const Value& value) {
  std::vector<float> points = value.Numbers<float>();
  for (size_t i = 0; i < points.size(); ++i)
    points[i] *= static_cast<float>(i % 2 ? import.scaleY : import.scaleX);
  return points;
}

TBorder readBorder(const Import& import, const Dict& annotation) {
  TBorder border;
  const Array radiiWidthDashes = annotation["/Border"].AsArray();
  radiiWidthDashes[2].Get(border.width);
  radiiWidthDashes[3].Get(border.dashPattern);
  if (const Dict style = annotation["/BS"].AsDict()) readBorderStyle(import, style, border);
  return border;
}

int32_t readHighlightMode(const Value& value) {
  static constexpr std::string_view kModes[] = {"/N", "/I", "/O", "/P", "/T"};
  return std::max<int32_t>(value.NameIndex(kModes), hmNone);
}

CPDFPage* readAppearance(Import& import, const Value& stream) {
  return stream.ObjectNumber() != 0 ? readFormXObject(import, stream) : nullptr;
}

CPDFPage* readAppearance(Import& import, const Dict& annotation, std::string_view key) {
  const Value entry = annotation["/AP"][key];
  const Dict states = entry.AsDict();
  return readAppearance(import, states.IsStream() ? entry : states[annotation["/AS"].NameToken()]);
}

}  // namespace Vidudi
