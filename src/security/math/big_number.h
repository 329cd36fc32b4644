// TBigNum: signed integers of up to 4128 bits, for RSA, DSA and elliptic curves. They are values, and wipe
// their memory when they go. A result that is too large throws a LibError. Nothing here runs in constant
// time.
#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <vector>

#include "security/lib_error.h"

namespace Pki {

class TBigNum {
 public:
  // The least significant first, and none that is a leading zero.
  using Limbs = std::vector<uint64_t, DEDIRO::WipingAllocator<uint64_t>>;
  static constexpr size_t kMaxBytes = 516;

  TBigNum(uint64_t value = 0);
  explicit TBigNum(Limbs magnitude, bool negative = false);

  const Limbs& Magnitude() const { return limbs_; }
  bool IsNegative() const { return negative_; }
  bool IsZero() const { return limbs_.empty(); }
  // Of the magnitude; bit 0 is the lowest.
  bool Bit(size_t index) const {
    return index / 64 < limbs_.size() && (limbs_[index / 64] >> index % 64 & 1);
  }

  friend bool operator==(const TBigNum&, const TBigNum&) = default;

 private:
  Limbs limbs_;
  bool negative_ = false;
};

// Big-endian magnitudes. BnToBytes gives the low `length` bytes.
TBigNum BnFromBytes(OctetView bytes);
Octets BnToBytes(const TBigNum& number, size_t length);
size_t BnBitLength(const TBigNum& number);
size_t BnByteLength(const TBigNum& number);

TBigNum BnRandom(size_t bytes);
// From 1 to limit - 1.
TBigNum BnRandomBelow(const TBigNum& limit);

std::strong_ordering operator<=>(const TBigNum& a, const TBigNum& b);
TBigNum operator-(const TBigNum& a);
TBigNum operator+(const TBigNum& a, const TBigNum& b);
TBigNum operator-(const TBigNum& a, const TBigNum& b);
TBigNum operator*(const TBigNum& a, const TBigNum& b);
// Both shift the magnitude, by at most 32 bits.
TBigNum operator<<(const TBigNum& a, unsigned bits);
TBigNum operator>>(const TBigNum& a, unsigned bits);

// The quotient is cut towards zero; the remainder has the sign of `a`.
struct Division {
  TBigNum quotient;
  TBigNum remainder;
};
Division BnDivMod(const TBigNum& a, const TBigNum& m);

// All results lie in [0, m). The operands of a sum and a difference have to lie there too.
TBigNum BnMod(const TBigNum& a, const TBigNum& m);
TBigNum BnModAdd(const TBigNum& a, const TBigNum& b, const TBigNum& m);
TBigNum BnModSub(const TBigNum& a, const TBigNum& b, const TBigNum& m);
TBigNum BnModMul(const TBigNum& a, const TBigNum& b, const TBigNum& m);
TBigNum BnModExp(const TBigNum& base, const TBigNum& exponent, const TBigNum& m);
// 0 when there is none.
TBigNum BnModInverse(const TBigNum& a, const TBigNum& m);
// Modulo an odd prime; nothing when `a` is no square.
std::optional<TBigNum> BnModSqrt(const TBigNum& a, const TBigNum& p);

}  // namespace Pki
