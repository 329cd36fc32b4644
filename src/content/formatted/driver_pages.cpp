// Where formatted text goes on when its rectangle is full.
#include <utility>

#include "content/canvas.h"
#include "content/draw/coordinates.h"
#include "content/formatted/driver.h"
#include "content/text/plain.h"
#include "foundation/syntax/scan.h"

namespace Vidudi {
namespace {

using DEDIRO::CDrvException;
using DEDIRO::throwIfFailed;

constexpr float kNoLeading = 0.01f;
constexpr std::u16string_view kNewPage = u"\\np#";

bool isOnPage(const Context& context) { return isOpen(context, DEDIRO::ResourceKind::Page); }

}  // namespace

void FTextDriver::enter(const Box& rect, double leading) {
  bottom_ = rect[1];
  // A template has no next page, unless the caller finds one.
  const bool canBreak = bottom_ > kNoLowerEdge && writer_;
  if (canBreak && !context_.settings.onPageBreak && !isOnPage(context_)) bottom_ = kNoLowerEdge;
  layout_.MoveTo(writer_, rect[0], rect[2], rect[3], leading);
  measureTab();
}

void FTextDriver::measureTab() { tabWidth_ = layout_.GetSpaceWidth() * context_.settings.tabLength; }

// One line is always allowed.
bool FTextDriver::isBelowBottom() const {
  constexpr double kRounding = 1e-4;  // the leading has single precision
  return bottom_ > kNoLowerEdge && !layout_.IsFirstLine() && layout_.GetBaseline() < bottom_ - kRounding;
}

// Whether nothing that is seen follows, or only on a new page.
bool FTextDriver::isRestUnseen() {
  const std::u16string_view units = text_.Units();
  if (blanksEnd_ <= word_.end) blanksEnd_ = endOfBlanks(word_.end);
  return blanksEnd_ == units.size() ||
         (text_.HasCommands() && units.substr(blanksEnd_).starts_with(kNewPage));
}

// Where something is seen again, or a new page begins.
size_t FTextDriver::endOfBlanks(size_t at) const {
  const std::u16string_view units = text_.Units();
  while (at < units.size()) {
    if (DEDIRO::IsWhiteSpace(units[at])) {
      ++at;
      continue;
    }
    if (units[at] != '\\' || !text_.HasCommands()) break;
    const FTextToken token = readFTextToken(units.substr(at));
    if (token.kind != FTextToken::kCommand) break;
    if (token.command == FTextCommand::ListItem || token.command == FTextCommand::NewPage) break;
    at += token.length;
  }
  return at;
}

void FTextDriver::breakIfFull() {
  if (!done_ && isBelowBottom()) FTextPageBreak();
}

// Words that no longer fit stay on their line, which moves on with the text. An empty line goes.
void FTextDriver::finishLine() {
  if (!isBelowBottom()) layout_.FinishLine();
}

// What ends below the box of a template is not shown.
bool FTextDriver::LeavesTextOut() const {
  if (isTooNarrow_) return true;
  if (isOnPage(context_)) return false;
  const auto top = layout_.GetTopOfLetters();
  return top && writer_->GetPageMatrix().apply(0, *top).y < context_.doc.canvas->mediaBox[1];
}

void FTextDriver::NoteLastPosition() {
  const auto end = layout_.GetLineEnd();
  if (!end) return;
  context_.doc.canvas->lastTextX = end->x;
  context_.doc.canvas->lastTextY = end->y;
}

// The callback may do anything with the document. It has to leave a canvas open.
void FTextDriver::askForNextPage() {
  constexpr int32_t kNewAlignments[] = {taLeft, taRight, taCenter, taJustify};  // from NEW_ALIGN_LEFT on
  const Settings& settings = context_.settings;
  const CPDFPage& page = *context_.doc.canvas;
  const int32_t answer =
      settings.onPageBreak(settings.pageBreakData, page.lastTextX, page.lastTextY, afterNewPage_);
  if (answer < 0) throw CDrvException(kCanceled);
  if (context_.Stopped()) throw AlreadyReported{kCanceled};
  if (answer >= NEW_ALIGN_LEFT && answer <= NEW_ALIGN_JUSTIFY) {
    layout_.SetAlignment(kNewAlignments[answer - NEW_ALIGN_LEFT]);
  }
}

// It is turned like the full one, or the rectangle would not lie on it.
void FTextDriver::appendNextPage() {
  const CPDFPage& full = *context_.doc.canvas;
  const int32_t turn = full.IsOrientationApplied() ? full.rotate : 0;
  throwIfFailed(closeCanvas(context_));
  throwIfFailed(appendPage(context_));
  if (turn != 0) throwIfFailed(setOrientationEx(context_, turn));
}

void FTextDriver::FTextPageBreak() {
  finishLine();
  if (!writer_) {
    done_ = true;
    return;
  }
  NoteLastPosition();
  AddFTextBookmarks();
  const TGraphicState before = state_;
  const OpenParts open(context_);
  if (context_.settings.onPageBreak) {
    askForNextPage();
  } else if (isOnPage(context_)) {
    appendNextPage();
  } else {
    return;
  }
  writer_ = &openWriter(context_);
  goOnAs(before);
  open.Continue();
  enter(context_.settings.textRect, state_.fontSize);
  if (layout_.IsTooLong()) breakLineAnew();
}

// The line that has moved on comes from a wider place. Its words may reach over several lines here, and even
// to the next place.
void FTextDriver::breakLineAnew() {
  const TextStyle style = layout_.GetStyle();
  const Span rest = word_;
  const std::vector<CTextFormatter::Word> words = layout_.TakeWords();
  layout_.FitFontSize(words.front().style.size);
  for (const CTextFormatter::Word& word : words) {
    layout_.UseStyle(word.style);
    word_ = word.text;
    pending_ = word.text.empty();
    flushWord(word.gap);
  }
  layout_.UseStyle(style);
  word_ = rest;
}

// Whatever was drawn in between, the text looks as before. Font, leading and coordinates may be the
// callback's.
void FTextDriver::goOnAs(const TGraphicState& before) {
  const TGraphicState chosen = std::exchange(state_, before);
  state_.matrix = chosen.matrix;
  state_.flags = chosen.flags;
  if (chosen.font) {
    state_.font = chosen.font;
    state_.fontSize = chosen.fontSize;
    state_.fontStyle = chosen.fontStyle;
    state_.fontWeight = chosen.fontWeight;
    state_.emulateBold = chosen.emulateBold;
    state_.emulateItalic = chosen.emulateItalic;
    if (chosen.fontSize != before.fontSize) state_.leading = static_cast<float>(chosen.fontSize);
  }
  if (chosen.leading >= kNoLeading) state_.leading = chosen.leading;
  UpdatePageMatrix(context_);
}

}  // namespace Vidudi
