/*
 * Reads a glyph program token by token, pushing numbers on the operand stack and handing each
 * operator to run(), which calls the helpers here for subroutines, hint masks and arithmetic. at_
 * and end_ bound the bytes being read, and a call swaps them for those of the subroutine until its
 * return. Malformed data and excessive work end in a CDrvException. The stack, storage and
 * counters are not reset, so a machine serves one glyph.
 */
#include "fontdriver/cff/type2_machine.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace DRV_FONT {

using DEDIRO::CDrvException;

namespace {

// Far above any real glyph: nested calls could otherwise run for hours.
constexpr uint32_t kMostTokens = 1'000'000;

constexpr int32_t kOne = 0x10000;

constexpr uint32_t subroutineBias(uint32_t count) {
  // The biases let the lowest number of each size reach subroutine 0: -107 is the lowest in one
  // byte, -1131 in two, -32768 in 16 bits.
  return count < 1240 ? 107 : count < 33900 ? 1131 : 32768;
}

int32_t truth(bool value) { return value ? kOne : 0; }

int32_t divide(int32_t a, int32_t b) {
  const bool negative = (a < 0) != (b < 0);
  const int64_t dividend = std::abs(int64_t{a}), divisor = std::abs(int64_t{b});
  // Works on magnitudes and rounds to nearest: 1.0 / 3.0 gives 0x5555. Division by zero gives the
  // largest value, with the sign kept.
  const int64_t quotient = divisor == 0 ? INT32_MAX : (dividend * kOne + divisor / 2) / divisor;
  return static_cast<int32_t>(negative ? -quotient : quotient);
}

int32_t multiply(int32_t a, int32_t b) {
  // Adding 0x8000 rounds the half that the shift drops.
  const int64_t product = (std::abs(int64_t{a}) * std::abs(int64_t{b}) + 0x8000) >> 16;
  return static_cast<int32_t>((a < 0) != (b < 0) ? -product : product);
}

int32_t squareRoot(int32_t a) {
  // The extra factor keeps the result in 16.16: 4.0 is 0x40000, times 0x10000 is 2^34, whose root
  // 0x20000 is 2.0.
  return a <= 0 ? 0 : static_cast<int32_t>(std::sqrt(static_cast<double>(a) * kOne));
}

}  // namespace

void Type2Machine::countWork() {
  if (++work_ > kMostTokens) throw CDrvException(kTooManyCalls);
}

void Type2Machine::enter(std::span<const uint8_t> code) {
  // Charged at every entry, so a subroutine called ten times costs ten times its size.
  budget_.Take(code.size());
  at_ = code.data();
  end_ = at_ + code.size();
}

const uint8_t* Type2Machine::take(size_t count) {
  if (static_cast<size_t>(end_ - at_) < count) throw CDrvException(kBadFontDictionary);
  at_ += count;
  return at_ - count;
}

bool Type2Machine::readOperator(uint16_t& op) {
  while (at_ != end_) {
    countWork();
    const uint8_t first = *at_++;
    // 28 introduces a number although it lies among the operators.
    if (first >= 32 || first == kShortInt) {
      readNumber(first);
      continue;
    }
    op = first == kEscape ? 256 + *take(1) : first;
    ++operators_;
    return true;
  }
  // Also reached when a subroutine ends without a return; run() then throws, as a call is still
  // open.
  return false;
}

void Type2Machine::readNumber(uint8_t first) {
  // Kept so that a visitor can find the bytes of a subroutine number.
  lastNumber_ = at_ - 1;
  const uint8_t* rest = take(numberLength(first) - 1);
  if (first == 255) {
    push(static_cast<int32_t>(uint32_t{rest[0]} << 24 | rest[1] << 16 | rest[2] << 8 | rest[3]));
  } else if (first == kShortInt) {
    push(static_cast<int16_t>(rest[0] << 8 | rest[1]) * kOne);
  } else if (first <= 246) {
    push((first - 139) * kOne);
  } else if (first <= 250) {
    // The two-byte forms go on where one byte ends: 247 0 is 108, and 251 0 is -108.
    push(((first - 247) * 256 + rest[0] + 108) * kOne);
  } else {
    push((-(first - 251) * 256 - rest[0] - 108) * kOne);
  }
}

// One bit for each stem, rounded up to bytes: nine stems take two.
void Type2Machine::skipHintMask() { take((stems_ + 7) / 8); }

std::span<const uint8_t> Type2Machine::enterSubroutine(const TCFFIndex& subrs) {
  const int32_t number = integerPart(pop()) + static_cast<int32_t>(subroutineBias(subrs.count()));
  // A negative number turns into a huge unsigned one, so this test covers both ends.
  if (static_cast<uint32_t>(number) >= subrs.count()) throw CDrvException(kBadFontDictionary);
  if (calls_ == frames_.size()) throw CDrvException(kTooManyCalls);
  // Must be saved before enter() replaces both pointers.
  frames_[calls_++] = {at_, end_};
  const auto subroutine = subrs.element(static_cast<uint32_t>(number));
  enter(subroutine);
  return subroutine;
}

Type2Machine::Frame Type2Machine::leaveSubroutine() {
  if (calls_ == 0) throw CDrvException(kBadFontDictionary);
  const Frame frame = frames_[--calls_];
  at_ = frame.resume;
  end_ = frame.end;
  return frame;
}

void Type2Machine::need(size_t operands) const {
  if (depth_ < operands) throw CDrvException(kStackUnderflow);
}

void Type2Machine::push(int32_t value) {
  if (depth_ == stack_.size()) throw CDrvException(kStackOverflow);
  stack_[depth_++] = value;
}

int32_t Type2Machine::pop() {
  need(1);
  return stack_[--depth_];
}

// Runs an arithmetic or storage operator; false: it is none.
bool Type2Machine::compute(uint16_t op) {
  switch (op) {
    case kAnd:
    case kOr:
    case kEq:
    case kAdd:
    case kSub:
    case kMul:
    case kDiv: {
      need(2);
      // The second operand is on top, so it is popped first.
      const int32_t b = pop(), a = pop();
      push(binary(op, a, b));
      break;
    }
    case kNot:
      push(truth(pop() == 0));
      break;
    case kAbs:
      push(static_cast<int32_t>(std::abs(int64_t{pop()})));
      break;
    case kNeg:
      push(static_cast<int32_t>(-int64_t{pop()}));
      break;
    case kSqrt:
      push(squareRoot(pop()));
      break;
    case kRandom:
      random_ = random_ * 1103515245 + 12345;
      // Gives 1 to 0x10000, thus above zero and up to 1.0. The fixed seed makes each run repeat
      // the same sequence.
      push(static_cast<int32_t>(random_ >> 16) + 1);
      break;
    case kPut: {
      need(2);
      const int32_t i = integerPart(pop()), value = pop();
      if (i >= 0 && i < 32) storage_[static_cast<size_t>(i)] = value;
      break;
    }
    case kGet: {
      const int32_t i = integerPart(pop());
      push(i >= 0 && i < 32 ? storage_[static_cast<size_t>(i)] : 0);
      break;
    }
    case kDrop:
    case kDup:
    case kExch:
    case kIndex:
    case kRoll:
    case kIfElse:
      shuffle(op);
      break;
    default:
      return false;
  }
  return true;
}

int32_t Type2Machine::binary(uint16_t op, int32_t a, int32_t b) {
  switch (op) {
    case kAnd:
      return truth(a != 0 && b != 0);
    case kOr:
      return truth(a != 0 || b != 0);
    case kEq:
      return truth(a == b);
    case kAdd:
      return static_cast<int32_t>(int64_t{a} + b);
    case kSub:
      return static_cast<int32_t>(int64_t{a} - b);
    case kMul:
      return multiply(a, b);
    default:
      return divide(a, b);
  }
}

void Type2Machine::shuffle(uint16_t op) {
  switch (op) {
    case kDrop:
      pop();
      break;
    case kDup:
      need(1);
      push(stack_[depth_ - 1]);
      break;
    case kExch:
      need(2);
      std::swap(stack_[depth_ - 1], stack_[depth_ - 2]);
      break;
    case kIfElse: {
      need(4);
      const int32_t b = pop(), a = pop(), otherwise = pop(), then = pop();
      push(a <= b ? then : otherwise);
      break;
    }
    case kIndex: {
      need(2);
      const auto i = static_cast<size_t>(std::max(integerPart(pop()), 0));
      // Out-of-range indexes are clamped: a negative one takes the top, one too large the bottom
      // of the stack.
      push(stack_[depth_ - 1 - std::min(i, depth_ - 1)]);
      break;
    }
    default: {  // roll
      need(2);
      const int32_t places = integerPart(pop()), count = integerPart(pop());
      if (count <= 0) break;
      need(static_cast<size_t>(count));
      // Brings negative rolls into range: -1 of 3 becomes 2, which turns a b c into b c a.
      const int32_t up = (places % count + count) % count;
      const auto top = stack_.begin() + static_cast<std::ptrdiff_t>(depth_);
      std::rotate(top - count, top - up, top);
    }
  }
}

}  // namespace DRV_FONT
