#include "foundation/syntax/format.h"

#include <array>
#include <charconv>
#include <cmath>
#include <cstring>
#include <string_view>

#include "foundation/text/encoding.h"

namespace DEDIRO {
namespace {

constexpr std::array<int64_t, 10> kPowersOfTen = {1,      10,      100,      1000,      10000,
                                                  100000, 1000000, 10000000, 100000000, 1000000000};
constexpr int32_t kDefaultDecimals = 5;
constexpr uint32_t kDefaultHexDigits = 2;
// The largest magnitude whose integer part is exact in an int64_t.
constexpr double kLargestReal = 9.2e18;

char* writeDigits(char* to, uint64_t value) {
  constexpr size_t kLongest = 20;
  return std::to_chars(to, to + kLongest, value).ptr;
}

char* writeInteger(char* to, int64_t value) {
  if (value >= 0) return writeDigits(to, static_cast<uint64_t>(value));
  *to++ = '-';
  return writeDigits(to, 0 - static_cast<uint64_t>(value));
}

char* writeReal(char* to, double value, int32_t decimals) {
  if (!std::isfinite(value)) value = 0;
  if (value < 0) {
    *to++ = '-';
    value = -value;
  }
  if (value > kLargestReal) value = kLargestReal;
  const int64_t scale = kPowersOfTen[static_cast<size_t>(decimals)];
  const uint64_t whole = static_cast<uint64_t>(value);
  // The leading 1 keeps the zeros behind the decimal point.
  const int64_t fraction =
      static_cast<int64_t>((1 + (value - static_cast<double>(whole))) * static_cast<double>(scale) + 0.5);
  if (fraction == 2 * scale) return writeDigits(to, whole + 1);
  to = writeDigits(to, whole);
  auto digits = static_cast<uint32_t>(fraction - scale);
  if (digits == 0) return to;
  int32_t count = decimals;
  for (; digits % 10 == 0; digits /= 10) --count;
  *to = '.';
  for (int32_t i = count; i > 0; --i, digits /= 10) to[i] = static_cast<char>('0' + digits % 10);
  return to + 1 + count;
}

char* writeHex(char* to, uint32_t value, uint32_t digits, const char* alphabet) {
  if (digits == 0) {
    value = 0;
    digits = 2;
  }
  if (digits > 8) {
    *to++ = '0';
    digits = 8;
  }
  for (uint32_t i = digits; i > 0; --i) *to++ = alphabet[value >> (4 * (i - 1)) & 15];
  return to;
}
constexpr const char* kLowerHex = "0123456789abcdef";
constexpr const char* kUpperHex = "0123456789ABCDEF";

bool isDelimiterOfNames(uint8_t byte) {
  return std::string_view("()[]<>/%{}#").find(static_cast<char>(byte)) != std::string_view::npos;
}

char* writeEscaped(char* to, const char* end, uint8_t byte) {
  if (end - to < 4) return to;
  *to++ = '#';
  return writeHex(to, byte, 2, kUpperHex);
}

char* writeText(char* to, char* end, const char* text) {
  if (!text) text = "NULL";
  const size_t length = strnlen(text, static_cast<size_t>(end - to));
  std::memcpy(to, text, length);
  return to + length;
}

// The first byte is the "/" of a resource name and stands as it is.
char* writeName(char* to, char* end, const char* name) {
  if (!name) return writeText(to, end, "/Null");
  if (*name && to < end) *to++ = *name++;
  for (; *name && to < end; ++name) {
    const uint8_t byte = static_cast<uint8_t>(*name);
    if (byte > 0x20 && byte <= 0x80 && !isDelimiterOfNames(byte)) {
      *to++ = *name;
    } else {
      to = writeEscaped(to, end, WinAnsiToPDFDoc(byte));
    }
  }
  return to;
}

char* writeNameW(char* to, char* end, const char16_t* name) {
  if (!name) return writeText(to, end, "NULL");
  if (*name && to < end) *to++ = static_cast<char>(*name++);
  for (; *name && to < end; ++name) {
    const uint8_t byte = static_cast<uint8_t>(*name);
    if (byte == 0x20) continue;
    if (byte > 0x20 && !isDelimiterOfNames(byte)) {
      *to++ = static_cast<char>(byte);
    } else {
      to = writeEscaped(to, end, byte);
    }
  }
  return to;
}

// Numbers are written aside when they might not fit, and then left out whole: half a number is another
// number.
template <typename Write>
char* writeNumber(char* to, const char* end, Write write) {
  constexpr ptrdiff_t kLongestNumber = 32;
  if (end - to >= kLongestNumber) return write(to);
  char number[kLongestNumber];
  const ptrdiff_t length = write(number) - number;
  if (length > end - to) return to;
  std::memcpy(to, number, static_cast<size_t>(length));
  return to + length;
}

}  // namespace

int32_t FormatV(char* begin, char* end, const char* format, va_list arguments) {
  char* to = begin;
  bool percentPending = false;
  while (*format && to < end) {
    if (*format != '%') {
      *to++ = *format++;
      continue;
    }
    ++format;
    if (percentPending) *to++ = '%';
    percentPending = false;
    int32_t decimals = kDefaultDecimals;
    uint32_t hexDigits = kDefaultHexDigits;
    if (format[0] == '.' && format[1] >= '0' && format[1] <= '9') {
      decimals = format[1] - '0';
      hexDigits = static_cast<uint32_t>(decimals);
      format += 2;
    }
    const bool isLong = format[0] == 'l' && (format[1] == 'd' || format[1] == 'u');
    if (isLong) ++format;
    const char conversion = *format;
    if (conversion == '%') {  // the second "%" opens the next conversion
      percentPending = true;
      continue;
    }
    if (conversion) ++format;
    switch (conversion) {
      case 0:
        break;
      case 'd': {
        const int64_t value = isLong ? va_arg(arguments, int64_t) : va_arg(arguments, int32_t);
        to = writeNumber(to, end, [=](char* at) { return writeInteger(at, value); });
        break;
      }
      case 'u': {
        const uint64_t value = isLong ? va_arg(arguments, uint64_t) : va_arg(arguments, uint32_t);
        to = writeNumber(to, end, [=](char* at) { return writeDigits(at, value); });
        break;
      }
      case 'f': {
        const double value = va_arg(arguments, double);
        to = writeNumber(to, end, [=](char* at) { return writeReal(at, value, decimals); });
        break;
      }
      case 'x':
      case 'X': {
        const uint32_t value = va_arg(arguments, uint32_t);
        const char* alphabet = conversion == 'x' ? kLowerHex : kUpperHex;
        to = writeNumber(to, end, [=](char* at) { return writeHex(at, value, hexDigits, alphabet); });
        break;
      }
      case 's':
        to = writeText(to, end, va_arg(arguments, const char*));
        break;
      case 'n':
        to = writeName(to, end, va_arg(arguments, const char*));
        break;
      case 'N':
        to = writeNameW(to, end, va_arg(arguments, const char16_t*));
        break;
      default:
        if (to < end) *to++ = conversion;
    }
  }
  *to = 0;
  return static_cast<int32_t>(to - begin);
}

int32_t FormatStr(char* begin, char* end, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const int32_t length = FormatV(begin, end, format, arguments);
  va_end(arguments);
  return length;
}

int32_t IntToStr(char* to, int64_t value) {
  char* end = writeInteger(to, value);
  *end = 0;
  return static_cast<int32_t>(end - to);
}

int32_t RealToStr(char* to, double value, int decimals) {
  char* end = writeReal(to, value, decimals);
  *end = 0;
  return static_cast<int32_t>(end - to);
}

int32_t IntToHex(char* to, uint32_t value, int digits) {
  if (!to) return 0;
  char* end = writeHex(to, value, static_cast<uint32_t>(digits), kUpperHex);
  *end = 0;
  return static_cast<int32_t>(end - to);
}

int32_t UIntToStrPadded(char* field, uint64_t value, int32_t minimum) {
  constexpr int32_t kWidth = 10;
  int32_t digits = 0;
  for (; value != 0 && digits < kWidth; value /= 10)
    field[kWidth - ++digits] = static_cast<char>('0' + value % 10);
  for (int32_t i = digits; i < minimum && i < kWidth; ++i) field[kWidth - 1 - i] = '0';
  return digits;
}

}  // namespace DEDIRO
