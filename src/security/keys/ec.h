// Keys on elliptic curves, and ECDSA signatures (ANSI X9.62).
#pragma once

#include "security/asn1/der_reader.h"
#include "security/math/curve.h"

namespace Pki {

struct TEcPublicKey {
  TEcCurve curve;
  TEcPoint q;  // affine

  // A curve is the same with its name and with its parameters.
  bool operator==(const TEcPublicKey& other) const;
};

struct TEcPrivateKey {
  TEcPublicKey publicKey;
  TBigNum d;
};

// A named curve, or the parameters of one over a prime field.
TEcCurve X509DecodeEcParams(const DerElement& element);
// An ECPrivateKey (RFC 5915) or a lone INTEGER. Computes the public point.
TEcPrivateKey DecodeEcPrivateKey(const TEcCurve& curve, const DerElement& element);

// SEQUENCE {r, s}.
Octets EcdsaSign(const TEcPrivateKey& key, OctetView digest);

Octets EcEncodeParameters(const TEcCurve& curve);
// SEQUENCE {version, parameters, public point, private value}.
Octets EcEncodePrivateKey(const TEcPrivateKey& key);

}  // namespace Pki
