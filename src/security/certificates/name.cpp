/*
 * Decodes X.501 names into a flat list of attributes, and encodes, prints, searches and compares
 * such lists. Decoding turns the strings into UTF-8 and keeps their tags, on which encoding and
 * comparison depend. The grouping into sets is not kept: encoding gives each attribute a set of
 * its own.
 */
#include "security/certificates/name.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "foundation/text/encoding.h"
#include "foundation/text/utf8.h"
#include "security/asn1/der_writer.h"

namespace Pki {
namespace {

using DEDIRO::UnicodeToUTF8;
using DEDIRO::UTF8ToUnicode;

constexpr std::pair<OidId, std::string_view> kLabels[] = {
    {OidId::kCountry, "C="},
    {OidId::kState, "ST="},
    {OidId::kLocality, "L="},
    {OidId::kOrganization, "O="},
    {OidId::kOrganizationalUnit, "OU="},
    {OidId::kCommonName, "CN="},
    {OidId::kUserId, "UID="},
    {OidId::kEmailAddress, "/Email="},
};

std::string_view labelOf(OidId id) {
  for (auto [known, label] : kLabels) {
    if (known == id) return label;
  }
  // The backslash keeps the characters from forming the trigraph for '#'.
  return "?\?=";
}

Octets encodeValue(const TNameAttribute& attribute) {
  switch (attribute.tag) {
    case kT61String:
      // Text that does not convert from UTF-8 is written as an empty string.
      return DerWriteT61String(DEDIRO::UnicodeToAnsiLow(UTF8ToUnicode(attribute.text).value_or(u"")));
    case kIA5String:
      return DerWriteIA5String(attribute.text);
    case kUTF8String:
      return DerWriteUTF8String(attribute.text);
    default:
      return DerWritePrintableString(attribute.text);
  }
}

bool isUnicode(const TNameAttribute& attribute) {
  return attribute.tag == kUTF8String || attribute.tag == kBMPString;
}

// Changes only A to Z, whatever the locale. The bytes of longer UTF-8 sequences are 0x80 or above
// and stay as they are.
std::string lowerCase(std::string text) {
  for (char& c : text) {
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  }
  return text;
}

}  // namespace

std::string X509DecodeDirectoryString(const DerElement& element) {
  switch (element.tag) {
    case kBMPString:
      return UnicodeToUTF8(DerReadBMPString(element));
    case kUTF8String:
    case kPrintableString:
    case kT61String:
    case kIA5String:
    case kVisibleString: {
      std::string text = DerReadString(element, element.tag);
      // The conversion serves as a check only. Bytes that form valid UTF-8 are returned unchanged,
      // even under a tag that promises another character set.
      if (UTF8ToUnicode(text)) return text;
      // Has to come before the fallback, which takes each byte as one character: 0xE9 becomes
      // U+00E9, in UTF-8 the bytes C3 A9.
      if (element.tag == kUTF8String) fail(Reason::kBadUTF8, Module::kParsing);
      // Where these types have more than ASCII, it is Latin-1.
      return UnicodeToUTF8(std::u16string(element.contents.begin(), element.contents.end()));
    }
    default:
      // Sets the error but returns a marker text, so X509DecodeName goes on with the next
      // attribute.
      LibSetError(Reason::kUnsupportedAlgorithm, Module::kParsing);
      return "!not string!";
  }
}

TNameAttributes X509DecodeName(const DerElement& element) {
  TNameAttributes name;
  // An element that is not a SET ends the name without an error. The inner loop is there because
  // one set may hold several attributes.
  for (DerReader sets = element.Enter(); sets.NextIs(kSet);) {
    for (DerReader attributes = sets.Next().Enter(kSet); !attributes.AtEnd();) {
      DerReader fields = attributes.Next().Enter();
      const OidId id = OidToId(fields.Next());
      const DerElement value = fields.Next();
      name.push_back({value.tag, id, X509DecodeDirectoryString(value)});
    }
  }
  return name;
}

Octets X509EncodeName(const TNameAttributes& name) {
  Octets sets;
  for (const TNameAttribute& attribute : name)
    sets = joined(sets, DerWrapSet(DerWrapSequence(IdToOid(attribute.id), encodeValue(attribute))));
  return DerWrapSequence(sets);
}

std::string NameText(const TNameAttributes& name) {
  std::string text;
  for (const TNameAttribute& attribute : name) {
    text += labelOf(attribute.id);
    text += attribute.text;
    // The separator follows the attribute, so a name that ends with a common name ends with ", ".
    if (attribute.id != OidId::kEmailAddress) text += ", ";
  }
  return text;
}

// The result points into the list, so it holds only as long as the list is neither changed nor
// destroyed.
const TNameAttribute* NameFindAttribute(const TNameAttributes& name, OidId id) {
  const auto found = std::ranges::find(name, id, &TNameAttribute::id);
  return found == name.end() ? nullptr : &*found;
}

int NameCompare(const TNameAttributes& a, const TNameAttributes& b) {
  // The count decides before any text does: two attributes sort below three.
  if (a.size() != b.size()) return a.size() < b.size() ? -1 : 1;
  for (size_t i = 0; i < a.size(); ++i) {
    // One Unicode string in the pair is enough for an exact comparison. Two PrintableStrings
    // "ACME" and "Acme" are equal.
    const bool exact = isUnicode(a[i]) || isUnicode(b[i]);
    const int order =
        exact ? a[i].text.compare(b[i].text) : lowerCase(a[i].text).compare(lowerCase(b[i].text));
    if (order != 0) return order;
  }
  return 0;
}

}  // namespace Pki
