/*
 * Runs Type 2 glyph programs through Type2Machine with one of three visitors: one stops at the
 * width, one copies the bytes with subroutine calls flattened, and one turns drawing operators
 * into path points. Each operation builds a fresh machine and visitor, so what they share is the
 * font DICT, the global subroutines and the budget. Operands and coordinates stay in 16.16 fixed
 * point, while widths are whole font units. charStringOf goes the other way and writes a path as a
 * new glyph program.
 */
#include "fontdriver/cff/type2.h"

#include <algorithm>
#include <cstdlib>

#include "fontdriver/cff/type2_machine.h"

namespace DRV_FONT {

using DEDIRO::CDrvException;
using Operands = std::span<const int32_t>;
using Point = CGlyphPath::Point;

namespace {

// Flattening repeats a subroutine's bytes at each call, so nested calls can make a copy far larger
// than its source.
constexpr size_t kLargestCopy = 1 << 20;

// The last operands of endchar: two codes, with the accent's place before them.
std::optional<TAccentParts> accentParts(Operands operands) {
  // The machine has already taken off a width: an endchar with five operands arrives here with
  // four. Any other count means no accent.
  if (operands.size() != 4) return std::nullopt;
  return TAccentParts{{operands[0], operands[1]},
                      static_cast<uint16_t>(integerPart(operands[2])),
                      static_cast<uint16_t>(integerPart(operands[3]))};
}

struct WidthVisitor : Type2Visitor {
  bool width(int32_t value) {
    // Returning false ends the run here. If the glyph states no width, the run goes to its end and
    // the default given at construction remains.
    result = value;
    return false;
  }
  int32_t result;
};

// Copies the bytes of a glyph in segments, which end at each call and at each return.
class CopyVisitor : public Type2Visitor {
 public:
  CopyVisitor(const Type2Machine& machine, std::span<const uint8_t> charString, TCharStringCopy& copy)
      : machine_(machine), segment_(charString.data()), copy_(copy) {}

  // The copy begins with a width of its own, so that of the glyph is left out.
  void replaceWidth() { replacesWidth_ = true; }
  bool refused() const { return refused_; }

  bool width(int32_t value) {
    if (!replacesWidth_) {
      copy_.width = value;
      return true;
    }
    // The old width can be skipped only if its bytes are the first of the segment, which no longer
    // holds once an earlier operator has run. Refusing stops the machine, and RewriteGlyphEx then
    // returns nothing.
    refused_ = !machine_.isAtFirstOperator();
    if (!refused_) segment_ += numberLength(*segment_);
    return !refused_;
  }
  void call(const TCall& call) {
    // Only a number that stands before the call, in the same bytes, can be cut out with it.
    const bool cuttable = call.number && call.number >= segment_ && call.number < call.callOp &&
                          call.number + numberLength(*call.number) == call.callOp;
    if (!cuttable) throw CDrvException(kBadFontDictionary);
    // Stops before the subroutine number, so that number and call operator both stay out. For the
    // bytes 139 10 the copy ends before 139 and goes on with the subroutine's first byte.
    append(call.number);
    segment_ = call.subroutine;
  }
  void leave(const uint8_t* end, const uint8_t* resume) {
    // `end` points at the return operator, which is thus left out; copying resumes behind the
    // call.
    append(end);
    segment_ = resume;
  }
  void finish(const uint8_t* end, Operands operands) {
    // Here `end` lies behind endchar, so that operator is copied too.
    append(end);
    copy_.accent = accentParts(operands);
  }

 private:
  void append(const uint8_t* end) {
    copy_.bytes.insert(copy_.bytes.end(), segment_, end);
    if (copy_.bytes.size() > kLargestCopy) throw CDrvException(kTooManyCalls);
  }

  const Type2Machine& machine_;
  // The first byte not yet copied. It moves between the glyph and its subroutines, so append needs
  // an `end` in the same bytes.
  const uint8_t* segment_;
  TCharStringCopy& copy_;
  bool replacesWidth_ = false;
  bool refused_ = false;
};

// The detour through 64 bits makes an overflow wrap, where adding two int32_t values would be
// undefined.
int32_t sum(int32_t a, int32_t b) { return static_cast<int32_t>(int64_t{a} + b); }
int32_t minus(int32_t a) { return static_cast<int32_t>(-int64_t{a}); }

void writeOperand(DEDIRO::ByteWriter& out, int32_t operand) {
  // A whole number takes the shorter integer form: 2.0 is 0x20000 and is written as 2. 1.5 is
  // 0x18000, leaves a remainder, and needs the five-byte form that starts with 255.
  if (operand % 0x10000 == 0) return writeDictInt(out, integerPart(operand));
  out.u8(255);
  out.u32(static_cast<uint32_t>(operand));
}

class OutlineVisitor : public Type2Visitor {
 public:
  OutlineVisitor(CGlyphPath& path, Point origin) : path_(path), at_(origin) {}

  std::optional<TAccentParts> accent;

  void finish(const uint8_t*, Operands operands) { accent = accentParts(operands); }

  void draw(uint16_t op, Operands d) {
    switch (op) {
      case kRMoveTo:
        require(d.size() >= 2, kStackUnderflow);
        move(d[0], d[1]);
        break;
      case kHMoveTo:
        require(!d.empty(), kStackUnderflow);
        move(d[0], 0);
        break;
      case kVMoveTo:
        require(!d.empty(), kStackUnderflow);
        move(0, d[0]);
        break;
      case kRLineTo:
        lines(d);
        break;
      case kHLineTo:
      case kVLineTo:
        alternatingLines(d, op == kHLineTo);
        break;
      case kRRCurveTo:
        curves(d);
        break;
      case kRCurveLine:
        // At least one curve and one line. With 14 operands the first 12 make two curves and the
        // last two a line; curves() rejects a count that is no multiple of six.
        require(d.size() > 7);
        curves(d.first(d.size() - 2));
        lines(d.last(2));
        break;
      case kRLineCurve:
        require(d.size() > 7);
        lines(d.first(d.size() - 6));
        curves(d.last(6));
        break;
      case kVVCurveTo:
      case kHHCurveTo:
        parallelCurves(d, op == kHHCurveTo);
        break;
      case kVHCurveTo:
      case kHVCurveTo:
        alternatingCurves(d, op == kHVCurveTo);
        break;
      case kFlex:
      case kHFlex:
      case kHFlex1:
      case kFlex1:
        flex(op, d);
        break;
      case 16:
      case 256:
      case 264:
      case 269:
        break;  // reserved, and dotsection of the older format
      default:
        throw CDrvException(kUnknownCharstringOperator);
    }
  }

 private:
  static void require(bool condition, int32_t code = kBadFontDictionary) {
    if (!condition) throw CDrvException(code);
  }

  Point advance(int32_t dx, int32_t dy) { return at_ = {sum(at_.x, dx), sum(at_.y, dy)}; }

  void move(int32_t dx, int32_t dy) {
    // No move is recorded yet. line() and curve() record it when they draw, so a move without
    // drawing leaves no empty contour.
    path_.ClosePath();
    advance(dx, dy);
  }
  void line(int32_t dx, int32_t dy) {
    path_.MoveTo(at_);
    path_.LineTo(advance(dx, dy));
  }
  void curve(int32_t dx1, int32_t dy1, int32_t dx2, int32_t dy2, int32_t dx3, int32_t dy3) {
    path_.MoveTo(at_);
    // Each advance starts from the point before it, so the order counts. As arguments of one call
    // they could be evaluated in any order.
    const Point control1 = advance(dx1, dy1), control2 = advance(dx2, dy2);
    path_.CurveTo(control1, control2, advance(dx3, dy3));
  }

  void lines(Operands d) {
    require(d.size() % 2 == 0);
    for (; !d.empty(); d = d.subspan(2)) line(d[0], d[1]);
  }
  void alternatingLines(Operands d, bool horizontal) {
    for (int32_t length : d) {
      // The operands 10 20 30 of hlineto draw 10 across, 20 up and 30 across.
      line(horizontal ? length : 0, horizontal ? 0 : length);
      horizontal = !horizontal;
    }
  }
  void curves(Operands d) {
    require(d.size() % 6 == 0);
    for (; !d.empty(); d = d.subspan(6)) curve(d[0], d[1], d[2], d[3], d[4], d[5]);
  }
  // Curves that start and end in one direction; an odd operand moves the first start off it.
  void parallelCurves(Operands d, bool horizontal) {
    int32_t aside = 0;
    if (d.size() % 2 == 1) {
      aside = d[0];
      d = d.subspan(1);
    }
    require(d.size() % 4 == 0);
    // The odd operand serves the first curve alone, hence the reset. With the operands a b c d e,
    // hhcurveto draws curve(b, a, c, d, e, 0).
    for (; !d.empty(); d = d.subspan(4), aside = 0) {
      if (horizontal) {
        curve(d[0], aside, d[1], d[2], d[3], 0);
      } else {
        curve(aside, d[0], d[1], d[2], 0, d[3]);
      }
    }
  }
  // Curves that turn from one direction into the other; a fifth operand moves the last end off it.
  void alternatingCurves(Operands d, bool horizontal) {
    require(d.size() > 3 && d.size() % 4 <= 1);
    for (; d.size() >= 4; horizontal = !horizontal) {
      // Five operands can be left only at the last curve. Of nine, the first curve sees nine and
      // gets 0, the second sees five and takes the last one.
      const int32_t aside = d.size() == 5 ? d[4] : 0;
      if (horizontal) {
        curve(d[0], 0, d[1], d[2], aside, d[3]);
      } else {
        curve(0, d[0], d[1], d[2], d[3], aside);
      }
      d = d.subspan(4);
    }
  }
  void flex(uint16_t op, Operands d) {
    // The thirteenth operand of flex must be present but does not affect the path.
    const size_t count = op == kFlex ? 13 : op == kHFlex ? 7 : op == kHFlex1 ? 9 : 11;
    require(d.size() >= count, kStackUnderflow);
    const Point start = at_;
    if (op == kFlex) {
      curves(d.first(12));
    } else if (op == kHFlex) {
      curve(d[0], 0, d[1], d[2], d[3], 0);
      curve(d[4], 0, d[5], minus(d[2]), d[6], 0);
    } else if (op == kHFlex1) {
      curve(d[0], d[1], d[2], d[3], d[4], 0);
      // Cancels all vertical movement so far, so the curve ends at the height where it began:
      // steps of 10, 20 and -5 give -25.
      const int32_t back = minus(sum(sum(d[1], d[3]), d[7]));
      curve(d[5], 0, d[6], d[7], d[8], back);
    } else {
      curves(d.first(6));
      // The last control point, worked out before curve() moves at_. If it lies 100 across and 20
      // up from the start, the final step is the last operand across and -20 up.
      const Point control = {sum(sum(at_.x, d[6]), d[8]), sum(sum(at_.y, d[7]), d[9])};
      const int64_t dx = int64_t{control.x} - start.x, dy = int64_t{control.y} - start.y;
      // The last operand runs along the longer side; across it the curve comes back to its start.
      const bool horizontal = std::abs(dx) > std::abs(dy);
      curve(d[6], d[7], d[8], d[9], horizontal ? d[10] : static_cast<int32_t>(-dx),
            horizontal ? static_cast<int32_t>(-dy) : d[10]);
    }
  }

  CGlyphPath& path_;
  Point at_;
};

}  // namespace

void CGlyphPath::MoveTo(Point to) {
  if (!operations.empty() && operations.back() != kClose) return;
  operations.push_back(kMove);
  points.push_back(to);
}

void CGlyphPath::LineTo(Point to) {
  operations.push_back(kLine);
  points.push_back(to);
}

void CGlyphPath::CurveTo(Point control1, Point control2, Point to) {
  operations.push_back(kCurve);
  points.insert(points.end(), {control1, control2, to});
}

void CGlyphPath::ClosePath() {
  if (!operations.empty() && operations.back() != kClose) operations.push_back(kClose);
}

std::vector<uint8_t> charStringOf(const CGlyphPath& path, int32_t width) {
  DEDIRO::ByteWriter out;
  // The width becomes the extra operand of the first rmoveto, or of endchar if the path is empty.
  // A path must therefore begin with a move, as a line or curve operator would not be read as
  // carrying a width.
  writeDictInt(out, width);
  Point from;
  auto point = path.points.begin();
  for (const CGlyphPath::Operation operation : path.operations) {
    if (operation == CGlyphPath::kClose) continue;  // the next move closes
    // Each point is written as its distance from the one before, control points included, starting
    // from (0, 0). A move to (10, 0) and a line to (10, 50) give 10 0 and 0 50.
    for (int n = operation == CGlyphPath::kCurve ? 3 : 1; n > 0; --n, from = *point++) {
      writeOperand(out, sum(point->x, minus(from.x)));
      writeOperand(out, sum(point->y, minus(from.y)));
    }
    out.u8(operation == CGlyphPath::kCurve  ? kRRCurveTo
           : operation == CGlyphPath::kLine ? kRLineTo
                                            : kRMoveTo);
  }
  out.u8(kEndChar);
  return out.take();
}

int32_t CType2CharString::ParseGlyph(std::span<const uint8_t> charString) const {
  WidthVisitor visitor{{}, dict_.privateDict.defaultWidthX};
  Type2Machine(globalSubrs_, dict_, budget_).run(charString, visitor);
  return visitor.result;
}

TCharStringCopy CType2CharString::RewriteGlyph(std::span<const uint8_t> charString) const {
  // A width in the glyph stays in the copied bytes as a difference from nominalWidthX, so the copy
  // needs a font DICT with the same value; `width` holds the sum.
  TCharStringCopy copy{{}, dict_.privateDict.defaultWidthX, {}};
  Type2Machine machine(globalSubrs_, dict_, budget_);
  CopyVisitor visitor(machine, charString, copy);
  machine.run(charString, visitor);
  if (copy.bytes.empty()) copy.bytes = {kEndChar};  // a glyph without data would be an invalid one
  return copy;
}

std::optional<TCharStringCopy> CType2CharString::RewriteGlyphEx(std::span<const uint8_t> charString,
                                                                int32_t width) const {
  // With a nominal width of 500, a width of 600 is stated as 100.
  const int64_t stated = int64_t{width} - dict_.privateDict.nominalWidthX;
  if (stated < INT16_MIN || stated > INT16_MAX) return std::nullopt;
  DEDIRO::ByteWriter number;
  writeDictInt(number, static_cast<int32_t>(stated));  // up to 16 bits both formats write numbers alike
  TCharStringCopy copy{number.take(), width, {}};
  Type2Machine machine(globalSubrs_, dict_, budget_);
  CopyVisitor visitor(machine, charString, copy);
  visitor.replaceWidth();
  machine.run(charString, visitor);
  if (visitor.refused()) return std::nullopt;
  // The bytes already hold the new width, so the source must be tested for emptiness, not the
  // copy.
  if (charString.empty()) copy.bytes.push_back(kEndChar);
  return copy;
}

std::optional<TAccentParts> CType2CharString::BuildOutline(std::span<const uint8_t> charString,
                                                           CGlyphPath& path, Point origin) const {
  // The last contour is left without a close operation; the next move or the caller adds it.
  OutlineVisitor visitor(path, origin);
  Type2Machine(globalSubrs_, dict_, budget_).run(charString, visitor);
  return visitor.accent;
}

}  // namespace DRV_FONT
