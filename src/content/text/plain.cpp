/*
 * Writes and measures text in the active font, and keeps the settings that go with it. The writing
 * and measuring calls have an 8-bit and a UTF-16 form; both make a view of their characters and
 * end in the same template, run inside a wrapper such as Guarded that takes the operation's name.
 * Before writing, beginText checks the font and drops an open path; then the numbers are checked
 * and the content writer gets the text. Continued text keeps its position in the document and its
 * line step in the graphics state, so BeginContinueText has to come before the first line.
 */
#include "content/text/plain.h"

#include <algorithm>
#include <string>

#include "content/canvas.h"
#include "content/draw/coordinates.h"
#include "content/fonts/select.h"
#include "content/numbers.h"
#include "document/cpdf.h"
#include "fontdriver/text/cjk.h"
#include "foundation/text/view.h"

namespace Vidudi {
namespace {

using namespace DEDIRO;

// Letters of right-to-left scripts and directional controls.
bool needsReordering(char16_t c) {
  // Both ends of a range belong to it. The Hebrew letter 0x05D0 falls into the first, while the
  // last stops at 0xFEFE so that a byte order mark, 0xFEFF, does not count.
  constexpr std::pair<char16_t, char16_t> kRanges[] = {{0x0590, 0x074F}, {0x0780, 0x07BF}, {0x200E, 0x200F},
                                                       {0x202A, 0x202E}, {0xFB1D, 0xFB4F}, {0xFB50, 0xFDFF},
                                                       {0xFE70, 0xFEFE}};
  return std::ranges::any_of(kRanges,
                             [c](const auto& range) { return c >= range.first && c <= range.second; });
}

// Tells the two forms apart inside the shared templates, for instance where a CJK code page rules
// out UTF-16 text.
template <typename Text>
constexpr bool kIsUtf16 = std::is_same_v<Text, std::u16string_view>;

// Null is an empty text.
template <typename Char>
std::basic_string_view<Char> viewOf(const Char* text, uint32_t length) {
  // The length given with a null pointer is ignored; otherwise the view would claim characters
  // that cannot be read.
  return {text, text ? length : 0};
}

// The text is looked at before the matrix, so a null matrix is an error only when there is
// something to write.
template <typename Text>
int32_t writeThrough(Context& context, const TPDFMatrix* matrix, Text text) {
  if (text.empty()) return 0;
  return matrix ? writeTextMatrix(context, *matrix, text) : kNullPointer;
}

// `start` is the pair of radius and yOrigin from the public call; it is placed first and then
// turned together with the text.
template <typename Text>
int32_t writeAngleText(Context& context, Text text, double angle, Point center, Point start) {
  if (text.empty()) return 0;
  if (const int32_t code = beginText<Text>(context); code < 0) return code;
  checkNumbers(center.x, center.y, start.x, start.y);
  checkAngles(angle);
  // With top-down coordinates y grows downwards, so the sign is changed to keep the sense of the
  // turn on the page: 30 becomes -30.
  const Matrix turned = rotationMatrix(context.doc.gState.pageCoords == pcTopDown ? -angle : angle, center);
  const Matrix matrix = openWriter(context).PlaceText(start.x, start.y) * turned;
  const double width = openWriter(context).WriteMatrixRun(matrix, text, context.settings.bidiMode).width;
  // Measured along the baseline before the turn: a radius of 10 and a width of 50 give 60, which
  // can be the radius of the next call.
  if (kIsUtf16<Text>) {
    context.doc.canvas->lastTextX = start.x + width;  // from where the next text can go on
    context.doc.canvas->lastTextY = start.y;
  }
  warnOfMissingGlyphs(context);
  return 0;
}

template <typename Text>
int32_t addContinueText(Context& context, Text text) {
  // A reference into the document, so that the move below is there for the next call.
  Point& position = context.doc.continuePosition;
  // On an error the position stays where it was. Empty text returns 0 and still moves on, which
  // leaves a blank line.
  if (const int32_t code = writeText(context, position.x, position.y, text); code < 0) return code;
  const TGraphicState& state = context.doc.gState;
  // The font can be null here, because writeText returns for empty text before it checks for one.
  // UTF-16 text moves on in y even with a vertical font.
  if (!kIsUtf16<Text> && state.font && state.font->IsVertical()) {
    position.x += state.leading;
  } else {
    // With leading 14 and y 700, the next line is at 714 top-down and at 686 bottom-up.
    position.y += state.pageCoords == pcTopDown ? state.leading : -state.leading;
  }
  return 0;
}

}  // namespace

// The font is checked before the writer is touched, so a call that fails for its font leaves the
// open path alone. The type has to be named in the call, as no argument gives it.
template <typename Text>
int32_t beginText(Context& context) {
  const DRV_FONT::IFont* font = context.doc.gState.font;
  if (!font) return kNoActiveFont;
  if (kIsUtf16<Text> && DRV_FONT::isCJKCodePage(font->GetCodePage())) return kNeedsAnsiForm;
  // HasSegments is false for a path that has only a start point, so such a path is kept and causes
  // no warning.
  if (CContentWriter& page = openWriter(context); page.HasSegments()) {
    page.DiscardPath();
    context.Warn(kPathLost);
  }
  return 0;
}

// Has to run after the font has handled the text. Only new missing glyphs trigger the warning, but
// the number it passes on is that of GetMissingGlyphs.
void warnOfMissingGlyphs(Context& context) {
  DRV_FONT::IFont& font = activeFont(context);
  if (font.GetNewMissingGlyphs() > 0)
    context.Warn(kGlyphsMissing, font.GetBaseFont(), font.GetMissingGlyphs());
}

template <typename Text>
int32_t writeText(Context& context, double x, double y, Text text) {
  // Comes before beginText, so that empty text neither needs a font nor costs the caller an open
  // path.
  if (text.empty()) return 0;
  if (const int32_t code = beginText<Text>(context); code < 0) return code;
  checkNumbers(x, y);
  openWriter(context).WriteTextRun(x, y, text, context.settings.bidiMode);
  warnOfMissingGlyphs(context);
  return 0;
}

template <typename Text>
int32_t writeTextMatrix(Context& context, const Matrix& matrix, Text text) {
  if (text.empty()) return 0;
  if (const int32_t code = beginText<Text>(context); code < 0) return code;
  // The font can be used below without a test, since beginText has returned for a missing one.
  // With a vertical font of size 12 the shift is 6, otherwise 0.
  const TGraphicState& state = context.doc.gState;
  checkNumbers(matrix);
  // The glyphs of a column stand centred on its line.
  const Matrix centred = Matrix{.e = state.font->IsVertical() ? state.fontSize / 2 : 0} * matrix;
  openWriter(context).WriteMatrixRun(centred, text, context.settings.bidiMode);
  return 0;
}

// Failures are thrown, because the return value is the width. Unlike writing, measuring does not
// go through beginText, so it drops no path.
template <typename Text>
double textWidth(Context& context, Text text) {
  DRV_FONT::IFont& font = activeFont(context);
  if (kIsUtf16<Text> && DRV_FONT::isCJKCodePage(font.GetCodePage())) throw CDrvException(kNeedsAnsiForm);
  const TGraphicState& state = context.doc.gState;
  const double width = font.GetTextWidth(text, state.fontSize, state.spacing);
  warnOfMissingGlyphs(context);
  return width;
}

// The definitions are in this source file while the header only declares them, so other sources
// link to these instances. A further text type would need its own lines here.
template int32_t beginText<std::string_view>(Context&);
template int32_t writeText(Context&, double, double, std::string_view);
template int32_t writeTextMatrix(Context&, const Matrix&, std::string_view);
template double textWidth(Context&, std::string_view);
template int32_t beginText<std::u16string_view>(Context&);
template int32_t writeText(Context&, double, double, std::u16string_view);
template int32_t writeTextMatrix(Context&, const Matrix&, std::u16string_view);
template double textWidth(Context&, std::u16string_view);

// Stores left, bottom, right and top with y growing upwards, whatever the caller's coordinates
// are. With a topDownHeight of 800, the call (50, 100, 200, 50) in top-down coordinates gives 50,
// 650, 250 and 700, apart from the slack.
int32_t setTextRect(Context& context, double x, double y, double width, double height) {
  if (!context.doc.canvas) return kNoOpenPage;
  checkNumbers(x, y, width, height);
  const float leading = context.doc.gState.leading;
  // The height is rounded to float as the leading was. Otherwise 12.1 for both would fail, since
  // 12.1 as a float is about 12.1000004. Without a height or a leading there is nothing to
  // compare.
  if (height > 0 && leading > 0 && leading > static_cast<float>(height)) return kHeightBelowLeading;
  const double top = context.doc.gState.pageCoords == pcTopDown ? topDownHeight(context.doc) - y : y;
  // The slack moves the lower and right edges outwards. A negative width counts as 1, while 0
  // stays 0.
  context.settings.textRect = {x, height > 0 ? top - height - kTextRectSlack : kNoLowerEdge,
                               x + (width < 0 ? 1 : width) + kTextRectSlack, top};
  return 0;
}

int32_t CPDF::WriteTextA(double x, double y, const char* text, uint32_t length) {
  return Guarded("WriteText",
                 [&](Context& context) { return writeText(context, x, y, viewOf(text, length)); });
}
int32_t CPDF::WriteTextW(double x, double y, const char16_t* text, uint32_t length) {
  return Guarded("WriteText",
                 [&](Context& context) { return writeText(context, x, y, viewOf(text, length)); });
}

int32_t CPDF::WriteTextMatrixA(const TPDFMatrix* matrix, const char* text, uint32_t length) {
  return Guarded("WriteTextMatrix",
                 [&](Context& context) { return writeThrough(context, matrix, viewOf(text, length)); });
}
int32_t CPDF::WriteTextMatrixW(const TPDFMatrix* matrix, const char16_t* text, uint32_t length) {
  return Guarded("WriteTextMatrix",
                 [&](Context& context) { return writeThrough(context, matrix, viewOf(text, length)); });
}

// The text ends at its null character, as no length is passed. The turn is around x and y; radius
// and yOrigin say where the text starts.
int32_t CPDF::WriteAngleTextA(const char* text, double angle, double x, double y, double radius,
                              double yOrigin) {
  return Guarded("WriteAngleText", [&](Context& context) {
    return writeAngleText(context, viewOrEmpty(text), angle, {x, y}, {radius, yOrigin});
  });
}
int32_t CPDF::WriteAngleTextW(const char16_t* text, double angle, double x, double y, double radius,
                              double yOrigin) {
  return Guarded("WriteAngleText", [&](Context& context) {
    return writeAngleText(context, viewOrEmpty(text), angle, {x, y}, {radius, yOrigin});
  });
}

// Errors are reported under the name WriteText, not under that of this call.
int32_t CPDF::AddContinueTextA(const char* text) {
  return Guarded("WriteText", [&](Context& context) { return addContinueText(context, viewOrEmpty(text)); });
}
int32_t CPDF::AddContinueTextW(const char16_t* text) {
  return Guarded("WriteText", [&](Context& context) { return addContinueText(context, viewOrEmpty(text)); });
}

double CPDF::GetTextWidthA(const char* text, uint32_t length) {
  return Answer("GetTextWidth", [&](Context& context) { return textWidth(context, viewOf(text, length)); });
}
// Uses Guarded rather than Answer because it needs the code: text refused for a CJK code page
// returns that code as its width. After other failures the result is `width`, which is 0 unless
// the measuring was completed.
double CPDF::GetTextWidthW(const char16_t* text, uint32_t length) {
  double width = 0;
  const int32_t code =
      Guarded("GetTextWidth", [&](Context& context) { width = textWidth(context, viewOf(text, length)); });
  return code == kNeedsAnsiForm ? code : width;
}

double CPDF::GetLastTextPosX() {
  return AnswerOrCode("GetLastTextPosX", [](Context& context) { return currentCanvas(context).lastTextX; });
}
double CPDF::GetLastTextPosY() {
  return AnswerOrCode("GetLastTextPosY", [](Context& context) { return currentCanvas(context).lastTextY; });
}

int32_t CPDF::BeginContinueText(double x, double y) {
  return Guarded("BeginContinueText", [&](Context& context) {
    // Called only for its check: it throws when no font is active, before anything is changed.
    activeFont(context);
    TGraphicState& state = context.doc.gState;
    // This stays in the graphics state after the continued text, so a later GetLeading returns the
    // font size.
    if (state.leading == 0) state.leading = static_cast<float>(state.fontSize);
    context.doc.continuePosition = {x, y};
  });
}
int32_t CPDF::EndContinueText() { return 0; }  // closes nothing; scripts call it for symmetry

int32_t CPDF::SetCharacterSpacing(double value) {
  return Guarded("SetCharacterSpacing",
                 [&](Context& context) { context.doc.gState.spacing.character = checkedFloat(value); });
}
double CPDF::GetCharacterSpacing() {
  return Answer("GetCharacterSpacing", [](Context& context) { return context.doc.gState.spacing.character; });
}
int32_t CPDF::SetWordSpacing(double value) {
  return Guarded("SetWordSpacing",
                 [&](Context& context) { context.doc.gState.spacing.word = checkedFloat(value); });
}
double CPDF::GetWordSpacing() {
  return Answer("GetWordSpacing", [](Context& context) { return context.doc.gState.spacing.word; });
}
int32_t CPDF::SetTextScaling(double percent) {
  return Guarded("SetTextScaling", [&](Context& context) {
    // The negated test also refuses NaN, for which every comparison is false.
    if (!(percent > 0)) return kInvalidValue;
    context.doc.gState.spacing.scaling = checkedFloat(percent);
    return 0;
  });
}
double CPDF::GetTextScaling() {
  return Answer("GetTextScaling", [](Context& context) { return context.doc.gState.spacing.scaling; });
}
int32_t CPDF::SetLeading(double value) {
  return Guarded("SetLeading", [&](Context& context) { context.doc.gState.leading = checkedFloat(value); });
}
double CPDF::GetLeading() {
  return Answer("GetLeading", [](Context& context) { return context.doc.gState.leading; });
}
int32_t CPDF::SetTextRise(double value) {
  return Guarded("SetTextRise", [&](Context& context) { context.doc.gState.textRise = checkedFloat(value); });
}
double CPDF::GetTextRise() {
  return Answer("GetTextRise", [](Context& context) { return context.doc.gState.textRise; });
}
int32_t CPDF::SetTextDrawMode(int32_t mode) {
  return Guarded("SetTextDrawMode", [&](Context& context) { context.doc.gState.textDrawMode = mode; });
}
int32_t CPDF::GetTextDrawMode() {
  return Answer("GetTextDrawMode", [](Context& context) { return context.doc.gState.textDrawMode; });
}
int32_t CPDF::SetBidiMode(int32_t mode) {
  return Guarded("SetBidiMode", [&](Context& context) {
    // Depends on the order of the constants, from bmLeftToRight up to bmNone. OwnDirection changes
    // this same setting for as long as it lives and then puts it back.
    if (mode < bmLeftToRight || mode > bmNone) return kUnknownConstant;
    context.settings.bidiMode = mode;
    return 0;
  });
}
int32_t CPDF::GetBidiMode() {
  return Answer("GetBidiMode", [](Context& context) { return context.settings.bidiMode; });
}
// Returns the index of the first such character, or -1 when there is none. So 0 is a hit: two
// Latin letters followed by 0x05D0 give 2, and null text gives -1.
int32_t CPDF::IsBidiText(const char16_t* text) {
  const std::u16string_view characters = text ? text : u"";
  const auto found = std::ranges::find_if(characters, needsReordering);
  return found == characters.end() ? -1 : static_cast<int32_t>(found - characters.begin());
}

int32_t CPDF::SetTextRect(double x, double y, double width, double height) {
  return Guarded("SetTextRect", setTextRect, x, y, width, height);
}
int32_t CPDF::GetTextRect(double* left, double* bottom, double* right, double* top) {
  return Guarded("GetTextRect", [&](Context& context) {
    // Checked before the first write, so a null pointer leaves the other variables unchanged.
    if (!left || !bottom || !right || !top) return kNullPointer;
    // Handed out as stored by setTextRect: y grows upwards, the slack is included, and the bottom
    // is kNoLowerEdge when no height was given.
    const Box& rect = context.settings.textRect;
    *left = rect[0];
    *bottom = rect[1];
    *right = rect[2];
    *top = rect[3];
    return 0;
  });
}

int32_t CPDF::SetTabLen(int32_t spaces) {
  return Guarded("SetTabLen", [&](Context& context) {
    // Both 1 and 256 are allowed; a refused value leaves the old length in place.
    if (spaces < 1 || spaces > 256) return kInvalidValue;
    context.settings.tabLength = spaces;
    return 0;
  });
}
int32_t CPDF::GetTabLen() {
  return Answer("GetTabLen", [](Context& context) { return context.settings.tabLength; });
}

}  // namespace Vidudi
