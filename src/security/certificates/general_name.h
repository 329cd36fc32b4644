// The general names of X.509 extensions: addresses, host names, directory names and more (RFC 5280, 4.2.1.6).
#pragma once

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

#include "security/certificates/name.h"

namespace Pki {

struct TOtherName {
  OidId typeId = OidId::kUnknown;
  std::string typeText;
  Octets valueDer;
};

struct TGeneralName {
  // By their tag numbers.
  enum Kind : uint8_t { kOther, kEmail, kDns, kX400, kDirectory, kEdiParty, kUri, kIpAddress, kRegisteredId };
  Kind kind = kOther;
  // Nothing for kX400 and kEdiParty, the bytes of kIpAddress, dotted text for kRegisteredId.
  std::variant<std::monostate, TOtherName, std::string, TNameAttributes, Octets> value;
};
using TGeneralNames = std::vector<TGeneralName>;

struct TGeneralSubtree {
  TGeneralName base;
  int32_t minimum = 0;
  int32_t maximum = -1;
};

struct TDistributionPointName {
  enum Kind { kAbsent, kFullName, kRelativeName };  // a relative name is not decoded
  Kind kind = kAbsent;
  TGeneralNames fullName;
};

TGeneralName X509DecodeGeneralName(const DerElement& element);
// These three take an element of any constructed tag.
TGeneralNames X509DecodeGeneralNames(const DerElement& element);
std::vector<TGeneralSubtree> X509DecodeGeneralSubtrees(const DerElement& element);
TDistributionPointName X509DecodeDistributionPointName(const DerElement& element);

// The INTEGER with the implicit tag [number], if that comes next.
int32_t NextTaggedInt(DerReader& fields, uint8_t number, int32_t otherwise);

}  // namespace Pki
