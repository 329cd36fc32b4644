/*
 * Turns the DER of a certificate or a revocation list into plain values. Both decoders walk the
 * same frame with two readers: one for the outer sequence of signed part, algorithm and signature,
 * one for the fields of the signed part. Each Next() moves its reader on, so the statements have
 * to keep the order of the fields. An optional field is taken only when its tag matches; otherwise
 * its member keeps its default.
 */
#include "security/certificates/x509.h"

#include "security/asn1/times.h"

namespace Pki {
namespace {

// The encoded numbers for v3 and, below, v2, the versions that may carry extensions.
constexpr uint32_t kLastCertificateVersion = 2;
constexpr uint32_t kLastCrlVersion = 1;

uint32_t versionOf(const DerElement& element, uint32_t last) {
  const uint32_t version = DerReadSmallInt(element);
  if (version > last) fail(Reason::kUnsupportedVersion, Module::kParsing);
  return version;
}

TSerialNumber serialOf(const DerElement& element) {
  return {DerReadSmallInt(element), copyOf(element.whole)};
}
OidId algorithmOf(const DerElement& element) { return OidToId(element.Enter().Next()); }
TX509Time timeOf(const DerElement& element) { return {element.tag, Asn1TimeToTm(element)}; }

// They end what is signed, and only the last version has them.
TX509Extensions closingExtensions(DerReader& fields, uint8_t tagNumber, bool allowed) {
  const auto wrapper = fields.NextIf(constructedTag(tagNumber));
  if (wrapper && !allowed) fail(Reason::kBadVersion, Module::kParsing);
  // Nothing may follow the extensions or, without them, the field before.
  if (!fields.AtEnd()) fail(Reason::kBadStructure, Module::kParsing);
  // An empty wrapper counts as no extensions.
  return wrapper && !wrapper->contents.empty() ? X509DecodeExtensions(wrapper->Inner()) : TX509Extensions();
}

TRevokedCert X509DecodeRevoked(const DerElement& element) {
  DerReader fields = element.Enter();
  // Braces evaluate from left to right, so the serial number is read before the date; the
  // arguments of a function call would leave that order open.
  TRevokedCert entry{serialOf(fields.Next()), timeOf(fields.Next())};
  const auto extensions = fields.NextIf(kSequence);
  if (extensions && !extensions->contents.empty()) entry.extensions = X509DecodeExtensions(*extensions);
  return entry;
}

}  // namespace

TX509Certificate X509DecodeCertificate(OctetView der) {
  const DerElement whole = DerRead(der);
  DerReader outer = whole.Enter();
  DerReader fields = outer.Next().Enter();
  TX509Certificate certificate;
  // An absent version leaves 0, which is v1 and rules out extensions below.
  if (const auto version = fields.NextIf(constructedTag(0)))
    certificate.version = versionOf(version->Inner(), kLastCertificateVersion);
  certificate.serial = serialOf(fields.Next());
  certificate.signatureAlgorithm = algorithmOf(fields.Next());
  const DerElement issuer = fields.Next();
  certificate.issuer = X509DecodeName(issuer);
  certificate.issuerDer = copyOf(issuer.whole);
  DerReader validity = fields.Next().Enter();
  certificate.notBefore = timeOf(validity.Next());
  certificate.notAfter = timeOf(validity.Next());
  certificate.subject = X509DecodeName(fields.Next());
  certificate.publicKey = X509DecodePublicKeyInfo(fields.Next());
  certificate.extensions = closingExtensions(fields, 3, certificate.version == kLastCertificateVersion);
  // The algorithm outside the signed part has to agree with the one inside.
  if (algorithmOf(outer.Next()) != certificate.signatureAlgorithm)
    fail(Reason::kAlgorithmsDiffer, Module::kParsing);
  certificate.signature = DerReadBitString(outer.Next());
  certificate.der = copyOf(whole.whole);
  return certificate;
}

TX509Crl X509DecodeCrl(OctetView der) {
  const DerElement whole = DerRead(der);
  DerReader outer = whole.Enter();
  DerReader fields = outer.Next().Enter();
  TX509Crl crl;
  // Here the version is a bare integer, not wrapped in a tag of its own as in a certificate.
  if (const auto version = fields.NextIf(kInteger)) crl.version = versionOf(*version, kLastCrlVersion);
  crl.signatureAlgorithm = algorithmOf(fields.Next());
  crl.issuer = X509DecodeName(fields.Next());
  crl.thisUpdate = timeOf(fields.Next());
  if (fields.NextIs(kUtcTime) || fields.NextIs(kGeneralizedTime)) crl.nextUpdate = timeOf(fields.Next());
  if (const auto revoked = fields.NextIf(kSequence)) crl.revoked = revoked->Enter().Each(X509DecodeRevoked);
  crl.extensions = closingExtensions(fields, 0, crl.version == kLastCrlVersion);
  // It still has to be read, as the signature comes after it.
  algorithmOf(outer.Next());  // any will do
  crl.signature = DerReadBitString(outer.Next());
  crl.der = copyOf(whole.whole);
  return crl;
}

}  // namespace Pki
