// Reading the text of a page, operator by operator.
#include <algorithm>
#include <utility>

#include "foundation/math/color.h"
#include "interpreter/prepare.h"
#include "interpreter/text/page_text.h"
#include "interpreter/text/text_walk.h"

namespace Vidudi {

using namespace DEDIRO;

namespace {

// A pattern leaves the last colour in the record.
void describeColor(const PaintColor& color, const TPDFStack& wishes, int32_t& space, uint32_t& packed) {
  // When ColorToBytes gives no components, both outputs keep their old values. Otherwise the count
  // picks the device space: 3 is RGB, 4 is CMYK and the rest is gray. Without ConvColors source
  // and target space are equal.
  const auto& [count, v] = color.ColorToBytes();
  if (count <= 0) return;
  const int32_t own = count == 3 ? esDeviceRGB : count == 4 ? esDeviceCMYK : esDeviceGray;
  packed = count == 3 ? PackRGB(v[0], v[1], v[2]) : count == 4 ? PackCMYK(v[0], v[1], v[2], v[3]) : v[0];
  space = wishes.ConvColors ? wishes.DestSpace : own;
  packed = ConvertColor(own, space, packed);
}

void describeFont(const DRV_FONT::IFont& font, double size, TPDFStack& stack) {
  stack.IFont = &font;
  stack.FontSize = size;
  // The width is asked for at size 1000 and scaled down: 250 at size 12 gives 3.
  stack.SpaceWidth = narrowOperand(font.GetSpaceWidth(1000) * size / 1000);
  stack.CIDFont = font.GetFontType() == ftType0;
  stack.Embedded = font.IsEmbedded();
  stack.FontFlags = font.GetFlags();
}

}  // namespace

// The start is noted before passText is given the width. `lastAdvance_` also includes the advance
// behind the last string, which `textWidth_` leaves out; a replacement needs it to keep the rest
// of the line in place. The positive answer hands control back to getPageText after each text.
int32_t CParseText::ShowText(const ShownText& text) {
  textStart_ = runMatrix();
  textWidth_ = decoder_.Decode(state_, text.records);
  lastAdvance_ = textWidth_ + state_.Shift(text.lastAdvance);
  passText(text, textWidth_);
  return kAnswerKnown;
}

int32_t CParseText::NextLine() {
  // This has to be judged before the base class changes the line. With no leading and no advance
  // the break moves nothing, so a later replacement may drop its "T*".
  wasLineBreakIdle_ = state_.leading == 0 && state_.lineAdvance == DEDIRO::Point();
  return CBaseAdaptor::NextLine();
}

int32_t CParseText::BeginMark(const std::optional<ByteRange>& properties) {
  // A mark without properties still gets an entry, an empty range, so that each EndMark removes
  // the right one.
  marks_.push_back(properties.value_or(ByteRange()));
  return 0;
}

int32_t CParseText::EndMark() {
  if (!marks_.empty()) marks_.pop_back();
  // An end without a beginning is ignored. Lowering the count keeps later marks visible: after
  // three taken marks and one end it is 2, so the next mark to open counts as new.
  takenMarks_ = std::min(takenMarks_, marks_.size());
  return 0;
}

std::span<const ByteRange> CParseText::TakeMarks() {
  // Hands out each open mark once, from the old count on: with 1 taken and 3 open, the last two.
  // The span points into `marks_`, so use it before another mark begins.
  return std::span(marks_).subspan(std::exchange(takenMarks_, marks_.size()));
}

void CParseText::ClearText() {
  decoder_.Clear();
  textWidth_ = 0;
}

void CParseText::Describe(TPDFStack& stack) const {
  stack.ctm = state_.ctm;
  stack.tm = textStart_;
  stack.CharSP = state_.spacing.character;
  stack.WordSP = state_.spacing.word;
  stack.HScale = state_.spacing.scaling;
  stack.Leading = state_.leading;
  stack.LineWidth = state_.lineWidth;
  stack.DrawMode = state_.textDrawMode;
  describeColor(state_.fill, stack, stack.FillCS, stack.FillColor);
  describeColor(state_.stroke, stack, stack.StrokeCS, stack.StrokeColor);
  if (state_.font) describeFont(*state_.font, state_.fontSize, stack);
  // The record borrows the decoder's memory, which holds until the next getPageText clears it.
  stack.Kerning = decoder_.Records().data();
  stack.KerningCount = static_cast<uint32_t>(decoder_.Records().size());
  stack.TextWidth = narrowOperand(textWidth_);
}

TextWalk* walkOfOpenPage(Context& context) {
  std::optional<TextWalk>& walk = context.doc.interpreter->walk;
  // A walk belongs to one edition of the open page. Once that differs, callers get null and answer
  // kStackNotInitialized.
  return walk && walk->edition == editionOfOpenPage(context) ? &*walk : nullptr;
}

int32_t initStack(Context& context, TPDFStack& stack) {
  CPDFPage& page = prepareForParsing(context);
  // This resets the whole record, so wishes such as ConvColors must be set after this call, and
  // again after a flush.
  stack = {.Page = &page};
  InterpreterState& state = *context.doc.interpreter;
  state.walk.emplace(page, editionOfOpenPage(context));
  ++state.contentMark;
  return 0;
}

int32_t getPageText(Context& context, TPDFStack& stack) {
  InterpreterState& state = *context.doc.interpreter;
  TextWalk* walk = walkOfOpenPage(context);
  if (!walk) return kStackNotInitialized;
  // Clearing first keeps the kerning and width of the previous text out of the record when the
  // page ends or an operator fails.
  walk->adaptor.ClearText();
  const int32_t result = walk->parser.Parse();
  if (result != kAnswerKnown) walk->parser.ResetText();

  walk->adaptor.Describe(stack);
  // Callers measure codes with the font of the record.
  if (DRV_FONT::IFont* font = walk->adaptor.GetFont()) font->SetFontSize(stack.FontSize);
  stack.Text = walk->parser.TextBytes().data();
  stack.TextLen = static_cast<uint32_t>(walk->parser.TextBytes().size());
  stack.RawKern = walk->parser.TextRecords().data();
  // A fresh mark ties the walk to this record. Replacing raises the mark again, so a text can be
  // changed once for each time it is read.
  stack.ContentMark = ++state.contentMark;
  return result;
}

}  // namespace Vidudi
