// The graphics state: each value is compared with what the content has in effect and written when it differs.
#include <algorithm>

#include "content/writer/content_writer.h"
#include "content/writer/operators.h"
#include "objects/color/color_space_special.h"
#include "objects/graphics/ext_gstate.h"
#include "objects/page/pattern.h"

namespace Vidudi {
namespace {

using DEDIRO::CStream;

// Brings the graphics state in the content in line with the state the caller wants. state_ holds
// the wanted values and emitted_ those in effect; an empty entry there means unknown and forces
// the value out. The stream is a parameter, since the operators may belong in the page, in a
// waiting clip or in a text object. The extended graphics state goes first, because it can make
// known line and font values unknown. Whoever writes a "q" has to save emitted_ and put it back at
// the "Q".
void writeDash(const std::vector<float>& dash, int32_t phase, CStream& out) {
  out.Write("[");
  for (size_t i = 0; i < dash.size(); ++i) {
    out.Printf(i == 0 ? "%f" : " %f", std::min<double>(dash[i], kLargestOperand));
  }
  out.Printf("]%d d\n", phase);
}

// Callers may set any number. PDF has three styles, and readers refuse a page with another one.
int32_t knownStyle(int32_t style) { return style >= 0 && style <= 2 ? style : 0; }

}  // namespace

CContentWriter::CContentWriter(CPDFPage& page, const TGraphicState& state, CStream& out)
    : page_(page), out_(out), state_(state) {
  // New content starts with a known line style, so a first line in the default style needs no
  // operators for it.
  emitted_.lineStyle.emplace();
}

int32_t CContentWriter::GetError() const {
  // The smallest code wins, so a negative one from any stream shows, even from a buffer still
  // waiting.
  return std::min({out_.GetError(), path_.GetError(), clip_.GetError(), text_.GetError()});
}

void CContentWriter::SetPageMatrix(const DEDIRO::Matrix& matrix) {
  matrix_ = matrix;
  // Line widths are given in the caller's units and are multiplied by this scale before they are
  // written.
  lineScale_ = matrix.scale();
}

void CContentWriter::writeNamed(CStream& out, DEDIRO::CBaseResource& resource, std::string_view operation) {
  out.Write(page_.MakeResName(resource));
  out.Write(operation);
}

void CContentWriter::applyPaintState(CStream& out, bool fills, bool strokes) {
  // Must come before the comparisons below, which would otherwise skip values that are no longer
  // in effect.
  if (forgetsState) ResetState();
  applyExtGState(out);
  if (fills) applyPaint(out, Side::Fill, state_.fillColor, state_.fillPattern);
  if (!strokes) return;
  applyLine(out, state_.strokeColor, state_.strokePattern, state_.lineWidth * lineScale_, lineStyle());
}

void CContentWriter::applyExtGState(CStream& out) {
  CPDFExtGState* gs = state_.extGState;
  if (!gs || gs == emitted_.extGState) return;
  // If A is in effect and the wanted state is the sum of A and B, writing B alone is enough.
  // emitted_ still records the sum, so that the next comparison finds it.
  const bool isNextStep = emitted_.extGState && emitted_.extGState == gs->steps.first;
  emitted_.extGState = gs;
  // The caller's own states, which come again, in place of their many sums.
  if (isNextStep) gs = gs->steps.second;
  writeNamed(out, *gs, " gs\n");
  // One from an imported file may set what the writer sets too.
  if (gs->dash || gs->lineCap || gs->lineJoin || gs->miterLimit > 0) emitted_.lineStyle.reset();
  // The value is forgotten, not taken over, so the next line writes its own width again. A
  // negative width means that the state sets none.
  if (gs->lineWidth >= 0) emitted_.lineWidth.reset();
  if (gs->font.font) emitted_.font = nullptr;
}

// ---- colours ---------------------------------------------------------------------------------------------

TPatternColor CContentWriter::forThisPage(const TPatternColor& pattern) const {
  // emitted_ holds the pattern as it is for this page, so comparisons have to use the same form.
  return {&pattern.pattern->For(page_), pattern.color};
}

bool CContentWriter::hasPaint(Side side, const TColorValue& color, const TPatternColor& pattern) const {
  const TEmittedState::Paint& known = side == Side::Fill ? emitted_.fill : emitted_.stroke;
  // Where colours are inherited, all of them count as present and none is written.
  return inheritsColors_ || (pattern.pattern ? known.pattern == forThisPage(pattern) : known.color == color);
}

void CContentWriter::applyPaint(CStream& out, Side side, const TColorValue& color,
                                const TPatternColor& pattern) {
  if (hasPaint(side, color, pattern)) return;
  TEmittedState::Paint& known = side == Side::Fill ? emitted_.fill : emitted_.stroke;
  if (pattern.pattern) {
    // A pattern replaces the colour space too. With the colour emptied, the next plain colour
    // writes its space again.
    known = {std::nullopt, forThisPage(pattern)};
    writePattern(out, side, known.pattern);
  } else {
    // Has to read the old space before the next line replaces it. Two colours in one space need
    // the space operator only once.
    writeColor(out, side, color, known.color ? known.color->space : nullptr);
    known = {color, {}};
  }
}

// `known` is the colour space in effect.
void CContentWriter::writeColor(CStream& out, Side side, const TColorValue& color,
                                const IPDFColorSpace* known) {
  const bool fills = side == Side::Fill;
  if (color.space && color.space != known) writeNamed(out, *color.space, fills ? " cs\n" : " CS\n");
  (fills ? WriteFillColor : WriteStrokeColor)(color, out, false);
}

void CContentWriter::writePattern(CStream& out, Side side, const TPatternColor& pattern) {
  const bool fills = side == Side::Fill;
  CPatternColorSpace* space = pattern.pattern->colorSpace;
  // An uncoloured pattern takes its colour from outside: the components in the base space precede
  // its name, three numbers for a base with three components.
  if (pattern.pattern->patternType != ptUnColored) {
    out.Write(fills ? "/Pattern cs\n" : "/Pattern CS\n");
  } else if (space && space->GetPatternBase()) {
    writeNamed(out, *space, fills ? " cs\n" : " CS\n");
    for (const float value : UnpackColor(*space->GetPatternBase(), pattern.color)) out.Printf("%f ", value);
  } else {
    return;
  }
  writeNamed(out, *pattern.pattern, fills ? " scn\n" : " SCN\n");
}

// ---- lines -----------------------------------------------------------------------------------------------

const LineStyle& CContentWriter::lineStyle() {
  // The result refers to a member that the next call overwrites. Without a dash the phase means
  // nothing; setting it to 0 avoids a needless "d".
  wantedStyle_.dash = state_.dash;
  wantedStyle_.dashPhase = state_.dash.empty() ? 0 : state_.dashPhase;
  wantedStyle_.cap = knownStyle(state_.lineCap);
  wantedStyle_.join = knownStyle(state_.lineJoin);
  wantedStyle_.miterLimit = std::max(1.f, state_.miterLimit);
  return wantedStyle_;
}

void CContentWriter::writeLineStyle(CStream& out, const LineStyle& style,
                                    const std::optional<LineStyle>& known) {
  // Dash and phase share one operator, so a change of either writes both. An unknown style writes
  // all four operators.
  if (!known || known->dash != style.dash || known->dashPhase != style.dashPhase) {
    writeDash(style.dash, style.dashPhase, out);
  }
  if (!known || known->cap != style.cap) out.Printf("%d J\n", style.cap);
  if (!known || known->join != style.join) out.Printf("%d j\n", style.join);
  if (!known || known->miterLimit != style.miterLimit) {
    writeOperator(out, kAllDecimals, "M\n", style.miterLimit);
  }
}

// The width is in the units of the page.
void CContentWriter::applyLine(CStream& out, const TColorValue& color, const TPatternColor& pattern,
                               double width, const LineStyle& style) {
  if (emitted_.lineStyle != style) {
    writeLineStyle(out, style, emitted_.lineStyle);
    emitted_.lineStyle = style;
  }
  applyPaint(out, Side::Stroke, color, pattern);
  // A negative width becomes 0, the thinnest line a device can draw. With 0.0 as the first
  // argument, a NaN becomes 0 as well.
  width = std::max(0.0, width);
  if (differs(emitted_.lineWidth, width)) writeOperator(out, kAllDecimals, "w\n", width);
}

}  // namespace Vidudi
