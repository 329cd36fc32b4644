// The extensions of certificates, revocation lists and their entries (RFC 5280, and those of Netscape and of
// the Japanese arc). Each keeps its bytes; one that we know is decoded into a record as well.
#pragma once

#include <array>
#include <cstdint>
#include <ctime>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "security/certificates/general_name.h"
#include "security/certificates/policies.h"

namespace Pki {

struct TPrivateKeyUsagePeriod {
  std::optional<std::tm> notBefore;
  std::optional<std::tm> notAfter;
};

struct TBasicConstraints {
  bool isCA = false;
  int32_t pathLength = -1;
};

struct TIssuingDistributionPoint {
  TDistributionPointName point;
  bool onlyUserCerts = false;
  bool onlyCACerts = false;
  Octets onlySomeReasons;
  bool indirectCrl = false;
};

struct TNameConstraints {
  std::vector<TGeneralSubtree> permitted;
  std::vector<TGeneralSubtree> excluded;
};

struct TDistributionPoint {
  TDistributionPointName point;
  Octets reasons;
  TGeneralNames crlIssuer;
};

struct TPolicyMapping {
  std::string issuerDomainPolicy;
  std::string subjectDomainPolicy;
};

struct TAuthorityKeyId {
  Octets keyId;
  TGeneralNames certIssuer;
  uint32_t certSerial = 0;  // the last four bytes
  Octets certSerialDer;
};

struct TPolicyConstraints {
  int32_t requireExplicitPolicy = -1;
  int32_t inhibitPolicyMapping = -1;
};

struct TAccessDescription {
  OidId methodId = OidId::kUnknown;
  std::string methodText;
  TGeneralName location;
};

using TTaggedTexts = std::array<std::optional<std::string>, 7>;

struct THashedValue {
  OidId algorithmId = OidId::kUnknown;
  Octets value;
};

using TAlgorithmTriple = std::array<OidId, 3>;

struct TNumberedTriples {
  uint32_t number = 0;
  std::vector<TAlgorithmTriple> triples;
};

struct TSerialIssuerValue {
  Octets serialDer;  // as an INTEGER
  TNameAttributes issuer;
  uint32_t flags = 0;
  uint32_t number = 0;
  OidId algorithmId = OidId::kUnknown;
  Octets value;
};

struct TNumberedName {
  uint32_t number = 0;
  TNameAttributes name;
  Octets rest;
};

struct TX509Extension;
using TX509Extensions = std::vector<TX509Extension>;

// The table in extensions.cpp tells which extension has which of these.
using TExtensionValue =
    std::variant<std::monostate, uint32_t, Octets, std::string, std::vector<std::string>, TGeneralNames,
                 TPrivateKeyUsagePeriod, TBasicConstraints, TIssuingDistributionPoint, TNameConstraints,
                 std::vector<TDistributionPoint>, std::vector<TPolicyInfo>, std::vector<TPolicyMapping>,
                 TAuthorityKeyId, TPolicyConstraints, std::vector<TAccessDescription>, TX509Extensions,
                 TTaggedTexts, THashedValue, std::vector<TAlgorithmTriple>, TNumberedTriples,
                 TSerialIssuerValue, TNumberedName>;

struct TX509Extension {
  OidId id = OidId::kUnknown;
  bool critical = false;
  Octets oidDer;
  Octets valueDer;
  TExtensionValue value;
  Reason damage = Reason::kNone;  // why the value could not be decoded
};

// An extension whose value is damaged does not make the list fail.
TX509Extensions X509DecodeExtensions(const DerElement& element);

}  // namespace Pki
