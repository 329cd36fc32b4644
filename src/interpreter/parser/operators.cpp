// The operators of content streams, and what each tells the adaptor.
#include <algorithm>
#include <utility>

#include "foundation/syntax/name.h"
#include "interpreter/parser/content_parser.h"
#include "interpreter/parser/repairs.h"
#include "objects/core/standard_names.h"
#include "pdffonts/imported/type3_font.h"

namespace Vidudi {

using namespace DEDIRO;

namespace {

// Bits that are combined in the rows of the table. runOperator tests them before an operator runs,
// except for kKeepsOperands, which readOperator looks at afterwards.
enum OperatorRule : uint8_t {
  kPlain = 0,
  kKeepsOperands = 1,  // numbers in front of it go to the next operator
  kTakesMore = 2,      // operands beyond the count are no error
  kEndsWord = 4,       // a delimiter has to follow; behind other operators the next token begins at once
  kInText = 8,         // only between "BT" and "ET"
  // Numbers in front are neither an error nor lost: in "5 q w" the "q" leaves the 5 alone and "w"
  // takes it as the line width.
  kNoNumbers = kKeepsOperands | kTakesMore,
  kPaints = kNoNumbers | kEndsWord,
};

// The painting operators that become part of a clip in front of them.
struct ClipEnding {
  std::string_view spelling;
  int32_t fillMode;
};
// The first spelling that fits is taken, so "f*" has to stand before "f" and "b*" before "b".
constexpr ClipEnding kClipEndings[] = {
    {"n", fmNoFill},      {"h", fmNoFill},           {"f*", fmFillEvOddNoClose}, {"f", fmFillNoClose},
    {"F", fmFillNoClose}, {"b*", fmFillStrokeEvOdd}, {"b", fmFillStroke},
};

// Only looks ahead; the caller has to advance over the spelling.
bool standsAt(const ContentTokenizer& tokens, std::string_view spelling) {
  for (size_t i = 0; i < spelling.size(); ++i) {
    if (tokens.Peek(i) != static_cast<uint8_t>(spelling[i])) return false;
  }
  return true;
}

// Reads six numbers, so it belongs only in rows that demand six operands.
Matrix matrixOf(const double* v) { return {v[0], v[1], v[2], v[3], v[4], v[5]}; }

// The operands that choose one of a few styles; a fraction is cut off.
int32_t choose(CBaseAdaptor& adaptor, int32_t (CBaseAdaptor::*event)(int32_t), double value, int32_t last) {
  // With `last` 2, -0.5 becomes 0 and 2.9 becomes 2, while 3 is refused. The test is written as a
  // negation so that a NaN fails too, before it can reach the cast.
  if (!(value > -1 && value < last + 1)) return kInvalidOperators;
  return (adaptor.*event)(static_cast<int32_t>(value));
}

}  // namespace

struct CContentParser::Operator {
  std::string_view spelling;
  // The exact number of operands, or the least number where kTakesMore is set.
  uint8_t operands;
  uint8_t rules;
  // A plain function pointer is enough, since the lambdas of the rows capture nothing; so the
  // table can be constant.
  int32_t (*run)(CContentParser& parser, CBaseAdaptor& adaptor, const double* operands);
};

// In a row, `p` is the parser, `a` its adaptor and `v` the operands.
#define DOES(result) [](CContentParser& p, CBaseAdaptor& a, const double* v) -> int32_t { return result; }

// Gives the rows that start with this byte. Within such a group a longer spelling has to stand
// before a shorter one that it begins with, as "SCN", "SC", "S" do; the other way round "S" would
// be taken and the rest read as something else.
std::span<const CContentParser::Operator> CContentParser::operatorsWith(uint8_t first) {
  // Those with the same first byte stand together, and the first one that fits is taken.
  // clang-format off
  static constexpr Operator kOperators[] = {
      {"\"",  2, kPlain,     DOES(p.showSpacedLine())},
      {"'",   0, kNoNumbers, DOES(p.showString('\''))},
      {"BT",  0, kNoNumbers, DOES(p.beginText())},
      {"BDC", 0, kNoNumbers, DOES(p.beginMark(true))},
      {"BMC", 0, kNoNumbers, DOES(p.beginMark(false))},
      {"BI",  0, kNoNumbers, DOES(p.readInlineImage())},
      {"BX",  0, kNoNumbers, DOES(0)},
      {"B*",  0, kPaints,    DOES(a.ClosePath(fmFillStrokeEvOddNoClose))},
      {"B",   0, kPaints,    DOES(a.ClosePath(fmFillStrokeNoClose))},
      {"CS",  0, kTakesMore, DOES(p.setColorSpace(Paint::Stroke))},
      {"C",   0, kTakesMore, DOES(p.skipUnknownOperator())},
      {"Do",  0, kNoNumbers, DOES(p.drawObject())},
      {"DP",  0, kNoNumbers, DOES(p.dropOperands())},
      {"D",   0, kNoNumbers, DOES(kInvalidOperators)},
      {"ET",  0, kNoNumbers, DOES(p.endText())},
      {"EMC", 0, kNoNumbers, DOES(a.EndMark())},
      {"EX",  0, kNoNumbers, DOES(0)},
      {"E",   0, kNoNumbers, DOES(0)},
      {"F",   0, kPaints,    DOES(a.ClosePath(fmFillNoClose))},
      {"G",   1, kPlain,     DOES(p.setDeviceColor(Paint::Stroke, esDeviceGray))},
      {"J",   1, kPlain,     DOES(choose(a, &CBaseAdaptor::SetLineCapStyle, v[0], csSquareCap))},
      {"K",   4, kPlain,     DOES(p.setDeviceColor(Paint::Stroke, esDeviceCMYK))},
      {"MP",  0, kTakesMore, DOES(p.dropOperands())},
      {"M",   0, kTakesMore, DOES(p.setMiterLimit())},
      {"Q",   0, kNoNumbers, DOES(a.RestoreGraphicState())},
      {"RG",  3, kPlain,     DOES(p.setDeviceColor(Paint::Stroke, esDeviceRGB))},
      {"R",   0, kNoNumbers, DOES(kInvalidOperators)},
      {"SCN", 0, kTakesMore, DOES(p.name_ ? p.applyPatternColor(Paint::Stroke) : p.setPlainColor(Paint::Stroke, false))},
      {"SC",  0, kTakesMore, DOES(p.setPlainColor(Paint::Stroke, false))},
      {"S",   0, kPaints,    DOES(a.ClosePath(fmStrokeNoClose))},
      {"TJ",  0, kNoNumbers, DOES(p.showArray())},
      {"Td",  2, kInText,    DOES(a.MoveTextPos(v[0], v[1]))},
      {"Tj",  0, kNoNumbers, DOES(p.showString(0))},
      {"Tm",  6, kInText,    DOES(a.SetTextMatrix(matrixOf(v)))},
      {"Tf",  1, kPlain,     DOES(p.setFont())},
      {"TD",  2, kInText,    DOES(p.moveWithLeading())},
      {"T*",  0, kNoNumbers, DOES(a.NextLine())},
      {"Tc",  1, kPlain,     DOES(a.SetCharSpacing(v[0]))},
      {"Tw",  1, kPlain,     DOES(a.SetWordSpacing(v[0]))},
      {"TL",  1, kPlain,     DOES(a.SetLeading(v[0]))},
      {"Tr",  1, kPlain,     DOES(choose(a, &CBaseAdaptor::SetTextDrawMode, v[0], dmClipping))},
      {"Ts",  1, kPlain,     DOES(a.SetTextRise(v[0]))},
      {"Tz",  1, kPlain,     DOES(v[0] == 0 ? 0 : a.SetTextScale(v[0]))},
      {"T",   0, kNoNumbers, DOES(kInvalidOperators)},
      {"W*",  0, kPaints,    DOES(p.clip(true))},
      {"W",   0, kPaints,    DOES(p.clip(false))},
      {"b*",  0, kPaints,    DOES(a.ClosePath(fmFillStrokeEvOdd))},
      {"b",   0, kPaints,    DOES(a.ClosePath(fmFillStroke))},
      {"cm",  6, kPlain,     DOES(a.MulMatrix(matrixOf(v)))},
      {"cs",  0, kTakesMore, DOES(p.setColorSpace(Paint::Fill))},
      {"c",   6, kPlain,     DOES(a.BezierTo3(v[0], v[1], v[2], v[3], v[4], v[5]))},
      {"d0",  2, kPlain,     DOES(p.setGlyphWidth())},
      {"d1",  6, kPlain,     DOES(p.beginShape())},
      {"d",   1, kPlain,     DOES(p.setDash())},
      {"f*",  0, kPaints,    DOES(a.ClosePath(fmFillEvOddNoClose))},
      {"f",   0, kPaints,    DOES(a.ClosePath(fmFillNoClose))},
      {"gs",  0, kNoNumbers, DOES(p.setExtGState())},
      {"g",   1, kPlain,     DOES(p.setDeviceColor(Paint::Fill, esDeviceGray))},
      {"h",   0, kPaints,    DOES(a.ClosePath(fmClose))},
      {"i",   0, kTakesMore, DOES(0)},
      {"j",   1, kPlain,     DOES(choose(a, &CBaseAdaptor::SetLineJoinStyle, v[0], jsBevelJoin))},
      {"k",   4, kPlain,     DOES(p.setDeviceColor(Paint::Fill, esDeviceCMYK))},
      {"l",   2, kTakesMore, DOES(a.LineTo(v[0], v[1]))},
      {"m",   2, kTakesMore, DOES(a.MoveTo(v[0], v[1]))},
      {"n",   0, kPaints,    DOES(a.ClosePath(fmNoFill))},
      {"q",   0, kNoNumbers, DOES(a.SaveGraphicState())},
      {"re",  4, kPlain,     DOES(a.Rectangle(v[0], v[1], v[2], v[3]))},
      {"rg",  3, kPlain,     DOES(p.setDeviceColor(Paint::Fill, esDeviceRGB))},
      {"ri",  0, kNoNumbers, DOES(p.setIntent())},
      {"r",   3, kPlain,     DOES(p.setDeviceColor(Paint::Fill, esDeviceRGB))},
      {"scn", 0, kTakesMore, DOES(p.name_ ? p.applyPatternColor(Paint::Fill) : p.setPlainColor(Paint::Fill, false))},
      {"sc",  0, kTakesMore, DOES(p.setPlainColor(Paint::Fill, false))},
      {"sh",  0, kNoNumbers, DOES(p.drawShading())},
      {"s",   0, kPaints,    DOES(a.ClosePath(fmStroke))},
      {"v",   4, kPlain,     DOES(a.BezierTo2(v[0], v[1], v[2], v[3]))},
      {"w",   1, kPlain,     DOES(a.SetLineWidth(v[0]))},
      {"y",   4, kPlain,     DOES(a.BezierTo1(v[0], v[1], v[2], v[3]))},
  };
  // clang-format on
  struct Group {
    // One byte each, as is the loop counter below, so the table must stay below 256 rows.
    uint8_t start, count;
  };
  // Worked out from the table at compile time, so a new row needs no further entry elsewhere.
  static constexpr auto kByFirstByte = [] {
    std::array<Group, 256> groups = {};
    for (uint8_t i = 0; i < std::size(kOperators); ++i) {
      Group& group = groups[static_cast<uint8_t>(kOperators[i].spelling[0])];
      // The first row of a group sets the start and the later ones only raise the count. "BT" is
      // row 2 and seven rows begin with "B", which gives {2, 7}. A row that stood away from its
      // group would make the range cover the wrong operators.
      if (group.count++ == 0) group.start = i;
    }
    return groups;
  }();
  // A byte that starts no operator has a count of 0 and gives an empty span.
  return {kOperators + kByFirstByte[first].start, kByFirstByte[first].count};
}

#undef DOES

// Runs the operator at the current position. If none fits, one stray byte is skipped and that is
// no error.
int32_t CContentParser::readOperator() {
  for (const Operator& op : operatorsWith(tokens_.Peek())) {
    if (!standsAt(tokens_, op.spelling)) continue;
    const int32_t result = runOperator(op);
    // Also after a failure, so that numbers in front of a refused operator do not reach the next
    // one.
    if (!(op.rules & kKeepsOperands)) operandCount_ = 0;
    // An operator may have changed the stream, by commenting out an intent for instance, so the
    // buffer is renewed before anything else is read.
    refreshBuffer();
    return result;
  }
  skipStrayByte();
  return 0;
}

// Steps over the spelling and the space behind it, checks the rules and then runs the row. The
// handlers therefore find the tokenizer at the next token already.
int32_t CContentParser::runOperator(const Operator& op) {
  tokens_.Advance(op.spelling.size());
  // Has to be noted before the space is skipped, as afterwards "M 1" and "M1" look alike.
  // setMiterLimit needs it later.
  endsWord_ = IsKeywordEnd(tokens_.Peek());
  tokens_.SkipWhiteSpace();
  if (op.rules & kEndsWord && !endsWord_) return kInvalidOperators;
  if (op.rules & kInText && !inText_) return kInvalidOperators;
  // "l" with three numbers passes, because two are its least; "w" with two fails, because it wants
  // exactly one.
  if (op.rules & kTakesMore ? operandCount_ < op.operands : operandCount_ != op.operands) {
    return kInvalidOperators;
  }
  return op.run(*this, adaptor_, operands_.data());
}

// An unknown operator is passed over unless the flag forbids it. At the very end of the content it
// is an error in either case.
int32_t CContentParser::skipUnknownOperator() const {
  return flags_ & cpStrictOperators || tokens_.AtEnd() ? kInvalidOperators : 0;
}

// For operators that use neither the name nor the properties in front of them: left standing,
// these would be taken by a later operator.
int32_t CContentParser::dropOperands() {
  name_.reset();
  properties_.reset();
  return 0;
}

int32_t CContentParser::beginMark(bool hasProperties) {
  // Copied before dropOperands clears both. Properties written out in place win over a name.
  const std::optional<ByteRange> properties = properties_ ? properties_ : name_;
  dropOperands();
  return adaptor_.BeginMark(hasProperties ? properties : std::nullopt);
}

// Paths and the graphics state.

int32_t CContentParser::clip(bool evenOdd) {
  if (tokens_.AtEnd()) return kInvalidOperators;
  for (const ClipEnding& ending : kClipEndings) {
    if (!standsAt(tokens_, ending.spelling)) continue;
    tokens_.Advance(ending.spelling.size());
    // "W n" is fine, but a word that merely begins like a painting operator is an error.
    if (!IsKeywordEnd(tokens_.Peek())) return kInvalidOperators;
    return adaptor_.ClipPath(evenOdd, ending.fillMode);
  }
  // Any other operator, such as "S", is left where it is and read next in the usual way.
  return adaptor_.ClipPath(evenOdd, fmNoFill);
}

int32_t CContentParser::setMiterLimit() {
  // A longer word that begins with "M" is not this operator. The row takes any number of operands
  // so that such words get this far, which is why the count is checked here.
  if (!endsWord_) return skipUnknownOperator();
  if (operandCount_ != 1) return kInvalidOperators;
  // A limit of zero or below is ignored without an error.
  return operands_[0] > 0 ? adaptor_.SetMiterLimit(operands_[0]) : 0;
}

int32_t CContentParser::setDash() {
  // The flag is cleared in any case, so that one array cannot serve two operators.
  if (!std::exchange(hasNumberArray_, false) || arrayNumbers_.size() > kMostOperands)
    return kInvalidOperators;
  // Otherwise the next showText could take the array of dashes for text that waits to be shown.
  hasText_ = false;
  // An empty array means a solid line, for which the phase has no meaning: "[] 3 d" passes on 0.
  return adaptor_.SetLineDashPattern(arrayNumbers_, arrayNumbers_.empty() ? 0 : operands_[0]);
}

// Also used for the /Intent key of inline images, so both treat the same names as unknown.
std::optional<int32_t> findIntent(std::string_view name) {
  const int32_t intent = FindName(kRenderingIntents, name);
  return intent < 0 ? std::nullopt : std::optional(intent);
}

int32_t CContentParser::setIntent() {
  // Kept before takeName is called, because commenting out needs the place where the name starts.
  const std::optional<ByteRange> name = name_;
  const std::optional<int32_t> intent = findIntent(takeName());
  // The adaptor is told of an unknown intent too, as an empty value. Only if the flag is set and
  // there is a name does the operator vanish from the stream, with no event at all.
  if (intent || !name || !(flags_ & cpCommentBadIntents)) return adaptor_.SetRenderingIntent(intent);
  commentOut(stream_, {name->start, tokens_.Offset()});
  return 0;
}

int32_t CContentParser::setExtGState() {
  const auto* state = dynamic_cast<CPDFExtGState*>(findResource({ResourceKind::ExtGState}, takeName()));
  return state ? adaptor_.SetExtGState(*state) : kResourceNotFound;
}

// Colours.

int32_t CContentParser::setColorSpace(Paint paint) {
  const std::string_view name = takeName();
  if (name.empty()) return kInvalidOperators;
  // These names are tried first, so a resource of the same name is not looked for.
  if (const int32_t named = FindName(kNamedSpaces, name); named >= 0) {
    adaptor_.Color(paint).SetSpaceKind(named);
    adaptor_.ColorSpaceChosen(paint);
    // Numbers that stand in front of the operator are taken as the colour in the new space. With a
    // space from the resources they are dropped.
    return operandCount_ > 0 ? setColor(paint) : 0;
  }
  auto* space = dynamic_cast<IPDFColorSpace*>(findResource({ResourceKind::ColorSpace}, name));
  if (!space) return kResourceNotFound;
  adaptor_.Color(paint).SetSpace(*space);
  adaptor_.ColorSpaceChosen(paint);
  return 0;
}

// The space is set and announced before the colour, so that the numbers are taken as components of
// the right space.
int32_t CContentParser::setDeviceColor(Paint paint, int32_t kind) {
  adaptor_.Color(paint).SetSpaceKind(kind);
  adaptor_.ColorSpaceChosen(paint);
  return setPlainColor(paint, true);
}

int32_t CContentParser::setPlainColor(Paint paint, bool namesSpace) {
  // From the first operand to behind the operator: together with the stream this tells the adaptor
  // which bytes set the colour.
  const ByteRange place = {operandStart_, tokens_.Offset()};
  return adaptor_.SetColor(paint, {operands(), place, &stream_, namesSpace});
}

// Hands over the numbers only, without their place in the stream. Used where they come with a
// pattern or with the choice of a space.
int32_t CContentParser::setColor(Paint paint) { return adaptor_.SetColor(paint, {operands()}); }

int32_t CContentParser::drawShading() {
  auto* shading = dynamic_cast<CPDFShading*>(findResource({ResourceKind::Shading}, takeName()));
  return shading ? adaptor_.DrawShading(*shading) : kResourceNotFound;
}

// Text.

int32_t CContentParser::beginText() {
  // Opens the way for "Td", "Tm" and "TD", which runOperator refuses outside of text.
  inText_ = true;
  return adaptor_.SetTextMatrix({});
}

int32_t CContentParser::endText() {
  inText_ = false;
  // A name left over inside the text must not reach an operator behind it.
  name_.reset();
  return adaptor_.EndText();
}

int32_t CContentParser::setGlyphWidth() {
  // Only the first operand counts. runNested passes this width to the check of the glyph when its
  // content is done.
  glyphWidth_ = narrowOperand(operands_[0]);
  return 0;
}

int32_t CContentParser::beginShape() {
  // Content that belongs to a page object is no glyph; there "d1" does nothing but note the width.
  const bool isGlyph = !object_;
  if (isGlyph) adaptor_.BeginShape();
  return setGlyphWidth();
}

int32_t CContentParser::setFont() {
  auto* font = dynamic_cast<DRV_FONT::IFont*>(findResource({ResourceKind::Font}, takeName()));
  if (!font) return kInvalidOperators;
  // The adaptor may answer with another font, so it is the chosen one and not the one found that
  // is marked as used and set.
  font = &adaptor_.ChooseFont(*font, resources_);
  font->SetInUse();
  return adaptor_.SetFont(*font, operands_[0]);
}

// "0 -14 TD" moves down by 14 and sets the leading to 14, so that a following "T*" goes on by the
// same distance.
int32_t CContentParser::moveWithLeading() {
  adaptor_.MoveTextPos(operands_[0], operands_[1]);
  return adaptor_.SetLeading(-operands_[1]);
}

// Spacings that only this operator sets are not held against any limit.
int32_t CContentParser::showSpacedLine() {
  adaptor_.SetWordSpacing(operands_[0]);
  adaptor_.SetCharSpacing(operands_[1]);
  // The two spacings belong to the operator, so the place of the text is widened to begin at them,
  // unless it begins earlier already.
  textPlace_.whole.start = std::min(textPlace_.whole.start, operandStart_);
  return showString('"');
}

int32_t CContentParser::showString(char quote) {
  // Both quote operators go to the next line before they show anything; "Tj" passes 0 and stays on
  // its line.
  if (quote) adaptor_.NextLine();
  textPlace_.quote = quote;
  // An empty string has an event of its own. Without a font the call goes to showText even so,
  // because that returns the error.
  return adaptor_.GetFont() && textRecords_.empty() ? adaptor_.ShowEmptyText() : showText();
}

int32_t CContentParser::showArray() {
  textPlace_.quote = 0;
  // The array ends here. Its numbers must not be left for a later "d", which would take them for
  // dashes.
  arrayIsOpen_ = hasNumberArray_ = false;
  return showText();
}

int32_t CContentParser::showText() {
  DRV_FONT::IFont* font = adaptor_.GetFont();
  if (!font) return kInvalidOperators;
  // Text without a font is an error, but no text at all is not. Clearing the flag keeps the same
  // text from being shown twice.
  if (!std::exchange(hasText_, false)) return 0;
  textPlace_.whole.end = tokens_.Offset();
  // If the adaptor wants the glyphs of a Type 3 font one by one, their contents are run in place
  // of the ShowText event.
  if (font->GetFontType() == ftType3 && adaptor_.ExpandType3Glyphs()) {
    return showType3Text(dynamic_cast<CPDFType3&>(*font));
  }
  return adaptor_.ShowText({textRecords_, lastAdvance_});
}

}  // namespace Vidudi
