#include "interactive/annotations/appearances.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "content/canvas.h"
#include "content/color/patterns.h"
#include "content/draw/ext_gstate.h"
#include "content/draw/graphics_state.h"
#include "content/draw/paths.h"
#include "content/numbers.h"
#include "document/state/resources.h"

namespace Vidudi {
namespace {

using DEDIRO::throwIfFailed;

// The tile of a squiggly line has one crest.
constexpr BoxSize kWaveTile = {10, 12};

int32_t rotationOf(const CPDFBaseAnnot& annotation) { return annotation.page ? annotation.page->rotate : 0; }

// How far the round ends of a highlight stand out, and the control points of their curves.
struct RoundEnd {
  explicit RoundEnd(BoxSize text) : curve(std::min(text.width / 2, text.height / 4.5)) {}

  double curve;
  double bulge = 0.75 * curve;
};

// On the page; the text runs along the first axis, or on one that lies on its side along the second.
void makeRoomForRoundEnds(CPDFHighlightAnnot& mark) {
  const double bulge = RoundEnd(uprightSizeOf(mark)).bulge;
  const size_t axis = rotationOf(mark) % 180 == 0 ? 0 : 1;
  mark.rect[axis] -= bulge;
  mark.rect[axis + 2] += bulge;
}

std::vector<Box> quadBoxes(const std::vector<float>& points) {
  constexpr size_t kNumbersOfQuad = 8;
  std::vector<Box> boxes;
  for (size_t i = 0; i + kNumbersOfQuad <= points.size(); i += kNumbersOfQuad) {
    const auto [left, right] = std::minmax({points[i], points[i + 2], points[i + 4], points[i + 6]});
    const auto [bottom, top] = std::minmax({points[i + 1], points[i + 3], points[i + 5], points[i + 7]});
    boxes.push_back({left, bottom, right, top});
  }
  return boxes;
}

// The pieces of text under the mark, where its appearance shows them. Together they fill the rectangle, which
// may have moved since they were stated.
std::vector<Box> piecesOf(const CPDFHighlightAnnot& mark, const CPDFPage& appearance) {
  std::vector<Box> pieces = quadBoxes(mark.quadPoints);
  if (pieces.empty()) return pieces;
  Box all = pieces.front();
  for (const auto& [left, bottom, right, top] : pieces) {
    all = {std::min(all[0], left), std::min(all[1], bottom), std::max(all[2], right), std::max(all[3], top)};
  }
  const auto [width, height] = uprightSize(mark.rect, 0);
  const DEDIRO::Matrix toAppearance =
      CalcAPMatrix({0, 0, width, height}, all, {}) * appearance.matrix.inverse();
  for (Box& piece : pieces) piece = mappedBox(piece, toAppearance);
  return pieces;
}

void drawHighlight(Context& context, const CPDFHighlightAnnot& mark, const Box& text) {
  const auto [x1, bottom, x2, top] = text;
  const auto [curve, bulge] = RoundEnd({x2 - x1, top - bottom});
  constexpr uint32_t kWhite = 0xFFFFFF;  // multiplied, it leaves the page as it is
  throwIfFailed(setFillColor(context, mark.color == NO_COLOR ? kWhite : mark.color));
  CContentWriter& writer = openWriter(context);
  const double left = x1 + bulge, right = x2 - bulge;
  writer.SetCurrentPoint(left, bottom);
  writer.CurveTo(left - curve, bottom + curve, left - curve, top - curve, left, top);
  writer.LineTo(right, top);
  writer.CurveTo(right + curve, top - curve, right + curve, bottom + curve, right, bottom);
  writer.PaintPath(fmFill);
}

int32_t createWavePattern(Context& context) {
  const int32_t handle =
      beginPattern(context, ptUnColored, ttFastConstSpacing, kWaveTile.width, kWaveTile.height);
  throwIfFailed(handle);
  auto& pattern = static_cast<CPDFPattern&>(currentCanvas(context));
  pattern.xStep = kWaveTile.width;
  pattern.yStep = kWaveTile.height + 1;
  context.doc.gState.lineCap = csRoundCap;
  context.doc.gState.lineJoin = jsRoundJoin;
  CContentWriter& writer = openWriter(context);
  writer.SetCurrentPoint(0, 1);
  writer.LineTo(kWaveTile.width / 2, kWaveTile.height - 1);
  writer.LineTo(kWaveTile.width, 1);
  writer.Stroke();
  throwIfFailed(endPattern(context));
  return handle;
}

// One row of tiles.
CPDFPage& createWave(Context& context, double length, uint32_t color) {
  const int32_t pattern = createWavePattern(context);
  CPDFPage& wave = newTemplate(context, {0, 0, length, kWaveTile.height});
  const DrawingScope canvas(context, wave);
  throwIfFailed(applyPattern(context, pattern, cmFill, color));
  throwIfFailed(rectangle(context, 0, 0, length, kWaveTile.height, fmFill));
  return wave;
}

void drawSquiggle(Context& context, const CPDFHighlightAnnot& mark, const Box& text) {
  constexpr double kCrestsToHeight = 5.85;
  constexpr double kDensity = 0.5695;  // a crest is nearly twice as wide as in its tile
  const double width = text[2] - text[0];
  const double shrink = (text[3] - text[1]) / kCrestsToHeight / kWaveTile.height;
  const double length = width / shrink * kDensity;
  if (!(length > 0 && std::isfinite(length))) return;
  CPDFPage& wave = createWave(context, length, mark.color);
  const double y = text[1] + std::min(1.0, 1 / shrink);
  openWriter(context).PlaceTemplate({width / length, 0, 0, shrink, text[0], y}, wave);
}

void drawLine(Context& context, const CPDFHighlightAnnot& mark, const Box& text) {
  const bool isThrough = mark.type == atStrikeOut;
  const double height = text[3] - text[1];
  const float thickness = checkedFloat(height / (isThrough ? 18 : 16));
  const double y = text[1] + (isThrough ? height / 2 - thickness : 2 * thickness + 0.5);
  context.doc.gState.lineWidth = thickness;
  throwIfFailed(setStrokeColor(context, mark.color));
  CContentWriter& writer = openWriter(context);
  writer.SetCurrentPoint(text[0], y);
  writer.LineTo(text[2], y);
  writer.Stroke();
}

}  // namespace

BoxSize uprightSizeOf(const CPDFBaseAnnot& annotation) {
  return uprightSize(annotation.rect, rotationOf(annotation));
}

CPDFPage& newAppearance(Context& context, const CPDFBaseAnnot& annotation) {
  const auto [width, height] = uprightSizeOf(annotation);
  CPDFPage& appearance = newTemplate(context, {0, 0, width, height});
  if (rotationOf(annotation) != 0) appearance.SetRotationMatrix(rotationOf(annotation), width, height);
  appearance.SetInUse();
  return appearance;
}

void useOpacityOf(Context& context, const CPDFBaseAnnot& annotation, int32_t blendMode) {
  const float alpha = annotation.opacity < 1 ? annotation.opacity : -1;
  if (alpha < 0 && blendMode == bmNotSet) return;
  const int32_t handle =
      createExtGState(context, {.BlendMode = blendMode, .FillAlpha = alpha, .StrokeAlpha = alpha});
  throwIfFailed(handle);
  throwIfFailed(setExtGState(context, handle));
}

void HighlightAnnotQuads(Context& context, CPDFHighlightAnnot& mark) {
  if (mark.type == atHighlight) makeRoomForRoundEnds(mark);
  drawTextMark(context, mark);
}

void drawTextMark(Context& context, CPDFHighlightAnnot& mark) {
  const auto draw = mark.type == atHighlight  ? drawHighlight
                    : mark.type == atSquiggly ? drawSquiggle
                                              : drawLine;
  CPDFPage& appearance = newAppearance(context, mark);
  const DrawingScope canvas(context, appearance);
  useOpacityOf(context, mark, mark.type == atHighlight ? bmMultiply : bmNotSet);
  // Without a colour nothing is to be seen. It needs a picture all the same: viewers would draw in black.
  if (mark.color != NO_COLOR || mark.type == atHighlight) {
    for (const Box& piece : piecesOf(mark, appearance)) draw(context, mark, piece);
  }
  mark.appearance = &appearance;
}

void drawAnnotFrame(Context& context, const CPDFAnnotation& annotation) {
  const bool isFilled = annotation.color != NO_COLOR;
  const bool isStroked = annotation.backColor != NO_COLOR && annotation.border.width > 0;
  if (!isFilled && !isStroked) return;
  const float line = isStroked ? annotation.border.width : 0;
  const auto [width, height] = uprightSizeOf(annotation);
  if (isFilled) throwIfFailed(setFillColor(context, annotation.color));
  if (isStroked) {
    throwIfFailed(setStrokeColor(context, annotation.backColor));
    context.doc.gState.lineWidth = line;
    context.doc.gState.dash = annotation.border.Dashes();
  }
  throwIfFailed(rectangle(context, line / 2, line / 2, width - line, height - line, fmNoFill));
  throwIfFailed(clipPath(context, cmWinding, !isStroked ? fmFill : isFilled ? fmFillStroke : fmStroke));
}

}  // namespace Vidudi
