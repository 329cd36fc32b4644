// The tag bytes of ASN.1 (X.690).
#pragma once

#include <cstdint>

namespace Pki {

constexpr uint8_t kBoolean = 0x01;
constexpr uint8_t kInteger = 0x02;
constexpr uint8_t kBitString = 0x03;
constexpr uint8_t kOctetString = 0x04;
constexpr uint8_t kNull = 0x05;
constexpr uint8_t kObjectIdentifier = 0x06;
constexpr uint8_t kEnumerated = 0x0A;
constexpr uint8_t kUTF8String = 0x0C;
constexpr uint8_t kPrintableString = 0x13;
constexpr uint8_t kT61String = 0x14;
constexpr uint8_t kIA5String = 0x16;
constexpr uint8_t kUtcTime = 0x17;
constexpr uint8_t kGeneralizedTime = 0x18;
constexpr uint8_t kVisibleString = 0x1A;
constexpr uint8_t kBMPString = 0x1E;
// This and kSet carry the constructed bit already, 0x10 | 0x20 and 0x11 | 0x20, so a tag is
// compared as one whole byte.
constexpr uint8_t kSequence = 0x30;
constexpr uint8_t kSet = 0x31;

// Strips class and constructed bit: 0xA4 & 0x1F is 4.
constexpr uint8_t kTagNumberBits = 0x1F;
constexpr uint8_t kConstructed = 0x20;
constexpr uint8_t kContextClass = 0x80;

// [number] with a plain value, and [number] with elements inside.
constexpr uint8_t primitiveTag(uint8_t number) { return kContextClass | number; }
// The number is or-ed in unmasked, so it has to stay below 31. constructedTag(3) is 0xA3,
// primitiveTag(3) is 0x83.
constexpr uint8_t constructedTag(uint8_t number) { return kContextClass | kConstructed | number; }

}  // namespace Pki
