#include "security/asn1/der_writer.h"

#include <algorithm>
#include <array>

namespace Pki {

Octets DerWriteLength(size_t length) {
  constexpr uint8_t kLongForm = 0x80;
  if (length < kLongForm) return {static_cast<uint8_t>(length)};
  const size_t count = BnByteLength(length);
  return joined(std::array{static_cast<uint8_t>(kLongForm | count)}, BnToBytes(length, count));
}

Octets DerWrap(uint8_t tag, OctetView contents) {
  return joined(std::array{tag}, DerWriteLength(contents.size()), contents);
}

// A first bit that is set would be the sign.
Octets DerWriteBigInt(const TBigNum& number) {
  return DerWrap(kInteger, BnToBytes(number, BnBitLength(number) / 8 + 1));
}

Octets DerWritePrintableString(std::string_view text) {
  constexpr std::string_view kPrintable =
      "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789 '()+,-./:=?";
  if (text.find_first_not_of(kPrintable) != text.npos) fail(Reason::kNoPrintableString, Module::kParsing);
  return DerWrap(kPrintableString, octetsOf(text));
}

Octets DerWriteIA5String(std::string_view text) {
  if (std::ranges::any_of(octetsOf(text), [](uint8_t byte) { return byte >= 0x80; }))
    fail(Reason::kNoIA5String, Module::kParsing);
  return DerWrap(kIA5String, octetsOf(text));
}

}  // namespace Pki
