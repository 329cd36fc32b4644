/*
 * Takes the same bytes first as a certificate, whose names are then converted, compared and
 * encoded, and after that as a revocation list; a LibError is a normal refusal.
 */
#include "security/certificates/x509.h"

using namespace Pki;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  try {
    const TX509Certificate certificate = X509DecodeCertificate({data, size});
    NameText(certificate.subject);
    NameCompare(certificate.subject, certificate.issuer);
    X509EncodeName(certificate.issuer);
  } catch (const LibError&) {
  }
  try {
    X509DecodeCrl({data, size});
  } catch (const LibError&) {
  }
  return 0;
}
