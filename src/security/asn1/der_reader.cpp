#include "security/asn1/der_reader.h"

#include <utility>

namespace Pki {
namespace {

constexpr std::pair<uint8_t, Reason> kWrongTypeReasons[] = {
    {kBoolean, Reason::kNoBoolean},
    {kInteger, Reason::kNoInteger},
    {kBitString, Reason::kNoBitString},
    {kOctetString, Reason::kNoOctetString},
    {kObjectIdentifier, Reason::kNoObjectIdentifier},
    {kEnumerated, Reason::kNoEnumerated},
    {kUTF8String, Reason::kNoUTF8String},
    {kPrintableString, Reason::kNoPrintableString},
    {kT61String, Reason::kNoT61String},
    {kIA5String, Reason::kNoIA5String},
    {kVisibleString, Reason::kNoVisibleString},
    {kBMPString, Reason::kNoBMPString},
};

[[noreturn]] void failToParse(Reason reason) { fail(reason, Module::kParsing); }

void checkTag(uint8_t tag) {
  constexpr uint8_t kApplicationOrPrivate = 0x40;
  constexpr uint8_t kLastContextTag = 23;
  if (tag & kApplicationOrPrivate) failToParse(Reason::kUnsupportedParameter);
  const uint8_t number = tag & kTagNumberBits;
  if (tag & kContextClass) {
    if (number > kLastContextTag) failToParse(Reason::kBadTag);
  } else if (tag & kConstructed) {
    if (tag != kSequence && tag != kSet && number != kOctetString) failToParse(Reason::kBadTag);
  } else if (number == kTagNumberBits) {
    failToParse(Reason::kBadTag);
  }
}

uint32_t lastFourBytes(OctetView bytes) {
  uint32_t value = 0;
  for (uint8_t byte : bytes) value = value << 8 | byte;
  return value;
}

DerElement readElement(OctetView bytes, int depth);

// The contents end with two zeros, and only their elements tell where.
DerElement readIndefinite(OctetView bytes, int depth) {
  if (!(bytes[0] & kConstructed) || depth >= kMaxDerDepth) failToParse(Reason::kBadLength);
  size_t end = 2;
  while (end + 2 <= bytes.size()) {
    if (bytes[end] == 0 && bytes[end + 1] == 0)
      return {bytes[0], bytes.subspan(2, end - 2), bytes.first(end + 2)};
    end += readElement(bytes.subspan(end), depth + 1).whole.size();
  }
  failToParse(Reason::kBadLength);
}

DerElement readElement(OctetView bytes, int depth) {
  constexpr uint8_t kLongForm = 0x80;
  if (bytes.size() < 2) failToParse(bytes.empty() ? Reason::kBadStructure : Reason::kBadLength);
  checkTag(bytes[0]);
  if (bytes[1] == kLongForm) return readIndefinite(bytes, depth);
  const size_t lengthBytes = bytes[1] > kLongForm ? bytes[1] - kLongForm : 0;
  const size_t header = 2 + lengthBytes;
  if (lengthBytes > 4 || header > bytes.size()) failToParse(Reason::kBadLength);
  const size_t length = lengthBytes ? lastFourBytes(bytes.subspan(2, lengthBytes)) : bytes[1];
  if (length > bytes.size() - header) failToParse(Reason::kBadLength);
  return {bytes[0], bytes.subspan(header, length), bytes.first(header + length)};
}

void appendPieces(SecretOctets& bytes, const DerElement& string, int depth) {
  if (string.tag != (kOctetString | kConstructed)) {
    const OctetView piece = string.Expect(kOctetString).contents;
    bytes.insert(bytes.end(), piece.begin(), piece.end());
    return;
  }
  if (depth >= kMaxDerDepth) failToParse(Reason::kBadStructure);
  for (DerReader pieces(string.contents); !pieces.AtEnd();) appendPieces(bytes, pieces.Next(), depth + 1);
}

}  // namespace

const DerElement& DerElement::Expect(uint8_t wanted) const {
  if (tag == wanted) return *this;
  for (auto [type, reason] : kWrongTypeReasons) {
    if (type == wanted) failToParse(reason);
  }
  failToParse(Reason::kBadStructure);
}

DerReader DerElement::Enter(uint8_t wanted) const { return DerReader(Expect(wanted).contents); }

DerElement DerElement::Inner() const { return Enter(tag | kConstructed).Next(); }

DerElement DerRead(OctetView bytes) { return readElement(bytes, 0); }

DerElement DerReader::Next() {
  const DerElement element = DerRead(rest_);
  rest_ = rest_.subspan(element.whole.size());
  return element;
}

uint32_t DerReadSmallInt(const DerElement& element) {
  return lastFourBytes(element.Expect(kInteger).contents);
}

uint32_t DerReadEnumerated(const DerElement& element) {
  return lastFourBytes(element.Expect(kEnumerated).contents);
}

TBigNum DerReadBigInt(const DerElement& element) { return BnFromBytes(element.Expect(kInteger).contents); }

bool DerReadBool(const DerElement& element) {
  if (element.Expect(kBoolean).contents.empty()) failToParse(Reason::kNoBoolean);
  return element.contents[0] != 0;
}

Octets DerReadBitString(const DerElement& element) {
  const OctetView contents = element.Expect(kBitString).contents;
  if (contents.empty() || contents[0] > 7) failToParse(Reason::kNoBitString);
  Octets bytes = copyOf(contents.subspan(1));
  if (!bytes.empty()) bytes.back() &= static_cast<uint8_t>(0xFF << contents[0]);
  return bytes;
}

SecretOctets DerReadOctetString(const DerElement& element) {
  SecretOctets bytes;
  appendPieces(bytes, element, 0);
  return bytes;
}

std::string DerReadString(const DerElement& element, uint8_t type) {
  return std::string(charsOf(element.Expect(type).contents));
}

std::u16string DerReadBMPString(const DerElement& element) {
  const OctetView bytes = element.Expect(kBMPString).contents;
  std::u16string text;
  for (size_t i = 0; i + 1 < bytes.size() && (bytes[i] || bytes[i + 1]); i += 2)
    text += static_cast<char16_t>(bytes[i] << 8 | bytes[i + 1]);
  return text;
}

}  // namespace Pki
