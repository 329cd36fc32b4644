/*
 * Keeps the graphics and text state of a content while its operators arrive. Saved copies lie on
 * one stack that nested contents share; a floor in it marks where the innermost content begins,
 * and StateBracket raises and restores that floor. The text position is held in parts, the text
 * matrix, the start of the line and the advance along it, which are multiplied together only when
 * a matrix is asked for.
 */
#include "interpreter/parser/base_adaptor.h"

#include <utility>

namespace Vidudi {

using DEDIRO::Matrix;

// Far beyond any real page; it keeps a stream of nothing but "q" from taking all memory.
constexpr size_t kMostSavedStates = 100'000;

int32_t CBaseAdaptor::SaveGraphicState() {
  if (saved_.size() == kMostSavedStates) return kUnbalancedSaveRestore;
  saved_.push_back(state_);
  return 0;
}

int32_t CBaseAdaptor::RestoreGraphicState() {
  // Only levels above the floor count, so a surplus "Q" in a form ends the parse instead of taking
  // a state of the page around it.
  if (OpenLevels() == 0) return kUnbalancedSaveRestore;
  DropLevel();
  return 0;
}

void CBaseAdaptor::DropLevel() {
  state_ = saved_.back();
  saved_.pop_back();
}

int32_t CBaseAdaptor::MulMatrix(const Matrix& matrix) {
  // The new matrix stands on the left and so applies before the old one: after a scaling by 2, a
  // shift by 10 moves by 20 in user space.
  state_.ctm = matrix * state_.ctm;
  return 0;
}

int32_t CBaseAdaptor::SetExtGState(const CPDFExtGState& state) {
  if (state.lineWidth >= 0) state_.lineWidth = state.lineWidth;
  auto* font = dynamic_cast<DRV_FONT::IFont*>(state.font.font);
  return font ? SetFont(*font, state.font.size) : 0;
}

int32_t CBaseAdaptor::SetLineWidth(double width) {
  state_.lineWidth = width;
  return 0;
}

int32_t CBaseAdaptor::SetColor(Paint paint, const ColorOperands& color) {
  Color(paint).SetComponents(color.components);
  return 0;
}

int32_t CBaseAdaptor::SetFont(DRV_FONT::IFont& font, double size) {
  state_.font = &font;
  state_.fontSize = size;
  return 0;
}

int32_t CBaseAdaptor::SetCharSpacing(double spacing) {
  state_.spacing.character = narrowOperand(spacing);
  return 0;
}

int32_t CBaseAdaptor::SetWordSpacing(double spacing) {
  state_.spacing.word = narrowOperand(spacing);
  return 0;
}

int32_t CBaseAdaptor::SetTextScale(double percent) {
  state_.spacing.scaling = narrowOperand(percent);
  return 0;
}

int32_t CBaseAdaptor::SetLeading(double leading) {
  state_.leading = leading;
  return 0;
}

int32_t CBaseAdaptor::SetTextDrawMode(int32_t mode) {
  state_.textDrawMode = mode;
  return 0;
}

int32_t CBaseAdaptor::SetTextRise(double rise) {
  state_.textRise = rise;
  return 0;
}

int32_t CBaseAdaptor::SetTextMatrix(const Matrix& matrix) {
  // The text matrix is no part of ParseState, so "q" and "Q" leave it alone, and StateBracket has
  // to keep a copy of its own.
  textMatrix_ = matrix;
  state_.lineOrigin = {};
  state_.lineAdvance = {};
  return 0;
}

int32_t CBaseAdaptor::MoveTextPos(double dx, double dy) {
  state_.lineOrigin.x += dx;
  state_.lineOrigin.y += dy;
  // The next line is placed from the origin of this one, not from the end of its text: two moves
  // by (10, 0) give 20, whatever was shown between them.
  state_.lineAdvance = {};
  return 0;
}

Matrix CBaseAdaptor::LineMatrix() const {
  return Matrix{.e = state_.lineOrigin.x, .f = state_.lineOrigin.y} * textMatrix_;
}

Matrix CBaseAdaptor::runMatrix() const {
  // The rise is added only here. Within lineAdvance it would pile up from text to text.
  return Matrix{.e = state_.lineAdvance.x, .f = state_.lineAdvance.y + state_.textRise} * LineMatrix();
}

void CBaseAdaptor::passText(const ShownText& text, double length) {
  const DEDIRO::Point step = state_.Along(length + state_.Shift(text.lastAdvance));
  state_.lineAdvance.x += step.x;
  state_.lineAdvance.y += step.y;
}

// With 3 states saved, the floor becomes 3 and OpenLevels gives 0; the old floor is kept for the
// destructor.
CBaseAdaptor::StateBracket::StateBracket(CBaseAdaptor& adaptor)
    : adaptor_(adaptor),
      state_(adaptor.state_),
      textMatrix_(adaptor.textMatrix_),
      floor_(std::exchange(adaptor.floor_, adaptor.saved_.size())) {}

CBaseAdaptor::StateBracket::~StateBracket() {
  // Cuts the stack back to the inner floor, which drops each "q" left open, and puts the old floor
  // back in the same step. Brackets must therefore end in the reverse order of their start.
  adaptor_.saved_.resize(std::exchange(adaptor_.floor_, floor_));
  adaptor_.state_ = state_;
  adaptor_.textMatrix_ = textMatrix_;
}

}  // namespace Vidudi
