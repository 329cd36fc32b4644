/*
 * Lays out text and writes it, or only measures its height, by running an FTextDriver over a
 * SourceText; for measuring, the driver gets no writer. Text for the open canvas goes through
 * beginText first. Then a SettingsGuard makes the coordinates count upwards; it has to outlive the
 * driver, because its destructor puts the state back. Text blocks take neither step: they work on
 * the state and writer that the caller hands in, with commands off.
 */
#include "content/formatted/formatted_text.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "content/canvas.h"
#include "content/fonts/form_fonts.h"
#include "content/fonts/select.h"
#include "content/formatted/driver.h"
#include "content/text/plain.h"
#include "document/state/resources.h"

namespace Vidudi {
namespace {

using DEDIRO::CDrvException;
using DEDIRO::throwIfFailed;

constexpr uint32_t kDecorations = fsUnderlined | fsStriked;

// Text is laid out bottom-up, and what it changes for itself is put back on every way out. Font, character
// spacing, scaling, colour and tab length stay as the commands have left them, unless it was only measured.
class SettingsGuard {
 public:
  enum class Restores { Layout, Everything };

  // The old values are copied before the body changes anything. A font must be active, since the
  // destructor uses before_.font without a check.
  SettingsGuard(Context& context, Restores restores)
      : context_(context),
        restores_(restores),
        before_(context.doc.gState),
        tabLength_(context.settings.tabLength),
        autoTemplateCoords_(context.doc.resources->autoTemplateCoords) {
    TGraphicState& state = context.doc.gState;
    if (before_.pageCoords == pcTopDown) {
      context.doc.resources->autoTemplateCoords = pcTopDown;
      state.pageCoords = pcBottomUp;
      state.fontOrigin = orDownLeft;  // the page-break callback draws in these coordinates too
    }
    UpdatePageMatrix(context);
  }
  SettingsGuard(const SettingsGuard&) = delete;
  SettingsGuard& operator=(const SettingsGuard&) = delete;

  ~SettingsGuard() {
    if (context_.Stopped()) return;
    TGraphicState& state = context_.doc.gState;
    if (restores_ == Restores::Everything) {
      // Comes first, so that the assignments below, which hold for both modes, have the last word.
      TextStyle::Of(before_, 0).ApplyTo(state);
      context_.settings.tabLength = tabLength_;
    }
    state.fontSize = before_.fontSize;
    // Only the two decoration bits are put back; the other style bits stay with the font that is
    // active now.
    state.fontStyle = (state.fontStyle & ~kDecorations) | (before_.fontStyle & kDecorations);
    before_.font->SetLastUse({before_.fontSize, before_.fontStyle});
    rememberFont(state);
    state.leading = before_.leading;
    state.textRise = before_.textRise;
    state.strokeColor = before_.strokeColor;
    state.strokePattern = before_.strokePattern;
    state.lineWidth = before_.lineWidth;
    state.lineCap = before_.lineCap;
    state.lineJoin = before_.lineJoin;
    state.fontOrigin = before_.fontOrigin;
    state.pageCoords = before_.pageCoords;
    context_.doc.resources->autoTemplateCoords = autoTemplateCoords_;
    UpdatePageMatrix(context_);
  }

 private:
  Context& context_;
  Restores restores_;
  TGraphicState before_;
  int32_t tabLength_;
  std::optional<int32_t> autoTemplateCoords_;
};

// A rectangle that was never set becomes the page without its margins.
Box NormalizeTextRect(Box rect, const CPDFPage& page, double fontSize) {
  constexpr double kMargin = 50;
  if (!std::ranges::all_of(rect, [](double edge) { return std::isfinite(edge); })) {
    throw CDrvException(kInvalidValue);
  }
  // A width under 1 counts as never set. A page of 595 by 842 then gives 50, 50, 545, 792.
  if (rect[2] - rect[0] < 1) {
    const Box& box = page.cropBox[2] - page.cropBox[0] > 1 ? page.cropBox : page.mediaBox;
    rect = {kMargin, kMargin, box[2] - box[0] - kMargin, box[3] - box[1] - kMargin};
  }
  // A page 80 wide would leave 50 to 30 between the margins, so the whole media box is taken.
  if (rect[2] <= rect[0]) rect = page.mediaBox;
  // With top 100, bottom 95 and size 12, the bottom drops to 88 less the slack. A bottom of 0 or
  // below stays.
  if (rect[1] > 0) rect[1] = std::min(rect[1], rect[3] - fontSize - kTextRectSlack);  // room for one line
  return rect;
}

// The result is stored, because a page break reads settings.textRect again for the next page.
const Box& normalTextRect(Context& context) {
  Box& rect = context.settings.textRect;
  rect = NormalizeTextRect(rect, *context.doc.canvas, context.doc.gState.fontSize);
  return rect;
}

std::string_view withoutByteOrderMark(std::string_view text) { return text; }
// Text of the other byte order counts as none.
std::u16string_view withoutByteOrderMark(std::u16string_view text) {
  if (text.starts_with(u'\xFFFE')) return {};
  return text.substr(text.starts_with(u'\xFEFF') ? 1 : 0);
}

Commands commandsOf(int32_t align) { return align & kNoCommands ? Commands::Off : Commands::On; }

SourceText readText(const Context& context, std::string_view text, int32_t align) {
  return {text, *context.doc.gState.font, context.doc.fonts, context.settings.bidiMode, commandsOf(align)};
}
SourceText readText(const Context& context, std::u16string_view text, int32_t align) {
  return {text, *context.doc.gState.font, context.settings.bidiMode, commandsOf(align)};
}

// Failures are thrown because the callers return a height, not a code. An open path is refused
// before beginText runs.
template <typename Text>
void checkForMeasuring(Context& context) {
  if (!context.doc.gState.font) throw CDrvException(kNoActiveFont);
  if (openWriter(context).HasSegments()) throw CDrvException(kPathLost);
  throwIfFailed(beginText<Text>(context));
}

template <typename Text>
double measure(Context& context, const Box& rect, int32_t align, Text text) {
  TGraphicState& state = context.doc.gState;
  // Commands are carried out while measuring too, and would otherwise leave font, spacing and tab
  // length changed.
  const SettingsGuard guard(context, SettingsGuard::Restores::Everything);
  const SourceText source = readText(context, text, align);
  FTextDriver driver(context, source, state, nullptr, rect, align);
  driver.Run();
  if (const auto end = driver.Layout().GetLineEnd()) context.doc.canvas->lastTextX = end->x;
  return rect[3] - driver.Layout().GetLowestBaseline();
}

// Returns the lowest baseline.
double layOutBlock(Context& context, CContentWriter* writer, TGraphicState& state, const TextBlock& block,
                   std::u16string_view text, double bottom = kNoLowerEdge) {
  // The constructor of the driver raises the leading to at least the font size, so the caller's
  // value is kept for later.
  const float leading = state.leading;
  text = withoutByteOrderMark(text);
  const SourceText source(text, *state.font, context.settings.bidiMode, Commands::Off,
                          fallbackFontsFor(context, *state.font, text));
  // With a writer the bottom is kNoLowerEdge, so a block never turns to another page. Only
  // measuring passes a real bottom, and there it ends the run.
  const Box rect = {block.left, bottom, block.left + std::max(block.width, 1.0), block.top};
  FTextDriver driver(context, source, state, writer, rect, block.align);
  driver.Run();
  state.leading = leading;
  return driver.Layout().GetLowestBaseline();
}

}  // namespace

template <typename Text>
int32_t writeFormattedText(Context& context, int32_t align, Text text) {
  text = withoutByteOrderMark(text);
  if (text.empty()) return 0;
  if (const int32_t code = beginText<Text>(context); code < 0) return code;
  TGraphicState& state = context.doc.gState;
  const SettingsGuard guard(context, SettingsGuard::Restores::Layout);
  const SourceText source = readText(context, text, align);
  FTextDriver driver(context, source, state, &openWriter(context), normalTextRect(context), align);
  driver.Run();
  driver.NoteLastPosition();
  if (driver.LeavesTextOut()) context.Warn(kTextLeftOut);
  // The writer is asked for anew: a page break may have closed the canvas that the first one
  // belonged to.
  openWriter(context).Flush();
  return openWriter(context).GetError();
}

template <typename Text>
int32_t writeFormattedText(Context& context, double x, double y, double width, double height, int32_t align,
                           Text text) {
  // Built before setTextRect runs, so that every return and exception puts the old rectangle back,
  // even if a callback has set another.
  struct RectGuard {
    Box& rect;
    Box before = rect;
    ~RectGuard() { rect = before; }
  } guard{context.settings.textRect};
  // A width of 0 becomes 1, since NormalizeTextRect takes anything less for a rectangle that was
  // never set.
  if (const int32_t code = setTextRect(context, x, y, std::max(width, 1.0), height); code < 0) return code;
  return writeFormattedText(context, align, text);
}

template <typename Text>
double formattedTextHeight(Context& context, int32_t align, Text text) {
  text = withoutByteOrderMark(text);
  if (text.empty()) return 0;
  checkForMeasuring<Text>(context);
  return measure(context, normalTextRect(context), align, text);
}

template <typename Text>
double formattedTextHeight(Context& context, double width, int32_t align, Text text) {
  text = withoutByteOrderMark(text);
  if (text.empty()) return 0;
  checkForMeasuring<Text>(context);
  // The top is 0, so the height is the lowest baseline negated. A negative width becomes 1, the
  // narrowest that NormalizeTextRect keeps.
  const Box column = {0, kNoLowerEdge, width < 0 ? 1 : width + kTextRectSlack, 0};
  return measure(context, NormalizeTextRect(column, *context.doc.canvas, context.doc.gState.fontSize), align,
                 text);
}

void writeTextBlock(Context& context, CContentWriter& writer, TGraphicState& state, const TextBlock& block,
                    std::u16string_view text) {
  layOutBlock(context, &writer, state, block, text);
}

double textBlockHeight(Context& context, TGraphicState state, double width, std::u16string_view text,
                       double enough) {
  const double lastLines = 2 * std::max<double>(state.fontSize, state.leading);
  // By default the bottom is minus infinity, which isBelowBottom takes for no lower edge.
  return -layOutBlock(context, nullptr, state, {.width = width}, text, -enough - lastLines);
}

// The templates are defined here and not in the header, so another text type needs its own lines
// in this list.
template int32_t writeFormattedText(Context&, int32_t, std::string_view);
template int32_t writeFormattedText(Context&, int32_t, std::u16string_view);
template int32_t writeFormattedText(Context&, double, double, double, double, int32_t, std::string_view);
template int32_t writeFormattedText(Context&, double, double, double, double, int32_t, std::u16string_view);
template double formattedTextHeight(Context&, int32_t, std::string_view);
template double formattedTextHeight(Context&, int32_t, std::u16string_view);
template double formattedTextHeight(Context&, double, int32_t, std::string_view);
template double formattedTextHeight(Context&, double, int32_t, std::u16string_view);

}  // namespace Vidudi
