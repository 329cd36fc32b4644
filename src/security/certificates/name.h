// The names of certificates (X.501): lists of attributes such as country, organisation and common name. All
// texts are UTF-8.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "security/asn1/der_reader.h"
#include "security/asn1/oids.h"

namespace Pki {

struct TNameAttribute {
  uint8_t tag = 0;  // the type of string that it was
  OidId id = OidId::kUnknown;
  std::string text;
};
using TNameAttributes = std::vector<TNameAttribute>;

// "!not string!" for an element of another type.
std::string X509DecodeDirectoryString(const DerElement& element);
TNameAttributes X509DecodeName(const DerElement& element);
// From the texts, so not always the bytes that were decoded.
Octets X509EncodeName(const TNameAttributes& name);

// As "C=JP, CN=Signer, /Email=s@example.com". Nothing in the values is escaped.
std::string NameText(const TNameAttributes& name);
// The first with this id, or null.
const TNameAttribute* NameFindAttribute(const TNameAttributes& name, OidId id);
// Below, at or above 0. Case counts only in Unicode strings.
int NameCompare(const TNameAttributes& a, const TNameAttributes& b);

}  // namespace Pki
