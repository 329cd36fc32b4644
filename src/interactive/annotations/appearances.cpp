/*
 * Draws the pictures of text marks and the frames of other annotations. For a mark, the corner
 * points become pieces, each with a size and a matrix; the rectangle is widened if they do not
 * fit, and only then is a template of its size made. Each piece is moved from the page into that
 * template and drawn according to the kind of mark. Colours and line widths go through the
 * graphics state of the open canvas, so a canvas must be open before anything is drawn.
 */
#include "interactive/annotations/appearances.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

#include "content/canvas.h"
#include "content/color/patterns.h"
#include "content/draw/ext_gstate.h"
#include "content/draw/graphics_state.h"
#include "content/draw/paths.h"
#include "content/numbers.h"
#include "document/state/resources.h"
#include "objects/annotation/kinds.h"

namespace Vidudi {
namespace {

using DEDIRO::throwIfFailed;

// The tile of a squiggly line has one crest.
constexpr BoxSize kWaveTile = {10, 12};

// An annotation that is on no page counts as not turned.
int32_t rotationOf(const CPDFBaseAnnot& annotation) { return annotation.page ? annotation.page->rotate : 0; }

// How far the round ends of a highlight stand out, and the control points of their curves.
struct RoundEnd {
  // For text 100 wide and 18 high the curve is min(50, 4) = 4. The first limit keeps the ends of a
  // very short piece in proportion.
  explicit RoundEnd(BoxSize text) : curve(std::min(text.width / 2, text.height / 4.5)) {}

  double curve;
  // A cubic curve whose two control points both stand out by some distance reaches three quarters
  // of it: 3 for a curve of 4. It is computed from curve, which therefore has to be declared
  // first.
  double bulge = 0.75 * curve;
};

// A piece of the marked text. In its own coordinates it begins at 0, 0, below the first letter, and runs to
// the right.
struct Piece {
  BoxSize size;
  DEDIRO::Matrix place;
};

// From the corners in one of the orders that are in use: the second side follows the first one in the same
// direction or, going round, against it; the first one is the top of the text or its bottom.
Piece pieceAt(std::span<const float, 8> corners) {
  const auto corner = [&](size_t i) { return DEDIRO::Point{corners[2 * i], corners[2 * i + 1]}; };
  const DEDIRO::Point start = corner(0), end = corner(1);
  const double dx = end.x - start.x, dy = end.y - start.y;
  const double length = std::hypot(dx, dy);
  // Avoids a division by zero. The empty piece has width 0, and piecesOf drops it.
  if (length == 0) return {};
  const double x = dx / length, y = dy / length;
  const auto isAhead = [&](DEDIRO::Point a, DEDIRO::Point b) {
    return (b.x - a.x) * dx + (b.y - a.y) * dy >= 0;
  };
  // Picks the corner that lies opposite the start. If the second side runs the same way as the
  // first, that is its first corner, otherwise its last.
  const DEDIRO::Point other = isAhead(corner(2), corner(3)) ? corner(2) : corner(3);
  // The signed distance of the other side from the first one. With a start at 0, 20, an end at
  // 100, 20 and the other corner at 0, 0 it is -20: the first side is the top, so the origin moves
  // to 0, 0 and the size becomes 100 by 20.
  const double above = (other.y - start.y) * x - (other.x - start.x) * y;
  const DEDIRO::Point bottom = above < 0 ? DEDIRO::Point{start.x - above * y, start.y + above * x} : start;
  // The matrix only turns and shifts, so lengths within a piece are lengths on the page.
  return {{length, std::abs(above)}, {x, y, -y, x, bottom.x, bottom.y}};
}

// Where they lie on the page.
std::vector<Piece> piecesOf(const CPDFHighlightAnnot& mark) {
  constexpr size_t kNumbersOfQuad = 8;
  const std::vector<float> points = mark.Placed(mark.quadPoints);
  std::vector<Piece> pieces;
  // Numbers left over at the end are ignored: 20 of them give two pieces, and the last four are
  // not read.
  for (size_t i = 0; i + kNumbersOfQuad <= points.size(); i += kNumbersOfQuad)
    pieces.push_back(pieceAt(std::span<const float, kNumbersOfQuad>(&points[i], kNumbersOfQuad)));
  std::erase_if(pieces, [](const Piece& piece) { return piece.size.width == 0; });
  return pieces;
}

// Viewers fit the picture into the rectangle, which a file may have put elsewhere than its points.
void coverPieces(CPDFHighlightAnnot& mark, const std::vector<Piece>& pieces) {
  constexpr double kRounding = 0.01;
  // Inside out, so that the first piece sets all four sides. Without pieces it stays so, every
  // comparison below holds, and the rectangle is left alone.
  Box all = {INFINITY, INFINITY, -INFINITY, -INFINITY};
  for (const Piece& piece : pieces) {
    // The bulge counts, not the control points, which lie further out than the curve ever gets.
    const double end = mark.type == atHighlight ? RoundEnd(piece.size).bulge : 0;
    const Box drawn = mappedBox({-end, 0, piece.size.width + end, piece.size.height}, piece.place);
    for (const size_t i : {0, 1}) {
      all[i] = std::min(all[i], drawn[i]);
      all[i + 2] = std::max(all[i + 2], drawn[i + 2]);
    }
  }
  const Box& rect = mark.rect;
  // The tolerance keeps a rectangle that differs only by rounding from being replaced.
  const bool isCovered = rect[0] <= all[0] + kRounding && rect[1] <= all[1] + kRounding &&
                         rect[2] >= all[2] - kRounding && rect[3] >= all[3] - kRounding;
  if (!isCovered) mark.Enclose(all);
}

// Where the piece is in the picture. Text that would stand on its head there is upright text whose corners
// come in another order.
Piece inPicture(Piece piece, const CPDFHighlightAnnot& mark, const CPDFPage& appearance) {
  const auto [width, height] = piece.size;
  const DEDIRO::Matrix fromRect = {.e = -mark.rect[0], .f = -mark.rect[1]};
  // Applied from left to right: from the piece to the page, then to the corner of the rectangle,
  // then back through the rotation of the template. It needs the final rectangle, so coverPieces
  // has to run before.
  piece.place = piece.place * fromRect * appearance.matrix.inverse();
  // True when the text runs more to the left than up or down. The half turn maps x, y to width -
  // x, height - y, so the piece covers the same area but begins at the opposite corner. Vertical
  // text, with a at 0 and b at 1, stays as it is.
  if (piece.place.a < -std::abs(piece.place.b))
    piece.place = DEDIRO::Matrix{-1, 0, 0, -1, width, height} * piece.place;
  return piece;
}

void drawHighlight(Context& context, const CPDFHighlightAnnot& mark, const Piece& piece) {
  const auto [width, height] = piece.size;
  const double curve = RoundEnd(piece.size).curve;
  const auto at = [&](double x, double y) { return piece.place.apply(x, y); };
  constexpr uint32_t kWhite = 0xFFFFFF;  // multiplied, it leaves the page as it is
  throwIfFailed(setFillColor(context, mark.color == NO_COLOR ? kWhite : mark.color));
  CContentWriter& writer = openWriter(context);
  const auto roundEnd = [&](DEDIRO::Point from, DEDIRO::Point to, DEDIRO::Point end) {
    writer.CurveTo(from.x, from.y, to.x, to.y, end.x, end.y);
  };
  const DEDIRO::Point start = at(0, 0), end = at(width, height);
  // The outline goes up the left end, along the top and down the right end to the bottom. Filling
  // closes the path, so the bottom edge needs no line.
  writer.SetCurrentPoint(start.x, start.y);
  roundEnd(at(-curve, curve), at(-curve, height - curve), at(0, height));
  writer.LineTo(end.x, end.y);
  roundEnd(at(width + curve, height - curve), at(width + curve, curve), at(width, 0));
  writer.PaintPath(fmFill);
}

// The tile holds a shape without a colour, which applyPattern supplies later. The line rises from
// 0, 1 to 5, 11 and falls to 10, 1, so neighbouring tiles meet at the same height.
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
  // The pattern is finished before the template becomes the open canvas, since it is drawn on a
  // canvas of its own.
  const int32_t pattern = createWavePattern(context);
  CPDFPage& wave = newTemplate(context, {0, 0, length, kWaveTile.height});
  const DrawingScope canvas(context, wave);
  throwIfFailed(applyPattern(context, pattern, cmFill, color));
  throwIfFailed(rectangle(context, 0, 0, length, kWaveTile.height, fmFill));
  return wave;
}

void drawSquiggle(Context& context, const CPDFHighlightAnnot& mark, const Piece& piece) {
  constexpr double kCrestsToHeight = 5.85;
  constexpr double kDensity = 0.5695;  // a crest is nearly twice as wide as in its tile
  const auto [width, height] = piece.size;
  // A piece 100 wide and 11.7 high gives a shrink of 1/6, so the wave is 2 high. The length is
  // then 100 * 6 * 0.5695 = 341.7, about 34 crests, each nearly 3 wide on the page.
  const double shrink = height / kCrestsToHeight / kWaveTile.height;
  const double length = width / shrink * kDensity;
  // A piece without height has a shrink of 0 and an infinite length. Written as a negation, the
  // test also stops a length that is not a number.
  if (!(length > 0 && std::isfinite(length))) return;
  CPDFPage& wave = createWave(context, length, mark.color);
  // Scales the wave to exactly the width of the piece and lifts it by 1, or by less once the
  // shrink exceeds 1, which takes text higher than 70.2.
  const DEDIRO::Matrix fitted = {width / length, 0, 0, shrink, 0, std::min(1.0, 1 / shrink)};
  openWriter(context).PlaceTemplate(fitted * piece.place, wave);
}

void drawLine(Context& context, const CPDFHighlightAnnot& mark, const Piece& piece, double y,
              float thickness) {
  // The ends are mapped instead of the canvas, so the thickness is given directly in units of the
  // picture.
  const DEDIRO::Point start = piece.place.apply(0, y);
  const DEDIRO::Point end = piece.place.apply(piece.size.width, y);
  context.doc.gState.lineWidth = thickness;
  throwIfFailed(setStrokeColor(context, mark.color));
  CContentWriter& writer = openWriter(context);
  writer.SetCurrentPoint(start.x, start.y);
  writer.LineTo(end.x, end.y);
  writer.Stroke();
}

void drawMark(Context& context, const CPDFHighlightAnnot& mark, const Piece& piece) {
  const double height = piece.size.height;
  switch (kindOf(mark.type).textMark) {
    case TextMark::None:
      return;
    case TextMark::Highlight:
      return drawHighlight(context, mark, piece);
    case TextMark::Squiggly:
      return drawSquiggle(context, mark, piece);
    case TextMark::StrikeOut: {
      const float thickness = checkedFloat(height / 18);
      // The line is centred on y: for a height of 18 it is 1 thick and lies at 8, just below the
      // middle.
      return drawLine(context, mark, piece, height / 2 - thickness, thickness);
    }
    case TextMark::Underline: {
      const float thickness = checkedFloat(height / 16);
      // For a height of 16 the line is 1 thick and lies at 2.5, clear of the lower edge.
      return drawLine(context, mark, piece, 2 * thickness + 0.5, thickness);
    }
  }
}

}  // namespace

BoxSize uprightSizeOf(const CPDFBaseAnnot& annotation) {
  return uprightSize(annotation.rect, rotationOf(annotation));
}

CPDFPage& newAppearance(Context& context, const CPDFBaseAnnot& annotation) {
  const auto [width, height] = uprightSizeOf(annotation);
  CPDFPage& appearance = newTemplate(context, {0, 0, width, height});
  // inPicture undoes this matrix, so marks on a turned page still land on their text.
  if (rotationOf(annotation) != 0) appearance.SetRotationMatrix(rotationOf(annotation), width, height);
  appearance.SetInUse();
  return appearance;
}

void useOpacityOf(Context& context, const CPDFBaseAnnot& annotation, int32_t blendMode) {
  // A negative alpha means that none is set. An opaque annotation without a blend mode therefore
  // needs no graphics state, while an opaque highlight still gets one for bmMultiply.
  const float alpha = annotation.opacity < 1 ? annotation.opacity : -1;
  if (alpha < 0 && blendMode == bmNotSet) return;
  const int32_t handle =
      createExtGState(context, {.BlendMode = blendMode, .FillAlpha = alpha, .StrokeAlpha = alpha});
  throwIfFailed(handle);
  throwIfFailed(setExtGState(context, handle));
}

void HighlightAnnotQuads(Context& context, CPDFHighlightAnnot& mark) {
  const std::vector<Piece> pieces = piecesOf(mark);
  // May change the rectangle, from which both the size of the template and the place of each piece
  // are taken.
  coverPieces(mark, pieces);
  CPDFPage& appearance = newAppearance(context, mark);
  const DrawingScope canvas(context, appearance);
  useOpacityOf(context, mark, mark.type == atHighlight ? bmMultiply : bmNotSet);
  // Without a colour nothing is to be seen. It needs a picture all the same: viewers would draw in black.
  if (mark.color != NO_COLOR || mark.type == atHighlight) {
    for (const Piece& piece : pieces) drawMark(context, mark, inPicture(piece, mark, appearance));
  }
  // Assigned last: if drawing throws, the mark keeps the picture it had.
  mark.appearance = &appearance;
}

void drawAnnotFrame(Context& context, const CPDFAnnotation& annotation) {
  const bool isFilled = annotation.Background() != NO_COLOR;
  const bool isStroked = annotation.FrameColor() != NO_COLOR && annotation.border.width > 0;
  // Without background and frame no clip is set either, so what follows can use the whole canvas.
  if (!isFilled && !isStroked) return;
  const float line = isStroked ? annotation.border.width : 0;
  const auto [width, height] = uprightSizeOf(annotation);
  if (isFilled) throwIfFailed(setFillColor(context, annotation.Background()));
  if (isStroked) {
    throwIfFailed(setStrokeColor(context, annotation.FrameColor()));
    context.doc.gState.lineWidth = line;
    context.doc.gState.dash = annotation.border.Dashes();
  }
  // A stroke lies half on each side of its path, so the path is moved in by half the line: a line
  // of 4 on 100 by 50 gives 96 by 46 from 2, 2, and the frame ends at the edge. The path is only
  // laid down here.
  throwIfFailed(rectangle(context, line / 2, line / 2, width - line, height - line, fmNoFill));
  // Paints the path and makes it the clip in one step. The clip acts on what comes after, so the
  // frame itself keeps its full width, while later content ends at the middle of the line.
  throwIfFailed(clipPath(context, cmWinding, !isStroked ? fmFill : isFilled ? fmFillStroke : fmStroke));
}

}  // namespace Vidudi
