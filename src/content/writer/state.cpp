// The graphics state: each value is compared with what the content has in effect and written when it differs.
#include <algorithm>

#include "content/writer/content_writer.h"

namespace Vidudi {
namespace {

void writeDash(const std::vector<float>& dash, int32_t phase, DEDIRO::CStream& out) {
  out.Write("[");
  for (size_t i = 0; i < dash.size(); ++i) out.Printf(i == 0 ? "%f" : " %f", static_cast<double>(dash[i]));
  out.Printf("]%d d\n", phase);
}

// Callers may set any number. PDF has three styles, and readers refuse a page with another one.
int32_t knownStyle(int32_t style) { return style >= 0 && style <= 2 ? style : 0; }

}  // namespace

void CContentWriter::applyFillState(DEDIRO::CStream& out, const TGraphicState& state) {
  if (differs(emitted_.fillColor, state.fillColor)) WriteFillColor(state.fillColor, out, false);
}

void CContentWriter::applyLineState(DEDIRO::CStream& out, const TGraphicState& state) {
  const int32_t phase = state.dash.empty() ? 0 : state.dashPhase;
  const bool newDash = differs(emitted_.dash, state.dash);
  if (differs(emitted_.dashPhase, phase) || newDash) writeDash(state.dash, phase, out);
  if (differs(emitted_.strokeColor, state.strokeColor)) WriteStrokeColor(state.strokeColor, out, false);
  const int32_t cap = knownStyle(state.lineCap), join = knownStyle(state.lineJoin);
  if (differs(emitted_.lineCap, cap)) out.Printf("%d J\n", cap);
  if (differs(emitted_.lineJoin, join)) out.Printf("%d j\n", join);
  const float width = std::max(state.lineWidth, 0.f);
  if (differs(emitted_.lineWidth, width)) out.Printf("%f w\n", width * lineScale_);
  if (differs(emitted_.miterLimit, state.miterLimit)) {
    out.Printf("%f M\n", static_cast<double>(state.miterLimit));
  }
}

void CContentWriter::SetPageMatrix(const DEDIRO::Matrix& matrix) {
  if (matrix == matrix_) return;
  if (!decorations_.empty()) flush();  // their thickness is that of the old matrix
  matrix_ = matrix;
  const double scale = matrix.scale();
  if (scale != lineScale_) emitted_.lineWidth.reset();
  lineScale_ = scale;
}

}  // namespace Vidudi
