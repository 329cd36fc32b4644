// The times of ASN.1 as broken-down times. A time is of one of three kinds, named by its tag: kUtcTime,
// kGeneralizedTime, or kPrintableString, whose year and month are kept as they are written.
#pragma once

#include <cstdint>
#include <ctime>

#include "security/asn1/der_reader.h"

namespace Pki {

// Fractions of a second and the offset of a time zone are not read.
std::tm Asn1TimeToTm(const DerElement& element);
Octets TmToAsn1Time(const std::tm& time, uint8_t kind);
// As UTCTime before 2050, as GeneralizedTime from then on.
Octets Asn1TimeEncode(const std::tm& time);

}  // namespace Pki
