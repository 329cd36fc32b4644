/*
 * Tests the big numbers and the elliptic curves, by comparison with Python and by laws that hold
 * for known values. The script prints one case a line: the operands a, b and m, then the expected
 * results, which are read in the same order. The curves need no such table: a generator times its
 * order gives infinity, and an encoded point decodes to itself.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "security/math/curve.h"
#include "support/samples.h"

using namespace Pki;

namespace {

// Reads hexadecimal digits with an optional minus sign. Bytes need pairs of digits, so an odd
// count gets a zero in front: -abc is read as 0abc and then negated.
TBigNum readNumber(std::istream& in) {
  std::string digits;
  in >> digits;
  const bool negative = digits.starts_with('-');
  digits.erase(0, negative);
  const TBigNum number = BnFromBytes(FromHex(std::string(digits.size() % 2, '0') + digits));
  return negative ? -number : number;
}

}  // namespace

TEST(BigNumbers, EqualThoseOfPython) {
  std::istringstream cases(Shell("python3 " TEST_DATA "/big_number_cases.py"));
  int count = 0;
  for (std::string line; std::getline(cases, line); ++count) {
    std::istringstream in(line);
    // The declarators are evaluated from left to right, which keeps the reads in the order of the
    // line.
    const TBigNum a = readNumber(in), b = readNumber(in), m = readNumber(in);
    const Division division = BnDivMod(a, b);
    for (const TBigNum& result :
         {a + b, a - b, a * b, division.quotient, division.remainder, BnModExp(a, b, m), BnModInverse(a, m)})
      ASSERT_TRUE(result == readNumber(in)) << line;
  }
  // The loop alone would also accept a script that prints too few cases.
  EXPECT_GT(count, 500);
}

TEST(BigNumbers, HaveLimits) {
  // This has 4128 bits. A byte more is refused even if all are zero, and adding 1 overflows.
  const TBigNum largest = BnFromBytes(Octets(516, 0xFF));
  EXPECT_FAILS(BnFromBytes(Octets(517)), kBadArgument);
  EXPECT_FAILS(BnToBytes(largest, 516), kBadArgument);
  EXPECT_FAILS(largest + 1, kOverflow);
  EXPECT_FAILS(largest * 2, kOverflow);
  EXPECT_FAILS(BnDivMod(1, 0), kDivisionByZero);
  // largest - 1 is -1 modulo largest, so its square is 1, although the full product is far above
  // the limit.
  EXPECT_TRUE(BnModMul(largest - 1, largest - 1, largest) == 1);
  EXPECT_TRUE(BnModExp(5, 0, 7) == 1);
  for (int i = 0; i < 50; ++i) {
    const TBigNum drawn = BnRandomBelow(3);
    EXPECT_TRUE(drawn == 1 || drawn == 2);
  }
}

TEST(BigNumbers, SquareRootsForEachKindOfPrime) {
  // 103 is 3 modulo 4, 101 is 5 modulo 8, and 97 and 257 are 1 modulo 8.
  for (uint64_t p : {103, 101, 97, 257}) {
    uint64_t squares = 0;
    for (uint64_t a = 0; a < p; ++a) {
      const auto root = BnModSqrt(a, p);
      squares += root && BnModMul(*root, *root, p) == a;
    }
    // Zero and half of the other residues are squares: 51 for p = 101.
    EXPECT_EQ(squares, (p + 1) / 2);
  }
  EXPECT_FAILS(BnModSqrt(1, 8), kNoSquareRoot);
}

TEST(Curves, GeneratorsHaveTheirOrder) {
  for (OidId name : {OidId::kPrime192v1, OidId::kPrime239v1, OidId::kPrime256v1}) {
    const TEcCurve curve = EcNewNamedCurve(name);
    const TEcPoint& g = curve.generator;
    EXPECT_TRUE(EcMultiply(curve, g, curve.order).IsInfinity());
    EXPECT_TRUE(EcMultiply(curve, g, 1) == g);
    EXPECT_TRUE(EcToAffine(curve, EcAdd(curve, g, g)) == EcToAffine(curve, EcMultiply(curve, g, 2)));
    // The generator and its negative share x, and their y differ in parity, so the compressed form
    // has to keep that bit.
    for (const TEcPoint& point : {g, EcSubtract(curve, {}, g), TEcPoint()}) {
      for (PointForm form : {PointForm::kCompressed, PointForm::kUncompressed, PointForm::kHybrid})
        EXPECT_TRUE(EcDecodePoint(curve, EcEncodePoint(curve, point, form)) == point);
    }
    EXPECT_EQ(EcEncodePoint(curve, {1, 2, 1}, PointForm::kUncompressed).size(),
              1 + 2 * BnByteLength(curve.p));
    EXPECT_FAILS(EcDecodePoint(curve, FromHex("050101")), kBadArgument);
  }
  EXPECT_FAILS(EcNewNamedCurve(OidId{8091}), kBadArgument);
}
