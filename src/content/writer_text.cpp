// Text objects. Runs on one baseline share a TJ array; the gaps between them are numbers in it.
#include <algorithm>
#include <cmath>

#include "content/content_writer.h"
#include "fontdriver/text/bidi.h"

namespace Vidudi {
namespace {

using DEDIRO::Matrix;
using DEDIRO::Point;

constexpr int32_t kFillAndStroke = 2;      // a text draw mode
constexpr int32_t kFirstClippingMode = 4;  // text draw modes that add the text to the clipping path
constexpr double kLargestGap = 16384;      // thousandths of the font size

// Modes 4 to 7 paint like 0 to 3 and also clip: 0, 2, 4 and 6 fill, 1, 2, 5 and 6 stroke, 3 and 7
// do neither.
bool fillsText(int32_t mode) { return mode % 4 == 0 || mode % 4 == 2; }
bool strokesText(int32_t mode) { return mode % 4 == 1 || mode % 4 == 2; }

constexpr double kSlant = 0.2679491;  // of an emulated italic: 15 degrees

uint8_t paragraphLevel(int32_t bidiMode) { return bidiMode == bmRightToLeft; }

}  // namespace

// Operators of the text object come between its strings.
DEDIRO::CStream& CContentWriter::textOperators() {
  // An operator written inside the open string would be taken for text, so the string and its
  // array are closed first.
  if (arrayOpen_) text_.Write(")]TJ\n");
  arrayOpen_ = false;
  return text_;
}

// Writes the operators for what differs from emitted_. It has to run before writeTextMatrix,
// because it may ask for a full matrix, and the gap is counted in the font size recorded here.
void CContentWriter::applyTextState() {
  const bool isBold = state_.emulateBold && state_.textDrawMode == 0;
  const int32_t mode = isBold ? kFillAndStroke : state_.textDrawMode;
  // The clip of a text takes effect with the end of its text object.
  if (emitted_.textDrawMode >= kFirstClippingMode && emitted_.textDrawMode != mode) flush();
  // Tested after the flush, which may have just emptied the buffer. BT resets the text matrix, so
  // the first run of an object needs a Tm.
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
  applyTextColors(mode);
  if (differs(emitted_.textDrawMode, mode)) textOperators().Printf("%d Tr\n", mode);
  const double size = state_.font->GetFontSize();
  if (emitted_.font != state_.font || emitted_.fontSize != size) {
    textOperators().Printf("%s %f Tf\n", state_.font->UseName().c_str(), size);
    emitted_.font = state_.font;
    emitted_.fontSize = size;
  }
}

void CContentWriter::applyTextColors(int32_t mode) {
  if (fillsText(mode) && emitted_.fillColor != state_.fillColor) applyFillState(textOperators(), state_);
  if (mode == state_.textDrawMode) {
    if (strokesText(mode)) applyLineState(textOperators(), state_);
    return;
  }
  // Bold is emulated by an outline in the colour of the text.
  const DRV_FONT::IFont& font = *state_.font;
  const auto weight = static_cast<float>(DRV_FONT::weightOf(font.GetStyle()));
  TGraphicState outline;
  outline.strokeColor = state_.fillColor;
  // A style of weight 700 over a font file of weight 400 gives a width of 300 / 1000 = 0.3; a file
  // at least as heavy as the style gives 0.
  outline.lineWidth =
      std::max(weight - static_cast<float>(DRV_FONT::weightOf(font.GetFileStyle())), 0.f) / 1000;
  applyLineState(textOperators(), outline);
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
  // across stays in the units of m.e and m.f; along is divided by the length twice, which gives
  // units of text space.
  const double across = (move.y * m.a - move.x * m.b) / length;
  const double along = (move.x * m.a + move.y * m.b) / (length * length);
  // A positive number in TJ moves back, hence the sign, and Tz scales these numbers too. A step of
  // 6 at size 12 gives -500 at a scaling of 100 and -1000 at 50.
  const double gap = -along * 1000 / emitted_.fontSize * 100 / state_.spacing.scaling;
  if (std::abs(across) >= 0.001 || std::abs(gap) >= kLargestGap) return false;
  // Less than a thousandth of the font size: the run goes on in the open string or, after other
  // operators, in a new array without a number.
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
  // Whichever way was taken, a string is open on return, and the font writes its bytes into it.
  if (!arrayOpen_) text_.Write("[(");
  arrayOpen_ = true;
}

// The start of the baseline, or of the column of a vertical font, which hangs from its point.
Point CContentWriter::placeText(double x, double y) const {
  const double size = state_.font->GetFontSize();
  const bool isTop = state_.fontOrigin == orTopLeft;
  // With size 12 and upwards() at 1, y 100 becomes 88 for a horizontal font with a top left
  // origin, and 112 for a vertical font with another origin.
  if (state_.font->IsVertical()) return {x + size / 2, isTop ? y : y + upwards() * size};
  return {x, isTop ? y - upwards() * size : y};
}

template <typename Text>
int64_t CContentWriter::writeTextRun(double x, double y, Text text) {
  page_.lastTextX = x;
  page_.lastTextY = y;
  DRV_FONT::IFont& font = *state_.font;
  const Point start = placeText(x, y);

  applyTextState();
  Matrix m = Matrix{1, 0, 0, upwards(), start.x, start.y} * matrix_;
  if (state_.emulateItalic) {
    // Adds a part of the baseline direction to the upward axis, so the slant follows rotated text:
    // 1 0 0 1 becomes 1 0 0.268 1, and a point 10 units up moves 2.68 to the right.
    m.c += kSlant * m.a;
    m.d += kSlant * m.b;
  }
  writeTextMatrix(m);
  DRV_FONT::TextRun run;
  if constexpr (std::is_same_v<Text, std::string_view>) {
    run = font.WriteTextA(text_, text, state_.spacing);
  } else {
    run = font.WriteTextW(text_, text, state_.spacing);
  }
  if (font.IsVertical()) {
    page_.lastTextY -= upwards() * run.width;
    fullMatrix_ = true;  // the next run begins beside this one, not below it
    return run.bytes;
  }
  page_.lastTextX += run.width;
  textEnd_ = m.apply(run.width, 0);
  addDecorations(m, run.width);
  return run.bytes;
}

int64_t CContentWriter::WriteTextRunA(double x, double y, std::string_view text, int32_t bidiMode) {
  const DRV_FONT::IFont& font = *state_.font;
  if (!font.IsBidi()) return writeTextRun(x, y, text);
  std::u16string characters;
  for (char code : text) {
    // char may be signed: without the cast, code 233 would index the map at -23.
    const char16_t character = font.GetEncodingMap()[static_cast<uint8_t>(code)];
    characters += character ? character : u'?';
  }
  DRV_FONT::BidiReorderText(characters, paragraphLevel(bidiMode));
  return writeTextRun(x, y, std::u16string_view(characters));
}

int64_t CContentWriter::WriteTextRunW(double x, double y, std::u16string_view text, int32_t bidiMode) {
  const DRV_FONT::IFont& font = *state_.font;
  // A bidi font is reordered in every mode, with paragraph level 0 unless the mode is
  // bmRightToLeft. Another font needs both a mode and Unicode input.
  if (!font.IsBidi() && (bidiMode == bmNone || !font.TakesUnicode())) return writeTextRun(x, y, text);
  std::u16string reordered(text);
  DRV_FONT::BidiReorderText(reordered, paragraphLevel(bidiMode));
  return writeTextRun(x, y, std::u16string_view(reordered));
}

void CContentWriter::addDecorations(const Matrix& m, double width) {
  const DRV_FONT::IFont& font = *state_.font;
  const float thickness = static_cast<float>(font.GetUnderlineThickness());
  // Only collected here, with colour and end points fixed now, because path operators may not
  // stand between BT and ET; flush draws the lines after the text.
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
    // The q stands in front of all operators in text_, so a later Q returns to the state from
    // before the text, not to emitted_. That also undoes the clip.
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
