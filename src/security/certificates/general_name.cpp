/*
 * Decodes general names and what is built from them: lists, subtrees and the names of distribution
 * points. The number in an element's tag selects both the kind and the type of the value, and
 * lists and subtrees apply the same step to each entry. Malformed input fails, and the caller has
 * to deal with it.
 */
#include "security/certificates/general_name.h"

namespace Pki {
namespace {

TOtherName X509DecodeOtherName(const DerElement& element) {
  DerReader fields = element.Enter(constructedTag(0));
  const DerElement type = fields.Next();
  // The value has an explicit tag around it, which Inner() removes before the whole element is
  // copied.
  return {OidToId(type), OidToText(type), copyOf(fields.Next().Inner().whole)};
}

}  // namespace

TGeneralName X509DecodeGeneralName(const DerElement& element) {
  // The class bits are dropped: 0x82 gives 2, which is kDns. A number above 8 matches no case and
  // reaches the failure at the end.
  const auto kind = static_cast<TGeneralName::Kind>(element.tag & kTagNumberBits);
  switch (kind) {
    case TGeneralName::kOther:
      return {kind, X509DecodeOtherName(element)};
    case TGeneralName::kEmail:
    case TGeneralName::kDns:
    case TGeneralName::kUri:
      return {kind, DerReadString(element, primitiveTag(kind))};
    case TGeneralName::kX400:
    case TGeneralName::kEdiParty:
      return {kind, {}};
    case TGeneralName::kDirectory:
      return {kind, X509DecodeName(element.Inner())};
    case TGeneralName::kIpAddress:
      return {kind, copyOf(element.contents)};
    case TGeneralName::kRegisteredId:
      return {kind, OidToText(element.As(kObjectIdentifier))};
  }
  fail(Reason::kBadStructure, Module::kParsing);
}

TGeneralNames X509DecodeGeneralNames(const DerElement& element) {
  // Passing the element's own tag back accepts both a SEQUENCE and a context tag. With the
  // constructed bit or-ed in, a primitive element does not match: 0x81 would have to be 0xA1.
  return element.Enter(element.tag | kConstructed).Each(X509DecodeGeneralName);
}

std::vector<TGeneralSubtree> X509DecodeGeneralSubtrees(const DerElement& element) {
  return element.Enter(element.tag | kConstructed).Each([](const DerElement& subtree) {
    DerReader fields = subtree.Enter();
    return TGeneralSubtree{X509DecodeGeneralName(fields.Next()), NextTaggedInt(fields, 0, 0),
                           NextTaggedInt(fields, 1, -1)};
  });
}

TDistributionPointName X509DecodeDistributionPointName(const DerElement& element) {
  const DerElement name = element.Inner();
  if (name.tag == constructedTag(0)) return {TDistributionPointName::kFullName, X509DecodeGeneralNames(name)};
  if (name.tag == constructedTag(1)) return {TDistributionPointName::kRelativeName, {}};
  fail(Reason::kBadArgument, Module::kParsing);
}

int32_t NextTaggedInt(DerReader& fields, uint8_t number, int32_t otherwise) {
  const auto element = fields.NextIf(primitiveTag(number));
  return element ? static_cast<int32_t>(DerReadSmallInt(element->As(kInteger))) : otherwise;
}

}  // namespace Pki
