// Changing the text of a page while it is read.
#include <algorithm>
#include <cmath>
#include <string>
#include <utility>
#include <vector>

#include "content/canvas.h"
#include "content/draw/graphics_state.h"
#include "content/imported_part.h"
#include "content/text/plain.h"
#include "content/writer/content_writer.h"
#include "content/writer/operators.h"
#include "foundation/syntax/plain_writer.h"
#include "interpreter/prepare.h"
#include "interpreter/text/page_text.h"
#include "interpreter/text/text_walk.h"

namespace Vidudi {

using namespace DEDIRO;

namespace {

struct OperatorAhead {
  std::string_view name;  // empty at the end of the content
  double operand = 0;     // the last number in front of it
};

OperatorAhead readOperator(ContentTokenizer& tokens) {
  double operand = 0;
  for (tokens.SkipSpaceAndComments(); !tokens.AtEnd(); tokens.SkipSpaceAndComments()) {
    if (startsNumber(tokens.Peek())) {
      operand = tokens.ReadNumber();
    } else if (IsDelimiter(tokens.Peek())) {
      tokens.SkipValue();
    } else {
      return {tokens.Text(tokens.ReadWord()), operand};
    }
  }
  return {};
}

// Whether the next text begins where the one in front of `tokens` has ended.
bool textGoesOn(ContentTokenizer tokens) {
  constexpr std::string_view kNewPlace[] = {"Td", "TD", "Tm", "T*", "'", "\"", "ET", "BT", ""};
  for (;;) {
    const std::string_view name = readOperator(tokens).name;
    if (name == "Tj" || name == "TJ") return true;
    if (std::ranges::count(kNewPlace, name) > 0) return false;
  }
}

// Of the clip that the text in front of `tokens` becomes with its "ET". The answer also holds for the texts
// behind it, up to the last "ET" in front of what is painted, or the first change of the level.
ClipUse findClipUse(ContentTokenizer tokens, int32_t drawMode) {
  constexpr std::string_view kPaint[] = {"f", "F", "f*", "B", "B*", "b", "b*", "S", "s", "sh", "Do", "BI"};
  constexpr std::string_view kText[] = {"Tj", "TJ", "'", "\""};
  const size_t start = tokens.Offset();
  size_t lastEnd = start, levelChange = tokens.Size();
  bool clips = false;
  std::vector<double> drawModes = {double(drawMode)};  // with those of the open "q"
  while (!drawModes.empty() && !tokens.AtEnd()) {
    const size_t place = tokens.Offset();
    const auto [name, operand] = readOperator(tokens);
    if (name == "ET") {
      clips = true;
      lastEnd = place;
    }
    if (name == "Tr") drawModes.back() = operand;
    if (name == "q" || name == "Q") levelChange = std::min(levelChange, place);
    if (name == "q") drawModes.push_back(drawModes.back());
    if (name == "Q") drawModes.pop_back();
    if (!clips || drawModes.empty()) continue;
    const bool isText = std::ranges::count(kText, name) > 0;
    const bool paints = isText ? std::fmod(drawModes.back(), dmFillClip) != int32_t{dmInvisible}
                               : std::ranges::count(kPaint, name) > 0;
    if (paints) return {{start, std::min(lastEnd, levelChange)}, true};
  }
  return {{start, tokens.Offset()}, false};
}

// What the last text cuts out would become a full area without it.
bool isNeededAsClip(TextWalk& walk) {
  const int32_t drawMode = walk.adaptor.State().textDrawMode;
  if (drawMode < dmFillClip) return false;
  const size_t end = walk.parser.TextPlace().whole.end;
  std::optional<ClipUse>& known = walk.clipUse;
  if (!known || end < known->texts.start || end > known->texts.end) {
    known = findClipUse(ContentTokenizer(walk.page.content.Contents(), end), drawMode);
  }
  return known->isPainted;
}

// Writes the content up to the last text operator, and something else in its place.
class ReplacementWriter {
 public:
  explicit ReplacementWriter(TextWalk& walk)
      : walk_(walk),
        place_(walk.parser.TextPlace()),
        state_(walk.adaptor.State()),
        source_(walk.page.content.Contents()),
        out_(walk.edited) {
    for (const ByteRange& properties : walk.adaptor.TakeMarks()) {
      for (const ByteRange& text : walk.markTexts.Outdate(properties)) leaveOut(text);
    }
  }

  // No codes leave no text.
  int32_t Replace(std::string_view codes) {
    copyUpTo(startWithoutIdleLineBreak());
    out_.Write("\n");
    writeSpacing();
    if (place_.quote) out_.Write("T*\n");

    // New text keeps the gap in front of the old one.
    const double gap = codes.empty() ? 0 : state_.Shift(walk_.parser.TextRecords()[0].Advance);
    const double before = numberFor(gap);
    const double behind = adjustmentFor(gap + measureCodes(state_, codes), walk_.adaptor.LastAdvance());
    const std::string string = codes.empty() ? "" : EscapePDFString(codes);
    if (before == 0 && behind == 0) {
      if (!codes.empty()) out_.Write(string + "Tj\n");
      return finish();
    }
    out_.Write("[");
    writeNumber(before);
    out_.Write(string);
    writeNumber(behind);
    out_.Write("]TJ\n");
    return finish();
  }

  // A drawing takes the place of the text. It is no part of the text object, which goes on behind it.
  int32_t ReplaceByDrawing(const CStream& drawing) {
    copyUpTo(place_.whole.start);
    out_.Write("\n");
    writeSpacing();
    out_.Write("ET\n");
    drawing.WriteTo(out_);
    out_.Write("BT\n");
    const Matrix line = withAnArea(walk_.adaptor.LineMatrix());
    writeOperator(out_, kAllDecimals, "Tm\n", line.a, line.b, line.c, line.d, line.e, line.f);
    const Point reached = state_.lineAdvance;
    const double behind = adjustmentFor(0, state_.font->IsVertical() ? -reached.y : reached.x);
    if (behind != 0) out_.Printf("[%.3f]TJ\n", behind);
    return finish();
  }

  // Keeps the first strings of an array.
  int32_t Cut(size_t kept) {
    copyUpTo(place_.stringEnds[kept - 1]);
    const double length = measureText(state_, walk_.parser.TextRecords().first(kept));
    writeNumber(adjustmentFor(length, walk_.adaptor.LastAdvance()));
    out_.Write("]TJ\n");
    return finish();
  }

 private:
  // Replacing the text of ' leaves a "T*", which need not pile up when that text is replaced again.
  size_t startWithoutIdleLineBreak() const {
    const std::string_view before = source_.Text({walk_.copyMark, place_.whole.start});
    const size_t end = before.find_last_not_of(" \t\r\n") + 1;
    const bool isIdle =
        !place_.quote && walk_.adaptor.WasLineBreakIdle() && before.substr(0, end).ends_with("T*");
    return isIdle ? walk_.copyMark + end - 2 : place_.whole.start;
  }

  // What '"' sets stays in effect.
  void writeSpacing() {
    if (place_.quote != '"') return;
    out_.Printf("%f Tw\n%f Tc\n", double{state_.spacing.word}, double{state_.spacing.character});
  }

  // The number in a "TJ" array that moves on by this length.
  double numberFor(double length) const {
    const double unit = state_.Shift(state_.fontSize / 1000);
    const double number = unit == 0 ? 0 : length / unit;
    return std::abs(number) >= 0.001 ? number : 0;
  }
  void writeNumber(double number) {
    if (number != 0) out_.Printf("%.3f", number);
  }

  // The number that keeps the rest of the line in its place; 0 when there is no need.
  double adjustmentFor(double reached, double wanted) const {
    ContentTokenizer rest = source_;
    rest.MoveTo(place_.whole.end);
    return textGoesOn(rest) ? numberFor(wanted - reached) : 0;
  }

  void leaveOut(ByteRange range) {
    copyUpTo(range.start);
    walk_.copyMark = range.end;
  }
  void copyUpTo(size_t end) { out_.Write(source_.Text({walk_.copyMark, end})); }

  int32_t finish() {
    walk_.copyMark = place_.whole.end;
    return out_.GetError();
  }

  TextWalk& walk_;
  const TextOperatorPlace& place_;
  const ParseState& state_;
  const ContentTokenizer source_;
  CStream& out_;
};

// The walk that has filled the record with its last text, if that has not been changed yet.
TextWalk* walkOfLastText(Context& context, const TPDFStack& stack) {
  TextWalk* walk = walkOfOpenPage(context);
  if (!walk || stack.Page != &walk->page || stack.ContentMark != context.doc.interpreter->contentMark)
    return nullptr;
  return walk->parser.TextBytes().empty() ? nullptr : walk;
}

ReplacementWriter beginChange(Context& context, TextWalk& walk) {
  ++context.doc.interpreter->contentMark;
  return ReplacementWriter(walk);
}

// Draws into a stream that becomes a part of the content, wherever that leaves the graphics state. Afterwards
// the caller goes on with his own page, colours and text.
class InsertedDrawing {
 public:
  InsertedDrawing(Context& context, CStream& out)
      : doc_(context.doc),
        state_(doc_.gState),
        page_(doc_.contentWriter),
        writer_(*doc_.canvas, doc_.gState, out) {
    writer_.ResetState();
    doc_.gState.extGState = nullptr;  // what is in effect there
    doc_.contentWriter = &writer_;
  }
  InsertedDrawing(const InsertedDrawing&) = delete;
  InsertedDrawing& operator=(const InsertedDrawing&) = delete;
  ~InsertedDrawing() {
    doc_.contentWriter = page_;
    doc_.gState = std::move(state_);
  }

  int32_t Close() {
    writer_.CloseContent();
    return writer_.GetError();
  }

 private:
  Document& doc_;
  TGraphicState state_;
  CContentWriter* const page_;
  CContentWriter writer_;
};

// Where new text begins: behind the gap in front of the old one, and beside the middle of a column.
Matrix startOfText(const TextWalk& walk, bool isColumn) {
  const ParseState& state = walk.adaptor.State();
  const Point gap = state.Along(state.Shift(walk.parser.TextRecords()[0].Advance));
  if (!state.font->IsVertical()) return {.e = gap.x, .f = gap.y};
  return {.e = -state.fontSize / 2, .f = isColumn ? gap.y : gap.y - state.fontSize};
}

template <class Text>
int32_t drawText(Context& context, const TextWalk& walk, Text text, const TPDFStack& stack, CStream& out) {
  TGraphicState& state = context.doc.gState;
  writeSaveAndMatrix(out, walk.adaptor.State().ctm.inverse());
  out.Write("0 Ts\n");
  InsertedDrawing drawing(context, out);
  setFillColorSpace(context, stack.FillCS);
  throwIfFailed(setFillColor(context, stack.FillColor));
  setStrokeColorSpace(context, stack.StrokeCS);
  throwIfFailed(setStrokeColor(context, stack.StrokeColor));
  state.fillPattern = state.strokePattern = {};
  state.textDrawMode = stack.DrawMode;
  state.lineWidth = narrowOperand(stack.LineWidth * stack.ctm.scale());
  state.dash.clear();
  const Matrix place = startOfText(walk, state.font->IsVertical()) * stack.tm * stack.ctm;
  if (const int32_t code = writeTextMatrix(context, place, text); code < 0) return code;
  const int32_t code = drawing.Close();
  out.Write("Q\n");
  return code;
}

template <class Text>
int32_t replaceInActiveFont(Context& context, Text text, TPDFStack& stack) {
  if (stack.TextLen == 0) return 0;
  if (!context.doc.gState.font) return kNoActiveFont;
  TextWalk* walk = walkOfLastText(context, stack);
  if (!walk) return kStackNotInitialized;
  if (isNeededAsClip(*walk)) return kCannotReplaceMultibyte;
  if (text.empty()) return beginChange(context, *walk).Replace({});
  CStream drawing(256);
  if (const int32_t code = drawText(context, *walk, text, stack, drawing); code < 0) return code;
  return beginChange(context, *walk).ReplaceByDrawing(drawing);
}

}  // namespace

int32_t replacePageText(Context& context, std::string_view codes, TPDFStack& stack) {
  if (stack.TextLen == 0) return 0;
  TextWalk* walk = walkOfLastText(context, stack);
  if (!walk) return kStackNotInitialized;
  if (stack.DeleteKerningAt > 0) {
    const auto kept = static_cast<size_t>(std::exchange(stack.DeleteKerningAt, 0));
    const std::span<const TTextRecordA> records = walk->parser.TextRecords();
    if (kept >= records.size()) return 0;
    const auto isEmpty = [](const TTextRecordA& record) { return record.Length == 0; };
    const bool leavesNothing = std::ranges::all_of(records.first(kept), isEmpty);
    if (leavesNothing && isNeededAsClip(*walk)) return kCannotReplaceMultibyte;
    return beginChange(context, *walk).Cut(kept);
  }
  if (codes.empty() && isNeededAsClip(*walk)) return kCannotReplaceMultibyte;
  DRV_FONT::IFont& font = *walk->adaptor.GetFont();
  if (!codes.empty() && font.GetFontType() == ftType0) return kCannotReplaceMultibyte;
  // A subset that is still to be made needs the new glyphs. One that is missing need not cost the document.
  const int32_t code = font.IsImported() ? 0 : codeOf([&] { font.AddUsedCodes(codes); });
  if (code < 0) return code == kMissingGlyph ? withType(E_FONT_ERROR, code) : code;
  return beginChange(context, *walk).Replace(codes);
}

int32_t replacePageTextEx(Context& context, std::string_view text, TPDFStack& stack) {
  return replaceInActiveFont(context, text, stack);
}

int32_t replacePageTextEx(Context& context, std::u16string_view text, TPDFStack& stack) {
  return replaceInActiveFont(context, text, stack);
}

int32_t flushPageContent(Context& context, TPDFStack& stack) {
  TextWalk* walk = walkOfOpenPage(context);
  if (!walk || stack.Page != &walk->page) return kStackNotInitialized;
  if (walk->copyMark > 0) {
    CPDFPage& page = prepareForParsing(context);
    CStream& content = page.content;
    const ImportedPartKeeper importedPart(context.doc, page);
    const ContentTokenizer source(content.Contents());
    walk->edited.Write(source.Text({walk->copyMark, source.Size()}));
    if (walk->edited.GetError() < 0) return walk->edited.GetError();
    content.AttachBuffer(walk->edited.DetachBuffer());
    content.SetMemPos(content.GetMemSize());
    importedPart.FollowChange();
    walk->markTexts.Forget(context);
    openWriter(context).BeginEdition();
  }
  return initStack(context, stack);
}

}  // namespace Vidudi
