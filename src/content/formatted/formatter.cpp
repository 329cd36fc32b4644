#include "content/formatted/formatter.h"

#include <algorithm>
#include <ranges>

#include "foundation/errors.h"
#include "public/constants.h"

namespace Vidudi {
namespace {

constexpr size_t kListLevels = 6;
// Longer words are measured only as far as a line reaches: Chinese text is one word from end to end.
constexpr size_t kLongWord = 48;

bool hasText(const TTextRun& run) { return !run.text.empty(); }

}  // namespace

CTextFormatter::CTextFormatter(const SourceText& text, TGraphicState& state, int32_t alignment,
                               uint32_t decorations)
    : text_(text), state_(state), alignment_(alignment), decorations_(decorations) {}

void CTextFormatter::MoveTo(CContentWriter* writer, double left, double right, double baseline) {
  lineEnd_.reset();
  writer_ = writer;
  left_ = left;
  right_ = right;
  y_ = baseline;
  lowest_ = baseline;
  Restyle();
}

void CTextFormatter::Restyle() {
  const bool isUnused =
      !line_.styles.empty() && (line_.runs.empty() || line_.runs.back().style != line_.styles.size() - 1);
  if (isUnused) line_.styles.pop_back();
  line_.styles.push_back(TextStyle::Of(state_, decorations_));
  spaceWidth_ = state_.font->GetSpaceWidth(state_.fontSize) * state_.spacing.scaling * 0.01;
}

CTextFormatter::Head CTextFormatter::headThatFits(SourceText::Span word, double room) const {
  DRV_FONT::IFont& font = *state_.font;
  if (word.size() <= kLongWord) {
    const double width = text_.Advance(word, font, state_.fontSize, state_.spacing);
    if (width <= room) return {word.end, width};
  }
  Head head{word.begin, 0};
  while (head.end < word.end) {
    const size_t next = std::min(head.end + text_.CharacterLength(head.end, font), word.end);
    const double width = head.width + text_.Advance({head.end, next}, font, state_.fontSize, state_.spacing);
    if (width > room) break;
    head = {next, width};
  }
  return head;
}

CTextFormatter::Fit CTextFormatter::AddWord(SourceText::Span& word, Gap gap) {
  if (word.empty()) {
    AddEmptyRun(word.begin, gap);
    return Fit::Placed;
  }
  Head head = headThatFits(word, availableWidth());
  const bool fitsALine = head.end == word.end;
  if (fitsALine &&
      !(x_ + head.width > availableWidth())) {  // a width that is no number must not wrap for ever
    addRun(word, head.width, gap);
    word.begin = word.end;
    return Fit::Placed;
  }
  if (!fitsALine && !HasWords()) {
    if (head.end == word.begin) return Fit::TooWide;
    if (x_ > 0) head = headThatFits(word, availableWidth() - x_);
    if (head.end > word.begin) addRun({word.begin, head.end}, head.width, {});
    word.begin = head.end;
  }
  SoftBreak();
  return Fit::Wrapped;
}

void CTextFormatter::addRun(SourceText::Span text, double width, Gap gap) {
  line_.runs.push_back({text, x_, width, static_cast<uint32_t>(line_.styles.size() - 1), gap.isSpace});
  lineWidth_ = x_ + width;
  x_ = lineWidth_ + gap.width + (gap.isSpace ? state_.spacing.word : 0);
  makeRoomForRise();
}

void CTextFormatter::AddEmptyRun(size_t at, Gap gap) {
  line_.runs.push_back(
      {{at, at}, x_, gap.width, static_cast<uint32_t>(line_.styles.size() - 1), gap.isSpace});
  x_ += gap.width + (gap.isSpace ? state_.spacing.word : 0);
}

void CTextFormatter::makeRoomForRise() {
  const double size = state_.fontSize;
  const double rise = state_.textRise;
  lineHeight_ = std::max<double>(lineHeight_, state_.leading > 0 ? state_.leading : size);
  lowestRise_ = std::min(lowestRise_, rise);
  if (rise <= highestRise_) return;
  highestRise_ = rise;
  if (rise + size <= lineHeight_) return;
  y_ -= rise + size - lineHeight_;
  lineHeight_ = rise + size;
}

void CTextFormatter::FitFontSize(double size) {
  if (size > lineHeight_) y_ -= size - state_.leading;
}

void CTextFormatter::AdvanceSpace() {
  const bool followsSpace = !line_.runs.empty() && line_.runs.back().endsAtSpace;
  if (followsSpace && x_ + spaceWidth_ > availableWidth()) SoftBreak();
  x_ += state_.spacing.word + spaceWidth_ + state_.spacing.character;
}

void CTextFormatter::AdvanceTab(double width) {
  if (x_ + width > availableWidth()) SoftBreak();
  x_ += width;
}

// Gives the runs their places on the page and returns where the line starts.
double CTextFormatter::alignLine(Stretch stretch) {
  const double room = availableWidth() - lineWidth_;
  double start = left_ + indent();
  if (alignment_ == taCenter) start += room / 2;
  if (alignment_ == taRight) start += room;

  double extra = 0;
  if (alignment_ == taJustify && stretch == Stretch::Yes && HasWords()) {
    const auto lastWord = std::find_if(line_.runs.rbegin(), line_.runs.rend(), hasText);
    const auto spaces = std::ranges::count(lastWord + 1, line_.runs.rend(), true, &TTextRun::endsAtSpace);
    if (spaces > 0) extra = room / static_cast<double>(spaces);
  }
  double shift = start;
  for (TTextRun& run : line_.runs) {
    run.x += shift;
    if (run.endsAtSpace) shift += extra;
  }
  return start;
}

// Callers go on from the end of the last line.
void CTextFormatter::noteLineEnd() {
  lowest_ = std::min(lowest_, y_ + lowestRise_);
  const auto lastWord = std::find_if(line_.runs.rbegin(), line_.runs.rend(), hasText);
  const double rise = lastWord == line_.runs.rend() ? 0 : line_.styles[lastWord->style].rise;
  lineEnd_ = {line_.runs.empty() ? x_ : line_.runs.back().end(), y_ + rise};
}

void CTextFormatter::noteMissingGlyphs(DRV_FONT::IFont& font) {
  if (font.GetNewMissingGlyphs() > 0) missingGlyphFont_ = &font;
}

void CTextFormatter::writeLine(double start) {
  std::optional<TextLine> mixed;
  if (!text_.Fallbacks().empty()) mixed = withFallbackFonts(line_, text_);
  TextLine& shown = mixed ? *mixed : line_;
  if (text_.IsBidi()) reorderLine(shown, start, text_);
  drawLine(shown, y_, text_, state_, *writer_);
  line_.styles.back().ApplyTo(state_);
}

void CTextFormatter::finishLine(Stretch stretch) {
  const double start = alignLine(stretch);
  if (writer_ && !line_.runs.empty()) writeLine(start);
  for (const TextStyle& style : line_.styles) noteMissingGlyphs(*style.font);
  noteLineEnd();

  y_ += lowestRise_ - state_.leading;
  line_.runs.clear();
  line_.styles.erase(line_.styles.begin(), line_.styles.end() - 1);
  x_ = lineWidth_ = lineHeight_ = highestRise_ = lowestRise_ = 0;
}

int32_t CTextFormatter::PushIndent(double amount) {
  if (indents_.size() == kListLevels) return kListsTooDeep;
  indents_.push_back(indent() + amount);
  return 0;
}

void CTextFormatter::EndList() {
  if (indents_.empty()) return;
  FinishLine();
  indents_.pop_back();
}

void CTextFormatter::DrawBullet(double offset, std::string_view bullet) {
  if (!writer_) return;
  writer_->ShowTextRuns({1, 0, 0, 1, left_ + indent() + offset, y_}, bullet);
  noteMissingGlyphs(*state_.font);
}

}  // namespace Vidudi
