// RSA keys and the raw operations with them (RFC 8017).
#pragma once

#include "security/asn1/der_reader.h"
#include "security/math/big_number.h"

namespace Pki {

struct TRsaPublicKey {
  TBigNum n;
  TBigNum e;
  bool operator==(const TRsaPublicKey&) const = default;
};

struct TRsaPrivateKey {
  TRsaPublicKey publicKey;
  TBigNum d;
  TBigNum p;
  TBigNum q;
  TBigNum exponentP;
  TBigNum exponentQ;
  TBigNum coefficient;
};

TRsaPublicKey DecodeRsaPublicKey(const DerElement& element);
// Keys with more than two primes are refused.
TRsaPrivateKey DecodeRsaPrivateKey(const DerElement& element);

// The result has the length of the modulus, the input at most that.
Octets RsaPublicOp(const TRsaPublicKey& key, OctetView input);
Octets RsaPrivateOp(const TRsaPrivateKey& key, OctetView input);

}  // namespace Pki
