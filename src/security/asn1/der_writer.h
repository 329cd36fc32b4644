// Writing DER. Each function returns one whole element, so that a structure is written as it is declared:
//
//   DerWrapSequence(IdToOid(algorithm), DerWriteNull())
#pragma once

#include <cstdint>
#include <string_view>

#include "security/asn1/tags.h"
#include "security/lib_error.h"
#include "security/math/big_number.h"

namespace Pki {

Octets DerWriteLength(size_t length);
Octets DerWrap(uint8_t tag, OctetView contents);

template <typename... Elements>
Octets DerWrapSequence(const Elements&... elements) {
  return DerWrap(kSequence, joined(elements...));
}
// The elements stay in the order given.
template <typename... Elements>
Octets DerWrapSet(const Elements&... elements) {
  return DerWrap(kSet, joined(elements...));
}
inline Octets DerWrapContext(uint8_t number, OctetView contents) {
  return DerWrap(constructedTag(number), contents);
}

inline Octets DerWriteNull() { return {kNull, 0}; }
inline Octets DerWriteOctetString(OctetView bytes) { return DerWrap(kOctetString, bytes); }
Octets DerWriteBigInt(const TBigNum& number);
inline Octets DerWriteSmallInt(uint32_t number) { return DerWriteBigInt(number); }

// The first two refuse characters that their type does not have.
Octets DerWritePrintableString(std::string_view text);
Octets DerWriteIA5String(std::string_view text);
inline Octets DerWriteT61String(std::string_view text) { return DerWrap(kT61String, octetsOf(text)); }
inline Octets DerWriteUTF8String(std::string_view text) { return DerWrap(kUTF8String, octetsOf(text)); }

}  // namespace Pki
