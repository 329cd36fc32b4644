/*
 * Creates tiling patterns and makes them the paint of the graphics state. A caller's own pattern
 * is opened as the canvas by beginPattern and closed by endPattern, while createStdPattern draws a
 * ready hatch inside a DrawingScope, which leaves the open canvas as it was. Both get the pattern
 * and its handle from newPattern. applyPattern needs an open canvas and stores the pattern with
 * its packed colour in the graphics state. Uncoloured patterns over the same base space share one
 * pattern space.
 */
#include "content/color/patterns.h"

#include <array>
#include <cmath>
#include <memory>
#include <utility>

#include "content/canvas.h"
#include "content/color/spaces.h"
#include "content/draw/graphics_state.h"
#include "content/numbers.h"
#include "content/templates/templates.h"
#include "document/state/resources.h"
#include "foundation/math/color.h"
#include "objects/color/color_space_special.h"

namespace Vidudi {
namespace {

// Must be even: slanting lines are two distances apart along the side, so 16 steps hold 8 whole
// gaps and the lines go on in the next tile. With 15 they would not meet.
constexpr int32_t kHatchSteps = 16;  // distances along the side of a tile

// Single bits, so that a crossed style is the sum of two sets of lines.
enum HatchLines : uint32_t { kHorizontal = 1, kVertical = 2, kFalling = 4, kRising = 8 };
// By the sp constants.
constexpr std::array<uint32_t, 6> kHatchStyles = {
    kHorizontal, kVertical, kFalling, kRising, kHorizontal | kVertical, kFalling | kRising};
// At the index of a style stands the style that its hatch becomes after a quarter turn. Where that
// is the style itself, createStdPattern draws no second tile.
constexpr std::array<int32_t, 6> kSidewaysStyles = {spVertical,  spHorizontal, spLDiagonal,
                                                    spRDiagonal, spCross,      spDiaCross};

struct Hatch {
  double lineWidth, distance;
  uint32_t lineColor, backColor;
  int32_t colorKind;

  double Side() const { return kHatchSteps * distance; }
};

// Readers refuse tiles without a distance, which is what smaller ones would be written with.
bool isTileSide(double length) {
  // The absolute value admits negative sides. NaN fails both comparisons and is refused.
  return std::abs(length) >= kSmallestOperand && std::abs(length) <= kLargestOperand;
}

// The one space for all uncoloured patterns over the space that fills now.
CPatternColorSpace& patternSpaceForFill(Context& context) {
  IPDFColorSpace& base = colorSpaceOf(context, context.doc.gState.fillColor);
  for (const auto& space : context.doc.colorSpaces) {
    auto* known = dynamic_cast<CPatternColorSpace*>(space.get());
    // Compared by address: two equal spaces that are separate objects get a pattern space each.
    if (known && known->GetPatternBase() == &base) return *known;
  }
  auto space = std::make_unique<CPatternColorSpace>();
  // A pattern space cannot be the base of another. The exception comes before the space joins the
  // document, so nothing is left behind.
  if (base.GetKind() == esPattern || space->SetBase(&base) < 0) {
    throw DEDIRO::CDrvException(kInvalidBaseColorSpace);
  }
  // Taken before the pointer is handed over; the object itself stays where it is.
  CPatternColorSpace& result = *space;
  result.CreateResName("PT", context.names);
  addTo(context.doc.colorSpaces, std::move(space));
  return result;
}

CPDFPattern& newPattern(Context& context, int32_t patternType, int32_t tilingType, double width,
                        double height) {
  // The size is checked and the space is found before the pattern is created, as both can throw
  // and would otherwise leave a half-made pattern with a handle.
  if (!isTileSide(width) || !isTileSide(height)) throw DEDIRO::CDrvException(kInvalidValue);
  CPatternColorSpace* space = patternType == ptUnColored ? &patternSpaceForFill(context) : nullptr;
  auto& patterns = context.doc.resources->patterns;
  CPDFPattern& pattern = createIn<CPDFPattern>(patterns);
  pattern.Init(context.doc.swapFile.get(), patternType, tilingType, width, height);
  // nextHandle tells what the next entry would get; the one just added is one below.
  pattern.index = nextHandle(patterns) - 1;
  pattern.colorSpace = space;
  pattern.CreateResName("PT", context.names);
  return pattern;
}

// Some readers draw a cell with the lines of the shape that it fills: it sets its own.
void forgetOuterState(Context& context) { openWriter(context).ResetState(); }

// Slanting lines reach beyond the tile, so that their ends do not show.
void drawHatchLines(CContentWriter& writer, HatchLines lines, double lineWidth, double distance) {
  // With a width of 1 and a distance of 10, the side is 160, `low` is -1 and `high` is 161. For
  // step 3 the straight line lies at 35, and the falling one runs from (-101, 161) to (61, -1),
  // where x + y is 60 all along.
  const double side = kHatchSteps * distance, low = -lineWidth, high = side + lineWidth;
  // The 17 steps are for the slanting lines, whose first and last pass through opposite corners of
  // the tile. The last straight line, at 16.5 distances, lies outside it.
  for (int32_t step = 0; step <= kHatchSteps; ++step) {
    // The half step keeps straight lines off the edges, where they would be cut. The last one
    // inside is at 15.5 distances and the first of the next tile at 0.5, so the gap across the
    // edge is one distance too.
    const double straight = (step + 0.5) * distance, slanting = 2 * step * distance;
    const Box line = lines == kHorizontal ? Box{0, straight, side, straight}
                     : lines == kVertical ? Box{straight, 0, straight, side}
                     : lines == kFalling  ? Box{slanting - high, high, slanting - low, low}
                                          : Box{slanting - high, low, slanting - low, high};
    writer.SetCurrentPoint(line[0], line[1]);
    writer.LineTo(line[2], line[3]);
  }
  writer.Stroke();
}

void drawHatch(Context& context, CPDFPattern& pattern, int32_t style, const Hatch& hatch) {
  // Must live to the end of the function: until it is destroyed the drawing goes into the pattern,
  // and it also puts the canvas back when a throwIfFailed below throws.
  const DrawingScope canvas(context, pattern);
  forgetOuterState(context);
  CContentWriter& writer = openWriter(context);
  // The spaces come before the colours, because the values passed next are already packed for this
  // kind.
  setFillColorSpace(context, hatch.colorKind);
  setStrokeColorSpace(context, hatch.colorKind);
  DEDIRO::throwIfFailed(setStrokeColor(context, DEDIRO::RGBToColorSpace(hatch.lineColor, hatch.colorKind)));
  context.doc.gState.lineWidth = static_cast<float>(hatch.lineWidth);
  // The background goes first, or it would cover the lines. With NO_COLOR nothing is filled, and
  // what lies beneath shows between them.
  if (hatch.backColor != NO_COLOR) {
    DEDIRO::throwIfFailed(setFillColor(context, DEDIRO::RGBToColorSpace(hatch.backColor, hatch.colorKind)));
    writer.Rectangle(0, 0, hatch.Side(), hatch.Side());
    writer.FillPath(fmFill);
  }
  for (const HatchLines lines : {kHorizontal, kVertical, kFalling, kRising}) {
    if (kHatchStyles[static_cast<size_t>(style)] & lines)
      drawHatchLines(writer, lines, hatch.lineWidth, hatch.distance);
  }
}

}  // namespace

int32_t beginPattern(Context& context, int32_t patternType, int32_t tilingType, double width, double height) {
  if (patternType != ptColored && patternType != ptUnColored) return kUnknownConstant;
  if (tilingType < ttConstSpacing || tilingType > ttFastConstSpacing) return kUnknownConstant;
  checkNumbers(width, height);
  CPDFPattern& pattern = newPattern(context, patternType, tilingType, width, height);
  if (const int32_t code = openCanvas(context, pattern); code < 0) return code;
  // openWriter gives the writer of the open canvas, so this and the call below must follow
  // openCanvas to reach the pattern.
  forgetOuterState(context);
  // An uncoloured pattern gets its colour where it is applied, not from its own content.
  if (patternType == ptUnColored) openWriter(context).InheritColors();
  return pattern.index;
}

int32_t endPattern(Context& context) {
  // Only the innermost canvas counts: while a template begun inside the pattern is open, this
  // gives kNoOpenPattern.
  return isOpen(context, DEDIRO::ResourceKind::Pattern) ? closeCanvas(context) : kNoOpenPattern;
}

int32_t applyPattern(Context& context, int32_t handle, int32_t colorMode, uint32_t color) {
  CPDFPage* canvas = context.doc.canvas;
  if (!canvas) return kNoOpenPage;
  CPDFPattern* pattern = byHandle(context.doc.resources->patterns, handle);
  if (!pattern || pattern->patternType == ptShadingPattern) return kInvalidHandle;
  if (colorMode < cmFill || colorMode > cmFillStroke) return kUnknownConstant;
  // A pattern that paints itself, directly or through what it contains, would have no end.
  if (containsCanvas(*pattern, *canvas)) return kSameTemplate;
  // An imported pattern has no space of its own.
  if (pattern->patternType == ptUnColored && !pattern->colorSpace) {
    // Chosen at the first use, from the space that fills at that moment, and kept for later uses.
    pattern->colorSpace = &patternSpaceForFill(context);
  }
  // From now on, and not only from the first painting, the canvas must not get into the pattern.
  if (!isOpen(context, DEDIRO::ResourceKind::Page)) canvas->MakeResName(*pattern);
  // Each test excludes just the opposite mode, so cmFillStroke passes both.
  if (colorMode != cmStroke) context.doc.gState.fillPattern = {pattern, color};
  if (colorMode != cmFill) context.doc.gState.strokePattern = {pattern, color};
  return 0;
}

int32_t createStdPattern(Context& context, int32_t style, double lineWidth, double distance,
                         uint32_t lineColor, uint32_t backColor, int32_t colorKind) {
  // The style is an index into both tables, here and in drawHatch, and this is the check for both.
  if (style < 0 || style >= std::ssize(kHatchStyles)) return kUnknownConstant;
  // Written as a negation, here and below, so that NaN is refused; `distance <= 0` would let it
  // pass.
  if (!(distance > 0)) return kInvalidValue;
  // With a distance of 10, a width of 4.9 passes and 5 is refused.
  if (!(lineWidth < distance / 2)) return kHatchLineTooWide;
  const Hatch hatch{lineWidth, distance, lineColor, backColor, colorKind};
  CPDFPattern& pattern = newPattern(context, ptColored, ttNoDistortion, hatch.Side(), hatch.Side());
  drawHatch(context, pattern, style, hatch);
  const int32_t sidewaysStyle = kSidewaysStyles[static_cast<size_t>(style)];
  if (sidewaysStyle != style) {
    // Created in the document but not in the list of patterns, so it takes no handle and is
    // reached through `sideways` of the first one.
    auto& sideways = context.doc.Create<CPDFPattern>();
    sideways.Init(context.doc.swapFile.get(), ptColored, ttNoDistortion, hatch.Side(), hatch.Side());
    sideways.CreateResName("PT", context.names);
    drawHatch(context, sideways, sidewaysStyle, hatch);
    pattern.sideways = &sideways;
  }
  return pattern.index;
}

}  // namespace Vidudi
