// PDF functions: tint transforms of colour spaces, colours of shadings, transfer functions.
//
// The document owns every function; a stitching function only refers to its parts. Whoever makes a function
// (the importer, or an Init... operation here) fills in its members and then calls CheckDimensions with the
// number of inputs and outputs that the function is used with. That checks every length and prepares the
// evaluation; until it has succeeded the sampled, stitching and calculator functions give zeros.
//
//   if (const int32_t code = function.CheckDimensions(1, 3); code < 0) return code;
//   function.Evaluate(tint, rgb);
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "foundation/stream.h"
#include "objects/core/key_writer.h"
#include "objects/core/object.h"
#include "objects/function/ps_calculator.h"

namespace Vidudi {

class IPDFFunction : public DEDIRO::CBaseObject {
 public:
  std::vector<float> domain;  // a minimum and a maximum for each input
  std::vector<float> range;   // the same for each output; may be empty for types 2 and 3

  int32_t GetType() const { return type_; }
  // How many functions stand inside each other here, as far as CheckDimensions has seen.
  virtual int32_t GetNesting() const { return 0; }

  // 0 when the function has that shape, else a negative code.
  virtual int32_t CheckDimensions(size_t inputs, size_t outputs) = 0;

  // Each returns the number of outputs. Bytes stand for 0..1; outputs outside it are limited.
  virtual size_t Evaluate(std::span<const uint8_t> inputs, std::span<uint8_t> outputs) const;
  size_t EvaluateF(std::span<const float> inputs, std::span<uint8_t> outputs) const;
  // The plain values, for spaces whose components are not 0..1 (Lab).
  virtual size_t EvaluateF(std::span<const float> inputs, std::span<float> outputs) const = 0;

  // The samples or the program, null for types 2 and 3.
  virtual const DEDIRO::CStream* GetStream() const { return nullptr; }

  int32_t WriteObject(ObjectWriter& writer) override;
  virtual void WriteDict(KeyWriter& keys) const = 0;

  // Domain and Range of the tint transform of a DeviceN space, then CheckDimensions. With `lab` the Range is
  // that of L*, a* and b*.
  int32_t InitDomainAndRange(size_t inputs, size_t outputs, bool lab);

 protected:
  explicit IPDFFunction(int32_t type) : type_(type) {}

 private:
  int32_t type_;
};

// Type 0.
class CSampledFunction : public IPDFFunction {
 public:
  CSampledFunction() : IPDFFunction(0) {}

  int32_t bitsPerSample = 8;
  int32_t order = 1;
  std::vector<int32_t> size;  // the number of samples for each input
  std::vector<float> encode;  // a pair for each input; empty: 0 and size - 1
  std::vector<float> decode;  // a pair for each output; empty: the range
  DEDIRO::CStream samples{128};

  int32_t CheckDimensions(size_t inputs, size_t outputs) override;
  using IPDFFunction::EvaluateF;
  size_t EvaluateF(std::span<const float> inputs, std::span<float> outputs) const override;
  const DEDIRO::CStream* GetStream() const override { return &samples; }
  void WriteDict(KeyWriter& keys) const override;

  // The tint transform of a Separation space, from white at tint 0 to the packed colour (1, 3 or 4
  // components) at tint 1. With `lab` the colour is L* (0..100), a* and b* (signed bytes), L* in the low
  // byte.
  int32_t InitTintTransform(uint32_t color, uint32_t components, bool lab);

 private:
  struct Input {
    float domainMin, scale, encodeMin;
    int32_t last;
    size_t stride;
  };
  struct Corner {
    size_t lower, upper;
    float weight;  // of the upper sample
  };
  float sample(size_t index) const;
  float interpolate(std::span<const Corner> corners, size_t index) const;

  std::vector<Input> inputs_;  // empty until the check has succeeded
  size_t outputs_ = 0;
};

// Type 2.
class CExponentialFunction : public IPDFFunction {
 public:
  CExponentialFunction() : IPDFFunction(2) {}

  std::vector<float> c0;  // the value of each output at 0; empty: [0]
  std::vector<float> c1;  // at 1; empty: [1]
  float n = 1;            // the exponent

  int32_t CheckDimensions(size_t inputs, size_t outputs) override;
  using IPDFFunction::EvaluateF;
  size_t EvaluateF(std::span<const float> inputs, std::span<float> outputs) const override;
  void WriteDict(KeyWriter& keys) const override;

  // The colours of an axial or radial shading, from one packed colour to another.
  int32_t InitFromColors(float exponent, uint32_t color1, uint32_t color2, uint32_t components);
};

// Type 3.
class CStitchingFunction : public IPDFFunction {
 public:
  CStitchingFunction() : IPDFFunction(3) {}

  std::vector<float> bounds;  // one less than functions
  std::vector<float> encode;  // a pair for each function
  std::vector<IPDFFunction*> functions;

  // Refuses a function without parts.
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;
  // Also refuses a function that contains itself, or more than a few others inside each other.
  int32_t CheckDimensions(size_t inputs, size_t outputs) override;
  int32_t GetNesting() const override { return nesting_; }
  using IPDFFunction::EvaluateF;
  size_t EvaluateF(std::span<const float> inputs, std::span<float> outputs) const override;
  void WriteDict(KeyWriter& keys) const override;

 private:
  std::vector<float> limits_;  // the bounds between the ends of the domain
  std::vector<float> scales_;
  size_t outputs_ = 0;  // 0 until the check has succeeded
  int32_t nesting_ = 0;
};

// Type 4.
class CPostScriptFunction : public IPDFFunction {
 public:
  CPostScriptFunction() : IPDFFunction(4) {}

  DEDIRO::CStream program{128};  // the text

  int32_t CheckDimensions(size_t inputs, size_t outputs) override;
  size_t Evaluate(std::span<const uint8_t> inputs, std::span<uint8_t> outputs) const override;
  using IPDFFunction::EvaluateF;
  size_t EvaluateF(std::span<const float> inputs, std::span<float> outputs) const override;
  const DEDIRO::CStream* GetStream() const override { return &program; }
  void WriteDict(KeyWriter& keys) const override;

 private:
  float resultOf(const CPSStack& stack, size_t output) const;

  CPSCalculator calculator_;
  bool ready_ = false;
};

}  // namespace Vidudi
