// Powers, inverses and square roots modulo a number.
#include <utility>

#include "security/math/big_number.h"

namespace Pki {
namespace {

struct LucasValues {
  TBigNum v;   // the k-th element of the sequence
  TBigNum q0;  // Q to the power of k / 2
};

// IEEE 1363, A.2.4.
LucasValues BnLucas(const TBigNum& p, const TBigNum& bigP, const TBigNum& bigQ, const TBigNum& k) {
  const auto times = [&](const TBigNum& a, const TBigNum& b) { return BnModMul(a, b, p); };
  TBigNum v0 = 2;
  TBigNum v1 = bigP;
  TBigNum q0 = 1;
  TBigNum q1 = 1;
  for (size_t i = BnBitLength(k); i-- > 0;) {
    q0 = times(q0, q1);
    q1 = k.Bit(i) ? times(q0, bigQ) : q0;
    TBigNum between = BnModSub(times(v0, v1), times(bigP, q0), p);
    TBigNum& doubled = k.Bit(i) ? v1 : v0;
    doubled = BnModSub(times(doubled, doubled), times(2, q1), p);
    (k.Bit(i) ? v0 : v1) = std::move(between);
  }
  return {v0, q0};
}

// For a prime every second try succeeds; the limit is for a p that is none.
TBigNum lucasRoot(const TBigNum& a, const TBigNum& p) {
  constexpr int kTries = 64;
  const TBigNum half = (p + 1) >> 1;
  for (int i = 0; i < kTries; ++i) {
    const auto [v, q0] = BnLucas(p, BnMod(BnRandom(8), p), a, half);
    TBigNum root = BnModMul(v, half, p);
    if (BnModMul(root, root, p) == a) return root;
    if (q0 != 1 && q0 != p - 1) break;
  }
  return 0;
}

// The root, if `a` has one (IEEE 1363, A.2.5).
TBigNum candidateRoot(const TBigNum& a, const TBigNum& p) {
  if (p.Bit(1)) return BnModExp(a, (p + 1) >> 2, p);
  if (!p.Bit(2)) return lucasRoot(a, p);
  const TBigNum twice = BnModAdd(a, a, p);
  const TBigNum g = BnModExp(twice, (p - 5) >> 3, p);
  const TBigNum i = BnModMul(twice, BnModMul(g, g, p), p);
  return BnModMul(BnModMul(a, g, p), i - 1, p);
}

}  // namespace

TBigNum BnModExp(const TBigNum& base, const TBigNum& exponent, const TBigNum& m) {
  TBigNum power = BnMod(1, m);
  for (size_t i = BnBitLength(exponent); i-- > 0;) {
    power = BnModMul(power, power, m);
    if (exponent.Bit(i)) power = BnModMul(power, base, m);
  }
  return power;
}

// The extended algorithm of Euclid: each remainder is `a` times its factor.
TBigNum BnModInverse(const TBigNum& a, const TBigNum& m) {
  TBigNum remainder = m;
  TBigNum factor = 0;
  TBigNum nextRemainder = BnMod(a, m);
  TBigNum nextFactor = 1;
  while (!nextRemainder.IsZero()) {
    const Division step = BnDivMod(remainder, nextRemainder);
    remainder = std::exchange(nextRemainder, step.remainder);
    factor = std::exchange(nextFactor, factor - step.quotient * nextFactor);
  }
  return remainder == 1 ? BnMod(factor, m) : 0;
}

std::optional<TBigNum> BnModSqrt(const TBigNum& a, const TBigNum& p) {
  if (!p.Bit(0)) fail(Reason::kNoSquareRoot, Module::kBigNumbers);
  const TBigNum square = BnMod(a, p);
  TBigNum root = square.IsZero() ? square : candidateRoot(square, p);
  if (BnModMul(root, root, p) == square) return root;
  LibSetError(Reason::kNoSquareRoot, Module::kBigNumbers);
  return {};
}

}  // namespace Pki
