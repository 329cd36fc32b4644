// The lexical scanner of every reader: PDF and FDF files, content streams, CMaps, Type 1 font programs.
//
// There are no token objects. A reader works on a range [p, end) of its own bytes and calls these functions,
// which return the position behind what they skipped or found. They are robust rather than strict: they never
// look behind `end`, step over strings, comments, arrays and dictionaries as wholes, and answer an empty
// range with "not found" (a null pointer, -1, 0 or false). Keywords and keys are plain text; keys include
// their "/".
//
// A `next` parameter receives the position behind what was read; it may be the caller's own `p`:
//   if (!ParseUInt(p, end, p, count)) return kReadFailed;
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace DEDIRO {

// Character classes ----------------------------------------------------------------------------------------

constexpr bool IsWhiteSpace(uint32_t c) { return c <= 0x20; }
constexpr bool IsDelimiter(uint32_t c) {
  return c == '(' || c == ')' || c == '[' || c == ']' || c == '<' || c == '>' || c == '/' || c == '%';
}
// The bytes that end a keyword or a name.
constexpr bool IsKeywordEnd(uint32_t c) { return IsWhiteSpace(c) || IsDelimiter(c) || c == '{' || c == '}'; }
// White space inside hexadecimal text.
constexpr bool IsHexWhiteSpace(uint32_t c) {
  return c == ' ' || c == 0xA0 || c == '\r' || c == '\n' || c == '\t' || c == '\b' || c == '\f';
}
constexpr bool IsDigit(uint32_t c) { return c >= '0' && c <= '9'; }
// The value of a hexadecimal digit, or -1.
constexpr int HexDigit(uint32_t c) {
  if (IsDigit(c)) return static_cast<int>(c - '0');
  const uint32_t letter = c | 0x20;
  return letter >= 'a' && letter <= 'f' ? static_cast<int>(letter - 'a' + 10) : -1;
}

// Keywords -------------------------------------------------------------------------------------------------

// The keyword stands at p, and the range or the word ends behind it.
bool IsKeyword(std::string_view keyword, const uint8_t* p, const uint8_t* end);

// The index of the keyword of the table that stands at p, or -1. The table is searched from both ends inward.
int32_t FindKeyword(std::span<const std::string_view> table, const uint8_t* p, const uint8_t* end);

// As FindKeyword, and p moves behind the keyword and the white space after it. Without a match p moves behind
// the key at p and the object that follows it, as SkipNameObject does.
int32_t MatchKeyword(std::span<const std::string_view> table, const uint8_t*& p, const uint8_t* end);

// Behind the first occurrence of the keyword outside strings and comments, or null.
const uint8_t* FindToken(std::string_view keyword, const uint8_t* p, const uint8_t* end);

// Behind the last occurrence of the keyword before `end`, or null. Steps backward over dictionaries and
// arrays; gives up beyond 20 levels of them.
const uint8_t* FindKeywordBack(std::string_view keyword, const uint8_t* end, const uint8_t* start);

// Skipping -------------------------------------------------------------------------------------------------

const uint8_t* SkipWhiteSpace(const uint8_t* p, const uint8_t* end);
// White space and comments, in any order.
const uint8_t* SkipSpaceAndComments(const uint8_t* p, const uint8_t* end);
// From "/" to behind the last character of the name.
const uint8_t* SkipName(const uint8_t* p, const uint8_t* end);
// From "(" or "<" to behind the string; any other p is returned unchanged, as by the next two.
const uint8_t* SkipString(const uint8_t* p, const uint8_t* end);
const uint8_t* SkipArray(const uint8_t* p, const uint8_t* end);
const uint8_t* SkipDict(const uint8_t* p, const uint8_t* end);
// One string, name, dictionary or array; of anything else one byte.
const uint8_t* SkipObject(const uint8_t* p, const uint8_t* end);
// A key, if one stands at p, and the object behind it.
const uint8_t* SkipNameObject(const uint8_t* p, const uint8_t* end);
// In PostScript text: a key, if one stands at p, and one string, name, array, dictionary or procedure behind
// it. Values of other kinds (numbers, keywords) are left for the caller.
void SkipNameAndValue(const uint8_t*& p, const uint8_t* end);
// In PostScript text: from "[" or "{" to behind the array or procedure.
const uint8_t* SkipPSArray(const uint8_t* p, const uint8_t* end);

// Dictionaries ---------------------------------------------------------------------------------------------

// Behind the key at the top level of the dictionary whose "<<" stands at p, or null.
const uint8_t* FindDictValue(std::string_view key, const uint8_t* p, const uint8_t* end);

// Numbers --------------------------------------------------------------------------------------------------
// "-" and 0xAD (the soft hyphen) make a number negative, "+" is allowed.

// False without a digit at p. Values beyond 32 bits come out as their leading digits: 4294967296 as
// 429496729.
bool ParseUInt(const uint8_t* p, const uint8_t* end, const uint8_t*& next, uint32_t& value);
uint32_t ParseHexUInt(const uint8_t* p, const uint8_t* end, const uint8_t*& next);

// Signed values keep all 32 bits: a /P entry written unsigned, 4294967292, is -4.
bool ParseIntEx(const uint8_t* p, const uint8_t* end, const uint8_t*& next, int32_t& value);
bool ParseIntW(const char16_t* p, const char16_t* end, const char16_t*& next, int32_t& value);
int32_t ParseInt(const uint8_t* p, const uint8_t* end, const uint8_t*& next);
int32_t StrToInt(const uint8_t* p, const uint8_t* end);

// Real numbers. The exponent that some writers add behind a fraction is read over.
bool ParseDouble(const uint8_t* p, const uint8_t* end, const uint8_t*& next, double& value);
bool ParseDoubleW(const char16_t* p, const char16_t* end, const char16_t*& next, double& value);
bool ParseFloat(const uint8_t* p, const uint8_t* end, const uint8_t*& next, float& value);
// integer + fraction / 10^digits, for callers that read the parts themselves.
double MakeReal(uint64_t integer, uint64_t fraction, uint32_t digits);

// Strings --------------------------------------------------------------------------------------------------

struct TPDFString {
  std::string value;  // the decoded bytes; of a hexadecimal string its digits (HexToBin decodes them)
  bool isHex = false;
  bool found = false;             // a string stood at p; it may be empty
  size_t consumed = 0;            // from p to the closing ")" or ">", or to `end` without one
  const uint8_t* next = nullptr;  // behind the closing character, never behind `end`
};
TPDFString ParsePDFString(const uint8_t* p, const uint8_t* end);

// The value of a "\ddd" escape whose first digit was read already; `count` receives how many of the up to two
// further digits at p belong to it.
uint8_t ParseOctalEscape(uint8_t first, const uint8_t* p, const uint8_t* end, size_t& count);

// Decodes hexadecimal text up to the first foreign character; a single last digit is dropped. Returns the
// number of bytes, or kDecompressFailed when the text does not begin with a digit. `bytes` may be the text
// itself.
int64_t HexToBin(std::string_view text, std::string& bytes);
// The same into memory of the caller: text.size() / 2 + 1 bytes, a terminating zero among them.
int64_t HexToBin(std::string_view text, uint8_t* bytes);

}  // namespace DEDIRO
