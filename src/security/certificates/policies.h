// The policies under which a certificate was issued (RFC 5280, 4.2.1.4).
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "security/asn1/der_reader.h"
#include "security/asn1/oids.h"

namespace Pki {

struct TUserNotice {
  std::string organization;
  std::vector<uint32_t> noticeNumbers;  // the first 4
  std::optional<std::string> explicitText;
};

struct TPolicyQualifier {
  OidId id = OidId::kUnknown;
  std::string idText;
  // The address of a practice statement, a notice, or the element of any other qualifier.
  std::variant<std::monostate, std::string, TUserNotice, Octets> value;
};

struct TPolicyInfo {
  std::string policyText;                    // dotted
  std::vector<TPolicyQualifier> qualifiers;  // none when one of them is damaged
};

// Entries that do not begin with an object identifier are passed over.
std::vector<TPolicyInfo> X509DecodePolicies(const DerElement& element);

}  // namespace Pki
