// DSA keys and signatures (FIPS 186).
#pragma once

#include <functional>

#include "security/asn1/der_reader.h"
#include "security/math/big_number.h"

namespace Pki {

struct TDsaParams {
  TBigNum p;
  TBigNum q;
  TBigNum g;
  bool operator==(const TDsaParams&) const = default;
};

struct TDsaPublicKey {
  TDsaParams params;
  TBigNum y;
  bool operator==(const TDsaPublicKey&) const = default;
};

struct TDsaPrivateKey {
  TDsaPublicKey publicKey;
  TBigNum x;
};

TDsaParams X509DecodeDsaParams(const DerElement& element);
// Computes the public value.
TDsaPrivateKey DsaNewPrivateKey(const TDsaParams& params, const TBigNum& x);

// SEQUENCE {r, s}.
Octets DsaSign(const TDsaPrivateKey& key, OctetView digest);

// What DSA and ECDSA share: the signature in a group of this order. `power` gives the number that stands for
// the k-th power of the generator.
Octets SignInGroup(const TBigNum& order, const TBigNum& secret, OctetView digest,
                   const std::function<TBigNum(const TBigNum& k)>& power);

Octets DsaEncodeParams(const TDsaParams& params);
Octets DsaEncodePrivateKey(const TDsaPrivateKey& key);

}  // namespace Pki
