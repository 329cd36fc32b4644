/*
 * Signs content by way of attributes: the content's digest and the time go into them, and the key
 * signs the digest of the attributes. Pkcs7Sign builds attributes and signature and hands both to
 * Pkcs7EncodeSignedData, which joins them with the content, the certificates and the revocation
 * lists. Pkcs7EstimateSize runs the same encoder on zeros, so a change of the format reaches both.
 * A store without a user certificate or its key fails before anything is encoded.
 */
#include "security/signing/pkcs7.h"

#include <vector>

#include "security/asn1/der_writer.h"
#include "security/asn1/times.h"
#include "security/sha.h"

namespace Pki {
namespace {

constexpr uint32_t kVersion = 1;

const TKey& signingKey(const TPkcs12Store& store) {
  if (!Pkcs12GetCertificate(store)) fail(Reason::kNoCertificate, Module::kPkcs7);
  if (!Pkcs12GetPrivateKey(store)) fail(Reason::kNoKey, Module::kPkcs7);
  return *Pkcs12GetPrivateKey(store);
}

// An RSA key on a token gets the same identifier as one in memory. Key types that are not listed
// fail.
OidId signatureAlgorithmOf(const TKey& key) {
  switch (KeyTypeOf(key)) {
    case KeyType::kRsaPrivate:
    case KeyType::kTokenRsaPrivate:
      return OidId::kRsaEncryption;
    case KeyType::kDsaPrivate:
      return OidId::kDsa;
    case KeyType::kEcPrivate:
      return OidId::kEcPublicKey;
    default:
      fail(Reason::kUnsupportedAlgorithm, Module::kPkcs7);
  }
}

// They are in the order that DER asks of a set.
Octets authenticatedAttributes(OctetView content, OidId digestAlgorithm, std::time_t time) {
  constexpr uint32_t kRc2KeyBits = 40;
  const auto attribute = [](OidId type, const Octets& value) {
    return DerWrapSequence(IdToOid(type), DerWrapSet(value));
  };
  const Octets digest = DigestByAlgorithm(digestAlgorithm, content);
  // A SHA-1 digest has 20 bytes, so an algorithm that gives 32, such as SHA-256, ends here.
  if (digest.size() != sizeof(DEDIRO::Sha1Digest)) fail(Reason::kUnsupportedAlgorithm, Module::kPkcs7);
  std::tm utc{};
  if (!gmtime_r(&time, &utc)) fail(Reason::kBadArgument, Module::kTimes);
  // A new attribute must fit into the order. DER sorts a set by the encoded bytes, and here the
  // length decides: with a UTCTime and a digest of 20 bytes, the bodies take 24, 28, 30 and 35
  // bytes.
  return joined(
      attribute(OidId::kContentType, IdToOid(OidId::kData)),
      attribute(OidId::kSigningTime, Asn1TimeEncode(utc)),
      attribute(OidId::kSmimeCapabilities,
                DerWrapSequence(DerWrapSequence(IdToOid(OidId::kRc2Cbc), DerWriteSmallInt(kRc2KeyBits)))),
      attribute(OidId::kMessageDigest, DerWriteOctetString(digest)));
}

// Nothing when there are none.
template <typename Object>
Octets taggedList(uint8_t number, const std::vector<TPkcs12Bag<Object>>& bags) {
  Octets list;
  for (const auto& bag : bags) list.insert(list.end(), bag.object.der.begin(), bag.object.der.end());
  return bags.empty() ? list : DerWrapContext(number, list);
}

Octets contentInfo(OidId type, const Octets& content) {
  return DerWrapSequence(IdToOid(type), DerWrapContext(0, content));
}

Octets Pkcs7EncodeSignedData(const TPkcs12Store& store, OctetView content, OidId digestAlgorithm,
                             OctetView attributes, OctetView signature) {
  const OidId signatureAlgorithm = signatureAlgorithmOf(signingKey(store));
  const TX509Certificate& user = *Pkcs12GetCertificate(store);
  // Issuer and serial number tell a reader which of the certificates belongs to the signer. The
  // attributes arrive without a tag of their own, so context tag 0 takes the place of the set's.
  const Octets signerInfo =
      DerWrapSequence(DerWriteSmallInt(kVersion), DerWrapSequence(user.issuerDer, user.serial.der),
                      EncodeAlgorithm(digestAlgorithm), DerWrapContext(0, attributes),
                      EncodeAlgorithm(signatureAlgorithm), DerWriteOctetString(signature));
  return contentInfo(
      OidId::kSignedData,
      DerWrapSequence(DerWriteSmallInt(kVersion), DerWrapSet(EncodeAlgorithm(digestAlgorithm)),
                      contentInfo(OidId::kData, DerWriteOctetString(content)),
                      taggedList(0, store.certificates), taggedList(1, store.crls), DerWrapSet(signerInfo)));
}

}  // namespace

Octets Pkcs7Sign(const TPkcs12Store& store, OctetView content, OidId digestAlgorithm, std::time_t time) {
  const TKey& key = signingKey(store);
  const Octets attributes = authenticatedAttributes(content, digestAlgorithm, time);
  // What is signed has the tag of a set, though the object holds it under another.
  const Octets digest = DigestByAlgorithm(digestAlgorithm, DerWrapSet(attributes));
  const bool rsa = signatureAlgorithmOf(key) == OidId::kRsaEncryption;
  // The RSA call is also told the digest algorithm; DSA and EC keys get the bare digest.
  const Octets signature = rsa ? SignDigest(key, digest, digestAlgorithm) : KeyRawOp(key, digest);
  return Pkcs7EncodeSignedData(store, content, digestAlgorithm, attributes, signature);
}

size_t Pkcs7EstimateSize(const TPkcs12Store& store, size_t contentSize, OidId digestAlgorithm,
                         std::time_t time) {
  // The values do not matter, but the lengths must go through the encoder, because DER's length
  // fields grow as well: a body of 127 bytes needs one byte for its length, one of 128 needs two.
  const Octets content(contentSize);
  const Octets signature(MaxSignatureSize(signingKey(store)));
  return Pkcs7EncodeSignedData(store, content, digestAlgorithm,
                               authenticatedAttributes(content, digestAlgorithm, time), signature)
      .size();
}

}  // namespace Pki
