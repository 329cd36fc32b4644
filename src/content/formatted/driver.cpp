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
    if (word_.end == text_.Units().size()) {
      readEnd();
      break;
    }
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
        breakIfFull();
        break;
      case '\\':
        readBackslash();
        break;
      default:
        readLineEnd();
    }
  }
  layout_.PlaceBookmarks();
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

// A word goes to the next page before it is placed, so that it meets the width that the rectangle has there.
void FTextDriver::flushWord(Gap gap) {
  if (!std::exchange(pending_, false) && word_.empty()) return;
  for (;;) {
    if (!word_.empty() && isBelowBottom()) FTextPageBreak();
    if (done_) return;
    const CTextFormatter::Fit fit = layout_.AddWord(word_, gap);
    if (fit == CTextFormatter::Fit::Wrapped) continue;
    done_ = fit == CTextFormatter::Fit::TooWide;
    return;
  }
}

void FTextDriver::readSpace() {
  if (word_.empty() && !pending_) {
    layout_.AdvanceSpace();
  } else {
    flushWord({layout_.GetSpaceWidth(), true});
  }
  skip(1);
  breakIfFull();
}

void FTextDriver::readTab() {
  if (word_.empty() && !pending_) {
    layout_.AdvanceTab(tabWidth_);
  } else {
    flushWord({tabWidth_, false});
  }
  skip(1);
  breakIfFull();
}

// An empty line that no longer fits is not carried over to the next page.
void FTextDriver::readLineEnd() {
  flushWord();
  skip(text_.Units().substr(word_.end).starts_with(u"\r\n") ? 2 : 1);
  const bool isDropped = isBelowBottom() && layout_.IsEmpty();
  breakIfFull();
  if (done_ || isDropped) return;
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

void FTextDriver::readEnd() {
  pending_ = false;
  flushWord();
  breakIfFull();
  layout_.PlaceBookmarks();
  if (!done_ && !isBelowBottom()) layout_.FinishLine();
}

}  // namespace Vidudi
