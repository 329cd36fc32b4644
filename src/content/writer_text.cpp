// Text objects. Runs on one baseline share a TJ array; the gaps between them are numbers in it.
#include <cmath>

#include "content/content_writer.h"

namespace Vidudi {
namespace {

using DEDIRO::Matrix;
using DEDIRO::Point;

constexpr int32_t kFirstClippingMode = 4;  // text draw modes that add the text to the clipping path
constexpr double kLargestGap = 16384;      // thousandths of the font size

bool fillsText(int32_t mode) { return mode % 4 == 0 || mode % 4 == 2; }
bool strokesText(int32_t mode) { return mode % 4 == 1 || mode % 4 == 2; }

}  // namespace

// Operators of the text object come between its strings.
DEDIRO::CStream& CContentWriter::textOperators() {
  if (arrayOpen_) text_.Write(")]TJ\n");
  arrayOpen_ = false;
  return text_;
}

void CContentWriter::applyTextState() {
  const int32_t mode = state_.textDrawMode;
  // The clip of a text takes effect with the end of its text object.
  if (emitted_.textDrawMode >= kFirstClippingMode && emitted_.textDrawMode != mode) flush();
  if (text_.GetMemSize() == 0) {
    commitClip();
    beforeText_ = emitted_;
    fullMatrix_ = true;
  }
  if (differs(emitted_.charSpacing, state_.spacing.character)) {
    textOperators().Printf("%f Tc\n", static_cast<double>(state_.spacing.character));
  }
  if (differs(emitted_.wordSpacing, state_.spacing.word)) {
    textOperators().Printf("%f Tw\n", static_cast<double>(state_.spacing.word));
  }
  if (differs(emitted_.textScaling, state_.spacing.scaling)) {
    textOperators().Printf("%f Tz\n", static_cast<double>(state_.spacing.scaling));
  }
  if (fillsText(mode) && emitted_.fillColor != state_.fillColor) applyFillState(textOperators(), state_);
  if (strokesText(mode)) applyLineState(textOperators(), state_);
  if (differs(emitted_.textDrawMode, mode)) textOperators().Printf("%d Tr\n", mode);
  const double size = state_.font->GetFontSize();
  if (emitted_.font != state_.font || emitted_.fontSize != size) {
    textOperators().Printf("%s %f Tf\n", state_.font->UseName().c_str(), size);
    emitted_.font = state_.font;
    emitted_.fontSize = size;
  }
}

// Steps from the end of the last run to the start of this one, when both lie on one baseline.
bool CContentWriter::continueLine(const Matrix& m) {
  if (fullMatrix_ || m.a != textMatrix_.a || m.b != textMatrix_.b || m.c != textMatrix_.c ||
      m.d != textMatrix_.d) {
    return false;
  }
  const double length = std::hypot(m.a, m.b);
  if (length == 0) return false;
  const Point move = {m.e - textEnd_.x, m.f - textEnd_.y};
  const double across = (move.y * m.a - move.x * m.b) / length;
  const double along = (move.x * m.a + move.y * m.b) / (length * length);
  const double gap = -along * 1000 / emitted_.fontSize * 100 / state_.spacing.scaling;
  if (std::abs(across) >= 0.001 || std::abs(gap) >= kLargestGap) return false;
  if (std::abs(gap) < 1) return true;
  if (arrayOpen_) {
    text_.Printf(")%.0f(", gap);
  } else {
    text_.Printf("[%.0f(", gap);
    arrayOpen_ = true;
  }
  return true;
}

void CContentWriter::writeTextMatrix(const Matrix& m) {
  if (!continueLine(m)) {
    textOperators().Printf("%f %f %f %f %.2f %.2f Tm\n", m.a, m.b, m.c, m.d, m.e, m.f);
    fullMatrix_ = false;
    textMatrix_ = m;
  }
  if (!arrayOpen_) text_.Write("[(");
  arrayOpen_ = true;
}

template <typename Text>
int64_t CContentWriter::writeTextRun(double x, double y, Text text) {
  page_.lastTextX = x;
  page_.lastTextY = y;
  DRV_FONT::IFont& font = *state_.font;
  if (state_.fontOrigin == orTopLeft) y -= upwards() * font.GetFontSize();

  applyTextState();
  const Matrix m = Matrix{1, 0, 0, upwards(), x, y} * matrix_;
  writeTextMatrix(m);
  DRV_FONT::TextRun run;
  if constexpr (std::is_same_v<Text, std::string_view>) {
    run = font.WriteTextA(text_, text, state_.spacing);
  } else {
    run = font.WriteTextW(text_, text, state_.spacing);
  }
  page_.lastTextX += run.width;
  textEnd_ = m.apply(run.width, 0);
  addDecorations(m, run.width);
  return run.bytes;
}

int64_t CContentWriter::WriteTextRunA(double x, double y, std::string_view text) {
  return writeTextRun(x, y, text);
}
int64_t CContentWriter::WriteTextRunW(double x, double y, std::u16string_view text) {
  return writeTextRun(x, y, text);
}

void CContentWriter::addDecorations(const Matrix& m, double width) {
  const DRV_FONT::IFont& font = *state_.font;
  const float thickness = static_cast<float>(font.GetUnderlineThickness());
  const auto add = [&](double position) {
    decorations_.push_back({state_.fillColor, thickness, m.apply(0, position), m.apply(width, position)});
  };
  if (font.GetStyle() & DRV_FONT::fsUnderlined) add(font.GetUnderlinePos());
  if (font.GetStyle() & DRV_FONT::fsStriked) add(font.GetStrikeoutPos());
}

void CContentWriter::flush() {
  if (text_.GetMemSize() > 0) writeTextObject();
  if (!decorations_.empty()) drawDecorations();
}

void CContentWriter::writeTextObject() {
  textOperators();
  if (emitted_.textDrawMode >= kFirstClippingMode) {
    savedStates_.push_back(std::move(beforeText_));
    out_.Write("q\n");
  }
  out_.Write("BT\n");
  text_.WriteTo(out_);
  text_.Truncate(0);
  out_.Write("ET\n");
}

void CContentWriter::drawDecorations() {
  TGraphicState line;
  for (const Decoration& decoration : decorations_) {
    line.strokeColor = decoration.color;
    line.lineWidth = decoration.thickness;
    applyLineState(out_, line);
    out_.Printf("%.2f %.2f m\n%.2f %.2f l\nS\n", decoration.from.x, decoration.from.y, decoration.to.x,
                decoration.to.y);
  }
  decorations_.clear();
}

}  // namespace Vidudi
