// Changing the text of a page while it is read.
#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "content/canvas.h"
#include "content/draw/graphics_state.h"
#include "content/text/plain.h"
#include "foundation/syntax/plain_writer.h"
#include "interpreter/prepare.h"
#include "interpreter/text/page_text.h"
#include "interpreter/text/text_walk.h"

namespace Vidudi {

using namespace DEDIRO;

namespace {

// Whether the next text begins where the one in front of `tokens` has ended.
bool textGoesOn(ContentTokenizer tokens) {
  constexpr std::string_view kNewPlace[] = {"Td", "TD", "Tm", "T*", "'", "\"", "ET", "BT"};
  for (tokens.SkipSpaceAndComments(); !tokens.AtEnd(); tokens.SkipSpaceAndComments()) {
    if (startsNumber(tokens.Peek())) {
      tokens.ReadNumber();
    } else if (IsDelimiter(tokens.Peek())) {
      tokens.SkipValue();
    } else {
      const std::string_view word = tokens.Text(tokens.ReadWord());
      if (word == "Tj" || word == "TJ") return true;
      if (std::ranges::count(kNewPlace, word) > 0) return false;
    }
  }
  return false;
}

// Writes the content up to the last text operator, and something else in its place.
class ReplacementWriter {
 public:
  explicit ReplacementWriter(TextWalk& walk)
      : walk_(walk),
        place_(walk.parser.TextPlace()),
        state_(walk.adaptor.State()),
        source_(walk.page.content.Contents()),
        out_(walk.edited) {}

  // No codes leave no text.
  int32_t Replace(std::string_view codes) {
    copyUpTo(startWithoutIdleLineBreak());
    out_.Write("\n");
    if (place_.quote == '"') {
      out_.Printf("%f Tw\n%f Tc\n", double{state_.spacing.word}, double{state_.spacing.character});
    }
    if (place_.quote) out_.Write("T*\n");

    const std::string string = codes.empty() ? "" : EscapePDFString(codes);
    if (const double adjustment = adjustmentFor(measureCodes(state_, codes)); adjustment != 0) {
      out_.Write("[" + string);
      out_.Printf("%.3f]TJ\n", adjustment);
    } else if (!codes.empty()) {
      out_.Write(string + "Tj\n");
    }
    return finish();
  }

  // Keeps the first strings of an array.
  int32_t Cut(size_t kept) {
    copyUpTo(place_.stringEnds[kept - 1]);
    const auto measure = state_.font->IsVertical() ? measureColumn : measureText;
    const double adjustment = adjustmentFor(measure(state_, walk_.parser.TextRecords().first(kept)));
    if (adjustment != 0) out_.Printf("%.3f", adjustment);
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

  // The number for a "TJ" array that keeps the rest of the line in its place; 0 when there is no need.
  double adjustmentFor(double newWidth) const {
    ContentTokenizer rest = source_;
    rest.MoveTo(place_.whole.end);
    if (!textGoesOn(rest)) return 0;
    // A positive number moves to the left, but down a column.
    const double em = state_.fontSize * (state_.font->IsVertical() ? -1 : state_.spacing.scaling / 100.0);
    const double adjustment = em == 0 ? 0 : (newWidth - walk_.adaptor.LastAdvance()) * 1000 / em;
    return std::abs(adjustment) >= 0.001 ? adjustment : 0;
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

template <class Text>
int32_t replaceInActiveFont(Context& context, Text text, TPDFStack& stack) {
  if (stack.TextLen == 0) return 0;
  if (!context.doc.gState.font) return kNoActiveFont;
  TextWalk* walk = walkOfLastText(context, stack);
  if (!walk) return kStackNotInitialized;
  if (const int32_t code = beginChange(context, *walk).Replace({}); code < 0) return code;
  if (text.empty()) return 0;
  setFillColorSpace(context, stack.FillCS);
  setFillColor(context, stack.FillColor);
  setStrokeColorSpace(context, stack.StrokeCS);
  setStrokeColor(context, stack.StrokeColor);
  context.doc.gState.textDrawMode = stack.DrawMode;
  // The record has the place on the page, and drawing takes the caller's coordinates.
  const Matrix toCaller = openWriter(context).GetPageMatrix().inverse();
  return writeTextMatrix(context, stack.tm * stack.ctm * toCaller, text);
}

}  // namespace

int32_t replacePageText(Context& context, std::string_view codes, TPDFStack& stack) {
  if (stack.TextLen == 0) return 0;
  TextWalk* walk = walkOfLastText(context, stack);
  if (!walk) return kStackNotInitialized;
  if (stack.DeleteKerningAt > 0) {
    const auto kept = static_cast<size_t>(std::exchange(stack.DeleteKerningAt, 0));
    return kept < walk->parser.TextRecords().size() ? beginChange(context, *walk).Cut(kept) : 0;
  }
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
    CStream& content = prepareForParsing(context).content;
    const ContentTokenizer source(content.Contents());
    walk->edited.Write(source.Text({walk->copyMark, source.Size()}));
    if (walk->edited.GetError() < 0) return walk->edited.GetError();
    content.AttachBuffer(walk->edited.DetachBuffer());
    content.SetMemPos(content.GetMemSize());
    openWriter(context).BeginEdition();
  }
  return initStack(context, stack);
}

}  // namespace Vidudi
