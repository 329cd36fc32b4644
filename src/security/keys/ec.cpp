/*
 * Reads and writes elliptic curve parameters and private keys, and signs with them. Curves come
 * either by name or spelled out over a prime field, and the public point is computed from the
 * private value instead of being read. EcdsaSign hands the multiplication on the curve to
 * SignInGroup, which builds the signature.
 */
#include "security/keys/ec.h"

#include "security/asn1/der_writer.h"
#include "security/keys/dsa.h"

namespace Pki {
namespace {

constexpr uint32_t kVersion = 1;
constexpr size_t kMaxFieldBits = 1024;  // twice that of the largest curve in use; it bounds the work

TBigNum X509DecodeEcFieldId(const DerElement& element) {
  DerReader fields = element.Enter();
  const OidId type = OidToId(fields.Next());
  if (type == OidId::kCharacteristicTwoField) fail(Reason::kUnsupportedParameter, Module::kParsing);
  if (type != OidId::kPrimeField) fail(Reason::kBadArgument, Module::kParsing);
  TBigNum p = DerReadBigInt(fields.Next());
  if (BnBitLength(p) > kMaxFieldBits) fail(Reason::kUnsupportedParameter, Module::kParsing);
  return p;
}

TBigNum numberInOctets(const DerElement& element) { return BnFromBytes(DerReadOctetString(element)); }

// Accepts a bare INTEGER as well as a SEQUENCE of version 1 and an OCTET STRING. Fields after
// these two are not looked at.
TBigNum privateValueOf(const DerElement& element) {
  if (element.tag == kInteger) return DerReadBigInt(element);
  DerReader fields = element.Enter();
  if (DerReadSmallInt(fields.Next()) != kVersion) fail(Reason::kBadVersion, Module::kEcKeys);
  return numberInOctets(fields.Next());
}

Octets EcEncodePointOctets(const TEcCurve& curve, const TEcPoint& point) {
  return DerWriteOctetString(EcEncodePoint(curve, point, PointForm::kUncompressed));
}

}  // namespace

// Leaves out the name and the cofactor, so a curve given by name equals the same curve spelled
// out.
bool TEcPublicKey::operator==(const TEcPublicKey& other) const {
  const TEcCurve& theirs = other.curve;
  return q == other.q && curve.p == theirs.p && curve.order == theirs.order && curve.a == theirs.a &&
         curve.b == theirs.b && curve.generator == theirs.generator;
}

TEcCurve X509DecodeEcParams(const DerElement& element) {
  if (element.tag == kObjectIdentifier) return EcNewNamedCurve(OidToId(element));
  DerReader fields = element.Enter();
  if (DerReadSmallInt(fields.Next()) != kVersion) fail(Reason::kBadVersion, Module::kParsing);
  TEcCurve curve;
  // The prime comes first because the coefficients are reduced by it, and EcDecodePoint is handed
  // the curve with p, a and b in place but no order yet.
  curve.p = X509DecodeEcFieldId(fields.Next());
  DerReader coefficients = fields.Next().Enter();
  curve.a = BnMod(numberInOctets(coefficients.Next()), curve.p);
  curve.b = BnMod(numberInOctets(coefficients.Next()), curve.p);
  curve.generator = EcDecodePoint(curve, DerReadOctetString(fields.Next()));
  curve.order = DerReadBigInt(fields.Next());
  // By Hasse's theorem a curve has at most p + 1 + 2√p points, which is below 2p for any p of
  // useful size. The limit also bounds the work that a stated order can cause.
  if (curve.order > curve.p * 2) fail(Reason::kBadArgument, Module::kParsing);
  if (const auto cofactor = fields.NextIf(kInteger)) curve.cofactor = DerReadBigInt(*cofactor);
  return curve;
}

TEcPrivateKey DecodeEcPrivateKey(const TEcCurve& curve, const DerElement& element) {
  // Reduced first, so that the multiplication never sees a number larger than the order.
  const TBigNum d = BnMod(privateValueOf(element), curve.order);
  return {{curve, EcToAffine(curve, EcMultiply(curve, curve.generator, d))}, d};
}

Octets EcdsaSign(const TEcPrivateKey& key, OctetView digest) {
  const TEcCurve& curve = key.publicKey.curve;
  // The division rounds down: a 256-bit field admits 32 bytes and a 521-bit one 65, enough for the
  // 64 of SHA-512.
  if (digest.size() > BnBitLength(curve.p) / 8) fail(Reason::kBadArgument, Module::kEcKeys);
  return SignInGroup(curve.order, key.d, digest, [&](const TBigNum& k) {
    const TEcPoint point = EcToAffine(curve, EcMultiply(curve, curve.generator, k));
    // The point at infinity has no x. The 0 makes r zero, and SignInGroup then tries another k.
    return point.IsInfinity() ? 0 : point.x;
  });
}

Octets EcEncodeParameters(const TEcCurve& curve) {
  if (curve.name != OidId::kUnknown) return IdToOid(curve.name);
  // The coefficients are written at the full width of the field, leading zeros included: over a
  // 256-bit prime even a coefficient of 3 takes 32 bytes.
  const size_t size = BnByteLength(curve.p);
  return DerWrapSequence(DerWriteSmallInt(kVersion),
                         DerWrapSequence(IdToOid(OidId::kPrimeField), DerWriteBigInt(curve.p)),
                         DerWrapSequence(DerWriteOctetString(BnToBytes(curve.a, size)),
                                         DerWriteOctetString(BnToBytes(curve.b, size))),
                         EcEncodePointOctets(curve, curve.generator), DerWriteBigInt(curve.order),
                         curve.cofactor.IsZero() ? Octets() : DerWriteBigInt(curve.cofactor));
}

Octets EcEncodePrivateKey(const TEcPrivateKey& key) {
  const auto& [curve, q] = key.publicKey;
  return DerWrapSequence(DerWriteSmallInt(kVersion), EcEncodeParameters(curve), EcEncodePointOctets(curve, q),
                         DerWriteBigInt(key.d));
}

}  // namespace Pki
