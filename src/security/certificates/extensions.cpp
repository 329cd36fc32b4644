/*
 * Turns a DER list of X.509 extensions into records. For each entry it keeps the identifier and
 * the value bytes, looks the identifier up in a table of decoders and stores the result in a
 * variant. The decoders read their fields front to back through a DerReader, so the order of the
 * reads has to follow the encoding. A library error inside a value is noted on that extension,
 * while one in the surrounding structure leaves the list decoder. An extension request holds
 * another list, so list and value decoders call each other, and a depth bounds the nesting.
 */
#include "security/certificates/extensions.h"

#include <algorithm>
#include <utility>

#include "security/asn1/der_writer.h"
#include "security/asn1/times.h"

namespace Pki {
namespace {

// How much of a list or a value is kept.
constexpr size_t kMaxPurposes = 16;
constexpr size_t kMaxMappings = 16;
constexpr size_t kMaxDistributionPoints = 8;
constexpr size_t kMaxAccessDescriptions = 4;
constexpr size_t kMaxTriples = 4;
constexpr size_t kMaxReasonBytes = 4;
constexpr size_t kMaxHashBytes = 32;

// The minimum is needed because first() must not be asked for more than there is: with a limit of
// 32, 40 bytes give 32 and 20 bytes give 20.
Octets firstBytes(OctetView bytes, size_t count) {
  return copyOf(bytes.first(std::min(bytes.size(), count)));
}

Octets octetValue(const DerElement& element) { return copyOf(DerReadOctetString(element)); }

// Only the first byte of the bits reaches the result. An empty string counts as no bits set, since
// bits[0] would then be out of range.
uint32_t firstBits(const DerElement& element) {
  const Octets bits = DerReadBitString(element);
  return bits.empty() ? 0 : bits[0];
}

// Takes the first element inside a sequence and leaves what follows unread, such as the parameters
// of an algorithm.
OidId leadingOid(const DerElement& element) { return OidToId(element.Enter().Next()); }
uint32_t leadingNumber(const DerElement& element) { return DerReadSmallInt(element.Enter().Next()); }

// What `decode` makes of the next element if it has this tag; otherwise an empty value.
template <typename Value>
Value optionalField(DerReader& fields, uint8_t tag, Value (*decode)(const DerElement&)) {
  // The reader moves on only if the tag matches, so an absent field leaves the element in place
  // for the next call. Value() is then false, an empty container or no value, depending on the
  // type.
  return fields.NextIs(tag) ? decode(fields.Next()) : Value();
}

// An implicit context tag stands in place of the universal one, so As() names the type that the
// reading function expects.
bool taggedBool(const DerElement& element) { return DerReadBool(element.As(kBoolean)); }
Octets taggedOctets(const DerElement& element) { return octetValue(element.As(kOctetString)); }
Octets taggedReasons(const DerElement& element) {
  return firstBytes(DerReadBitString(element.As(kBitString)), kMaxReasonBytes);
}
// Wraps the contents anew, so that the stored serial begins with the INTEGER tag and not with the
// context tag it was found under.
Octets taggedSerial(const DerElement& element) { return DerWrap(kInteger, element.contents); }
// Optional, so that an absent time differs from a tm full of zeros.
std::optional<std::tm> taggedTime(const DerElement& element) {
  return Asn1TimeToTm(element.As(kGeneralizedTime));
}
// This tag is explicit: a complete string element lies inside it, which Inner() reaches. As()
// would not do here, because the type of the string is known only from the inner tag.
std::optional<std::string> taggedText(const DerElement& element) {
  return X509DecodeDirectoryString(element.Inner());
}
TNameAttributes taggedName(const DerElement& element) { return X509DecodeName(element.Inner()); }

// ---- RFC 5280 ----

TPrivateKeyUsagePeriod X509DecodePrivateKeyUsagePeriod(const DerElement& element) {
  DerReader fields = element.Enter();
  // The order of calls matters, as each one may advance the shared reader. Braces evaluate their
  // initialisers from left to right; the arguments of a function call in parentheses have no such
  // order. The other decoders here that fill a record in braces rely on this too.
  return {optionalField(fields, primitiveTag(0), taggedTime),
          optionalField(fields, primitiveTag(1), taggedTime)};
}

TBasicConstraints X509DecodeBasicConstraints(const DerElement& element) {
  DerReader fields = element.Enter();
  TBasicConstraints constraints{optionalField(fields, kBoolean, DerReadBool)};
  // Without the INTEGER the length stays -1, which differs from an encoded 0.
  if (fields.NextIs(kInteger)) constraints.pathLength = static_cast<int32_t>(DerReadSmallInt(fields.Next()));
  return constraints;
}

// Each field is optional, so an empty sequence gives an absent point, false flags and no reasons.
TIssuingDistributionPoint X509DecodeIssuingDistributionPoint(const DerElement& element) {
  DerReader fields = element.Enter();
  return {optionalField(fields, constructedTag(0), X509DecodeDistributionPointName),
          optionalField(fields, primitiveTag(1), taggedBool),
          optionalField(fields, primitiveTag(2), taggedBool),
          optionalField(fields, primitiveTag(3), taggedReasons),
          optionalField(fields, primitiveTag(4), taggedBool)};
}

TNameConstraints X509DecodeNameConstraints(const DerElement& element) {
  DerReader fields = element.Enter();
  return {optionalField(fields, constructedTag(0), X509DecodeGeneralSubtrees),
          optionalField(fields, constructedTag(1), X509DecodeGeneralSubtrees)};
}

TDistributionPoint distributionPoint(const DerElement& element) {
  DerReader fields = element.Enter();
  return {optionalField(fields, constructedTag(0), X509DecodeDistributionPointName),
          optionalField(fields, primitiveTag(1), taggedReasons),
          optionalField(fields, constructedTag(2), X509DecodeGeneralNames)};
}

TPolicyMapping policyMapping(const DerElement& element) {
  DerReader fields = element.Enter();
  return {OidToText(fields.Next()), OidToText(fields.Next())};
}

TAuthorityKeyId X509DecodeAuthorityKeyId(const DerElement& element) {
  DerReader fields = element.Enter();
  TAuthorityKeyId key{optionalField(fields, primitiveTag(0), taggedOctets),
                      optionalField(fields, constructedTag(1), X509DecodeGeneralNames)};
  // The serial is kept twice: as a small number and as the whole element. The copy still begins
  // with the context tag 0x82, unlike the result of taggedSerial.
  if (const auto serial = fields.NextIf(primitiveTag(2))) {
    key.certSerial = DerReadSmallInt(serial->As(kInteger));
    key.certSerialDer = copyOf(serial->whole);
  }
  return key;
}

TPolicyConstraints X509DecodePolicyConstraints(const DerElement& element) {
  DerReader fields = element.Enter();
  // -1 means that the field is absent, because 0 is a valid number of certificates to skip.
  return {NextTaggedInt(fields, 0, -1), NextTaggedInt(fields, 1, -1)};
}

TAccessDescription accessDescription(const DerElement& element) {
  DerReader fields = element.Enter();
  // Held in a variable because the identifier is used twice, while the reader may step over it
  // only once.
  const DerElement method = fields.Next();
  return {OidToId(method), OidToText(method), X509DecodeGeneralName(fields.Next())};
}

// The extension says everything by being there, so success returns the same monostate that an
// unknown extension has. Only the id and the damage tell the cases apart.
std::monostate X509DecodeOcspNoCheck(const DerElement& element) {
  if (element.tag != kNull || !element.contents.empty()) fail(Reason::kBadValue, Module::kEmptyExtensions);
  return {};
}

// ---- The Japanese arc ----

TTaggedTexts X509DecodeTaggedTexts(const DerElement& element) {
  DerReader fields = element.Enter();
  TTaggedTexts texts;
  // Slot i belongs to tag [i], so a missing text does not shift the later ones: with only [0] and
  // [2] present, slots 0 and 2 are filled and slot 1 has no value. The tags have to come in
  // ascending order to be found.
  for (uint8_t i = 0; i < texts.size(); ++i) texts[i] = optionalField(fields, constructedTag(i), taggedText);
  return texts;
}

THashedValue X509DecodeHashedValue(const DerElement& element) {
  DerReader fields = element.Enter();
  return {leadingOid(fields.Next()), firstBytes(octetValue(fields.Next()), kMaxHashBytes)};
}

TAlgorithmTriple X509DecodeAlgorithmTriple(const DerElement& element) {
  DerReader fields = element.Enter();
  return {leadingOid(fields.Next()), leadingOid(fields.Next()), leadingOid(fields.Next())};
}

std::vector<TAlgorithmTriple> X509DecodeAlgorithmTriples(const DerElement& element) {
  // Serves both as an extension of its own and as the optional list inside the numbered triples.
  return element.Enter().Each(X509DecodeAlgorithmTriple, kMaxTriples);
}

TNumberedTriples X509DecodeNumberedTriples(const DerElement& element) {
  DerReader fields = element.Enter();
  return {leadingNumber(fields.Next()), optionalField(fields, kSequence, X509DecodeAlgorithmTriples)};
}

TSerialIssuerValue X509DecodeSerialIssuerValue(const DerElement& element) {
  DerReader fields = element.Enter();
  // Two readers are in use at once: this one walks the inner sequence for serial and issuer, while
  // `fields` goes on with the flags and the number after it.
  DerReader certificate = fields.Next().Enter();
  TSerialIssuerValue result{optionalField(certificate, primitiveTag(1), taggedSerial),
                            optionalField(certificate, constructedTag(3), taggedName),
                            firstBits(fields.Next()), DerReadSmallInt(fields.Next())};
  DerReader value = fields.Next().Enter();
  // The algorithm's sequence carries the implicit tag [3], so Enter() is told to expect 0xA3. The
  // identifier is the first element inside.
  result.algorithmId = OidToId(value.Next().Enter(constructedTag(3)).Next());
  result.value = DerReadBitString(value.Next());
  return result;
}

TNumberedName X509DecodeNumberedName(const DerElement& element) {
  DerReader fields = element.Enter();
  TNumberedName result{leadingNumber(fields.Next())};
  DerReader named = fields.Next().Enter();
  // Consumed whatever its tag is. If it is not [4], the name stays empty and `rest` still takes
  // the element after it, not this one.
  const DerElement first = named.Next();
  if (first.tag == constructedTag(4)) result.name = taggedName(first);
  if (!named.AtEnd()) result.rest = copyOf(named.Next().whole);
  return result;
}

// ---- The list ----

using Decoder = TExtensionValue (*)(const DerElement&);

// Gives decoders with different return types one signature, so that they fit into the table. The
// type that kDecode returns selects the alternative of the variant.
template <auto kDecode>
TExtensionValue one(const DerElement& element) {
  return kDecode(element);
}

template <auto kDecode, size_t kLimit>
TExtensionValue listOf(const DerElement& element) {
  return element.Enter().Each(kDecode, kLimit);
}

// Pairs each id with its decoder. A new extension needs a row here and, if its record type is new,
// an alternative in TExtensionValue. kExtensionRequest has no row because its decoder needs the
// depth, which this signature cannot pass.
constexpr std::pair<OidId, Decoder> kDecoders[] = {
    {OidId::kSubjectKeyId, one<octetValue>},
    {OidId::kKeyUsage, one<firstBits>},
    {OidId::kPrivateKeyUsagePeriod, one<X509DecodePrivateKeyUsagePeriod>},
    {OidId::kSubjectAltName, one<X509DecodeGeneralNames>},
    {OidId::kIssuerAltName, one<X509DecodeGeneralNames>},
    {OidId::kBasicConstraints, one<X509DecodeBasicConstraints>},
    {OidId::kCrlNumber, one<DerReadSmallInt>},
    {OidId::kReasonCode, one<DerReadEnumerated>},
    {OidId::kIssuingDistributionPoint, one<X509DecodeIssuingDistributionPoint>},
    {OidId::kNameConstraints, one<X509DecodeNameConstraints>},
    {OidId::kCrlDistributionPoints, listOf<distributionPoint, kMaxDistributionPoints>},
    {OidId::kCertificatePolicies, one<X509DecodePolicies>},
    {OidId::kPolicyMappings, listOf<policyMapping, kMaxMappings>},
    {OidId::kAuthorityKeyId, one<X509DecodeAuthorityKeyId>},
    {OidId::kPolicyConstraints, one<X509DecodePolicyConstraints>},
    {OidId::kExtKeyUsage, listOf<OidToText, kMaxPurposes>},
    {OidId::kAuthorityInfoAccess, listOf<accessDescription, kMaxAccessDescriptions>},
    {OidId::kUnstructuredName, one<X509DecodeDirectoryString>},
    {OidId::kChallengePassword, one<X509DecodeDirectoryString>},
    {OidId::kNsCertType, one<firstBits>},
    {OidId::kNsCaRevocationUrl, one<X509DecodeDirectoryString>},
    {OidId::kNsComment, one<X509DecodeDirectoryString>},
    {OidId::kOcspNoCheck, one<X509DecodeOcspNoCheck>},
    {OidId::kJpPolicies, one<X509DecodePolicies>},
    {OidId::kJpText, one<X509DecodeDirectoryString>},
    {OidId::kJpTaggedTexts, one<X509DecodeTaggedTexts>},
    {OidId::kJpHashedValue, one<X509DecodeHashedValue>},
    {OidId::kJpOctetValue, one<octetValue>},
    {OidId::kJpAlgorithmTriples, one<X509DecodeAlgorithmTriples>},
    {OidId::kJpNumberedTriples, one<X509DecodeNumberedTriples>},
    {OidId::kJpSerialIssuerValue, one<X509DecodeSerialIssuerValue>},
    {OidId::kJpNumberedName, one<X509DecodeNumberedName>},
};

TX509Extensions decodeList(const DerElement& element, int depth);

// An id without a decoder gives monostate, and its value is not parsed at all.
TExtensionValue X509DecodeExtension(OidId id, OctetView value, int depth) {
  if (id == OidId::kExtensionRequest) return decodeList(DerRead(value), depth + 1);
  for (auto [known, decode] : kDecoders) {
    if (known == id) return decode(DerRead(value));
  }
  return {};
}

TX509Extensions decodeList(const DerElement& element, int depth) {
  // An empty list is an error. The outermost list has depth 0, so nested requests are followed up
  // to depth kMaxDerDepth - 1; the bound keeps hostile or broken input from exhausting the stack.
  if (element.contents.empty() || depth >= kMaxDerDepth) fail(Reason::kBadStructure, Module::kParsing);
  return element.Enter().Each([&](const DerElement& entry) {
    DerReader fields = entry.Enter();
    const DerElement oid = fields.Next();
    // A missing BOOLEAN means not critical. The value is copied here, before any attempt to decode
    // it, so the bytes remain if that attempt fails.
    TX509Extension extension{OidToId(oid), optionalField(fields, kBoolean, DerReadBool), copyOf(oid.whole),
                             octetValue(fields.Next())};
    try {
      extension.value = X509DecodeExtension(extension.id, extension.valueDer, depth);
    } catch (const LibError& error) {
      // The value stays monostate and the loop goes on with the next entry. For a nested request
      // this means that an error in its list structure damages only the outer extension.
      extension.damage = error.reason;
    }
    return extension;
  });
}

}  // namespace

TX509Extensions X509DecodeExtensions(const DerElement& element) { return decodeList(element, 0); }

}  // namespace Pki
