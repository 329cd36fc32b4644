// Object identifiers as small numbers, so that decoders can switch on them. The thousands of an id are the
// length of the identifier's encoding. Only the ids that the code asks for have a name here.
#pragma once

#include <cstdint>
#include <string>

#include "security/lib_error.h"

namespace Pki {

struct DerElement;

enum class OidId : int32_t {
  kUnknown = 0,

  // Attributes of names.
  kCountry = 3000,
  kState = 3001,
  kLocality = 3002,
  kOrganization = 3003,
  kOrganizationalUnit = 3004,
  kCommonName = 3005,
  kEmailAddress = 9021,
  kUserId = 10200,

  // Digests, keys and signatures.
  kSha1 = 5000,
  kOiwMd2WithRsa = 5001,
  kOiwMd5WithRsa = 5002,
  kOiwSha1WithRsa = 5003,
  kDsa = 7000,
  kDsaWithSha1 = 7001,
  kEcdsaWithSha1 = 7010,
  kPrimeField = 7050,
  kCharacteristicTwoField = 7051,
  kEcPublicKey = 7055,
  kMd2 = 8000,
  kMd5 = 8001,
  kRc2Cbc = 8022,
  kPrime192v1 = 8090,
  kPrime239v1 = 8093,
  kPrime256v1 = 8096,
  kRsaEncryption = 9000,
  kMd2WithRsa = 9002,
  kMd5WithRsa = 9003,
  kSha1WithRsa = 9004,

  // PKCS#7.
  kData = 9011,
  kSignedData = 9012,
  kEncryptedData = 9016,
  kContentType = 9023,
  kMessageDigest = 9024,
  kSigningTime = 9025,
  kSmimeCapabilities = 9035,

  // PKCS#12 and the encryption schemes of PKCS#5.
  kFriendlyName = 9040,
  kLocalKeyId = 9041,
  kPbeMd2Des = 9061,
  kPbeMd2Rc2 = 9062,
  kPbeMd5Des = 9063,
  kPbeMd5Rc2 = 9064,
  kPbeSha1Des = 9065,
  kPbeSha1Rc2 = 9066,
  kX509Certificate = 10000,
  kX509Crl = 10002,
  kPbeShaDes3 = 10013,
  kPbeShaDes2 = 10014,
  kPbeShaRc2With128Bits = 10015,
  kPbeShaRc2With40Bits = 10016,
  kKeyBag = 11001,
  kShroudedKeyBag = 11002,
  kCertBag = 11003,
  kCrlBag = 11004,

  // Extensions.
  kSubjectKeyId = 3014,
  kKeyUsage = 3015,
  kPrivateKeyUsagePeriod = 3016,
  kSubjectAltName = 3017,
  kIssuerAltName = 3018,
  kBasicConstraints = 3019,
  kCrlNumber = 3020,
  kReasonCode = 3021,
  kIssuingDistributionPoint = 3028,
  kNameConstraints = 3030,
  kCrlDistributionPoints = 3031,
  kCertificatePolicies = 3032,
  kPolicyMappings = 3033,
  kAuthorityKeyId = 3035,
  kPolicyConstraints = 3036,
  kExtKeyUsage = 3037,
  kAuthorityInfoAccess = 8111,
  kCpsPointer = 8121,
  kUserNotice = 8122,
  kUnstructuredName = 9022,
  kChallengePassword = 9027,
  kExtensionRequest = 9034,
  kNsCertType = 9051,
  kNsCaRevocationUrl = 9054,
  kNsComment = 9058,
  kOcspNoCheck = 9105,

  // Extensions of the Japanese arc 1.2.392.100300, named by their form.
  kJpPolicies = 9071,
  kJpText = 9072,
  kJpTaggedTexts = 9073,
  kJpHashedValue = 9081,
  kJpOctetValue = 9082,
  kJpAlgorithmTriples = 9083,
  kJpNumberedTriples = 9084,
  kJpSerialIssuerValue = 9085,
  kJpNumberedName = 9086,
};

// kUnknown for an identifier that is not in the table.
OidId OidToId(const DerElement& oid);
// The whole element.
Octets IdToOid(OidId id);
// As "2.5.4.3".
std::string OidToText(const DerElement& oid);

}  // namespace Pki
