/*
 * Runs small PostScript calculator programs and checks the value left on the stack. CPSCalculator
 * parses a program and then runs it on a CPSStack, whose numbers are fixed-point with 16
 * fractional bits, so 1 is stored as 65536. Ordinary results are compared with those of
 * Ghostscript, limits and errors with fixed values. CPostScriptFunction is tested on top of this,
 * with bytes or floats as input and bytes as output.
 */
#include "objects/function/ps_calculator.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>
#include <string>

#include "objects/function/function.h"
#include "support/pdf_check.h"

using namespace Vidudi;

namespace {

std::span<const uint8_t> bytesOf(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// The value on top after the program, or the code of what went wrong.
int32_t run(std::string_view program) {
  // Runs the program only if it could be parsed. An empty stack gives 0, and error codes are
  // negative, so a negative result can be told from an error only by its value.
  CPSCalculator calculator;
  CPSStack stack;
  int32_t code = calculator.Parse(bytesOf(program));
  if (code == 0) code = calculator.Run(stack);
  return code < 0 ? code : stack.depth() ? stack.pop().raw : 0;
}

std::string repeated(std::string_view text, int count) {
  std::string result;
  for (int i = 0; i < count; ++i) result += text;
  return result;
}

std::string procedure(std::string_view inside) {
  std::string result = "{";
  return result.append(inside).append("}");
}

// Blocks of "if" inside each other.
std::string nested(int levels) {
  // One level is "{5}", two are "{true {5}if}", and each further level wraps the whole program
  // once more.
  std::string program = "{5}";
  for (; levels > 1; --levels) program = procedure(std::string("true ").append(program).append("if"));
  return program;
}

}  // namespace

TEST(Calculator, OperatorsAgreeWithPostScript) {
  // No program may end with a boolean, because Ghostscript would print a word that cannot be read
  // as a number. Comparisons therefore choose between numbers.
  const std::string_view programs[] = {
      "-2 abs",
      "1.5 2.25 add",
      "12 10 and",
      "0 1 atan",
      "1 0 atan",
      "-1 -1 atan",
      "-100 0 atan",
      "7 3 bitshift",
      "8 -1 bitshift",
      "-1.5 ceiling",
      "1 2 3 2 copy pop",
      "60 cos",
      "-3.7 cvi",
      "3.5 cvr",
      "7 2 div",
      "5 dup mul",
      "1 2 exch",
      "9 0.5 exp",
      "2 -3 exp",
      "-1.5 floor",
      "7 2 idiv",
      "-7 2 idiv",
      "-7 2 mod",
      "5 3 mod",
      "10 20 30 2 index",
      "10 ln",
      "100 log",
      "3.25 -2 mul",
      "-2 neg",
      "52 not",
      "9 6 or",
      "1 2 3 pop",
      "1 2 3 3 1 roll",
      "1 2 3 3 -1 roll",
      "1 2 3 4 3 5 roll",
      "-1.5 round",
      "6.5 round",
      "30 sin",
      "2 sqrt",
      "3 4.5 sub",
      "-1.5 truncate",
      "12 10 xor",
      "1 2 lt {5} {6} ifelse",
      "true false xor {5} {6} ifelse",
      "4 2 ge {7} if",
      "3 3 eq {7} {8} ifelse",
      "2 3 ne not {7} {8} ifelse",
      "1 2 le true and {2 1 gt {1} {2} ifelse} {3} ifelse",
  };
  const std::string script = TestFile("programs.ps");
  std::ofstream file(script);
  for (std::string_view program : programs) file << "{" << program << "} exec = clear\n";
  file.close();
  std::istringstream expected(OutputOf("gs -q -dNODISPLAY -dBATCH '" + script + "'"));
  for (std::string_view program : programs) {
    double value = 0;
    // Stops at the first value that cannot be read, since the rest would no longer belong to their
    // programs.
    ASSERT_TRUE(expected >> value) << program;
    // The tolerance is about one unit of the fixed-point format, or 1/65536.
    EXPECT_NEAR(run(procedure(program)), value * 65536, 1.01) << program;
  }
}

TEST(Calculator, LimitsAndErrors) {
  struct Case {
    std::string_view program;
    int32_t result;
  };
  // Numbers reach only to just below 32768, and larger results are held at the limit: 30000 +
  // 30000 gives 0x7FFFFFFF. Booleans are stored as a plain 1 or 0, not shifted like numbers.
  const Case cases[] = {
      {"2 0 div", 0x7FFFFFFF},
      {"-2 0 div", -0x7FFFFFFF},
      {"2 0 idiv", kCalculatorError},
      {"-1 sqrt", kCalculatorError},
      {"30000 30000 add", 0x7FFFFFFF},
      {"200 200 mul neg", -0x7FFFFFFF},
      {"1e9", kCalculatorError},
      {"99999999999.0", 0x7FFFFFFF},
      {"0 ln", INT32_MIN},
      {"1 40 bitshift", 0},
      {"true true and", 1},
      {"true not", 0},
      {"5 0 3 roll", 5 << 16},
      {"1 2 3 roll", kCalculatorError},
      {"1 -1 copy", kCalculatorError},
      {"1 1 index", kStackUnderflow},
      {"add", kStackUnderflow},
      {"1 exch", kStackUnderflow},
      {"1 if", kStackUnderflow},
      {"1 foo", kCalculatorError},
      {"% 1 foo\n 2 % x", 2 << 16},
      {"{ 1 } 3", 1 << 16},  // the procedure ends with its brace
  };
  for (const Case& c : cases) EXPECT_EQ(run(c.program), c.result) << c.program;
  // The stack holds 99 values, and the hundredth is an overflow.
  EXPECT_EQ(run(repeated("1 ", 99)), 1 << 16);
  EXPECT_EQ(run(repeated("1 ", 100)), kStackOverflow);
  // The outer procedure counts too, so 19 inner ones make 20, which is the limit. Without an
  // operator that runs them they leave no value.
  EXPECT_EQ(run(procedure(repeated("{1}", 19))), 0);
  EXPECT_EQ(run(procedure(repeated("{1}", 20))), kStackOverflow);
  EXPECT_EQ(run(nested(10)), 5 << 16);
  EXPECT_EQ(run(nested(11)), kStackOverflow);
}

TEST(PostScriptFunction, EvaluatesWhatItsTrialRunAccepts) {
  const auto make = [](CPostScriptFunction& function, std::string_view program) {
    function.program.Write(program);
    // Includes the trial run, so a program that does not fit one input and one output is refused
    // here.
    return function.InitDomainAndRange(1, 1, false);
  };
  const uint8_t zero = 0, middle = 128;
  const float quarter = 0.25f;
  uint8_t out = 9;

  CPostScriptFunction inverse;
  ASSERT_EQ(make(inverse, "{ 1 exch sub }"), 0);
  inverse.EvaluateF(std::span(&quarter, 1), std::span(&out, 1));
  // 1 - 0.25 = 0.75, and 0.75 * 255 = 191.25, which gives 191.
  EXPECT_EQ(out, 191);
  inverse.Evaluate({&zero, 1}, {&out, 1});
  EXPECT_EQ(out, 255);

  // Both results, 0.75 and 1, are now clipped to 0.5. That is 127.5 as a byte, which EvaluateF
  // turns into 127 and Evaluate into 128.
  inverse.range = {0.2f, 0.5f};
  inverse.EvaluateF(std::span(&quarter, 1), std::span(&out, 1));
  EXPECT_EQ(out, 127);
  inverse.Evaluate({&zero, 1}, {&out, 1});
  EXPECT_EQ(out, 128);

  CPostScriptFunction same;
  ASSERT_EQ(make(same, "{ }"), 0);
  same.Evaluate({&middle, 1}, {&out, 1});
  EXPECT_EQ(out, 128);

  CPostScriptFunction two;
  // Leaves two values where one is expected. The error is kept, and evaluating the function
  // afterwards gives 0 instead of running the program.
  EXPECT_EQ(make(two, "{ dup }"), kCalculatorError);
  EXPECT_EQ(two.CheckDimensions(1, 1), kCalculatorError);
  two.Evaluate({&middle, 1}, {&out, 1});
  EXPECT_EQ(out, 0);

  // Fails only for inputs that the trial run does not use.
  CPostScriptFunction late;
  // For 0 the comparison is false and the input stays as the result. For 128 the block runs and
  // takes three values from a stack that holds one.
  ASSERT_EQ(make(late, "{ dup 0 gt { pop pop pop } if }"), 0);
  late.Evaluate({&middle, 1}, {&out, 1});
  EXPECT_EQ(out, 0);
}
