#include "content/formatted/driver.h"

#include <algorithm>
#include <utility>

#include "content/formatted/formatted_text.h"

namespace Vidudi {
namespace {

// A line may end at all of these but the backslash, and behind a command.
constexpr bool endsWord(char16_t unit) {
  if (unit > '-') return unit == '\\';
  return unit == ' ' || unit == '-' || unit == '\n' || unit == '\r' || unit == '\t';
}

}  // namespace

FTextDriver::FTextDriver(Context& context, const SourceText& text, TGraphicState& state,
                         CContentWriter* writer, const Box& rect, int32_t align)
    : context_(context),
      text_(text),
      state_(state),
      writer_(writer),
      layout_(text, state, align & kAlignmentBits, state.fontStyle & (fsUnderlined | fsStriked)) {
  state.leading = std::max(static_cast<float>(state.fontSize), state.leading);
  enter(rect, state.leading);
}

void FTextDriver::Run() {
  while (!done_) {
    findWordEnd();
    if (word_.end == text_.Units().size()) break;
    switch (text_.Units()[word_.end]) {
      case ' ':
        readSpace();
        break;
      case '\t':
        readTab();
        break;
      case '-':
        ++word_.end;
        flushWord();
        break;
      case '\\':
        readBackslash();
        break;
      default:
        readLineEnd();
    }
  }
  pending_ = false;
  flushWord();
  layout_.PlaceBookmarks();
  if (!done_) finishLine();
  AddFTextBookmarks();
  if (const DRV_FONT::IFont* font = layout_.GetMissingGlyphFont()) {
    context_.Warn(kGlyphsMissing, font->GetBaseFont(), font->GetMissingGlyphs());
  }
}

void FTextDriver::findWordEnd() {
  const std::u16string_view units = text_.Units();
  size_t at = word_.end;
  if (text_.HasMultiUnitCodes(*state_.font)) {
    for (size_t length = 0; at < units.size(); at += length) {
      length = text_.CharacterLength(at, *state_.font);
      if (length == 1 && endsWord(units[at])) break;
    }
  } else {
    while (at < units.size() && !endsWord(units[at])) ++at;
  }
  word_.end = at;
}

void FTextDriver::skip(size_t units) {
  word_.end += units;
  word_.begin = word_.end;
}

// The only place where a line is found not to fit any more. An empty one is left before the word is placed,
// so that it meets the width that the rectangle has on the next page. A word that makes its line too tall
// takes it along.
void FTextDriver::flushWord(Gap gap) {
  if (done_ || (!std::exchange(pending_, false) && word_.empty())) return;
  const bool isSeen = !word_.empty();
  CTextFormatter::Fit fit = CTextFormatter::Fit::Wrapped;
  while (fit == CTextFormatter::Fit::Wrapped) {
    if (isSeen) breakIfFull();
    if (done_) return;
    fit = layout_.AddWord(word_, gap);
  }
  isTooNarrow_ = fit == CTextFormatter::Fit::TooWide;
  done_ = isTooNarrow_;
  if (isSeen) breakIfFull();
}

void FTextDriver::readSpace() {
  if (word_.empty() && !pending_) {
    layout_.AdvanceSpace();
  } else {
    flushWord({layout_.GetSpaceWidth(), true});
  }
  skip(1);
}

void FTextDriver::readTab() {
  if (word_.empty() && !pending_) {
    layout_.AdvanceTab(tabWidth_);
  } else {
    flushWord({tabWidth_, false});
  }
  skip(1);
}

// An empty line that no longer fits begins the next page, if anything follows. It is not carried over.
void FTextDriver::readLineEnd() {
  flushWord();
  skip(text_.Units().substr(word_.end).starts_with(u"\r\n") ? 2 : 1);
  if (done_) return;
  if (isBelowBottom()) {
    if (!isRestUnseen()) FTextPageBreak();
    return;
  }
  layout_.PlaceBookmarks();
  layout_.FinishLine();
}

void FTextDriver::readBackslash() {
  const size_t at = word_.end;
  const FTextToken token = text_.HasCommands() ? readFTextToken(text_.Units().substr(at)) : FTextToken();
  if (token.kind == FTextToken::kText) {
    afterNewPage_ = false;
    word_.end += token.length;
    return;
  }
  flushWord();
  if (done_) return;
  skip(token.length);
  if (token.kind == FTextToken::kEscape) {
    word_.begin = at + 1;
  } else {
    runCommand(token, at);
  }
}

}  // namespace Vidudi
