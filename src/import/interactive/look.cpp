/*
 * Reads the place, border, highlight mode and appearance of an annotation from its dictionary.
 * Rectangles and points are multiplied by the importer's horizontal and vertical scale. readBorder
 * begins with /Border and then lets readBorderStyle overwrite it from /BS. The readAppearance that
 * takes a key chooses the right stream and leaves it to the other one, which reads it as a form
 * with the importer's current page resources.
 */
#include "import/interactive/look.h"

#include "import/file/keys.h"
#include "import/resources/xobjects.h"
#include "objects/core/standard_names.h"

namespace Vidudi {
namespace {

void readBorderStyle(const Import& importer, const Dict& style, TBorder& border) {
  // A width or dash length has no direction, so one factor serves for all of them.
  const auto scale = static_cast<float>(importer.scaleX);
  // /BS replaces the style as a whole: without a known /S the border is solid, whatever /Border
  // led to.
  border.style = bsSolid;
  if (style["/W"].Get(border.width)) border.width *= scale;
  indexInto<&TBorder::style, kBorderStyles>(style["/S"], border);
  // A pattern means nothing to the other styles.
  if (border.style != bsDashed) return border.dashPattern.clear();
  // A dashed style without /D keeps the pattern that was there before.
  if (!style["/D"].Get(border.dashPattern)) return;
  for (float& length : border.dashPattern) length *= scale;
}

}  // namespace

std::optional<Box> readAnnotRect(const Import& importer, const Value& value) {
  const std::optional<Box> rect = value.Rect();
  if (!rect) return std::nullopt;
  const auto& [x1, y1, x2, y2] = *rect;
  return Box{x1 * importer.scaleX, y1 * importer.scaleY, x2 * importer.scaleX, y2 * importer.scaleY};
}

std::vector<float> readPoints(const Import& importer, const Value& value) {
  std::vector<float> points = value.Numbers<float>();
  // Even places are x and odd ones y. With scales 2 and 3, [10 20 30 40] becomes [20 60 60 120].
  for (size_t i = 0; i < points.size(); ++i)
    points[i] *= static_cast<float>(i % 2 ? importer.scaleY : importer.scaleX);
  return points;
}

TBorder readBorder(const Import& importer, const Dict& annotation) {
  TBorder border;
  // Tells a border that the file states from one that has only the default values.
  border.isStated = annotation.Has("/BS") || annotation.Has("/Border");
  // The first two entries are the corner radii, which are not used.
  const Array radiiWidthDashes = annotation["/Border"].AsArray();
  radiiWidthDashes[2].Get(border.width);
  border.SetDashPattern(radiiWidthDashes[3].Numbers<float>());
  if (const Dict style = annotation["/BS"].AsDict()) readBorderStyle(importer, style, border);
  return border;
}

int32_t readHighlightMode(const Value& value) {
  const int32_t mode = value.NameIndex(kHighlightModes);
  return mode < 0 ? hmInvert : mode;
}

CPDFPage* readAppearance(Import& importer, const Value& stream) {
  // Streams are always indirect objects in PDF, so a value without an object number cannot be one.
  return stream.ObjectNumber() != 0 ? readFormXObject(importer, stream, importer.pageResources) : nullptr;
}

CPDFPage* readAppearance(Import& importer, const Dict& annotation, std::string_view key) {
  const Value entry = annotation["/AP"][key];
  const Dict states = entry.AsDict();
  // The entry is either the stream itself or a dictionary of streams by state, from which /AS
  // picks.
  return readAppearance(importer, states.IsStream() ? entry : states[annotation["/AS"].Name().text()]);
}

}  // namespace Vidudi
