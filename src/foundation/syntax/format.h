// The one formatter of PDF text. Not printf: numbers come in the shortest form that PDF allows, names are
// escaped, and nothing depends on the locale.
//
//   %d %ld   signed decimal (32 and 64 bits)     %u %lu   unsigned decimal (32 and 64 bits)
//   %f       real, at most 5 decimals; %.3f: 3   %s       8-bit text, "NULL" for a null pointer
//   %n %N    PDF name from 8-bit / UTF-16 text   %x %X    hexadecimal, 2 digits; %.4X: 4
//   %%       "%", and the next character is read as a conversion: "%%s" writes "%" and the text
#pragma once

#include <cstdarg>
#include <cstdint>

namespace DEDIRO {

// Writes to [begin, end) and a terminating zero, which may fall on `end` itself; returns the length.
int32_t FormatV(char* begin, char* end, const char* format, va_list arguments);
int32_t FormatStr(char* begin, char* end, const char* format, ...);

// Each returns the length and terminates the text; `to` has room for the longest result.
int32_t IntToStr(char* to, int64_t value);  // 21 characters
int32_t RealToStr(char* to, double value,
                  int decimals = 5);  // 32 characters; not a number and infinity give 0
int32_t IntToHex(char* to, uint32_t value, int digits);

// Right-aligns the digits in a field of ten characters and fills up with "0" to `minimum` digits. Returns the
// number of digits of the value itself.
int32_t UIntToStrPadded(char* field, uint64_t value, int32_t minimum);

}  // namespace DEDIRO
