#include "security/keys/rsa.h"

namespace Pki {
namespace {

Octets raise(OctetView input, const TBigNum& exponent, const TBigNum& modulus) {
  const size_t size = BnByteLength(modulus);
  if (input.size() > size) fail(Reason::kBadArgument, Module::kRsa);
  return BnToBytes(BnModExp(BnFromBytes(input), exponent, modulus), size);
}

}  // namespace

TRsaPublicKey DecodeRsaPublicKey(const DerElement& element) {
  DerReader fields = element.Enter();
  return {DerReadBigInt(fields.Next()), DerReadBigInt(fields.Next())};
}

TRsaPrivateKey DecodeRsaPrivateKey(const DerElement& element) {
  constexpr size_t kShortestModulus = 64;
  DerReader fields = element.Enter();
  if (DerReadSmallInt(fields.Next()) != 0) fail(Reason::kUnsupportedVersion, Module::kParsing);
  TRsaPrivateKey key;
  for (TBigNum* number : {&key.publicKey.n, &key.publicKey.e, &key.d, &key.p, &key.q, &key.exponentP,
                          &key.exponentQ, &key.coefficient})
    *number = DerReadBigInt(fields.Next());
  if (BnBitLength(key.publicKey.n) / 8 + 1 < kShortestModulus) fail(Reason::kBadStructure, Module::kParsing);
  return key;
}

Octets RsaPublicOp(const TRsaPublicKey& key, OctetView input) { return raise(input, key.e, key.n); }

Octets RsaPrivateOp(const TRsaPrivateKey& key, OctetView input) {
  return raise(input, key.d, key.publicKey.n);
}

}  // namespace Pki
