/*
 * Evaluates exponential, stitching and sampled functions on inputs small enough to work out by
 * hand, checks which dimensions they accept, and writes them into a PDF. The tests fill the public
 * fields directly, so a sampled or stitching function has to pass CheckDimensions(inputs, outputs)
 * before it evaluates; until then it yields 0. That check returns 0 for acceptance and a negative
 * code for refusal. Byte results lose a half instead of rounding it up, so 0.5 becomes 127. The
 * Init methods are the other way in: a tint transform evaluates right after InitTintTransform.
 */
#include "objects/function/function.h"

#include <gtest/gtest.h>

#include <bit>
#include <initializer_list>
#include <numeric>
#include <utility>
#include <vector>

#include "objects/color/tint_builder.h"
#include "support/object_frame.h"
#include "support/pdf_check.h"

using namespace Vidudi;

namespace {

// One output is reported even by a function that has not passed its check. Since out starts at 0,
// a result of 0 does not tell whether the function wrote it.
int byteOf(const IPDFFunction& function, float x) {
  uint8_t out = 0;
  EXPECT_EQ(function.EvaluateF(std::span<const float>(&x, 1), std::span(&out, 1)), 1u);
  return out;
}
// The byte stands for x / 255. Callers must pass a real uint8_t, because a plain int converts
// equally well to float and would make the call ambiguous.
int byteOf(const IPDFFunction& function, uint8_t x) {
  uint8_t out = 0;
  function.Evaluate({&x, 1}, {&out, 1});
  return out;
}

// The bytes go in as they are; with a bitsPerSample other than 8 the caller has to pack the
// samples.
void setSamples(CSampledFunction& function, std::initializer_list<uint8_t> bytes) {
  function.samples.WriteMem(bytes.begin(), std::ssize(bytes));
}

// The result is from + x^n * (to - from). With 0.4, 1 and n = 1, an x of 0.5 gives 0.7.
void fillExponential(CExponentialFunction& function, float from, float to, float n = 1) {
  function.domain = {0, 1};
  function.c0 = {from};
  function.c1 = {to};
  function.n = n;
}

}  // namespace

TEST(ExponentialFunction, Evaluates) {
  CExponentialFunction function;
  fillExponential(function, 0, 1);
  // This is the identity, so each of the 256 bytes must survive the way to float and back without
  // slipping down by one.
  for (int i = 0; i < 256; ++i) EXPECT_EQ(byteOf(function, static_cast<uint8_t>(i)), i);
  function.n = 2;
  // (128 / 255)^2 is about 0.252, and 255 times that is 64.25, cut to 64.
  EXPECT_EQ(byteOf(function, uint8_t{128}), 64);
  function.n = 1;
  // The range clamps the result: 0 rises to 0.2 * 255 = 51 and 1 falls to 0.8 * 255 = 204.
  function.range = {0.2f, 0.8f};
  EXPECT_EQ(byteOf(function, uint8_t{0}), 51);
  EXPECT_EQ(byteOf(function, uint8_t{255}), 204);
}

TEST(ExponentialFunction, ValuesAreOptional) {
  CExponentialFunction function;
  EXPECT_EQ(function.CheckDimensions(1, 1), 0);
  // Without C0 and C1 the function runs from 0 to 1, here 127.5 cut to 127.
  EXPECT_EQ(byteOf(function, 0.5f), 127);
  function.c0 = {0, 0, 0};
  EXPECT_LT(function.CheckDimensions(1, 3), 0);  // C1 stands for one output
  function.c1 = {1, 1, 1};
  EXPECT_EQ(function.CheckDimensions(1, 3), 0);
  // An exponential function takes a single input, whatever its number of outputs.
  EXPECT_LT(function.CheckDimensions(2, 3), 0);
}

TEST(ExponentialFunction, InitFromColors) {
  CExponentialFunction function;
  EXPECT_EQ(function.InitFromColors(1, 0, 0, 2), kInvalidBaseColorSpace);
  // With three components red sits in the low byte, so 0x0000FF becomes 1 0 0.
  EXPECT_EQ(function.InitFromColors(1, 0x0000FF, 0xFF0000, 3), 0);
  EXPECT_EQ(function.c0, (std::vector<float>{1, 0, 0}));
  EXPECT_EQ(function.c1, (std::vector<float>{0, 0, 1}));
  // With four components the order turns round: the first one sits in the top byte, the last one
  // in the low byte.
  EXPECT_EQ(function.InitFromColors(1, 0xFF000000, 0xFF, 4), 0);
  EXPECT_EQ(function.c0, (std::vector<float>{1, 0, 0, 0}));
  EXPECT_EQ(function.c1, (std::vector<float>{0, 0, 0, 1}));
}

TEST(StitchingFunction, ChoosesThePart) {
  CExponentialFunction low, high;
  fillExponential(low, 0, 0.2f);
  fillExponential(high, 0.4f, 1);
  CStitchingFunction function;
  function.domain = {0, 1};
  // The bound splits the domain into 0 to 0.5 and 0.5 to 1, and each pair in encode stretches its
  // part to 0 to 1 again. So 0.25 reaches low as 0.5 and gives 0.1, byte 25; 0.75 reaches high as
  // 0.5 and gives 0.7, byte 178.
  function.bounds = {0.5f};
  function.encode = {0, 1, 0, 1};
  // The function holds plain pointers to its parts, which must live as long as it is used.
  function.functions = {&low, &high};
  EXPECT_EQ(byteOf(function, 0.75f), 0);  // not checked yet
  ASSERT_EQ(function.CheckDimensions(1, 1), 0);
  EXPECT_EQ(byteOf(function, 0.25f), 25);
  // An x on the bound belongs to the upper part: 0.4 * 255 = 102, where the lower one would give
  // 51.
  EXPECT_EQ(byteOf(function, 0.5f), 102);
  EXPECT_EQ(byteOf(function, 0.75f), 178);
  // An x outside the domain is clamped to its end, here 1.
  EXPECT_EQ(byteOf(function, 7.0f), 255);
}

TEST(StitchingFunction, HasAsManyOutputsAsItsParts) {
  CExponentialFunction part;
  part.c0 = {1, 1, 1, 1};
  part.c1 = {0, 0.5f, 1, 1};
  CStitchingFunction function;
  function.domain = {0, 1};
  function.encode = {0, 1};
  // A single part needs no bounds, since those only separate neighbours.
  function.functions = {&part};
  EXPECT_LT(function.CheckDimensions(1, 3), 0);
  EXPECT_EQ(function.CheckDimensions(1, 4), 0);
  uint8_t out[4];
  const float x = 1;
  function.EvaluateF(std::span(&x, 1), std::span(out));
  EXPECT_EQ(out[1], 127);
  EXPECT_EQ(out[3], 255);
  function.encode = {0};
  EXPECT_LT(function.CheckDimensions(1, 1), 0);
}

TEST(StitchingFunction, RefusesToContainItself) {
  CStitchingFunction function;
  function.domain = {0, 1};
  function.encode = {0, 1};
  // The check must end with a refusal here; following the parts blindly would recurse without end.
  function.functions = {&function};
  EXPECT_LT(function.CheckDimensions(1, 1), 0);
}

// Checked from either end, a long chain must not be followed to its end.
TEST(StitchingFunction, RefusesLongChains) {
  for (const bool innerFirst : {false, true}) {
    CExponentialFunction last;
    // The vector gets its full size at once, because the links are addresses of its elements and
    // growing would move them.
    std::vector<CStitchingFunction> chain(100'000);
    IPDFFunction* part = &last;
    size_t accepted = 0;
    for (CStitchingFunction& function : chain) {
      function.domain = {0, 1};
      function.encode = {0, 1};
      // Each function gets the previous one as its part and then becomes the part of the next, so
      // chain[0] holds the exponential function and chain.back() lies deepest.
      function.functions = {std::exchange(part, &function)};
      if (innerFirst && function.CheckDimensions(1, 1) == 0) ++accepted;
    }
    // The limit must also hold when the inner links were checked before: an accepted part may not
    // hide how deep it already is.
    EXPECT_LT(chain.back().CheckDimensions(1, 1), 0);
    // A refused function still can be evaluated; it gives 0 instead of descending through the
    // chain.
    EXPECT_EQ(byteOf(chain.back(), 1.0f), 0);
    EXPECT_LT(accepted, 20u);
    // Four stitching functions above the exponential one are still within the limit, and each
    // passes 1.0 on unchanged.
    EXPECT_EQ(chain[3].CheckDimensions(1, 1), 0);
    EXPECT_EQ(byteOf(chain[3], 1.0f), 255);
  }
}

TEST(SampledFunction, Interpolates) {
  CSampledFunction function;
  function.domain = {0, 1};
  function.range = {0, 1};
  function.size = {2};
  setSamples(function, {0, 255});
  EXPECT_EQ(byteOf(function, 0.5f), 0);  // not checked yet
  ASSERT_EQ(function.CheckDimensions(1, 1), 0);
  EXPECT_EQ(byteOf(function, 0.5f), 127);
  EXPECT_EQ(byteOf(function, 2.0f), 255);
}

TEST(SampledFunction, ReadsPackedSamplesOfTwoInputs) {
  CSampledFunction function;
  function.domain = {0, 1, 0, 1};
  // The range equals the span of a 12-bit sample, so the output is the sample value itself.
  function.range = {0, 4095};
  function.bitsPerSample = 12;
  function.size = {2, 2};
  // Cut into 12 bits, the bytes give 0xABC, 0xDEF and 0x10 followed by nothing. Missing bits read
  // as zero, so the third sample is 0x100 and the fourth 0.
  setSamples(function, {0xAB, 0xCD, 0xEF, 0x10});  // the last sample is missing, the third incomplete
  ASSERT_EQ(function.CheckDimensions(2, 1), 0);
  const auto at = [&](float x, float y) {
    const float in[] = {x, y};
    float out = 0;
    function.EvaluateF(in, std::span(&out, 1));
    return out;
  };
  EXPECT_NEAR(at(0, 0), 0xABC, 0.01);
  // The first input varies fastest: (1, 0) is the second sample, (0, 1) the third.
  EXPECT_NEAR(at(1, 0), 0xDEF, 0.01);
  EXPECT_NEAR(at(0, 1), 0x100, 0.01);
  EXPECT_NEAR(at(1, 1), 0, 0.01);
  // In the middle the four corners count equally, and the missing one adds 0.
  EXPECT_NEAR(at(0.5f, 0.5f), (0xABC + 0xDEF + 0x100) / 4.0, 0.01);
}

// As many samples as the inputs have corners would take for ever.
TEST(SampledFunction, TakesTheShortWayThroughManyInputs) {
  constexpr size_t kInputs = 16;
  CSampledFunction function;
  function.range = {0, 1};
  std::vector<uint8_t> sums(size_t{1} << kInputs);
  // A corner holds 10 for each input that is 1 there, at most 160, which fits a byte. The function
  // is thus linear, and a method that reads only a few corners gives the same result as one that
  // blends all 65,536.
  for (size_t i = 0; i < sums.size(); ++i) sums[i] = static_cast<uint8_t>(10 * std::popcount(i));
  for (size_t i = 0; i < kInputs; ++i) {
    function.domain.insert(function.domain.end(), {0, 1});
    function.size.push_back(2);
  }
  function.samples.WriteMem(sums.data(), std::ssize(sums));
  ASSERT_EQ(function.CheckDimensions(kInputs, 1), 0);
  std::vector<float> inputs(kInputs);
  // The inputs repeat 0, 0.25, 0.5, 0.75, 1 and add up to 7.5, so 75 is expected.
  for (size_t i = 0; i < kInputs; ++i) inputs[i] = static_cast<float>(i % 5) / 4;
  float sum = 0;
  for (int i = 0; i < 10'000; ++i) function.EvaluateF(inputs, std::span(&sum, 1));
  EXPECT_NEAR(sum * 255, 10 * std::accumulate(inputs.begin(), inputs.end(), 0.0f), 0.01);
}

TEST(SampledFunction, ChecksItsLengths) {
  CSampledFunction function;
  function.domain = {0, 1, 0, 1};
  function.range = {0, 1};
  function.size = {2};
  EXPECT_LT(function.CheckDimensions(2, 1), 0);
  // A dimension without samples leaves nothing to interpolate between.
  function.size = {2, 0};
  EXPECT_LT(function.CheckDimensions(2, 1), 0);
  // The product is close to 2^62, so a count kept in 32 bits would wrap and could look acceptable.
  function.size = {0x7FFFFFFF, 0x7FFFFFFF};
  EXPECT_EQ(function.CheckDimensions(2, 1), -1) << "too many samples need not cost the document";
  function.size = {2, 2};
  function.domain = {0, 1};
  EXPECT_LT(function.CheckDimensions(2, 1), 0);
  EXPECT_LT(function.CheckDimensions(17, 1), 0);
}

TEST(TintTransform, RunsFromWhiteToTheColor) {
  const auto ramp = [](uint32_t color, uint32_t components, uint8_t tint) {
    CSampledFunction function;
    EXPECT_EQ(function.InitTintTransform(color, components, false), 0);
    uint8_t out[4] = {};
    // The span is as long as the components, so a gray ramp writes just the first of the four
    // bytes.
    function.Evaluate({&tint, 1}, {out, components});
    return std::vector<int>(out, out + components);
  };
  EXPECT_EQ(ramp(0x0000FF, 3, 0), (std::vector{255, 255, 255}));
  EXPECT_EQ(ramp(0x0000FF, 3, 255), (std::vector{255, 0, 0}));
  // Gray runs from 255 down to 0, so a tint of 100 leaves 155.
  EXPECT_EQ(ramp(0, 1, 100), (std::vector{155}));
  // With four components white means no ink, hence zeros at tint 0.
  EXPECT_EQ(ramp(0xFF800040, 4, 0), (std::vector{0, 0, 0, 0}));
  EXPECT_EQ(ramp(0xFF800040, 4, 255), (std::vector{255, 128, 0, 64}));
  CSampledFunction function;
  EXPECT_EQ(function.InitTintTransform(0, 2, false), kInvalidBaseColorSpace);
}

TEST(TintTransform, LabColorsComeOutAsLab) {
  EXPECT_EQ(RGBToLabBytes(255, 255, 255), (std::array<uint8_t, 3>{255, 128, 128}));
  EXPECT_EQ(RGBToLabBytes(0, 0, 0), (std::array<uint8_t, 3>{0, 128, 128}));
  CSampledFunction function;
  const int8_t a = 40, b = -30;
  // L is in the low byte, then a and b. The casts keep the sign of b from filling the higher bits:
  // -30 becomes 0xE2 and the color 0xE2283C.
  const uint32_t color = 60 | static_cast<uint8_t>(a) << 8 | static_cast<uint8_t>(b) << 16;
  ASSERT_EQ(function.InitTintTransform(color, 3, true), 0);
  const auto at = [&](float tint) {
    std::array<float, 3> lab;
    function.EvaluateF(std::span(&tint, 1), std::span(lab));
    return lab;
  };
  EXPECT_NEAR(at(0)[0], 100, 0.1);
  EXPECT_NEAR(at(0)[1], 0, 0.1);
  EXPECT_NEAR(at(0)[2], 0, 0.1);
  // The way through RGB takes its gamma as a square root: near, not equal.
  EXPECT_NEAR(at(1)[0], 60, 8);
  EXPECT_NEAR(at(1)[1], 40, 8);
  EXPECT_NEAR(at(1)[2], -30, 8);
}

TEST(Functions, WriteThemselves) {
  CSampledFunction sampled;
  ASSERT_EQ(sampled.InitTintTransform(0xFF0000, 3, false), 0);
  CExponentialFunction exponential;
  ASSERT_EQ(exponential.InitFromColors(1, 0x0000FF, 0x00FF00, 3), 0);
  CStitchingFunction stitching;
  stitching.domain = {0, 1};
  // The second pair runs its part backwards, so the colors go from red to green and back to red.
  stitching.encode = {0, 1, 1, 0};
  stitching.bounds = {0.25f};
  // A part used twice gets one number and is written once; both references read 7 0 R.
  stitching.functions = {&exponential, &exponential};
  CPostScriptFunction calculator;
  // For an input x the program leaves 0.5x, 1 - x and 0 on the stack, the three outputs declared
  // below.
  calculator.program.Write("{ dup 0.5 mul exch 1 exch sub 0 }");
  ASSERT_EQ(calculator.InitDomainAndRange(1, 3, false), 0);

  ObjectFrame frame;
  ASSERT_EQ(frame.Add(sampled), 0);
  // The first 95 characters are the object's head and dictionary; behind them come 256 * 3 = 768
  // bytes of samples.
  EXPECT_EQ(
      frame.Text().substr(0, 95),
      "5 0 obj\r<</FunctionType 0/BitsPerSample 8/Domain[0 1]/Range[0 1 0 1 0 1]/Size[256]/Length 768>>");
  ASSERT_EQ(frame.Add(stitching), 0);
  EXPECT_EQ(
      frame.Text(),
      "6 0 obj\r<</FunctionType 3/Bounds[0.25]/Domain[0 1]/Encode[0 1 1 0]/Functions[7 0 R 7 0 R]>>\rendobj\r"
      "7 0 obj\r<</FunctionType 2/N 1/Domain[0 1]/C0[1 0 0]/C1[0 1 0]>>\rendobj\r");
  ASSERT_EQ(frame.Add(calculator), 0);

  const auto shading = [&](const IPDFFunction& function) {
    return "<</ShadingType 2/ColorSpace/DeviceRGB/Coords[0 0 200 0]/Function " + frame.Ref(function) + ">>";
  };
  const std::string path = TestFile("functions.pdf");
  ASSERT_TRUE(frame.Save(path, {.resources = "/Shading<</A" + shading(sampled) + "/B" + shading(stitching) +
                                             "/C" + shading(calculator) + ">>",
                                .content = "/A sh /B sh /C sh"}));
  EXPECT_TRUE(IsValidPdf(path));

  CStitchingFunction empty;
  // A stitching function without parts is refused when it is added.
  EXPECT_EQ(frame.Add(empty), DEDIRO::kUnknownError);
}
