// Reading ASN.1: DER, and the indefinite lengths and pieced strings of BER that certificate files have too.
//
//   DerReader fields = DerRead(bytes).Enter();  // a SEQUENCE
//   uint32_t version = DerReadSmallInt(fields.Next());
//   if (auto extensions = fields.NextIf(constructedTag(3))) ...
//
// Elements and readers look at bytes that the caller keeps. None reaches beyond its parent; whatever is
// missing, too long or of another type throws a LibError.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <type_traits>
#include <vector>

#include "security/asn1/tags.h"
#include "security/lib_error.h"
#include "security/math/big_number.h"

namespace Pki {

constexpr int kMaxDerDepth = 32;

class DerReader;

struct DerElement {
  uint8_t tag = 0;
  OctetView contents;
  OctetView whole;  // with tag and length

  const DerElement& Expect(uint8_t wanted) const;
  DerReader Enter(uint8_t wanted = kSequence) const;
  // The element inside an explicit tag.
  DerElement Inner() const;
  // An implicitly tagged element as the type that it stands for.
  DerElement As(uint8_t type) const {
    return {static_cast<uint8_t>(type | (tag & kConstructed)), contents, whole};
  }
};

// The element with which the bytes begin.
DerElement DerRead(OctetView bytes);

class DerReader {
 public:
  explicit DerReader(OctetView elements) : rest_(elements) {}

  bool AtEnd() const { return rest_.empty(); }
  bool NextIs(uint8_t tag) const { return !rest_.empty() && rest_[0] == tag; }
  DerElement Next();
  std::optional<DerElement> NextIf(uint8_t tag) { return NextIs(tag) ? std::optional(Next()) : std::nullopt; }

  // What `decode` makes of each remaining element, or of the first `limit`.
  template <typename Decode>
  auto Each(Decode decode, size_t limit = SIZE_MAX) {
    std::vector<std::invoke_result_t<Decode, DerElement>> values;
    while (!AtEnd() && values.size() < limit) values.push_back(decode(Next()));
    return values;
  }

 private:
  OctetView rest_;
};

// Both give the last four bytes, without a sign.
uint32_t DerReadSmallInt(const DerElement& element);
uint32_t DerReadEnumerated(const DerElement& element);
// Without a sign as well.
TBigNum DerReadBigInt(const DerElement& element);
bool DerReadBool(const DerElement& element);
// The unused bits at the end are cleared.
Octets DerReadBitString(const DerElement& element);
// The pieces of a constructed string are joined. It may be a key.
SecretOctets DerReadOctetString(const DerElement& element);
// The bytes of a string of this type, as they are.
std::string DerReadString(const DerElement& element, uint8_t type);
// Up to the first zero.
std::u16string DerReadBMPString(const DerElement& element);

}  // namespace Pki
