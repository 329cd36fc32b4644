// TKey: a public or private key of any family, and what can be done with all of them. Keys are values.
#pragma once

#include <variant>

#include "security/asn1/oids.h"
#include "security/keys/dsa.h"
#include "security/keys/ec.h"
#include "security/keys/key_type.h"
#include "security/keys/rsa.h"
#include "security/keys/token.h"

namespace Pki {

using TKey = std::variant<TRsaPublicKey, TRsaPrivateKey, TDsaPublicKey, TDsaPrivateKey, TEcPublicKey,
                          TEcPrivateKey, TTokenKey>;

// From a SubjectPublicKeyInfo (X.509) and a PrivateKeyInfo (PKCS#8).
TKey X509DecodePublicKeyInfo(const DerElement& element);
TKey Pkcs8DecodePrivateKey(const DerElement& element);

KeyType KeyTypeOf(const TKey& key);
// In bytes: of the modulus, the prime or the field.
size_t KeySize(const TKey& key);
// The most that a signature by this private key takes.
size_t MaxSignatureSize(const TKey& key);
bool KeyPairMatches(const TKey& privateKey, const TKey& publicKey);

// Raw RSA; with a private key of the other families, the signature of the input.
Octets KeyRawOp(const TKey& key, OctetView input);
// The RSA signature of PKCS#1 version 1.5.
Octets SignDigest(const TKey& key, OctetView digest, OidId digestAlgorithm);

// SHA-1 or MD5, by the id of the digest or of a signature algorithm that uses it.
Octets DigestByAlgorithm(OidId algorithm, OctetView data);

// An AlgorithmIdentifier without parameters.
Octets EncodeAlgorithm(OidId algorithm);

}  // namespace Pki
