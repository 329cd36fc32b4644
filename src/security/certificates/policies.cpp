/*
 * Decodes certificate policies, a list of entries that may each hold a list of qualifiers. One
 * template walks both levels and hands the identifier and the reader for the remaining fields to a
 * callback, which is decodePolicy for the outer list and decodeQualifier for the inner one.
 */
#include "security/certificates/policies.h"

#include "security/certificates/name.h"

namespace Pki {
namespace {

TUserNotice X509DecodeUserNotice(const DerElement& element) {
  constexpr size_t kMaxNumbers = 4;
  DerReader fields = element.Enter();
  TUserNotice notice;
  if (const auto reference = fields.NextIf(kSequence)) {
    DerReader parts = reference->Enter();
    notice.organization = X509DecodeDirectoryString(parts.Next());
    notice.noticeNumbers = parts.Next().Enter().Each(DerReadSmallInt, kMaxNumbers);
  }
  // Both parts of a notice are optional, so the tag tells whether a text follows. One of another
  // string type is left unread.
  if (fields.NextIs(kUTF8String) || fields.NextIs(kVisibleString) || fields.NextIs(kBMPString))
    notice.explicitText = X509DecodeDirectoryString(fields.Next());
  return notice;
}

TPolicyQualifier decodeQualifier(const DerElement& oid, DerReader& rest) {
  TPolicyQualifier qualifier{OidToId(oid), OidToText(oid)};
  // Without a value the qualifier keeps just its identifiers.
  if (rest.AtEnd()) return qualifier;
  const DerElement value = rest.Next();
  if (qualifier.id == OidId::kCpsPointer) {
    qualifier.value = X509DecodeDirectoryString(value);
  } else if (qualifier.id == OidId::kUserNotice) {
    qualifier.value = X509DecodeUserNotice(value);
  } else {
    // An unknown qualifier keeps tag and length too, so that it can still be parsed later.
    qualifier.value = copyOf(value.whole);
  }
  return qualifier;
}

// A list of sequences that each begin with an object identifier.
template <typename Entry>
std::vector<Entry> identifiedEntries(const DerElement& list,
                                     Entry (*decode)(const DerElement& oid, DerReader& rest)) {
  std::vector<Entry> entries;
  for (DerReader elements = list.Enter(); !elements.AtEnd();) {
    DerReader fields = elements.Next().Enter();
    // An entry that does not begin with an identifier is skipped without an error.
    if (const auto oid = fields.NextIf(kObjectIdentifier)) entries.push_back(decode(*oid, fields));
  }
  return entries;
}

TPolicyInfo decodePolicy(const DerElement& oid, DerReader& rest) {
  TPolicyInfo policy{OidToText(oid)};
  try {
    // The assignment happens only once the whole list is decoded, so a failure leaves no
    // qualifiers rather than some of them.
    if (!rest.AtEnd()) policy.qualifiers = identifiedEntries(rest.Next(), decodeQualifier);
  } catch (const LibError&) {
    // The policy holds without its qualifiers.
  }
  return policy;
}

}  // namespace

std::vector<TPolicyInfo> X509DecodePolicies(const DerElement& element) {
  return identifiedEntries(element, decodePolicy);
}

}  // namespace Pki
