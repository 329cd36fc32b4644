#include "interactive/annotations/appearances.h"

#include <algorithm>
#include <cmath>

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

void useState(Context& context, const TPDFExtGState& state) {
  const int32_t handle = createExtGState(context, state);
  throwIfFailed(handle);
  throwIfFailed(setExtGState(context, handle));
}

void drawHighlight(Context& context, CPDFHighlightAnnot& mark, BoxSize size) {
  const auto [width, height] = size;
  const double curve = std::min(width / 2, height / 4.5);  // how far the control points stand out
  const double bulge = 0.75 * curve;                       // and how far the curve does
  useState(context, {.BlendMode = bmMultiply, .FillAlpha = mark.opacity < 1 ? mark.opacity : -1});
  throwIfFailed(setFillColor(context, mark.color));
  CContentWriter& writer = openWriter(context);
  const double left = bulge, right = width - bulge;
  writer.SetCurrentPoint(left, 0);
  writer.CurveTo(left - curve, curve, left - curve, height - curve, left, height);
  writer.LineTo(right, height);
  writer.CurveTo(right + curve, height - curve, right + curve, curve, right, 0);
  writer.PaintPath(fmFill);

  const size_t axis = rotationOf(mark) % 180 == 0 ? 0 : 1;  // along the text
  mark.rect[axis] -= bulge;
  mark.rect[axis + 2] += bulge;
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

void drawSquiggle(Context& context, const CPDFHighlightAnnot& mark, BoxSize size) {
  constexpr double kCrestsToHeight = 5.85;
  constexpr double kDensity = 0.5695;  // a crest is nearly twice as wide as in its tile
  const double shrink = size.height / kCrestsToHeight / kWaveTile.height;
  const double length = size.width / shrink * kDensity;
  if (!(length > 0 && std::isfinite(length))) return;
  CPDFPage& wave = createWave(context, length, mark.color);
  if (mark.opacity < 1) useState(context, {.FillAlpha = mark.opacity});
  openWriter(context).PlaceTemplate({size.width / length, 0, 0, shrink, 0, std::min(1.0, 1 / shrink)}, wave);
}

void drawLine(Context& context, const CPDFHighlightAnnot& mark, BoxSize size) {
  const bool isThrough = mark.type == atStrikeOut;
  const float thickness = checkedFloat(size.height / (isThrough ? 18 : 16));
  const double y = isThrough ? size.height / 2 - thickness : 2 * thickness + 0.5;
  if (mark.opacity < 1) useState(context, {.StrokeAlpha = mark.opacity});
  context.doc.gState.lineWidth = thickness;
  throwIfFailed(setStrokeColor(context, mark.color));
  CContentWriter& writer = openWriter(context);
  writer.SetCurrentPoint(0, y);
  writer.LineTo(size.width, y);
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

void HighlightAnnotQuads(Context& context, CPDFHighlightAnnot& mark) {
  const BoxSize size = uprightSizeOf(mark);
  CPDFPage& appearance = newAppearance(context, mark);
  const DrawingScope canvas(context, appearance);
  if (mark.type == atHighlight) {
    drawHighlight(context, mark, size);
  } else if (mark.type == atSquiggly) {
    drawSquiggle(context, mark, size);
  } else {
    drawLine(context, mark, size);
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
  }
  throwIfFailed(rectangle(context, line / 2, line / 2, width - line, height - line, fmNoFill));
  throwIfFailed(clipPath(context, cmWinding, !isStroked ? fmFill : isFilled ? fmFillStroke : fmStroke));
}

}  // namespace Vidudi
