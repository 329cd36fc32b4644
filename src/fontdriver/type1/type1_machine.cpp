/*
 * Runs the charstrings of Type 1 glyphs, which must lie decrypted in private_. measure runs a
 * glyph to the end and collects its width, bearings, height and share of the outline box; setWidth
 * runs it only up to its width and overwrites that number in place. In both, run reads the bytes,
 * pushNumber stacks numbers and execute takes operands off the stack, calling run again for
 * subroutines. Each number remembers its place in private_, which makes the overwriting possible.
 * newWidth_ tells the two modes apart, and the value of Next tells how far to unwind.
 */
#include "fontdriver/type1/type1_machine.h"

#include <algorithm>
#include <cstring>

#include "fontdriver/text/glyph_names.h"
#include "fontdriver/type1/type1_file.h"
#include "fontdriver/type1/type1_lexer.h"
#include "foundation/math/bezier.h"

namespace DRV_FONT {

namespace {

constexpr uint32_t kMostCalls = 10;  // nested, the glyph itself among them
constexpr uint32_t kMostGlyphSteps = 1'000'000;
constexpr int32_t kFarthest = 1 << 20;  // coordinates beyond are cut off

enum Operator : uint32_t {
  kHStem = 1,
  kVStem = 3,
  kVMoveTo = 4,
  kRLineTo = 5,
  kHLineTo = 6,
  kVLineTo = 7,
  kRRCurveTo = 8,
  kClosePath = 9,
  kCallSubr = 10,
  kReturn = 11,
  kEscape = 12,
  kHsbw = 13,
  kEndChar = 14,
  kOldClose = 15,
  kRMoveTo = 21,
  kHMoveTo = 22,
  kVHCurveTo = 30,
  kHVCurveTo = 31,
  // The second byte is added to 32, so 12 7 becomes 39, kSbw. This cannot clash with an operator
  // of one byte, as bytes from 32 on begin numbers.
  kTwoBytes = 32,  // the operators behind an escape
  kDotSection = kTwoBytes + 0,
  kVStem3 = kTwoBytes + 1,
  kHStem3 = kTwoBytes + 2,
  kSeac = kTwoBytes + 6,
  kSbw = kTwoBytes + 7,
  kDiv = kTwoBytes + 12,
  kCallOtherSubr = kTwoBytes + 16,
  kPop = kTwoBytes + 17,
  kSetCurrentPoint = kTwoBytes + 33,
};

// The operands that an operator takes; -1 for an unknown one.
int operandCount(uint32_t op) {
  switch (op) {
    case kClosePath:
    case kReturn:
    case kEndChar:
    case kOldClose:
    case kDotSection:
      return 0;
    case kVMoveTo:
    case kHMoveTo:
    case kHLineTo:
    case kVLineTo:
    case kCallSubr:
    case kPop:
      return 1;
    case kHStem:
    case kVStem:
    case kRMoveTo:
    case kRLineTo:
    case kHsbw:
    case kDiv:
    // These two are the count and the number. The arguments lie below them on the stack and are
    // left to callOtherSubr.
    case kCallOtherSubr:
    case kSetCurrentPoint:
      return 2;
    case kVHCurveTo:
    case kHVCurveTo:
    case kSbw:
      return 4;
    case kSeac:
      return 5;
    case kRRCurveTo:
    case kVStem3:
    case kHStem3:
      return 6;
    default:
      return -1;
  }
}

int16_t toInt16(int32_t value) { return static_cast<int16_t>(std::clamp(value, -32768, 32767)); }

// The values that a number can take without changing its length, by its first byte.
struct Room {
  int64_t lowest;
  int64_t highest;
  bool holds(int64_t value) const { return lowest <= value && value <= highest; }
};
Room roomOf(uint8_t first) {
  if (first == 255) return {INT32_MIN, INT32_MAX};
  if (first >= 32 && first <= 246) return {0, 107};
  if (first >= 247 && first <= 250) return {108, 1131};
  // An empty range, which holds nothing: the other first bytes begin negative numbers or none at
  // all.
  return {1, 0};
}

// `value` must lie in the range that roomOf gives for the first byte, otherwise bits are lost.
void writeNumber(uint8_t* number, int64_t value) {
  if (number[0] == 255) {
    for (int i = 4; i > 0; --i, value >>= 8) number[i] = static_cast<uint8_t>(value);
  } else if (number[0] <= 246) {
    number[0] = static_cast<uint8_t>(value + 139);
  } else {
    // 600 leaves 492 after the subtraction, written as 248 and 236. pushNumber reads this back as
    // 256 + 236 + 108.
    number[0] = static_cast<uint8_t>(((value - 108) >> 8) + 247);
    number[1] = static_cast<uint8_t>(value - 108);
  }
}

}  // namespace

// Bearings are added to what the glyph already holds and its height only grows, so measuring the
// same glyph twice would add the bearings again.
void Type1Machine::measure(TType1Glyph& glyph) {
  glyph_ = &glyph;
  newWidth_.reset();
  glyphSteps_ = 0;
  runGlyph(glyph.charstring, {});
}

// The width is given in thousandths of an em. The charstring keeps its length, so the offsets of
// the other glyphs remain valid.
void Type1Machine::setWidth(TType1Glyph& glyph, uint16_t width) {
  glyph_ = &glyph;
  newWidth_ = width;
  glyphSteps_ = 0;
  runGlyph(glyph.charstring, {});
}

void Type1Machine::runGlyph(TType1Code charstring, Point origin) {
  origin_ = current_ = origin;
  depth_ = 0;
  // A return needs a subroutine to come back from. At the level of the glyph it is an error.
  if (run(charstring) == Next::kReturn) failType1(kBadFontDictionary);
}

Type1Machine::Next Type1Machine::run(TType1Code charstring) {
  if (calls_ == kMostCalls) failType1(kStackOverflow);
  ++calls_;
  budget_.Take(charstring.length);
  Next next = Next::kOperator;
  const uint8_t* p = program_.private_.data() + charstring.offset;
  const uint8_t* end = p + charstring.length;
  while (p < end && next == Next::kOperator) {
    // Counts numbers and operators over all subroutines and both parts of an accented glyph,
    // because nested calls can multiply the work of a short font.
    if (++glyphSteps_ > kMostGlyphSteps) failType1(kTooManyCalls);
    if (*p >= 32) {
      pushNumber(p, end);
      continue;
    }
    uint32_t op = *p++;
    if (op == kEscape) {
      if (p == end) failType1(kReadFailed);
      op = kTwoBytes + *p++;
    }
    next = execute(op, p, end);
  }
  --calls_;
  // Code that ends without an operator to finish it counts as the end of the glyph.
  return next == Next::kOperator ? Next::kEndGlyph : next;
}

void Type1Machine::push(const Operand& operand) {
  if (depth_ == stack_.size()) failType1(kStackOverflow);
  stack_[depth_++] = operand;
}

std::span<const Type1Machine::Operand> Type1Machine::pop(size_t count) {
  if (depth_ < count) failType1(kStackUnderflow);
  depth_ -= count;
  // The operands stay in the stack's memory and are overwritten by the next push. Whoever needs
  // them longer must copy them.
  return {&stack_[depth_], count};
}

void Type1Machine::pushNumber(const uint8_t*& p, const uint8_t* end) {
  // The offset of the first byte, by which EncodeWidth and writeNumber find the number again.
  const auto place = static_cast<uint32_t>(p - program_.private_.data());
  const int32_t first = *p++;
  if (first <= 246) return push({first - 139, place});
  if (first == 255) {
    if (end - p < 4) failType1(kBadFontDictionary);
    const uint32_t value = uint32_t{p[0]} << 24 | p[1] << 16 | p[2] << 8 | p[3];
    p += 4;
    return push({static_cast<int32_t>(value), place});
  }
  if (p == end) failType1(kReadFailed);
  const int32_t second = *p++;
  // Two bytes reach from 108 to 1131, and for first bytes from 251 on from -108 to -1131.
  push({first <= 250 ? (first - 247) * 256 + second + 108 : -(first - 251) * 256 - second - 108, place});
}

Type1Machine::Next Type1Machine::execute(uint32_t op, const uint8_t*& p, const uint8_t* end) {
  const int count = operandCount(op);
  if (count < 0) failType1(kBadFontDictionary);
  const std::span<const Operand> operands = pop(static_cast<size_t>(count));
  const auto at = [&](size_t i) { return operands[i].value; };

  switch (op) {
    case kHsbw:
    case kSbw: {
      const bool hasY = op == kSbw;
      const Operand width = operands[hasY ? 2 : 1];
      // For a new width nothing behind this operator matters, so kEndAll leaves all levels at
      // once.
      if (newWidth_) {
        EncodeWidth(width);
        return Next::kEndAll;
      }
      // The outline begins at the side bearing, counted from origin_, which is not zero for an
      // accent.
      current_ = origin_;
      moveBy(at(0), hasY ? at(1) : 0);
      glyph_->bearingX = toInt16(glyph_->bearingX + toInt16(at(0)));
      if (hasY) glyph_->bearingY = toInt16(glyph_->bearingY + toInt16(at(1)));
      glyph_->width = static_cast<uint16_t>(width.value);
      glyph_->verticalAdvance = hasY ? toInt16(at(3)) : int16_t{0};
      break;
    }
    case kRMoveTo:
      moveBy(at(0), at(1));
      break;
    case kHMoveTo:
      moveBy(at(0), 0);
      break;
    case kVMoveTo:
      moveBy(0, at(0));
      break;
    case kRLineTo:
      lineBy(at(0), at(1));
      break;
    case kHLineTo:
      lineBy(at(0), 0);
      break;
    case kVLineTo:
      lineBy(0, at(0));
      break;
    case kRRCurveTo:
      curveBy({at(0), at(1)}, {at(2), at(3)}, {at(4), at(5)});
      break;
    case kVHCurveTo:
      curveBy({0, at(0)}, {at(1), at(2)}, {at(3), 0});
      break;
    case kHVCurveTo:
      curveBy({at(0), 0}, {at(1), at(2)}, {0, at(3)});
      break;
    case kSetCurrentPoint:
      // From zero the operands act as absolute coordinates, and moveBy still limits them.
      current_ = {};
      moveBy(at(0), at(1));
      break;
    case kDiv:
      // Copies, because divide pushes its result into the slot where the first operand lies.
      divide(Operand(operands[0]), Operand(operands[1]));
      break;
    case kCallSubr: {
      const auto index = static_cast<uint32_t>(at(0));
      if (index >= program_.subrs_.size()) failType1(kReadFailed);
      // After a return or the end of its bytes the caller goes on. Only kEndAll passes through.
      return run(program_.subrs_[index]) == Next::kEndAll ? Next::kEndAll : Next::kOperator;
    }
    case kCallOtherSubr:
      callOtherSubr(static_cast<uint32_t>(at(0)), static_cast<uint32_t>(at(1)), p, end);
      break;
    case kSeac:
      RunSeac(operands);
      return Next::kEndGlyph;
    case kReturn:
      return Next::kReturn;
    case kEndChar:
      return Next::kEndGlyph;
    default:
      break;
  }
  return Next::kOperator;
}

void Type1Machine::divide(const Operand& dividend, const Operand& divisor) {
  if (divisor.value == 0) failType1(kReadFailed);
  Operand quotient;
  // 64 bits, because the lowest 32-bit value divided by -1 does not fit in 32. The fraction is cut
  // off: 1001 by 2 gives 500.
  quotient.value = static_cast<int32_t>(int64_t{dividend.value} / divisor.value);
  // A quotient of quotients cannot be changed by one number.
  if (dividend.divisorPlace == 0 && divisor.divisorPlace == 0) {
    quotient.place = dividend.place;
    quotient.divisor = divisor.value;
    quotient.divisorPlace = divisor.place;
  }
  push(quotient);
}

// 0 ends a flex, 1 and 2 collect its points, 3 replaces hints, 12 and 13 control counters. What 0 and 3 leave
// on the PostScript stack is fetched by the operators that must follow.
void Type1Machine::callOtherSubr(uint32_t count, uint32_t number, const uint8_t*& p, const uint8_t* end) {
  // Twice pop and then setcurrentpoint. A flex needs all six bytes behind it, the replacing of
  // hints only the first pop. They are skipped instead of run, since pop would take an operand off
  // the stack here.
  constexpr uint8_t kFlexEnd[] = {12, 17, 12, 17, 12, 33};
  const auto follows = [&](size_t bytes) {
    if (static_cast<size_t>(end - p) < bytes || std::memcmp(p, kFlexEnd, bytes) != 0)
      failType1(kBadFontDictionary);
    p += bytes;
  };
  switch (number) {
    case 0:
      if (count != 3) failType1(kBadFontDictionary);
      follows(6);
      break;
    case 3:
      // The number of the subroutine stays for callsubr.
      if (count != 1) failType1(kBadFontDictionary);
      return follows(2);
    case 1:
    case 2:
    case 12:
    case 13:
      break;
    default:
      failType1(kBadFontDictionary);
  }
  pop(count);
}

// An accented glyph: asb adx ady bchar achar. Its width is its own, its height that of both parts.
void Type1Machine::RunSeac(std::span<const Operand> operands) {
  const auto component = [&](int32_t code) -> const TType1Glyph* {
    const std::string_view name =
        code >= 0 && code <= 255 ? StdEncodingGlyphName(static_cast<uint8_t>(code)) : std::string_view();
    return name.empty() ? nullptr : program_.findGlyph(name);
  };
  // The accent's own side bearing is added when it runs, so asb is subtracted first: with asb 50
  // and adx 200 the origin is 150, and the accent starts at 200.
  const Point accentOrigin{toInt16(operands[1].value) - toInt16(operands[0].value),
                           toInt16(operands[2].value)};
  // Both codes are read before a part runs, because runGlyph empties the stack that `operands`
  // points into.
  const TType1Glyph* base = component(operands[3].value);
  const TType1Glyph* accent = component(operands[4].value);
  // For a new width only the base is run, so a missing accent does not matter then.
  if (!base || (!accent && !newWidth_)) return;

  // Each part writes its own width into glyph_, so the values of the whole glyph are kept and put
  // back at the end.
  const uint16_t width = glyph_->width;
  const int16_t verticalAdvance = glyph_->verticalAdvance;
  runGlyph(base->charstring, {});
  if (newWidth_) return;
  // Keeps the bearings from the accent, whose own are added to glyph_. The height is not put back
  // and so covers both parts.
  const TType1Glyph whole = *glyph_;
  glyph_->bearingX = glyph_->bearingY = 0;
  runGlyph(accent->charstring, accentOrigin);
  glyph_->width = width;
  glyph_->verticalAdvance = verticalAdvance;
  glyph_->bearingX = whole.bearingX;
  glyph_->bearingY = whole.bearingY;
}

// The sum is made in 64 bits and then limited to 1048576 either way, so that no run of moves can
// overflow a coordinate.
void Type1Machine::moveBy(int64_t dx, int64_t dy) {
  current_.x = static_cast<int32_t>(std::clamp<int64_t>(current_.x + dx, -kFarthest, kFarthest));
  current_.y = static_cast<int32_t>(std::clamp<int64_t>(current_.y + dy, -kFarthest, kFarthest));
}

// The box holds xMin, yMin, xMax and yMax in this order. While a width is being set, neither glyph
// nor box may change.
void Type1Machine::trackHeight(int32_t y) {
  if (newWidth_) return;
  const int16_t height = toInt16(y);
  glyph_->height = std::max(glyph_->height, height);
  auto& box = program_.outlineBox_;
  box[1] = std::min(box[1], height);
  box[3] = std::max(box[3], height);
}

void Type1Machine::track(Point point) {
  if (newWidth_) return;
  trackHeight(point.y);
  auto& box = program_.outlineBox_;
  box[0] = std::min(box[0], toInt16(point.x));
  box[2] = std::max(box[2], toInt16(point.x));
}

void Type1Machine::lineBy(int32_t dx, int32_t dy) {
  // The start is tracked here because a move does not do it: a point that is only moved to leaves
  // the box as it is.
  track(current_);
  moveBy(dx, dy);
  track(current_);
}

void Type1Machine::curveBy(Point first, Point second, Point last) {
  const Point p0 = current_;
  moveBy(first.x, first.y);
  const Point p1 = current_;
  moveBy(second.x, second.y);
  const Point p2 = current_;
  moveBy(last.x, last.y);
  DEDIRO::TBezierFlattener4 curve;
  // Points on the curve are tracked, not the control points, which may lie far outside. With ends
  // at height 0 and both control points at 100, the curve rises only to 75.
  DEDIRO::InitBezierFlattener4(curve, p0.x, p0.y, p1.x, p1.y, p2.x, p2.y, current_.x, current_.y);
  for (Point point; DEDIRO::NextBezierPoint4(curve, point.x, point.y) != 2;) track(point);
}

// The number keeps its length in the charstring. Where the width is a quotient and does not fit, another
// divisor may make room for it.
void Type1Machine::EncodeWidth(const Operand& operand) {
  const int64_t unitsPerEm = program_.unitsPerEm_;
  const int64_t width = *newWidth_;
  int64_t units = width * unitsPerEm / 1000;
  // Rounds up where converting back would lose one: with 2048 units per em, 501 gives 1026, which
  // converts back to 500, so 1027 is taken.
  if (units * 1000 / unitsPerEm < width) ++units;
  if (units > 0xFFFF || operand.place == 0) failType1(kBadFontDictionary);

  uint8_t* bytes = program_.private_.data();
  uint8_t* number = bytes + operand.place;
  const Room room = roomOf(*number);
  int64_t divisor = operand.divisor;
  if (!room.holds(units * divisor)) {
    // Another divisor can be tried only if it is a plain number of one byte that is not negative.
    if (operand.divisorPlace == 0 || roomOf(bytes[operand.divisorPlace]).highest != 107)
      failType1(kBadFontDictionary);
    // A product that is too small needs a larger divisor, one that is too large a smaller one. For
    // 1000 2 div and 600 units, 1200 exceeds 1131, and divisor 1 makes 600 fit.
    const int step = units * divisor < room.lowest ? 1 : -1;
    do {
      divisor += step;
    } while (divisor >= 1 && divisor <= 106 && !room.holds(units * divisor));
    if (divisor < 1 || divisor > 106) failType1(kBadFontDictionary);
    // Nothing is written before all checks have passed, so a failure leaves the charstring as it
    // was.
    writeNumber(bytes + operand.divisorPlace, divisor);
  }
  writeNumber(number, units * divisor);
  // The glyph keeps the width in glyph units, as measure stores it.
  glyph_->width = static_cast<uint16_t>(units);
}

}  // namespace DRV_FONT
