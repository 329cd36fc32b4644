// Where formatted text goes on when its rectangle is full.
#include <algorithm>

#include "content/canvas.h"
#include "content/draw/coordinates.h"
#include "content/formatted/driver.h"
#include "content/text/plain.h"

namespace Vidudi {
namespace {

using DEDIRO::CDrvException;
using DEDIRO::throwIfFailed;

constexpr float kNoLeading = 0.01f;

bool isOnPage(const Context& context) { return isOpen(context, DEDIRO::ResourceKind::Page); }

}  // namespace

double bottomForOneLine(double bottom, double top, double fontSize) {
  return std::min(bottom, top - fontSize - kTextRectSlack);
}

void FTextDriver::enter(const Box& rect, double baseline) {
  top_ = rect[3];
  bottom_ = rect[1];
  // A template has no next page, unless the caller finds one.
  const bool canBreak = bottom_ > kNoLowerEdge && writer_;
  if (canBreak && !context_.settings.onPageBreak && !isOnPage(context_)) bottom_ = kNoLowerEdge;
  layout_.MoveTo(writer_, rect[0], rect[2], baseline);
  allowOneLine();
  measureTab();
}

void FTextDriver::allowOneLine() { bottom_ = bottomForOneLine(bottom_, top_, state_.fontSize); }

void FTextDriver::measureTab() { tabWidth_ = layout_.GetSpaceWidth() * context_.settings.tabLength; }

bool FTextDriver::isBelowBottom() const {
  constexpr double kRounding = 1e-4;  // the leading has single precision
  return layout_.GetBaseline() < bottom_ - kRounding && bottom_ > kNoLowerEdge;
}

void FTextDriver::breakIfFull() {
  if (!done_ && isBelowBottom()) FTextPageBreak();
}

void FTextDriver::NoteLastPosition() {
  const auto end = layout_.GetLineEnd();
  if (!end) return;
  context_.doc.currPage->lastTextX = end->x;
  context_.doc.currPage->lastTextY = end->y;
}

// The callback may do anything with the document. It has to leave a canvas open.
void FTextDriver::askForNextPage() {
  constexpr int32_t kNewAlignments[] = {taLeft, taRight, taCenter, taJustify};  // from NEW_ALIGN_LEFT on
  const Settings& settings = context_.settings;
  const CPDFPage& page = *context_.doc.currPage;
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
  const CPDFPage& full = *context_.doc.currPage;
  const int32_t turn = full.IsOrientationApplied() ? full.rotate : 0;
  throwIfFailed(closeCanvas(context_));
  state_.pageCoords = callersCoords_;
  throwIfFailed(appendPage(context_));
  if (turn != 0) throwIfFailed(setOrientationEx(context_, turn));
}

// Words that no longer fit stay on their line, which moves on with the text.
void FTextDriver::FTextPageBreak() {
  if (!isBelowBottom()) layout_.FinishLine();
  if (!writer_) {
    done_ = true;
    return;
  }
  NoteLastPosition();
  TextStyle style = TextStyle::Of(state_, 0);
  float leading = state_.leading;
  if (context_.settings.onPageBreak) {
    askForNextPage();
    if (state_.font) {  // the callback has chosen one, or has stayed on the page
      const TextStyle chosen = TextStyle::Of(state_, 0);
      if (chosen.size != style.size) leading = static_cast<float>(chosen.size);
      style.font = chosen.font;
      style.size = chosen.size;
      style.fontStyle = chosen.fontStyle;
      style.emulateBold = chosen.emulateBold;
      style.emulateItalic = chosen.emulateItalic;
    }
    if (state_.leading >= kNoLeading) leading = state_.leading;
  } else if (isOnPage(context_)) {
    appendNextPage();
  } else {
    return;
  }
  writer_ = &openWriter(context_);
  style.ApplyTo(state_);
  state_.leading = leading;
  state_.pageCoords = pcBottomUp;
  UpdatePageMatrix(context_);
  const Box& rect = context_.settings.textRect;
  enter(rect, rect[3] - style.size);
}

}  // namespace Vidudi
