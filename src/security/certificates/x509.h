// Certificates and revocation lists (X.509) as plain values. Decoding checks their form only: neither a
// signature nor a date is verified.
#pragma once

#include <cstdint>
#include <ctime>
#include <vector>

#include "security/certificates/extensions.h"
#include "security/certificates/name.h"
#include "security/keys/key.h"

namespace Pki {

struct TX509Time {
  uint8_t kind = 0;  // its tag; 0 when it is absent
  std::tm time{};
};

struct TSerialNumber {
  uint32_t number = 0;  // the last four bytes
  Octets der;
};

struct TX509Certificate {
  uint32_t version = 0;  // one less than its name says
  TSerialNumber serial;
  OidId signatureAlgorithm = OidId::kUnknown;
  TNameAttributes issuer;
  Octets issuerDer;
  TX509Time notBefore;
  TX509Time notAfter;
  TNameAttributes subject;
  TKey publicKey;
  TX509Extensions extensions;
  Octets signature;
  Octets der;
};

struct TRevokedCert {
  TSerialNumber serial;
  TX509Time revocationDate;
  TX509Extensions extensions;
};

struct TX509Crl {
  uint32_t version = 0;  // one less than its name says
  OidId signatureAlgorithm = OidId::kUnknown;
  TNameAttributes issuer;
  TX509Time thisUpdate;
  TX509Time nextUpdate;
  std::vector<TRevokedCert> revoked;
  TX509Extensions extensions;
  Octets signature;
  Octets der;
};

TX509Certificate X509DecodeCertificate(OctetView der);
TX509Crl X509DecodeCrl(OctetView der);

}  // namespace Pki
