/*
 * Does arithmetic on curve points and turns them into bytes and back. Decoding gives affine points
 * or infinity; doubling, adding and multiplying then work in Jacobian coordinates, so that no step
 * of a multiplication needs a modular inverse. EcMultiply drives EcDouble, EcAdd and EcSubtract,
 * and its result may have any z until EcToAffine makes the one inversion. EcEncodePoint calls
 * EcToAffine itself, but a caller that compares results has to do so first. Nothing is kept
 * between calls: the curve is passed to each of them.
 */
#include "security/math/curve.h"

#include <string>
#include <string_view>

#include "foundation/syntax/scan.h"

namespace Pki {
namespace {

struct NamedCurve {
  OidId name;
  std::string_view p, a, b, x, y, order;
};

// In each row a equals p - 3, yet the formulas below take a as given, so that they also hold for
// explicit parameters.
constexpr NamedCurve kNamedCurves[] = {
    {OidId::kPrime192v1, "FFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFEFFFFFFFFFFFFFFFF",
     "FFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFEFFFFFFFFFFFFFFFC", "64210519E59C80E70FA7E9AB72243049FEB8DEECC146B9B1",
     "188DA80EB03090F67CBF20EB43A18800F4FF0AFD82FF1012", "07192B95FFC8DA78631011ED6B24CDD573F977A11E794811",
     "FFFFFFFFFFFFFFFFFFFFFFFF99DEF836146BC9B1B4D22831"},
    {OidId::kPrime239v1, "7FFFFFFFFFFFFFFFFFFFFFFF7FFFFFFFFFFF8000000000007FFFFFFFFFFF",
     "7FFFFFFFFFFFFFFFFFFFFFFF7FFFFFFFFFFF8000000000007FFFFFFFFFFC",
     "6B016C3BDCF18941D0D654921475CA71A9DB2FB27D1D37796185C2942C0A",
     "0FFA963CDCA8816CCC33B8642BEDF905C3D358573D3F27FBBD3B3CB9AAAF",
     "7DEBE8E4E90A5DAE6E4054CA530BA04654B36818CE226B39FCCB7B02F1AE",
     "7FFFFFFFFFFFFFFFFFFFFFFF7FFFFF9E5E9A9F5D9071FBD1522688909D0B"},
    {OidId::kPrime256v1, "FFFFFFFF00000001000000000000000000000000FFFFFFFFFFFFFFFFFFFFFFFF",
     "FFFFFFFF00000001000000000000000000000000FFFFFFFFFFFFFFFFFFFFFFFC",
     "5AC635D8AA3A93E7B3EBBD55769886BC651D06B0CC53B0F63BCE3C3E27D2604B",
     "6B17D1F2E12C4247F8BCE6E563A440F277037D812DEB33A0F4A13945D898C296",
     "4FE342E2FE1A7F9B8EE7EB4A7C0F9E162BCE33576B315ECECBB6406837BF51F5",
     "FFFFFFFF00000000FFFFFFFFFFFFFFFFBCE6FAADA7179E84F3B9CAC2FC632551"},
};

TBigNum fromHex(std::string_view digits) {
  std::string bytes;
  DEDIRO::HexToBin(digits, bytes);
  return BnFromBytes(octetsOf(bytes));
}

// A number of the curve's field, so that the formulas read as in the book.
struct Residue {
  TBigNum value;
  // Refers to the p of the curve, so a residue must not outlive that curve.
  const TBigNum& p;

  Residue operator+(const Residue& other) const { return {BnModAdd(value, other.value, p), p}; }
  Residue operator-(const Residue& other) const { return {BnModSub(value, other.value, p), p}; }
  Residue operator*(const Residue& other) const { return {BnModMul(value, other.value, p), p}; }
  Residue operator*(uint64_t factor) const { return {BnModMul(value, factor, p), p}; }
};

struct Coordinates {
  Coordinates(const TEcCurve& curve, const TEcPoint& point)
      : x{point.x, curve.p}, y{point.y, curve.p}, z{point.z, curve.p} {}
  Residue x, y, z;
};

TBigNum coordinate(const TEcCurve& curve, OctetView bytes) {
  TBigNum value = BnFromBytes(bytes);
  // Values from p upwards are refused, not reduced: with p = 23 the byte 24 fails instead of
  // passing for 1. The test for empty input catches a form byte with nothing after it.
  if (bytes.empty() || value >= curve.p) fail(Reason::kBadArgument, Module::kCurves);
  return value;
}

TEcPoint EcDecompress(const TEcCurve& curve, const TBigNum& atX, bool oddY) {
  const Residue x{atX, curve.p}, a{curve.a, curve.p}, b{curve.b, curve.p};
  const std::optional<TBigNum> y = BnModSqrt(((x * x + a) * x + b).value, curve.p);
  if (!y) fail(Reason::kNoSquareRoot, Module::kCurves);
  // As p is odd, one root of a nonzero square is even and the other odd: with p = 23 they may be 5
  // and 18. Subtracting from 0 gives the other one.
  return {atX, y->Bit(0) == oddY ? *y : BnModSub(0, *y, curve.p), 1};
}

}  // namespace

TEcCurve EcNewNamedCurve(OidId name) {
  for (const NamedCurve& row : kNamedCurves) {
    if (row.name != name) continue;
    return {name,
            fromHex(row.p),
            fromHex(row.a),
            fromHex(row.b),
            {fromHex(row.x), fromHex(row.y), 1},
            fromHex(row.order),
            1};
  }
  fail(Reason::kBadArgument, Module::kCurves);
}

// The lowest bit of the compressed and the hybrid form is that of y.
TEcPoint EcDecodePoint(const TEcCurve& curve, OctetView bytes) {
  if (bytes.empty()) fail(Reason::kBadArgument, Module::kCurves);
  const uint8_t form = bytes[0];
  const OctetView rest = bytes.subspan(1);
  if (form == 0) return {};
  if (form == 2 || form == 3) return EcDecompress(curve, coordinate(curve, rest), form & 1);
  if (form != 4 && form != 6 && form != 7) fail(Reason::kBadArgument, Module::kCurves);
  return {coordinate(curve, rest.first(rest.size() / 2)), coordinate(curve, rest.last(rest.size() / 2)), 1};
}

Octets EcEncodePoint(const TEcCurve& curve, const TEcPoint& point, PointForm form) {
  if (point.IsInfinity()) return {0};
  // The parity below has to be that of the affine y; the y of a Jacobian point changes with its z.
  const TEcPoint affine = EcToAffine(curve, point);
  const bool oddMark = form != PointForm::kUncompressed && affine.y.Bit(0);
  const Octets first = {static_cast<uint8_t>(static_cast<uint8_t>(form) + oddMark)};
  // The width comes from p, so leading zeros stay and EcDecodePoint can split the bytes in half.
  // For prime256v1 it is 32, which makes 65 bytes uncompressed.
  const size_t size = BnByteLength(curve.p);
  return joined(first, BnToBytes(affine.x, size),
                BnToBytes(affine.y, form == PointForm::kCompressed ? 0 : size));
}

TEcPoint EcDouble(const TEcCurve& curve, const TEcPoint& point) {
  // Where y is 0 the tangent is vertical, and the double is the point at infinity.
  if (point.IsInfinity() || point.y.IsZero()) return {};
  const auto [x, y, z] = Coordinates(curve, point);
  const Residue zz = z * z;
  const Residue yy = y * y;
  // Only the numerator of the slope; its denominator 2yz goes into the new z. For a = 2, b = 3, p
  // = 97, the point (3, 6, 1) has slope 29 and s 44, and doubles to (74, 14, 12), which is (80,
  // 10) in affine form.
  const Residue slope = x * x * 3 + Residue{curve.a, curve.p} * zz * zz;
  const Residue s = x * yy * 4;
  const Residue newX = slope * slope - s - s;
  return {newX.value, (slope * (s - newX) - yy * yy * 8).value, (y * z * 2).value};
}

TEcPoint EcAdd(const TEcCurve& curve, const TEcPoint& first, const TEcPoint& second) {
  if (first.IsInfinity()) return second;
  if (second.IsInfinity()) return first;
  const auto [x1, y1, z1] = Coordinates(curve, first);
  const auto [x2, y2, z2] = Coordinates(curve, second);
  const Residue zz1 = z1 * z1;
  const Residue zz2 = z2 * z2;
  const Residue u = x1 * zz2;
  const Residue s = y1 * zz2 * z2;
  const Residue dx = x2 * zz1 - u;
  const Residue dy = y2 * zz1 * z1 - s;
  // Equal x means the same point or its opposite. The formulas below would give z = 0 for both, so
  // the same point has to go to EcDouble.
  if (dx.value.IsZero()) return dy.value.IsZero() ? EcDouble(curve, first) : TEcPoint();
  const Residue square = dx * dx;
  const Residue cube = square * dx;
  const Residue v = u * square;
  const Residue newX = dy * dy - cube - v - v;
  return {newX.value, (dy * (v - newX) - s * cube).value, (z1 * z2 * dx).value};
}

TEcPoint EcSubtract(const TEcCurve& curve, const TEcPoint& first, const TEcPoint& second) {
  return EcAdd(curve, first, {second.x, BnModSub(0, second.y, curve.p), second.z});
}

// By the non-adjacent form of the factor, whose digits are the bits of its triple less its own (IEEE 1363,
// A.10.3).
TEcPoint EcMultiply(const TEcCurve& curve, const TEcPoint& point, const TBigNum& factor) {
  const TBigNum triple = factor * 3;
  TEcPoint sum;
  // A factor and its triple have the same lowest bit, so bit 0 is left out. For 7 the triple is
  // 21: 10101 less 00111 gives the digits 1, 0, 0, -1, and the sum runs through P, 2P, 4P and 8P -
  // P. A factor of 0 leaves the point at infinity.
  for (size_t i = BnBitLength(triple); i-- > 1;) {
    sum = EcDouble(curve, sum);
    if (triple.Bit(i) != factor.Bit(i)) sum = (triple.Bit(i) ? EcAdd : EcSubtract)(curve, sum, point);
  }
  return sum;
}

TEcPoint EcToAffine(const TEcCurve& curve, const TEcPoint& point) {
  if (point.IsInfinity()) return {};
  const auto [x, y, z] = Coordinates(curve, point);
  const Residue inverse{BnModInverse(z.value, curve.p), curve.p};
  const Residue square = inverse * inverse;
  return {(x * square).value, (y * square * inverse).value, 1};
}

}  // namespace Pki
