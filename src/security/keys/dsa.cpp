/*
 * Makes and encodes DSA keys and signs digests with them. DsaSign supplies the power function of
 * its group to SignInGroup, which does the arithmetic modulo the order and is shared with the
 * elliptic curves.
 */
#include "security/keys/dsa.h"

#include "security/asn1/der_writer.h"

namespace Pki {
namespace {

// Left without a SEQUENCE around them, so that the private key can hold the three numbers directly
// among its own fields.
Octets integersOf(const TDsaParams& params) {
  return joined(DerWriteBigInt(params.p), DerWriteBigInt(params.q), DerWriteBigInt(params.g));
}

}  // namespace

TDsaParams X509DecodeDsaParams(const DerElement& element) {
  DerReader fields = element.Enter();
  // The braces guarantee evaluation from left to right, so p, q and g are read in this order;
  // function arguments would not.
  return {DerReadBigInt(fields.Next()), DerReadBigInt(fields.Next()), DerReadBigInt(fields.Next())};
}

TDsaPrivateKey DsaNewPrivateKey(const TDsaParams& params, const TBigNum& x) {
  return {{params, BnModExp(params.g, x, params.p)}, x};
}

Octets SignInGroup(const TBigNum& order, const TBigNum& secret, OctetView digest,
                   const std::function<TBigNum(const TBigNum& k)>& power) {
  constexpr int kTries = 8;  // sound parameters need one
  const TBigNum hash = BnMod(BnFromBytes(digest), order);
  for (int i = 0; i < kTries; ++i) {
    const TBigNum k = BnRandomBelow(order);
    const TBigNum r = BnMod(power(k), order);
    // s = (hash + secret * r) / k modulo the order. With order 11, secret 3, hash 5, k = 2 and r =
    // 4: 5 + 12 is 6, the inverse of 2 is 6, and s = 36 mod 11 = 3.
    const TBigNum s =
        BnModMul(BnModInverse(k, order), BnModAdd(hash, BnModMul(secret, r, order), order), order);
    if (!r.IsZero() && !s.IsZero()) return DerWrapSequence(DerWriteBigInt(r), DerWriteBigInt(s));
  }
  fail(Reason::kBadArgument, Module::kKeyOperations);
}

Octets DsaSign(const TDsaPrivateKey& key, OctetView digest) {
  const TDsaParams& params = key.publicKey.params;
  if (digest.size() > BnByteLength(params.p)) fail(Reason::kBadArgument, Module::kDsa);
  return SignInGroup(params.q, key.x, digest,
                     [&](const TBigNum& k) { return BnModExp(params.g, k, params.p); });
}

Octets DsaEncodeParams(const TDsaParams& params) { return DerWrapSequence(integersOf(params)); }

Octets DsaEncodePrivateKey(const TDsaPrivateKey& key) {
  return DerWrapSequence(DerWriteSmallInt(0), integersOf(key.publicKey.params),
                         DerWriteBigInt(key.publicKey.y), DerWriteBigInt(key.x));
}

}  // namespace Pki
