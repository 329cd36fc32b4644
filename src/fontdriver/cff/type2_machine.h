// The interpreter behind CType2CharString. It reads numbers and operators, follows subroutine calls,
// computes, counts hints and finds the width; what a glyph means to its reader is the matter of a visitor:
//
//   bool width(int32_t width)                   the glyph states its width; false: nothing more is wanted
//   void call(const TCall&)                     a subroutine is entered
//   void leave(const uint8_t* end, const uint8_t* resume)   ... and left; `end` is its return operator
//   void draw(uint16_t op, operands)            an operator that is neither hint, call nor computation
//   void finish(const uint8_t* end, operands)   behind the last byte of the glyph; operands of endchar
//
// Type2Visitor has empty bodies for them.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "fontdriver/cff/cff_dict.h"
#include "fontdriver/cff/cff_index.h"
#include "fontdriver/glyph_budget.h"

namespace DRV_FONT {

// Two-byte operators are 256 + their second byte.
enum Type2Operator : uint16_t {
  kHStem = 1,
  kVStem = 3,
  kVMoveTo = 4,
  kRLineTo = 5,
  kHLineTo = 6,
  kVLineTo = 7,
  kRRCurveTo = 8,
  kCallSubr = 10,
  kReturn = 11,
  kEscape = 12,
  kEndChar = 14,
  kHStemHM = 18,
  kHintMask = 19,
  kCntrMask = 20,
  kRMoveTo = 21,
  kHMoveTo = 22,
  kVStemHM = 23,
  kRCurveLine = 24,
  kRLineCurve = 25,
  kVVCurveTo = 26,
  kHHCurveTo = 27,
  kShortInt = 28,
  kCallGSubr = 29,
  kVHCurveTo = 30,
  kHVCurveTo = 31,
  kAnd = 259,
  kOr = 260,
  kNot = 261,
  kAbs = 265,
  kAdd = 266,
  kSub = 267,
  kDiv = 268,
  kNeg = 270,
  kEq = 271,
  kDrop = 274,
  kPut = 276,
  kGet = 277,
  kIfElse = 278,
  kRandom = 279,
  kMul = 280,
  kSqrt = 282,
  kDup = 283,
  kExch = 284,
  kIndex = 285,
  kRoll = 286,
  kHFlex = 290,
  kFlex = 291,
  kHFlex1 = 292,
  kFlex1 = 293,
};

// Operands are 16.16 fixed point; where an operator needs an integer it takes the upper half.
constexpr int32_t integerPart(int32_t operand) { return operand >> 16; }

// The length of a number in a charstring, from its first byte.
constexpr size_t numberLength(uint8_t first) {
  return first == kShortInt ? 3 : first <= 246 ? 1 : first <= 254 ? 2 : 5;
}

struct TCall {
  const uint8_t* number;      // the last number before the call: that of the subroutine
  const uint8_t* callOp;      // the call operator
  const uint8_t* subroutine;  // the first byte that is read next
};

struct Type2Visitor {
  bool width(int32_t) { return true; }
  void call(const TCall&) {}
  void leave(const uint8_t*, const uint8_t*) {}
  void draw(uint16_t, std::span<const int32_t>) {}
  void finish(const uint8_t*, std::span<const int32_t>) {}
};

class Type2Machine {
 public:
  Type2Machine(const TCFFIndex& globalSubrs, const TCFFFontDict& dict, GlyphBudget& budget)
      : globalSubrs_(globalSubrs), dict_(dict), budget_(budget) {}

  template <class Visitor>
  void run(std::span<const uint8_t> charString, Visitor& visitor);

  // Whether the operator at hand is the first: its operands are then the first bytes of the glyph.
  bool isAtFirstOperator() const { return operators_ == 1; }

 private:
  struct Frame {
    const uint8_t* resume;
    const uint8_t* end;
  };

  void enter(std::span<const uint8_t> code);
  bool readOperator(uint16_t& op);
  void readNumber(uint8_t first);
  const uint8_t* take(size_t count);
  void countWork();
  void skipHintMask();
  std::span<const uint8_t> enterSubroutine(const TCFFIndex& subrs);
  Frame leaveSubroutine();
  bool compute(uint16_t op);
  void shuffle(uint16_t op);
  int32_t binary(uint16_t op, int32_t a, int32_t b);
  void push(int32_t value);
  int32_t pop();
  void need(size_t operands) const;

  const TCFFIndex& globalSubrs_;
  const TCFFFontDict& dict_;
  GlyphBudget& budget_;
  const uint8_t* at_ = nullptr;
  const uint8_t* end_ = nullptr;
  const uint8_t* lastNumber_ = nullptr;
  std::array<int32_t, 49> stack_{};
  size_t depth_ = 0;
  std::array<Frame, 10> frames_{};
  size_t calls_ = 0;
  std::array<int32_t, 32> storage_{};
  size_t stems_ = 0;
  uint32_t work_ = 0;
  uint32_t random_ = 1;
  uint32_t operators_ = 0;
};

// Whether a width stands before the operands that the operator takes.
constexpr bool hasWidth(uint16_t op, size_t operands) {
  switch (op) {
    case kHStem:
    case kVStem:
    case kHStemHM:
    case kVStemHM:
    case kHintMask:
    case kCntrMask:
    case kRMoveTo:
      return operands % 2 == 1;
    case kHMoveTo:
    case kVMoveTo:
      return (operands & 2) != 0;
    case kEndChar:
      return operands == 1 || operands == 5;
    default:
      return false;
  }
}

template <class Visitor>
void Type2Machine::run(std::span<const uint8_t> charString, Visitor& visitor) {
  enter(charString);
  bool widthFound = false;
  for (uint16_t op = 0; readOperator(op);) {
    std::span<const int32_t> operands(stack_.data(), depth_);
    if (!widthFound && hasWidth(op, depth_)) {
      widthFound = true;
      const int64_t width = int64_t{integerPart(operands[0])} + dict_.privateDict.nominalWidthX;
      if (!visitor.width(static_cast<int32_t>(width))) return;
      operands = operands.subspan(1);
    }
    switch (op) {
      case kCallSubr:
      case kCallGSubr: {
        const uint8_t* callOp = at_ - 1;
        const uint8_t* number = lastNumber_;
        const auto subroutine = enterSubroutine(op == kCallSubr ? dict_.localSubrs : globalSubrs_);
        visitor.call({number, callOp, subroutine.data()});
        continue;
      }
      case kReturn: {
        const uint8_t* returnOp = at_ - 1;
        visitor.leave(returnOp, leaveSubroutine().resume);
        continue;
      }
      case kHStem:
      case kVStem:
      case kHStemHM:
      case kVStemHM:
        stems_ += operands.size() / 2;
        break;
      case kHintMask:
      case kCntrMask:
        stems_ += operands.size() / 2;  // stems that the mask operator implies
        skipHintMask();
        break;
      case kEndChar:
        visitor.finish(at_, operands);
        return;
      default:
        if (compute(op)) continue;
        visitor.draw(op, operands);
    }
    depth_ = 0;
  }
  if (calls_ > 0) throw DEDIRO::CDrvException(kBadFontDictionary);
  visitor.finish(end_, {});
}

}  // namespace DRV_FONT
