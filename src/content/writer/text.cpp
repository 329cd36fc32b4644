// Text objects. Runs on one baseline share a TJ array; the gaps between them are numbers in it.
#include <algorithm>
#include <cmath>
#include <optional>
#include <string>

#include "content/writer/content_writer.h"
#include "content/writer/operators.h"
#include "fontdriver/host/font_style.h"
#include "fontdriver/text/bidi.h"
#include "objects/structure/struct_tree.h"
#include "pdffonts/text_gap.h"

namespace Vidudi {
namespace {

using DEDIRO::Matrix;
using DEDIRO::Point;

constexpr int32_t kFillAndStroke = 2;  // a text draw mode
constexpr int32_t kInvisible = 3;
constexpr int32_t kFirstClippingMode = 4;  // text draw modes that add the text to the clipping path
constexpr int32_t kLastMode = 7;
constexpr double kLargestGap = 16384;  // thousandths of the font size

bool fillsText(int32_t mode) { return mode % 4 == 0 || mode % 4 == 2; }
bool strokesText(int32_t mode) { return mode % 4 == 1 || mode % 4 == 2; }

// Callers may set any number, such as the script's dmNone. PDF has eight modes; with another one some readers
// show the text and some do not.
int32_t knownMode(int32_t mode) { return mode >= 0 && mode <= kLastMode ? mode : kInvisible; }

constexpr double kSlant = 0.2679491;  // of an emulated italic: 15 degrees

// The text as it is seen; nothing when it stays as it is.
std::optional<std::u16string> visualOrder(const DRV_FONT::IFont& font, std::u16string_view text,
                                          int32_t bidiMode) {
  if (!font.IsBidi() && (bidiMode == bmNone || !font.TakesUnicode())) return {};
  std::u16string characters(text);
  DRV_FONT::BidiReorderText(characters, bidiMode == bmRightToLeft);
  return characters;
}
std::optional<std::u16string> visualOrder(const DRV_FONT::IFont& font, std::string_view text,
                                          int32_t bidiMode) {
  if (!font.IsBidi()) return {};
  std::u16string characters;
  for (char code : text) {
    const char16_t character = font.GetEncodingMap()[static_cast<uint8_t>(code)];
    characters += character ? character : u'?';
  }
  return visualOrder(font, std::u16string_view(characters), bidiMode);
}

}  // namespace

// Operators of the text object come between its strings.
DEDIRO::CStream& CContentWriter::textOperators() {
  if (arrayOpen_) text_.Write(")]TJ\n");
  arrayOpen_ = false;
  return text_;
}

// The clip of a text takes effect with the end of its text object. So clipping text has objects of its own,
// each behind a "q" that belongs to the save level in which the text is written.
void CContentWriter::prepareText(int32_t mode) {
  const bool clips = mode >= kFirstClippingMode;
  const bool isOtherClip = mode != textMode_ || clipSaves_ != page_.savedStates;
  if ((clips || textMode_ >= kFirstClippingMode) && isOtherClip) Flush();
  textMode_ = mode;
  if (text_.GetMemSize() > 0) return;
  BeginOperators();
  fullMatrix_ = true;
  if (!clips) return;
  savedStates_.push_back(emitted_);
  clipSaves_ = page_.savedStates;
  out_.Write("q\n");
}

void CContentWriter::applyTextState() {
  const bool hasPattern = state_.fillPattern.pattern || state_.strokePattern.pattern;
  const bool isBold = state_.emulateBold && state_.textDrawMode == 0 && !hasPattern;
  const int32_t mode = isBold ? kFillAndStroke : knownMode(state_.textDrawMode);
  prepareText(mode);
  if (forgetsState) ResetState();
  const auto apply = [this](std::optional<float>& known, float value, std::string_view operation) {
    if (differs(known, value)) writeOperator(textOperators(), kAllDecimals, operation, value);
  };
  // Spacing counts upwards, against the direction of a column.
  const bool isVertical = state_.font->IsVertical();
  const auto along = [&](float spacing) { return isVertical && spacing != 0 ? -spacing : spacing; };
  apply(emitted_.charSpacing, along(state_.spacing.character), "Tc\n");
  apply(emitted_.wordSpacing, along(state_.spacing.word), "Tw\n");
  apply(emitted_.textScaling, state_.spacing.scaling, "Tz\n");
  applyTextColors(mode, isBold);
  if (differs(emitted_.textDrawMode, mode)) textOperators().Printf("%d Tr\n", mode);
  if (emitted_.font == state_.font && emitted_.fontSize == state_.fontSize) return;
  writeNamed(textOperators(), *state_.font, " ");
  writeOperator(text_, kAllDecimals, "Tf\n", state_.fontSize);
  emitted_.font = state_.font;
  emitted_.fontSize = state_.fontSize;
}

void CContentWriter::applyTextColors(int32_t mode, bool isBold) {
  if (fillsText(mode) && !hasPaint(Side::Fill, state_.fillColor, state_.fillPattern)) {
    applyPaint(textOperators(), Side::Fill, state_.fillColor, state_.fillPattern);
  }
  if (isBold) {  // emulated by an outline in the colour of the text
    // The text stays bold when ChangeFontStyle has taken its weight out of the style.
    const uint32_t fileStyle = state_.font->GetFileStyle();
    const uint32_t style = DRV_FONT::lacksWeight(state_.fontStyle, fileStyle) ? state_.fontStyle : fsBold;
    const auto step = static_cast<double>(DRV_FONT::weightOf(style) - DRV_FONT::weightOf(fileStyle));
    applyLine(textOperators(), state_.fillColor, {}, step / 1000 * lineScale_, {});
  } else if (strokesText(mode)) {  // the width of an outline does not follow the caller's coordinates
    applyLine(textOperators(), state_.strokeColor, state_.strokePattern, state_.lineWidth, lineStyle());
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
  // Nothing goes on from a place that is no number.
  if (!(std::abs(across) < 0.001 && std::abs(gap) < kLargestGap)) return false;
  if (std::abs(gap) < 1) return true;
  DRV_FONT::writeGap(text_, gap, 0, arrayOpen_ ? ')' : '[');
  arrayOpen_ = true;
  return true;
}

void CContentWriter::writeTextMatrix(const Matrix& m) {
  if (!continueLine(m)) {
    DEDIRO::CStream& out = textOperators();
    const bool isUpright = m.a == 1 && m.b == 0 && m.c == 0 && m.d == 1;  // as nearly all text is
    if (isUpright) {
      out.Write("1 0 0 1 ");
    } else {
      writeOperator(out, kAllDecimals, "", m.a, m.b, m.c, m.d);
    }
    writeOperator(out, kPointDecimals, "Tm\n[(", m.e, m.f);
    fullMatrix_ = false;
    textMatrix_ = m;
  } else if (!arrayOpen_) {
    text_.Write("[(");
  }
  arrayOpen_ = true;
}

// The matrix begins at the start of the baseline, or of the column of a vertical font, which hangs from its
// point.
Matrix CContentWriter::PlaceText(double x, double y) const {
  const double size = state_.fontSize;
  const bool isTop = state_.fontOrigin == orTopLeft;
  if (state_.font->IsVertical()) return {1, 0, 0, upwards(), x + size / 2, isTop ? y : y + upwards() * size};
  return {1, 0, 0, upwards(), x, isTop ? y - upwards() * size : y};
}

// Leaves a string open for the codes of the run. Returns the text matrix on the page.
Matrix CContentWriter::beginRun(const Matrix& matrix) {
  applyTextState();
  Matrix m = matrix * matrix_;
  if (state_.emulateItalic) {
    m.c += kSlant * m.a;
    m.d += kSlant * m.b;
  }
  writeTextMatrix(withAnArea(m));
  fullMatrix_ = true;  // a run that fails may end anywhere
  return m;
}

void CContentWriter::endRun(const Matrix& m, double width) {
  const bool isVertical = state_.font->IsVertical();
  textEnd_ = isVertical ? m.apply(0, -width) : m.apply(width, 0);
  page_.lastTextX = textEnd_.x;
  page_.lastTextY = textEnd_.y;
  // In a column the next run begins beside this one, not below it. And MuPDF is somewhere else after text
  // that it has painted with a pattern that has text itself.
  fullMatrix_ = isVertical || state_.fillPattern.pattern || state_.strokePattern.pattern;
}

template <typename Text>
DRV_FONT::TextRun CContentWriter::showText(const Matrix& onPage, Text text) {
  const DRV_FONT::TextRun run = state_.font->WriteText(text_, text, state_.fontSize, state_.spacing);
  endRun(onPage, run.width);
  return run;
}

void CContentWriter::ShowTextRuns(const Matrix& matrix, std::string_view text) {
  showText(beginRun(matrix), text);
}
void CContentWriter::ShowTextRuns(const Matrix& matrix, std::u16string_view text) {
  showText(beginRun(matrix), text);
}

template <typename Text>
DRV_FONT::TextRun CContentWriter::writeMatrixRun(const Matrix& matrix, Text text, int32_t bidiMode) {
  const auto visual = visualOrder(*state_.font, text, bidiMode);
  const Matrix m = beginRun(matrix);
  const DRV_FONT::TextRun run = visual ? showText(m, std::u16string_view(*visual)) : showText(m, text);
  if (!state_.font->IsVertical()) addDecorations(m, run.width);
  return run;
}
DRV_FONT::TextRun CContentWriter::WriteMatrixRun(const Matrix& matrix, std::string_view text,
                                                 int32_t bidiMode) {
  return writeMatrixRun(matrix, text, bidiMode);
}
DRV_FONT::TextRun CContentWriter::WriteMatrixRun(const Matrix& matrix, std::u16string_view text,
                                                 int32_t bidiMode) {
  return writeMatrixRun(matrix, text, bidiMode);
}

// Callers go on from their own point, whatever the font origin has made of it.
template <typename Text>
DRV_FONT::TextRun CContentWriter::writeTextRun(double x, double y, Text text, int32_t bidiMode) {
  const DRV_FONT::TextRun run = writeMatrixRun(PlaceText(x, y), text, bidiMode);
  const bool isVertical = state_.font->IsVertical();
  page_.lastTextX = isVertical ? x : x + run.width;
  page_.lastTextY = isVertical ? y - upwards() * run.width : y;
  return run;
}
DRV_FONT::TextRun CContentWriter::WriteTextRun(double x, double y, std::string_view text, int32_t bidiMode) {
  return writeTextRun(x, y, text, bidiMode);
}
DRV_FONT::TextRun CContentWriter::WriteTextRun(double x, double y, std::u16string_view text,
                                               int32_t bidiMode) {
  return writeTextRun(x, y, text, bidiMode);
}

void CContentWriter::addDecorations(const Matrix& m, double width) {
  const DRV_FONT::IFont& font = *state_.font;
  const double size = state_.fontSize;
  const auto add = [&](double position) {
    const double thickness = font.GetUnderlineThickness(size) * lineScale_;
    decorations_.push_back({state_.fillColor, thickness, m.apply(0, position), m.apply(width, position)});
  };
  if (state_.fontStyle & fsUnderlined) add(font.GetUnderlinePos(size));
  if (state_.fontStyle & fsStriked) add(font.GetStrikeoutPos(size));
}

void CContentWriter::AddDecorationLine(Point from, Point to, double thickness) {
  if (text_.GetMemSize() == 0) BeginOperators();
  decorations_.push_back(
      {state_.fillColor, thickness * lineScale_, matrix_.apply(from.x, from.y), matrix_.apply(to.x, to.y)});
}

void CContentWriter::Flush() {
  if (text_.GetMemSize() > 0) writeTextObject();
  if (!decorations_.empty()) drawDecorations();
}

void CContentWriter::writeTextObject() {
  textOperators();
  const bool isTagged = openImplicitTag(btP);
  out_.Write("BT\n");
  text_.WriteTo(out_);
  text_.Truncate(0);
  out_.Write(isTagged ? "ET\nEMC\n" : "ET\n");
  if (textMode_ < kFirstClippingMode) return;
  // Ghostscript forgets what was set in a text object that has clipped, and it clips everything away when the
  // next one begins in a clipping mode and leaves it.
  out_.Write("0 Tr\n");
  const CPDFExtGState* extGState = emitted_.extGState;  // set outside of text objects
  ResetState();
  emitted_.extGState = extGState;
  emitted_.textDrawMode = 0;
}

void CContentWriter::drawDecorations() {
  for (const Decoration& line : decorations_) {
    if (forgetsState) ResetState();
    applyLine(out_, line.color, {}, line.thickness, {});
    writeOperator(out_, kPointDecimals, "m\n", line.from.x, line.from.y);
    writeOperator(out_, kPointDecimals, "l\nS\n", line.to.x, line.to.y);
  }
  decorations_.clear();
}

}  // namespace Vidudi
