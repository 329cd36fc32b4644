/*
 * Checks, evaluates and writes functions that blend two values, join other functions along one
 * input or run a calculator program. The byte versions of the base class convert to floats and end
 * in each type's own EvaluateF; the calculator has its own byte version in fixed point.
 * CheckDimensions must come before evaluation, because there stitching builds its limits and
 * scales and the calculator parses its program. Writing runs from WriteObject through the type's
 * WriteDict, and ends with a stream if GetStream supplies one.
 */
#include "objects/function/function.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

namespace Vidudi {

using DEDIRO::CStream;

namespace {

// Unlike std::clamp this takes limits from a file, in any order, and passes no undefined value on.
float limit(float value, std::span<const float> limits, size_t pair) {
  // A pair that is absent sets no limit, as with the optional range of types 2 and 3.
  if (limits.size() < 2 * pair + 2) return value;
  // A NaN fails both comparisons and becomes the lower limit. Reversed limits still give one of
  // the two.
  return value > limits[2 * pair + 1] ? limits[2 * pair + 1]
         : value > limits[2 * pair]   ? value
                                      : limits[2 * pair];
}

uint8_t toByte(float value) {
  const float scaled = value * 255.0f;
  // The fraction is cut off: 0.5 gives 127.5 and then 127. A NaN ends as 0, so the cast only sees
  // values that fit a byte.
  return scaled > 255 ? 255 : scaled > 0 ? static_cast<uint8_t>(scaled) : 0;
}

// A file can put functions inside each other without end; checking and evaluating them would exhaust the
// stack.
constexpr int32_t kMaxNesting = 16;

// The checks that wait for their parts, this one included.
class OpenCheck {
 public:
  // The count is per thread, and the destructor lowers it on every way out of a check, early
  // returns included.
  OpenCheck() { ++count_; }
  ~OpenCheck() { --count_; }
  OpenCheck(const OpenCheck&) = delete;
  OpenCheck& operator=(const OpenCheck&) = delete;
  static int32_t Count() { return count_; }

 private:
  inline static thread_local int32_t count_ = 0;
};

// Room for the numbers of one evaluation; only freaks of functions need the heap.
class Scratch {
 public:
  explicit Scratch(size_t size) {
    if (size > std::size(few_)) many_.resize(size);
    // The span points into this object or its vector, so a Scratch has to stay where it was made.
    span_ = many_.empty() ? std::span(few_, size) : std::span(many_);
  }
  std::span<float> get() { return span_; }

 private:
  float few_[32] = {};
  std::vector<float> many_;
  std::span<float> span_;
};

}  // namespace

size_t IPDFFunction::Evaluate(std::span<const uint8_t> inputs, std::span<uint8_t> outputs) const {
  Scratch values(inputs.size());
  std::transform(inputs.begin(), inputs.end(), values.get().begin(), [](uint8_t b) { return b / 255.0f; });
  return EvaluateF(values.get(), outputs);
}

size_t IPDFFunction::EvaluateF(std::span<const float> inputs, std::span<uint8_t> outputs) const {
  Scratch values(outputs.size());
  EvaluateF(inputs, values.get());
  std::transform(values.get().begin(), values.get().end(), outputs.begin(), toByte);
  return outputs.size();
}

int32_t IPDFFunction::WriteObject(ObjectWriter& writer) {
  ObjectDict dict(writer, GetNumber());
  WriteDict(dict);
  const CStream* stream = GetStream();
  return stream ? dict.EndWithStream(*stream) : dict.End();
}

// Replaces both vectors with fresh pairs before the type's own check reads them. With lab the
// range always has three pairs, whatever outputs says.
int32_t IPDFFunction::InitDomainAndRange(size_t inputs, size_t outputs, bool lab) {
  domain.clear();
  for (size_t i = 0; i < inputs; ++i) domain.insert(domain.end(), {0, 1});
  range.clear();
  if (lab) {
    range = {0, 100, -128, 127, -128, 127};
  } else {
    for (size_t i = 0; i < outputs; ++i) range.insert(range.end(), {0, 1});
  }
  return CheckDimensions(inputs, outputs);
}

// Exponential ----------------------------------------------------------------------------------------------

int32_t CExponentialFunction::CheckDimensions(size_t inputs, size_t outputs) {
  // An empty C0 or C1 stands for one value, so it fits only a function with one output.
  const bool fits = inputs == 1 && outputs == std::max<size_t>(c0.size(), 1) &&
                    outputs == std::max<size_t>(c1.size(), 1) &&
                    (range.empty() || range.size() >= 2 * outputs);
  return fits ? 0 : -1;
}

size_t CExponentialFunction::EvaluateF(std::span<const float> inputs, std::span<float> outputs) const {
  const float x = inputs.empty() ? 0 : limit(inputs[0], domain, 0);
  const auto power = static_cast<float>(std::pow(static_cast<double>(x), static_cast<double>(n)));
  for (size_t i = 0; i < outputs.size(); ++i) {
    const float from = i < c0.size() ? c0[i] : 0.0f;
    // Only a wholly empty C1 means 1; entries beyond the end of a shorter one count as 0.
    const float to = i < c1.size() ? c1[i] : c1.empty() ? 1.0f : 0.0f;
    // If the power is NaN, as for a negative x with a fractional exponent, limit turns the result
    // into the lower end of the range, where there is one.
    outputs[i] = limit(from + power * (to - from), range, i);
  }
  return outputs.size();
}

void CExponentialFunction::WriteDict(KeyWriter& keys) const {
  keys.Int("/FunctionType", 2);
  keys.Real("/N", n);
  keys.Reals("/Domain", domain);
  keys.Reals("/C0", c0);
  keys.Reals("/C1", c1);
  keys.Reals("/Range", range);
}

int32_t CExponentialFunction::InitFromColors(float exponent, uint32_t color1, uint32_t color2,
                                             uint32_t components) {
  if (components != 1 && components != 3 && components != 4) return kInvalidBaseColorSpace;
  n = exponent;
  domain = {0, 1};
  const auto unpack = [components](uint32_t color) {
    std::vector<float> values(components);
    for (uint32_t i = 0; i < components; ++i) {
      // Four components start in the high byte, fewer in the low byte: 0x11223344 unpacks to 11,
      // 22, 33, 44, but 0x112233 with three components to 33, 22, 11.
      values[i] = static_cast<float>(color >> 8 * (components == 4 ? 3 - i : i) & 255) / 255.0f;
    }
    return values;
  };
  c0 = unpack(color1);
  c1 = unpack(color2);
  return 0;
}

// Stitching ------------------------------------------------------------------------------------------------

int32_t CStitchingFunction::WriteObject(ObjectWriter& writer) {
  return functions.empty() ? kUnknownError : IPDFFunction::WriteObject(writer);
}

void CStitchingFunction::VisitParts(const PartVisitor& visit) {
  for (IPDFFunction* function : functions) visit(function);
}

int32_t CStitchingFunction::CheckDimensions(size_t inputs, size_t outputs) {
  const size_t count = functions.size();
  if (inputs != 1 || outputs == 0 || count == 0) return -1;
  // A part shared by several functions is checked once for each output count, not again on every
  // path to it. The members must therefore be final before the first success.
  if (outputs_ == outputs) return 0;
  if (domain.size() < 2 || bounds.size() + 1 < count || encode.size() < 2 * count) return -1;
  // Cleared before the parts are visited: a failure then leaves EvaluateF giving zeros, and a
  // function that contains itself does not stop at the shortcut above but descends until the count
  // of open checks refuses it.
  outputs_ = 0;
  const OpenCheck check;
  if (OpenCheck::Count() > kMaxNesting) return -1;
  nesting_ = 1;
  for (IPDFFunction* function : functions) {
    if (const int32_t code = function->CheckDimensions(1, outputs); code < 0) return code;
    // Parts that were checked earlier return without opening their own parts, so the open count
    // misses their depth. The stored nesting adds it: a checked chain of 16 inside another
    // function makes 17 and is refused below.
    nesting_ = std::max(nesting_, function->GetNesting() + 1);
  }
  if (nesting_ > kMaxNesting) return -1;

  limits_.assign(1, domain[0]);
  limits_.insert(limits_.end(), bounds.begin(), bounds.begin() + static_cast<std::ptrdiff_t>(count - 1));
  limits_.push_back(domain[1]);
  scales_.resize(count);
  for (size_t i = 0; i < count; ++i) {
    const float width = limits_[i + 1] - limits_[i];
    // An empty interval gets scale 0 instead of a division by zero. Domain 0..1, bound 0.5 and
    // encode 0 1 1 0 give the limits 0, 0.5, 1 and the scales 2 and -2.
    scales_[i] = width == 0 ? 0 : (encode[2 * i + 1] - encode[2 * i]) / width;
  }
  outputs_ = outputs;
  return 0;
}

size_t CStitchingFunction::EvaluateF(std::span<const float> inputs, std::span<float> outputs) const {
  if (outputs_ == 0 || inputs.empty()) {
    std::fill(outputs.begin(), outputs.end(), 0.0f);
    return outputs.size();
  }
  const float x = limit(inputs[0], domain, 0);
  // An x equal to a bound belongs to the part after it, and the last part takes all that remains,
  // including the end of the domain.
  size_t i = 0;
  while (i + 1 < scales_.size() && !(limits_[i + 1] > x)) ++i;
  // With the limits 0, 0.5, 1, the scales 2, -2 and encode 0 1 1 0, x = 0.75 selects part 1 and
  // gives 0.25 * -2 + 1 = 0.5.
  const float inner = (x - limits_[i]) * scales_[i] + encode[2 * i];
  functions[i]->EvaluateF({&inner, 1}, outputs);
  for (size_t output = 0; output < outputs.size(); ++output) {
    outputs[output] = limit(outputs[output], range, output);
  }
  return outputs.size();
}

void CStitchingFunction::WriteDict(KeyWriter& keys) const {
  keys.Int("/FunctionType", 3);
  // A single part has no bounds, but a type 3 function requires the key, so the empty array is
  // written by hand.
  if (bounds.empty()) {
    keys.Raw("/Bounds").Write("[]");
  } else {
    keys.Reals("/Bounds", bounds);
  }
  keys.Reals("/Domain", domain);
  keys.Reals("/Encode", encode);
  keys.Refs("/Functions", functions);
  keys.Reals("/Range", range);
}

// Calculator -----------------------------------------------------------------------------------------------

int32_t CPostScriptFunction::CheckDimensions(size_t inputs, size_t outputs) {
  if (domain.size() != 2 * inputs || range.size() != 2 * outputs) return kCalculatorError;
  if (ready_) return 0;
  int32_t result = calculator_.Parse(program.Contents());
  if (result >= 0) result = calculator_.TrialRun(inputs, outputs);
  // Set only when both the parsing and the trial run have succeeded; without it neither evaluation
  // runs the program.
  ready_ = result >= 0;
  return result;
}

float CPostScriptFunction::resultOf(const CPSStack& stack, size_t output) const {
  // Stack numbers are fixed point with 16 fraction bits: 32768 is 0.5.
  return ready_ ? limit(static_cast<float>(stack.At(output)) / 65536.0f, range, output) : 0.0f;
}

size_t CPostScriptFunction::Evaluate(std::span<const uint8_t> inputs, std::span<uint8_t> outputs) const {
  CPSStack stack;
  for (uint8_t byte : inputs) stack.Push(byte * 256);
  if (ready_) calculator_.Run(stack);
  for (size_t i = 0; i < outputs.size(); ++i) {
    // The factor 256 matches the one on the way in, so a program that leaves its input alone
    // returns the same byte: 255 becomes 65280, then 0.99609375, then 255. The clamp is needed
    // because a result of 1.0 gives 256.
    outputs[i] = static_cast<uint8_t>(std::clamp(resultOf(stack, i) * 256.0f, 0.0f, 255.0f));
  }
  return outputs.size();
}

size_t CPostScriptFunction::EvaluateF(std::span<const float> inputs, std::span<float> outputs) const {
  CPSStack stack;
  for (float value : inputs) stack.Push(toFixed(value));
  if (ready_) calculator_.Run(stack);
  for (size_t i = 0; i < outputs.size(); ++i) outputs[i] = resultOf(stack, i);
  return outputs.size();
}

void CPostScriptFunction::WriteDict(KeyWriter& keys) const {
  keys.Int("/FunctionType", 4);
  keys.Reals("/Domain", domain);
  keys.Reals("/Range", range);
}

}  // namespace Vidudi
