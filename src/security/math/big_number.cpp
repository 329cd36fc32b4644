#include "security/math/big_number.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "security/random.h"

namespace Pki {
namespace {

using Limbs = TBigNum::Limbs;
__extension__ using Wide = unsigned __int128;

constexpr size_t kMaxBits = 8 * TBigNum::kMaxBytes;
constexpr unsigned kMaxShift = 32;

constexpr uint64_t low(Wide value) { return static_cast<uint64_t>(value); }
constexpr uint64_t high(Wide value) { return static_cast<uint64_t>(value >> 64); }

std::strong_ordering compare(const Limbs& a, const Limbs& b) {
  if (a.size() != b.size()) return a.size() <=> b.size();
  return std::lexicographical_compare_three_way(a.rbegin(), a.rend(), b.rbegin(), b.rend());
}

// Adds to the limbs from `to` on, which end with room for the last carry.
void addInto(uint64_t* to, const uint64_t* end, const Limbs& term) {
  uint64_t carry = 0;
  for (size_t i = 0; to + i < end; ++i) {
    const Wide sum = Wide{to[i]} + (i < term.size() ? term[i] : 0) + carry;
    to[i] = low(sum);
    carry = high(sum);
  }
}

// Subtracts factor * term from the limbs from `from` on; true when they were less than that.
bool subtractFrom(uint64_t* from, const uint64_t* end, const Limbs& term, uint64_t factor) {
  const uint64_t* limbs = term.data();
  const size_t count = term.size();
  uint64_t borrow = 0;
  for (size_t i = 0; from + i < end; ++i) {
    const Wide taken = Wide{i < count ? limbs[i] : 0} * factor + borrow;
    borrow = high(taken) + (from[i] < low(taken));
    from[i] -= low(taken);
  }
  return borrow != 0;
}

Limbs multiply(const Limbs& a, const Limbs& b) {
  Limbs product(a.size() + b.size());
  uint64_t* row = product.data();
  for (uint64_t factor : a) {
    uint64_t carry = 0;
    uint64_t* at = row++;
    for (uint64_t limb : b) {
      const Wide sum = Wide{factor} * limb + *at + carry;
      *at++ = low(sum);
      carry = high(sum);
    }
    *at = carry;
  }
  return product;
}

// By less than a limb; the result is one limb longer.
Limbs shiftLeft(Limbs limbs, unsigned bits) {
  uint64_t carry = 0;
  for (uint64_t& limb : limbs) {
    const Wide shifted = Wide{limb} << bits | carry;
    limb = low(shifted);
    carry = high(shifted);
  }
  limbs.push_back(carry);
  return limbs;
}

Limbs shiftRight(Limbs limbs, unsigned bits) {
  uint64_t above = 0;
  for (size_t i = limbs.size(); i-- > 0;)
    above = std::exchange(limbs[i], low((Wide{above} << 64 | limbs[i]) >> bits));
  return limbs;
}

TBigNum checked(TBigNum number) {
  if (BnBitLength(number) > kMaxBits) fail(Reason::kOverflow, Module::kBigNumbers);
  return number;
}

TBigNum add(const TBigNum& a, const TBigNum& b) {
  const bool aIsLarger = compare(a.Magnitude(), b.Magnitude()) >= 0;
  const TBigNum& larger = aIsLarger ? a : b;
  const Limbs& smaller = (aIsLarger ? b : a).Magnitude();
  Limbs result = larger.Magnitude();
  result.push_back(0);
  if (a.IsNegative() == b.IsNegative()) {
    addInto(result.data(), result.data() + result.size(), smaller);
  } else {
    subtractFrom(result.data(), result.data() + result.size(), smaller, 1);
  }
  return TBigNum(std::move(result), larger.IsNegative());
}

}  // namespace

TBigNum::TBigNum(uint64_t value) {
  if (value != 0) limbs_.push_back(value);
}

TBigNum::TBigNum(Limbs magnitude, bool negative) : limbs_(std::move(magnitude)) {
  while (!limbs_.empty() && limbs_.back() == 0) limbs_.pop_back();
  negative_ = negative && !limbs_.empty();
}

TBigNum BnFromBytes(OctetView bytes) {
  if (bytes.size() > TBigNum::kMaxBytes) fail(Reason::kBadArgument, Module::kBigNumbers);
  Limbs limbs((bytes.size() + 7) / 8);
  for (size_t i = 0; i < bytes.size(); ++i)
    limbs[i / 8] |= uint64_t{bytes[bytes.size() - 1 - i]} << 8 * (i % 8);
  return TBigNum(std::move(limbs));
}

Octets BnToBytes(const TBigNum& number, size_t length) {
  if (length >= TBigNum::kMaxBytes) fail(Reason::kBadArgument, Module::kBigNumbers);
  const Limbs& limbs = number.Magnitude();
  Octets bytes(length);
  for (size_t i = 0; i < std::min(length, 8 * limbs.size()); ++i)
    bytes[length - 1 - i] = static_cast<uint8_t>(limbs[i / 8] >> 8 * (i % 8));
  return bytes;
}

size_t BnBitLength(const TBigNum& number) {
  const Limbs& limbs = number.Magnitude();
  return limbs.empty() ? 0 : 64 * limbs.size() - std::countl_zero(limbs.back());
}

size_t BnByteLength(const TBigNum& number) { return (BnBitLength(number) + 7) / 8; }

TBigNum BnRandom(size_t bytes) {
  SecretOctets random(bytes);
  DEDIRO::RandBytes(random);
  return BnFromBytes(random);
}

// With 64 bits more than the limit has, the remainder is as good as evenly spread (FIPS 186-4, B.2.1).
TBigNum BnRandomBelow(const TBigNum& limit) {
  return BnMod(BnRandom(BnByteLength(limit) + 8), limit - 1) + 1;
}

std::strong_ordering operator<=>(const TBigNum& a, const TBigNum& b) {
  if (a.IsNegative() != b.IsNegative()) return b.IsNegative() <=> a.IsNegative();
  return a.IsNegative() ? compare(b.Magnitude(), a.Magnitude()) : compare(a.Magnitude(), b.Magnitude());
}

TBigNum operator-(const TBigNum& a) { return TBigNum(a.Magnitude(), !a.IsNegative()); }
TBigNum operator+(const TBigNum& a, const TBigNum& b) { return checked(add(a, b)); }
TBigNum operator-(const TBigNum& a, const TBigNum& b) { return a + -b; }

TBigNum operator*(const TBigNum& a, const TBigNum& b) {
  return checked(TBigNum(multiply(a.Magnitude(), b.Magnitude()), a.IsNegative() != b.IsNegative()));
}

TBigNum operator<<(const TBigNum& a, unsigned bits) {
  if (bits > kMaxShift) fail(Reason::kBadArgument, Module::kBigNumbers);
  return checked(TBigNum(shiftLeft(a.Magnitude(), bits), a.IsNegative()));
}

TBigNum operator>>(const TBigNum& a, unsigned bits) {
  if (bits > kMaxShift) fail(Reason::kBadArgument, Module::kBigNumbers);
  return TBigNum(shiftRight(a.Magnitude(), bits), a.IsNegative());
}

// Long division (Knuth, algorithm D). With the top bit of the divisor set, a guess from the top limbs is at
// most two too large.
Division BnDivMod(const TBigNum& a, const TBigNum& m) {
  if (m.IsZero()) fail(Reason::kDivisionByZero, Module::kBigNumbers);
  if (compare(a.Magnitude(), m.Magnitude()) < 0) return {0, a};
  const unsigned shift = std::countl_zero(m.Magnitude().back());
  Limbs divisor = shiftLeft(m.Magnitude(), shift);
  divisor.pop_back();
  Limbs rest = shiftLeft(a.Magnitude(), shift);
  Limbs quotient(rest.size() - divisor.size());
  for (size_t i = quotient.size(); i-- > 0;) {
    uint64_t* const window = &rest[i];
    uint64_t* const top = window + divisor.size();
    uint64_t guess = low(std::min<Wide>((Wide{top[0]} << 64 | top[-1]) / divisor.back(), UINT64_MAX));
    if (subtractFrom(window, top + 1, divisor, guess)) {
      for (; *top != 0; --guess) addInto(window, top + 1, divisor);
    }
    quotient[i] = guess;
  }
  rest.resize(divisor.size());
  return {TBigNum(std::move(quotient), a.IsNegative() != m.IsNegative()),
          TBigNum(shiftRight(std::move(rest), shift), a.IsNegative())};
}

TBigNum BnMod(const TBigNum& a, const TBigNum& m) {
  TBigNum rest = BnDivMod(a, m).remainder;
  return rest.IsNegative() ? add(rest, m) : rest;
}

TBigNum BnModAdd(const TBigNum& a, const TBigNum& b, const TBigNum& m) {
  TBigNum sum = add(a, b);
  return sum >= m ? sum - m : sum;
}

TBigNum BnModSub(const TBigNum& a, const TBigNum& b, const TBigNum& m) { return a >= b ? a - b : m - b + a; }

// The product may be twice as long as a number.
TBigNum BnModMul(const TBigNum& a, const TBigNum& b, const TBigNum& m) {
  return BnMod(TBigNum(multiply(a.Magnitude(), b.Magnitude()), a.IsNegative() != b.IsNegative()), m);
}

}  // namespace Pki
