#include "content/formatted/formatter.h"

#include <algorithm>
#include <iterator>
#include <ranges>

#include "foundation/errors.h"
#include "public/constants.h"

namespace Vidudi {
namespace {

constexpr size_t kListLevels = 6;
// Longer words are measured only as far as a line reaches: Chinese text is one word from end to end.
constexpr size_t kLongWord = 48;
constexpr double kLetterHeight = 0.7;  // of the font size, in most fonts

bool hasText(const TTextRun& run) { return !run.text.empty(); }

}  // namespace

CTextFormatter::CTextFormatter(const SourceText& text, TGraphicState& state, int32_t alignment,
                               uint32_t decorations)
    : text_(text), state_(state), alignment_(alignment), decorations_(decorations) {}

void CTextFormatter::MoveTo(CContentWriter* writer, double left, double right, double top, double leading) {
  lineEnd_.reset();
  topOfLetters_.reset();
  writer_ = writer;
  left_ = left;
  right_ = right;
  top_ = top;
  leading_ = leading;
  lowest_ = top - leading;
  isFirstLine_ = true;
  isFull_ = false;
  Restyle();
}

void CTextFormatter::Restyle() {
  const bool isUnused =
      !line_.styles.empty() && (line_.runs.empty() || line_.runs.back().style != line_.styles.size() - 1);
  if (isUnused) line_.styles.pop_back();
  line_.styles.push_back(TextStyle::Of(state_, decorations_));
  spaceWidth_ = line_.styles.back().SpaceWidth();
}

// The space behind the last character of a line is not seen.
CTextFormatter::Head CTextFormatter::headThatFits(SourceText::Span word, double room) const {
  DRV_FONT::IFont& font = *state_.font;
  room += state_.spacing.BehindCharacter();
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

// What the open line takes of a word that does not fit, of which a whole line would take `longest`. Words of
// letters move to the next line as they are, unless they are longer than a line.
CTextFormatter::Head CTextFormatter::headToSplitOff(SourceText::Span word, Head longest,
                                                    bool cutsLetters) const {
  if (!cutsLetters && text_.LastBreak({word.begin, longest.end}) == word.begin) return {word.begin, 0};
  const Head head = x_ > 0 ? headThatFits({word.begin, longest.end}, availableWidth() - x_) : longest;
  const size_t end = text_.LastBreak({word.begin, head.end});
  if (end == head.end || (cutsLetters && end == word.begin)) return head;
  return {end, text_.Advance({word.begin, end}, *state_.font, state_.fontSize, state_.spacing)};
}

// A word that is split leaves the line open, so that its height can be looked at before it is finished.
CTextFormatter::Fit CTextFormatter::AddWord(SourceText::Span& word, Gap gap) {
  if (word.empty()) {
    AddEmptyRun(word.begin, gap);
    return Fit::Placed;
  }
  if (nextStart_ > 0) {
    const double start = nextStart_;
    SoftBreak();
    x_ = start;
    return Fit::Wrapped;
  }
  if (isFull_) {
    wrapBefore(word.begin);
    return Fit::Wrapped;
  }
  const Head head = headThatFits(word, availableWidth());
  const bool fitsALine = head.end == word.end;
  const double end = x_ + head.width - state_.spacing.BehindCharacter();
  if (fitsALine && !(end > availableWidth())) {  // a width that is no number must not wrap for ever
    addRun(word, head.width, gap);
    word.begin = word.end;
    return Fit::Placed;
  }
  const bool isLongest = !fitsALine && (!hasWords() || endOfLineBefore(word.begin) == startOfLine());
  if (isLongest && head.end == word.begin) return Fit::TooWide;
  const Head part = headToSplitOff(word, head, isLongest);
  if (part.end == word.begin) {
    wrapBefore(word.begin);
  } else {
    addRun({word.begin, part.end}, part.width, {});
    word.begin = part.end;
    isFull_ = true;
  }
  return Fit::Wrapped;
}

// A word that begins with a closing mark takes along what that belongs to, and one behind an opening mark
// takes the mark.
void CTextFormatter::wrapBefore(size_t next) {
  const size_t end = endOfLineBefore(next);
  if (end == next || end == startOfLine()) return SoftBreak();
  const TextStyle current = GetStyle();
  const std::vector<Word> words = TakeWords(end);
  UseStyle(words.front().style);
  SoftBreak();
  for (const Word& word : words) {
    UseStyle(word.style);
    word.text.empty() ? AddEmptyRun(word.text.begin, word.gap) : addRun(word.text, word.width, word.gap);
  }
  UseStyle(current);
}

size_t CTextFormatter::startOfLine() const {
  const auto first = std::ranges::find_if(line_.runs, hasText);
  return first == line_.runs.end() ? 0 : first->text.begin;
}

// Where the open line may end when `next` has no room on it: there, unless a mark ties both together. A
// single word gives its last letter. A row of marks gives none, as another one would begin the next line: it
// is tied to the start of the line.
size_t CTextFormatter::endOfLineBefore(size_t next) const {
  size_t end = next;
  size_t lastLetter = 0;
  double x = x_;
  for (auto run = line_.runs.rbegin(); run != line_.runs.rend(); ++run) {
    if (run->text.empty()) continue;
    if (x > run->end() || !text_.IsTied(run->text.end, end)) return end;
    x = run->x;
    const size_t last = text_.LastCharacter(run->text);
    if (last > run->text.begin && !text_.IsTied(last, last)) lastLetter = std::max(lastLetter, last);
    end = text_.LastBreak({run->text.begin, last});
    if (end > run->text.begin) return end;
  }
  return std::max(lastLetter, end);
}

std::vector<CTextFormatter::Word> CTextFormatter::TakeWords(size_t from) {
  std::vector<Word> words;
  while (!line_.runs.empty() && line_.runs.back().text.end > from) {
    TTextRun& run = line_.runs.back();
    const TextStyle& style = line_.styles[run.style];
    const double gap =
        x_ - (run.text.empty() ? run.x : run.end()) - (run.endsAtSpace ? style.spacing.word : 0);
    words.push_back({run.text, run.width, {gap, run.endsAtSpace}, style});
    x_ = run.x;
    if (run.text.begin >= from) {
      line_.runs.pop_back();
      continue;
    }
    run.text.end = from;
    run.width = text_.Advance(run.text, *style.font, style.size, style.spacing);
    run.endsAtSpace = false;
    x_ = run.end();
    words.back().text.begin = from;
    words.back().width -= run.width;
  }
  const auto lastWord = std::find_if(line_.runs.rbegin(), line_.runs.rend(), hasText);
  if (lastWord == line_.runs.rend()) {
    lineWidth_ = lineHeight_ = lowestRise_ = room_ = changedSize_ = 0;
  } else {
    lineWidth_ = lastWord->end() - line_.styles[lastWord->style].spacing.BehindCharacter();
  }
  const size_t end = line_.runs.empty() ? 0 : line_.runs.back().text.end;
  while (reachedBookmarks_ > placedBookmarks_ && bookmarks_[reachedBookmarks_ - 1].at >= end) {
    --reachedBookmarks_;
  }
  std::ranges::reverse(words);
  return words;
}

bool CTextFormatter::IsTooLong() const {
  constexpr double kRounding = 1e-4;
  return hasWords() && lineWidth_ > availableWidth() + kRounding;
}

void CTextFormatter::UseStyle(const TextStyle& style) {
  if (style.size != state_.fontSize && !IsEmpty()) changedSize_ = style.size;
  style.ApplyTo(state_);
  decorations_ = style.decorations;
  Restyle();
}

void CTextFormatter::addRun(SourceText::Span text, double width, Gap gap) {
  line_.runs.push_back({text, x_, width, static_cast<uint32_t>(line_.styles.size() - 1), gap.isSpace});
  lineWidth_ = x_ + width - state_.spacing.BehindCharacter();
  x_ += width + gap.width + (gap.isSpace ? state_.spacing.word : 0);
  makeRoom();
  while (reachedBookmarks_ < bookmarks_.size() && bookmarks_[reachedBookmarks_].at < text.begin) {
    ++reachedBookmarks_;
  }
}

void CTextFormatter::AddEmptyRun(size_t at, Gap gap) {
  line_.runs.push_back(
      {{at, at}, x_, gap.width, static_cast<uint32_t>(line_.styles.size() - 1), gap.isSpace});
  x_ += gap.width + (gap.isSpace ? state_.spacing.word : 0);
}

// A caller may set lines closer than their characters are tall. Only what changes within a line needs room.
void CTextFormatter::makeRoom() {
  const double rise = state_.textRise;
  const double height = state_.fontSize + std::max(rise, 0.0);
  lineHeight_ = std::max(lineHeight_, height);
  lowestRise_ = std::min(lowestRise_, rise);
  room_ = std::max({room_, changedSize_, rise > 0 ? height : 0});
}

void CTextFormatter::FitFontSize(double size) { (IsEmpty() ? leading_ : changedSize_) = size; }

// Blanks never break a line: at its end they count for nothing.
void CTextFormatter::AdvanceSpace() { advance(state_.spacing.word + spaceWidth_ + state_.spacing.character); }

void CTextFormatter::AdvanceTab(double width) {
  if (nextStart_ == 0 && x_ + width > availableWidth()) {
    nextStart_ = width;
  } else {
    advance(width);
  }
}

// Gives the runs their places on the page and returns where the line starts.
double CTextFormatter::alignLine(Stretch stretch) {
  const double room = availableWidth() - lineWidth_;
  double start = left_ + indent();
  double extra = 0;
  if (alignment_ == taJustify && stretch == Stretch::Yes && hasWords()) {
    const auto lastWord = std::find_if(line_.runs.rbegin(), line_.runs.rend(), hasText);
    const auto spaces = std::ranges::count(lastWord + 1, line_.runs.rend(), true, &TTextRun::endsAtSpace);
    if (spaces > 0) extra = room / static_cast<double>(spaces);
  }
  const bool startsAtRight = alignment_ == taJustify && extra == 0 && text_.BaseLevel() != 0;
  if (alignment_ == taCenter) start += room / 2;
  if (alignment_ == taRight || startsAtRight) start += room;

  double shift = start;
  for (TTextRun& run : line_.runs) {
    run.x += shift;
    if (run.endsAtSpace) shift += extra;
  }
  return start;
}

// Callers go on from the end of the last line.
void CTextFormatter::noteLineEnd() {
  lowest_ = std::min(lowest_, GetBaseline() + lowestRise_);
  const auto lastWord = std::find_if(line_.runs.rbegin(), line_.runs.rend(), hasText);
  const double rise = lastWord == line_.runs.rend() ? 0 : line_.styles[lastWord->style].rise;
  const auto isSeen = [this](const TTextRun& run) { return text_.IsSeen(run.text); };
  if (!bullets_.empty() || std::ranges::any_of(line_.runs, isSeen)) {
    topOfLetters_ = GetBaseline() + kLetterHeight * height();
  }
  lineEnd_ = {line_.runs.empty() ? x_ : line_.runs.back().end(), GetBaseline() + rise};
}

void CTextFormatter::PlaceBookmarks() {
  reachedBookmarks_ = bookmarks_.size();
  placeBookmarks(reachedBookmarks_);
}

void CTextFormatter::placeBookmarks(size_t count) {
  const double top = GetBaseline() + height();
  for (; placedBookmarks_ < count; ++placedBookmarks_) bookmarks_[placedBookmarks_].top = top;
}

std::vector<CTextFormatter::Bookmark> CTextFormatter::TakeBookmarks() {
  const auto end = bookmarks_.begin() + static_cast<ptrdiff_t>(placedBookmarks_);
  std::vector<Bookmark> placed(std::move_iterator(bookmarks_.begin()), std::move_iterator(end));
  bookmarks_.erase(bookmarks_.begin(), end);
  reachedBookmarks_ -= std::exchange(placedBookmarks_, 0);
  return placed;
}

void CTextFormatter::noteMissingGlyphs(DRV_FONT::IFont& font) {
  if (font.GetNewMissingGlyphs() > 0) missingGlyphFont_ = &font;
}

void CTextFormatter::writeLine(double start, Stretch stretch) {
  const bool isTagged = writer_->IsTagged();
  for (const Bullet& bullet : bullets_) {
    bullet.style.ApplyTo(state_);
    const double x = left_ + bullet.x;
    const double baseline = GetBaseline() + bullet.style.rise;
    writer_->ShowTextRuns({1, 0, 0, 1, x, baseline}, bullet.text);
    noteMissingGlyphs(*bullet.style.font);
    if (!isTagged) continue;
    const double width = state_.font->GetTextWidth(bullet.text, state_.fontSize, state_.spacing);
    line_.styles.front().ApplyTo(state_);  // many fonts of signs have no blank
    showBlank({x + width, baseline}, text_, *writer_);
  }
  if (isTagged) addBlanks(line_, text_, stretch == Stretch::No);
  std::optional<TextLine> mixed;
  if (!text_.Fallbacks().empty()) mixed = withFallbackFonts(line_, text_);
  TextLine& shown = mixed ? *mixed : line_;
  if (text_.IsBidi()) reorderLine(shown, start, text_);
  drawLine(shown, GetBaseline(), text_, state_, *writer_);
  line_.styles.back().ApplyTo(state_);
}

void CTextFormatter::finishLine(Stretch stretch) {
  if (stretch == Stretch::Yes && hasWords()) {  // underlines end with the text
    line_.runs.erase(std::find_if(line_.runs.rbegin(), line_.runs.rend(), hasText).base(), line_.runs.end());
  }
  const double start = alignLine(stretch);
  if (writer_ && !(line_.runs.empty() && bullets_.empty())) writeLine(start, stretch);
  for (const TextStyle& style : line_.styles) noteMissingGlyphs(*style.font);
  noteLineEnd();
  placeBookmarks(reachedBookmarks_);

  top_ = GetBaseline() + lowestRise_;
  leading_ = state_.leading;
  isFirstLine_ = false;
  isFull_ = false;
  bullets_.clear();
  line_.runs.clear();
  line_.styles.erase(line_.styles.begin(), line_.styles.end() - 1);
  x_ = nextStart_ = lineWidth_ = lineHeight_ = lowestRise_ = room_ = changedSize_ = 0;
}

int32_t CTextFormatter::PushIndent(double amount) {
  if (indents_.size() == kListLevels) return kListsTooDeep;
  indents_.push_back(indent() + amount);
  return 0;
}

void CTextFormatter::AddBullet(double offset, std::string bullet) {
  bullets_.push_back({std::move(bullet), indent() + offset, TextStyle::Of(state_, 0)});
  reachedBookmarks_ = bookmarks_.size();
}

}  // namespace Vidudi
