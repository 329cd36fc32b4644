// The calculator language of type 4 functions: parses a program once and runs it on a small stack machine.
//
// Numbers are 16.16 fixed point (65536 is 1.0); results outside that range are limited to it. The language
// has no loops, so that a run ends after as many steps as the program has words.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "foundation/errors.h"

namespace Vidudi {

// To fixed point, truncated toward zero and limited; 0 for what is not a number.
int32_t toFixed(double value);

// The operand stack. An access that leaves it throws CDrvException.
class CPSStack {
 public:
  struct Value {
    int32_t raw = 0;
    bool isBoolean = false;  // and, or, xor and not mean different things for numbers
  };

  void Push(int32_t raw) { push({raw, false}); }
  void push(Value value);
  Value pop();
  // The value that stands i places above the bottom, 0 when there is none.
  int32_t At(size_t i) const { return i < depth_ ? values_[i].raw : 0; }
  size_t depth() const { return depth_; }

  void copy(int32_t count);
  void index(int32_t place);
  void roll(int32_t count, int32_t places);

 private:
  // 99 values fit; the place of the hundredth stays free.
  std::array<Value, 99> values_;
  size_t depth_ = 0;
};

class CPSCalculator {
 public:
  // 0 or a negative code.
  int32_t Parse(std::span<const uint8_t> text);
  // Runs the program on zeros; it must leave as many values as the function has outputs.
  int32_t TrialRun(size_t inputs, size_t outputs) const;
  // From the values on the stack to the results. A program that fails with these values leaves the stack as
  // it was at that point.
  int32_t Run(CPSStack& stack) const;

 private:
  friend class PSParser;
  struct Operation {
    uint8_t code;
    int32_t operand;  // the constant to push, or the operation to jump to
  };
  void execute(CPSStack& stack) const;

  std::vector<Operation> operations_;
};

}  // namespace Vidudi
