/*
 * Reads integers, hexadecimal numbers and reals from the start of a byte or UTF-16 range.
 * Templates over the character type do the work once for both widths, sign first and digits after,
 * and the exported functions pass their arguments on to them. Parsers report in `next` where
 * reading stopped and set the value to zero when they find no number. A decimal number that is too
 * large is shortened or clamped and still counts as found, so success does not mean that the value
 * is exact.
 */
#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/syntax/scan.h"

namespace DEDIRO {
namespace {

constexpr uint64_t kMaxUInt = 0xFFFFFFFF;
constexpr uint64_t kLeadingDigits = 429496728;  // another digit would not fit into 32 bits

template <class Char>
bool isEmpty(const Char* p, const Char* end) {
  return !p || !end || p >= end;
}

// Skips a sign; true for a negative number.
template <class Char>
bool readSign(const Char*& p, const Char* end) {
  // The soft hyphen 0xAD counts as a minus, so only "+" among the three signs gives false behind
  // it.
  if (p == end || (*p != '-' && *p != 0xAD && *p != '+')) return false;
  return *p++ != '+';
}

// A number that does not fit into 32 bits keeps the leading digits that do.
template <class Char>
uint32_t readDigits(const Char*& p, const Char* end) {
  uint64_t value = 0;
  uint64_t leading = 0;
  for (; p < end && IsDigit(*p); ++p) {
    // The digits that are left over are still consumed, so p ends behind the whole number, but
    // value stops growing and cannot overflow its 64 bits.
    if (value > kMaxUInt) continue;
    value = value * 10 + (*p - '0');
    // Up to this limit any further digit fits: 429496728 * 10 + 9 is 4294967289. For "99999999999"
    // leading stops at 999999999, which is the result.
    if (leading <= kLeadingDigits) leading = value;
  }
  return static_cast<uint32_t>(value > kMaxUInt ? leading : value);
}

template <class Char>
bool readInt(const Char* p, const Char* end, const Char*& next, int32_t& value) {
  value = 0;
  // Set before the sign is read: for "-x" the caller gets false and next still at the minus.
  next = p;
  if (isEmpty(p, end)) return false;
  const bool negative = readSign(p, end);
  if (p == end || !IsDigit(*p)) return false;
  const uint32_t magnitude = readDigits(p, end);
  next = p;
  // A negative number is held at -2147483648. A positive one keeps its 32 bits, so 4294967295
  // comes out as -1.
  value = static_cast<int32_t>(negative ? 0 - std::min(magnitude, 0x80000000u) : magnitude);
  return true;
}

// 1e22 is the largest power of ten that a double holds exactly, so the table ends there.
constexpr double kPowersOfTen[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8,  1e9,  1e10, 1e11,
                                   1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};

// The exponent must not be negative, since it indexes the table.
double powerOfTen(int64_t exponent) {
  return exponent < 23 ? kPowersOfTen[exponent] : std::pow(10.0, static_cast<double>(exponent));
}

// Decimal digits as a whole number and a power of ten: one division then gives the nearest double.
class Decimal {
 public:
  template <class Char>
  const Char* read(const Char* p, const Char* end, bool fraction) {
    for (; p < end && IsDigit(*p); ++p) {
      // Below 10^18 one more digit stays below 10^19, which fits into 64 bits.
      if (digits_ < 1'000'000'000'000'000'000) {
        digits_ = digits_ * 10 + (*p - '0');
        // The bool counts as 0 or 1: "1.25" gives 125 and -2, hence 125 / 100. Once the digits are
        // full, a dropped integer digit raises the exponent instead, and a dropped fraction digit
        // changes nothing.
        exponent_ -= fraction;
      } else {
        exponent_ += !fraction;
      }
    }
    return p;
  }
  double value() const {
    const auto digits = static_cast<double>(digits_);
    if (digits_ == 0 || exponent_ == 0) return digits;
    if (exponent_ < 0) return digits / powerOfTen(-exponent_);
    // A very long number would become infinite here; it is held at the largest finite double.
    return std::min(digits * powerOfTen(exponent_), std::numeric_limits<double>::max());
  }

 private:
  uint64_t digits_ = 0;
  int64_t exponent_ = 0;
};

// Some writers add an exponent, and some run the next number, "-5", straight into the fraction. Either is
// read over, as readers have always done.
template <class Char>
const Char* skipExponent(const Char* p, const Char* end) {
  if (p == end || (*p != 'e' && *p != 'E' && *p != '-')) return p;
  const Char* digits = p + 1;
  readSign(digits, end);
  // Without a digit, as in "1.5em", nothing is skipped and the "e" is left to the caller.
  if (digits == end || !IsDigit(*digits)) return p;
  while (digits < end && IsDigit(*digits)) ++digits;
  return digits;
}

template <class Char>
bool readReal(const Char* p, const Char* end, const Char*& next, double& value) {
  value = 0;
  next = p;
  if (isEmpty(p, end)) return false;
  const bool negative = readSign(p, end);
  // Unlike in readInt, a sign without a number is consumed. A lone "." passes as zero.
  next = p;
  if (p == end || (*p != '.' && !IsDigit(*p))) return false;
  Decimal number;
  p = number.read(p, end, false);
  if (p < end && *p == '.') {
    const Char* fraction = p + 1;
    p = number.read(fraction, end, true);
    // Only fraction digits lead here; "1e5" and "1.e5" both stop at the "e" with the value 1.
    if (p > fraction) p = skipExponent(p, end);
  }
  next = p;
  value = negative ? -number.value() : number.value();
  return true;
}

}  // namespace

bool ParseUInt(const uint8_t* p, const uint8_t* end, const uint8_t*& next, uint32_t& value) {
  value = 0;
  next = p;
  if (isEmpty(p, end) || !IsDigit(*p)) return false;
  value = readDigits(p, end);
  next = p;
  return true;
}

uint32_t ParseHexUInt(const uint8_t* p, const uint8_t* end, const uint8_t*& next) {
  uint32_t value = 0;
  if (!isEmpty(p, end)) {
    // Digits beyond eight push the first ones out: "123456789" gives 0x23456789.
    for (; p < end && HexDigit(*p) >= 0; ++p) value = value << 4 | static_cast<uint32_t>(HexDigit(*p));
  }
  next = p;
  return value;
}

bool ParseIntEx(const uint8_t* p, const uint8_t* end, const uint8_t*& next, int32_t& value) {
  return readInt(p, end, next, value);
}

bool ParseIntW(const char16_t* p, const char16_t* end, const char16_t*& next, int32_t& value) {
  return readInt(p, end, next, value);
}

int32_t ParseInt(const uint8_t* p, const uint8_t* end, const uint8_t*& next) {
  int32_t value = 0;
  readInt(p, end, next, value);
  return value;
}

// The local p also serves as `next`. ParseInt reads from its own copy, so the two do not disturb
// each other.
int32_t StrToInt(const uint8_t* p, const uint8_t* end) { return ParseInt(p, end, p); }

bool ParseDouble(const uint8_t* p, const uint8_t* end, const uint8_t*& next, double& value) {
  return readReal(p, end, next, value);
}

bool ParseDoubleW(const char16_t* p, const char16_t* end, const char16_t*& next, double& value) {
  return readReal(p, end, next, value);
}

bool ParseFloat(const uint8_t* p, const uint8_t* end, const uint8_t*& next, float& value) {
  constexpr double kLimit = std::numeric_limits<float>::max();
  double real = 0;
  const bool found = readReal(p, end, next, real);
  // Clamped before the cast, because converting a double outside the range of float is undefined.
  value = static_cast<float>(std::clamp(real, -kLimit, kLimit));
  return found;
}

// digits is the number of decimal places, which keeps leading zeros of the fraction: 3, 5 and 2
// give 3.05.
double MakeReal(uint64_t integer, uint64_t fraction, uint32_t digits) {
  return static_cast<double>(integer) + static_cast<double>(fraction) / powerOfTen(digits);
}

}  // namespace DEDIRO
