/*
 * Compiles the text of a calculator program into a flat list of operations and executes that list
 * on an operand stack. Parse drives a PSParser, which turns words into codes by their place in
 * kOperators and replaces nested blocks by forward jumps. TrialRun and Run both go through
 * execute, which pops the operands, hands them to the arithmetic functions and pushes what comes
 * back. Errors travel inside as CDrvException and leave the calculator as return codes.
 */
#include "objects/function/ps_calculator.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <numbers>
#include <string_view>

#include "foundation/syntax/scan.h"

namespace Vidudi {

using DEDIRO::CDrvException;

namespace {

// Up to kXor a code is also the index of its word in kOperators, so both lists must keep the same
// order. The codes after that are made by the parser alone.
enum Code : uint8_t {
  kAbs,
  kAdd,
  kAnd,
  kAtan,
  kBitshift,
  kCeiling,
  kCopy,
  kCos,
  kCvi,
  kCvr,
  kDiv,
  kDup,
  kEq,
  kExch,
  kExp,
  kFalse,
  kFloor,
  kGe,
  kGt,
  kIdiv,
  kIf,
  kIfelse,
  kIndex,
  kLe,
  kLn,
  kLog,
  kLt,
  kMod,
  kMul,
  kNe,
  kNeg,
  kNot,
  kOr,
  kPop,
  kRoll,
  kRound,
  kSin,
  kSqrt,
  kSub,
  kTrue,
  kTruncate,
  kXor,
  kPush,
  // What "if" and "ifelse" become.
  kJump,
  kJumpIfFalse,
};

constexpr std::string_view kOperators[] = {
    "abs",   "add",  "and",   "atan", "bitshift", "ceiling", "copy", "cos",      "cvi",  "cvr", "div",
    "dup",   "eq",   "exch",  "exp",  "false",    "floor",   "ge",   "gt",       "idiv", "if",  "ifelse",
    "index", "le",   "ln",    "log",  "lt",       "mod",     "mul",  "ne",       "neg",  "not", "or",
    "pop",   "roll", "round", "sin",  "sqrt",     "sub",     "true", "truncate", "xor"};
// Catches a word added to one list only, but not two words in a different order.
static_assert(std::size(kOperators) == kPush);

// Has 64 bits so that sums such as a + kOne - 1 cannot overflow before limited() cuts them to 32.
constexpr int64_t kOne = 65536;

int32_t limited(int64_t raw) { return static_cast<int32_t>(std::clamp<int64_t>(raw, INT32_MIN, INT32_MAX)); }
int32_t fromInt(int64_t value) { return limited(value * kOne); }
// The shift rounds down, not toward zero: 1.5 gives 1, but -1.5 (raw -98304) gives -2.
int32_t intPart(int32_t raw) { return raw >> 16; }
double toReal(int32_t raw) { return raw / 65536.0; }
double radians(double degrees) { return degrees * std::numbers::pi / 180; }

// Rounds to the nearest raw value, halves away from zero, by working on magnitudes and restoring
// the sign last. The product of two raw values is at most 2^62 and fits.
int32_t multiply(int64_t a, int64_t b) {
  const int64_t product = (std::abs(a) * std::abs(b) + kOne / 2) / kOne;
  return limited((a < 0) != (b < 0) ? -product : product);
}

// Division by zero is no error but gives the largest magnitude with the sign of a. Otherwise
// rounds to nearest: 2 / 3 is (131072 * 65536 + 98304) / 196608 = 43691.
int32_t divide(int64_t a, int64_t b) {
  if (b == 0) return a < 0 ? -INT32_MAX : INT32_MAX;
  const int64_t quotient = (std::abs(a) * kOne + std::abs(b) / 2) / std::abs(b);
  return limited((a < 0) != (b < 0) ? -quotient : quotient);
}

int32_t shifted(int64_t value, int32_t places) {
  // Keeps the shift counts below within what the language defines; 31 places still fit into 64
  // bits after fromInt has scaled the value.
  if (places <= -32 || places >= 32) return 0;
  return fromInt(places < 0 ? value >> -places : value * (int64_t{1} << places));
}

double arcTangent(double numerator, double denominator) {
  const double angle = std::atan2(numerator, denominator) * 180 / std::numbers::pi;
  // atan2 yields -180 to 180 degrees; the negative half moves up by a full turn, so that -90
  // becomes 270.
  return angle < 0 ? angle + 360 : angle;
}

int32_t unary(uint8_t code, int32_t a) {
  switch (code) {
    case kAbs:
      return limited(std::abs(int64_t{a}));
    case kNeg:
      return limited(-int64_t{a});
    case kCeiling:
      // Masking with -kOne clears the fraction and so rounds down; what is added first decides the
      // kind of rounding. 1.5 is 98304, plus 65535 is 163839, masked 131072, which is 2.0.
      return limited((a + kOne - 1) & -kOne);
    case kFloor:
      return limited(a & -kOne);
    case kRound:
      // Halves go up: -1.5 becomes -1.
      return limited((a + kOne / 2) & -kOne);
    case kTruncate:
    case kCvi:
      // Integer division drops the fraction toward zero, where the mask of kFloor would turn -1.5
      // into -2.
      return limited(a / kOne * kOne);
    case kSqrt:
      if (a < 0) throw CDrvException(kCalculatorError);
      return toFixed(std::sqrt(toReal(a)));
    case kLn:
      // Unlike kSqrt this does not throw: the logarithm of 0 is minus infinity, which toFixed
      // limits to INT32_MIN, and that of a negative number is NaN, which becomes 0.
      return toFixed(std::log(toReal(a)));
    case kLog:
      return toFixed(std::log10(toReal(a)));
    case kSin:
      return toFixed(std::sin(radians(toReal(a))));
    case kCos:
      return toFixed(std::cos(radians(toReal(a))));
    default:  // cvr
      return a;
  }
}

int32_t binary(uint8_t code, int32_t a, int32_t b) {
  switch (code) {
    case kAdd:
      return limited(int64_t{a} + b);
    case kSub:
      return limited(int64_t{a} - b);
    case kMul:
      return multiply(a, b);
    case kDiv:
      return divide(a, b);
    case kIdiv:
    case kMod:
      // Tests the integer part, since that is the divisor: 0.5 counts as zero here.
      if (intPart(b) == 0) throw CDrvException(kCalculatorError);
      return fromInt(code == kIdiv ? intPart(a) / intPart(b) : intPart(a) % intPart(b));
    case kExp:
      return toFixed(std::pow(toReal(a), toReal(b)));
    case kAtan:
      return toFixed(arcTangent(toReal(a), toReal(b)));
    default:
      return shifted(intPart(a), intPart(b));
  }
}

bool compare(uint8_t code, int32_t a, int32_t b) {
  switch (code) {
    case kEq:
      return a == b;
    case kNe:
      return a != b;
    case kGt:
      return a > b;
    case kGe:
      return a >= b;
    case kLt:
      return a < b;
    default:
      return a <= b;
  }
}

CPSStack::Value logical(uint8_t code, CPSStack::Value a, CPSStack::Value b) {
  // One boolean operand makes the whole operation boolean, and the other then counts as true
  // unless it is 0. Two numbers are combined bit by bit in their integer parts: 12 and 10 give 8.
  const bool booleans = a.isBoolean || b.isBoolean;
  const int32_t x = booleans ? a.raw != 0 : intPart(a.raw);
  const int32_t y = booleans ? b.raw != 0 : intPart(b.raw);
  const int32_t result = code == kAnd ? x & y : code == kOr ? x | y : x ^ y;
  return {booleans ? result : fromInt(result), booleans};
}

}  // namespace

int32_t toFixed(double value) {
  const double scaled = value * 65536;
  // The negated test is also true for NaN, which would pass a plain "less or equal" unnoticed and
  // reach the cast, where its result is undefined.
  if (!(scaled > INT32_MIN)) return std::isnan(scaled) ? 0 : INT32_MIN;
  return scaled < INT32_MAX ? static_cast<int32_t>(scaled) : INT32_MAX;
}

// Stack ----------------------------------------------------------------------------------------------------

void CPSStack::push(Value value) {
  if (depth_ == values_.size()) throw CDrvException(kStackOverflow);
  values_[depth_++] = value;
}

CPSStack::Value CPSStack::pop() {
  if (depth_ == 0) throw CDrvException(kStackUnderflow);
  return values_[--depth_];
}

void CPSStack::copy(int32_t count) {
  if (count < 0 || static_cast<size_t>(count) > depth_) throw CDrvException(kCalculatorError);
  const size_t first = depth_ - static_cast<size_t>(count);
  // The end is taken before the first push because depth_ grows in the loop. With 1 2 3 on the
  // stack, a count of 2 leaves 1 2 3 2 3.
  for (size_t i = first, end = depth_; i < end; ++i) push(values_[i]);
}

void CPSStack::index(int32_t place) {
  if (place < 0) throw CDrvException(kCalculatorError);
  if (static_cast<size_t>(place) >= depth_) throw CDrvException(kStackUnderflow);
  // Place 0 is the top, so index(0) duplicates it.
  push(values_[depth_ - 1 - static_cast<size_t>(place)]);
}

void CPSStack::roll(int32_t count, int32_t places) {
  if (count < 0 || static_cast<size_t>(count) > depth_) throw CDrvException(kCalculatorError);
  if (count == 0) return;
  Value* end = values_.data() + depth_;
  // Brings places into 0 to count - 1, negative ones included; the return above keeps count from
  // being a zero divisor. For a b c and count 3, places 1 gives c a b, while -1 becomes 2 and
  // gives b c a.
  const int32_t up = (places % count + count) % count;
  std::rotate(end - count, end - up, end);
}

// Parser ---------------------------------------------------------------------------------------------------

// A block stands in front of the operator that uses it. The parser therefore only remembers where a block
// begins and parses it when "if" or "ifelse" asks for it.
class PSParser {
 public:
  PSParser(std::span<const uint8_t> text, std::vector<CPSCalculator::Operation>& operations)
      : end_(text.data() + text.size()), operations_(operations) {}

  // Expects p at the opening brace of a block: the first brace opens it, and a later one starts a
  // nested block, which is stored and skipped. Calls itself through addOperator, with its own p,
  // so the outer block continues after the operator.
  void parse(const uint8_t* p) {
    if (++depth_ > kMaxDepth) throw CDrvException(kStackOverflow);
    bool open = false;
    while ((p = DEDIRO::SkipSpaceAndComments(p, end_)) < end_) {
      if (*p == '}') {
        break;
      } else if (*p == '{') {
        if (open) {
          addBlock(p);
          p = DEDIRO::SkipPSArray(p, end_);
        } else {
          open = true;
          ++p;
        }
      } else if (DEDIRO::IsDigit(*p) || *p == '+' || *p == '-' || *p == '.') {
        float value = 0;
        if (!DEDIRO::ParseFloat(p, end_, p, value)) throw CDrvException(kCalculatorError);
        add(kPush, toFixed(value));
      } else {
        const int32_t code = DEDIRO::FindKeyword(kOperators, p, end_);
        if (code < 0) throw CDrvException(kCalculatorError);
        // Moves on by the length of the word in the table, as FindKeyword is given p only to look
        // at.
        p += kOperators[code].size();
        addOperator(static_cast<uint8_t>(code));
      }
    }
    --depth_;
  }

 private:
  static constexpr int kMaxDepth = 10;
  static constexpr size_t kMaxBlocks = 19;

  void add(uint8_t code, int32_t operand = 0) { operations_.push_back({code, operand}); }

  void addBlock(const uint8_t* start) {
    if (blocks_.size() == kMaxBlocks) throw CDrvException(kStackOverflow);
    blocks_.push_back(start);
  }
  const uint8_t* takeBlock() {
    if (blocks_.empty()) throw CDrvException(kStackUnderflow);
    const uint8_t* start = blocks_.back();
    blocks_.pop_back();
    return start;
  }

  void addOperator(uint8_t code) {
    if (code != kIf && code != kIfelse) return add(code);
    // The block written last is on top, so the one for false is taken first.
    const uint8_t* otherwise = code == kIfelse ? takeBlock() : nullptr;
    const uint8_t* then = takeBlock();
    // Jump targets are unknown until the blocks are parsed, so each jump is added first and
    // completed by land(). "true {2 add} {3 mul} ifelse" gives: 0 true, 1 jump if false to 5, 2
    // push 2, 3 add, 4 jump to 7, 5 push 3, 6 mul.
    size_t jump = addJump(kJumpIfFalse);
    parse(then);
    if (otherwise) {
      const size_t overOther = addJump(kJump);
      land(jump);
      parse(otherwise);
      jump = overOther;
    }
    land(jump);
  }
  size_t addJump(uint8_t code) {
    add(code);
    return operations_.size() - 1;
  }
  // The target is the operation that will be added next, or the end of the list. An index is kept
  // because push_back may move the operations.
  void land(size_t jump) { operations_[jump].operand = static_cast<int32_t>(operations_.size()); }

  const uint8_t* end_;
  std::vector<CPSCalculator::Operation>& operations_;
  std::vector<const uint8_t*> blocks_;
  int depth_ = 0;
};

int32_t CPSCalculator::Parse(std::span<const uint8_t> text) {
  operations_.clear();
  try {
    PSParser(text, operations_).parse(text.data());
    return 0;
  } catch (const CDrvException& exception) {
    // A partial program is dropped, so that no later run can execute half of it.
    operations_.clear();
    return exception.code();
  } catch (const std::bad_alloc&) {
    operations_.clear();
    return kOutOfMemory;
  }
}

// Machine --------------------------------------------------------------------------------------------------

int32_t CPSCalculator::TrialRun(size_t inputs, size_t outputs) const {
  CPSStack stack;
  try {
    for (size_t i = 0; i < inputs; ++i) stack.Push(0);
    execute(stack);
  } catch (const CDrvException& exception) {
    return exception.code();
  }
  // Both too few and too many results are an error; a program that only adds two inputs passes
  // with one output.
  return stack.depth() == outputs ? 0 : kCalculatorError;
}

int32_t CPSCalculator::Run(CPSStack& stack) const {
  try {
    execute(stack);
    return 0;
  } catch (const CDrvException& exception) {
    return exception.code();
  }
}

void CPSCalculator::execute(CPSStack& stack) const {
  for (size_t at = 0; at < operations_.size(); ++at) {
    const auto [code, operand] = operations_[at];
    switch (code) {
      case kPush:
        stack.Push(operand);
        break;
      case kJumpIfFalse:
        if (stack.pop().raw != 0) break;
        [[fallthrough]];
      case kJump:
        // One less than the target, because the loop adds 1 before the next step. The target lies
        // behind the jump, so it is at least 1 and execution only moves forward.
        at = static_cast<size_t>(operand) - 1;
        break;
      case kTrue:
      case kFalse:
        stack.push({code == kTrue, true});
        break;
      case kPop:
        stack.pop();
        break;
      case kDup:
        stack.index(0);
        break;
      case kExch: {
        const CPSStack::Value b = stack.pop();
        const CPSStack::Value a = stack.pop();
        stack.push(b);
        stack.push(a);
        break;
      }
      case kCopy:
        // The count is popped before copy() starts, and so is not among the values copied.
        stack.copy(intPart(stack.pop().raw));
        break;
      case kIndex:
        stack.index(intPart(stack.pop().raw));
        break;
      case kRoll: {
        // Popped in a statement of its own: the order in which arguments are evaluated is not
        // fixed, and places lies above count.
        const int32_t places = intPart(stack.pop().raw);
        stack.roll(intPart(stack.pop().raw), places);
        break;
      }
      case kNot: {
        const CPSStack::Value a = stack.pop();
        stack.push({a.isBoolean ? a.raw == 0 : fromInt(~intPart(a.raw)), a.isBoolean});
        break;
      }
      case kAnd:
      case kOr:
      case kXor: {
        const CPSStack::Value b = stack.pop();
        stack.push(logical(code, stack.pop(), b));
        break;
      }
      case kEq:
      case kNe:
      case kGt:
      case kGe:
      case kLt:
      case kLe: {
        const int32_t b = stack.pop().raw;
        stack.push({compare(code, stack.pop().raw, b), true});
        break;
      }
      case kAdd:
      case kSub:
      case kMul:
      case kDiv:
      case kIdiv:
      case kMod:
      case kExp:
      case kAtan:
      case kBitshift: {
        // The second operand is on top: "7 2 sub" pops 2 into b, then 7 as a.
        const int32_t b = stack.pop().raw;
        stack.Push(binary(code, stack.pop().raw, b));
        break;
      }
      default:
        // A code without a case above ends here, and unary() returns the operand unchanged if it
        // does not know the code either.
        stack.Push(unary(code, stack.pop().raw));
    }
  }
}

}  // namespace Vidudi
