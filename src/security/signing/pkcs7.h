// SignedData objects (PKCS#7, RFC 2315) in DER: the content, the chain and the revocation lists of a store,
// and the signature of its user over the content's digest and the time.
#pragma once

#include <ctime>

#include "security/pkcs12/store.h"

namespace Pki {

// The store's chain is built, and the digest algorithm is one of SHA-1.
Octets Pkcs7Sign(const TPkcs12Store& store, OctetView content, OidId digestAlgorithm, std::time_t time);

// The most that Pkcs7Sign gives: signatures of DSA and ECDSA differ in length.
size_t Pkcs7EstimateSize(const TPkcs12Store& store, size_t contentSize, OidId digestAlgorithm,
                         std::time_t time);

}  // namespace Pki
