/*
 * Reads words, numbers and keys from PostScript text by moving a pointer p towards `end`. scanKeys
 * drives the reading: it finds each key outside procedures and hands its value to the callback,
 * which uses the other functions to take it. takeWord and readReal leave p where it was when they
 * return false. Text that cannot be read further is reported through failType1.
 */
#include "fontdriver/type1/type1_lexer.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "foundation/errors.h"
#include "foundation/syntax/scan.h"
#include "foundation/text/chars.h"

namespace DRV_FONT {

void failType1(int32_t code) { throw DEDIRO::CDrvException(code); }

// The view points into the font's own bytes and is valid only as long as they are. At a delimiter
// it is empty, so skipWord does not get past one.
std::string_view wordAt(const uint8_t* p, const uint8_t* end) {
  const uint8_t* behind = std::find_if(p, end, [](uint8_t c) { return DEDIRO::IsKeywordEnd(c); });
  return DEDIRO::charsOf({p, behind});
}

void skipWord(const uint8_t*& p, const uint8_t* end) {
  p = DEDIRO::SkipSpaceAndComments(p + wordAt(p, end).size(), end);
}

bool takeWord(std::string_view word, const uint8_t*& p, const uint8_t* end) {
  if (!DEDIRO::IsKeyword(word, p, end)) return false;
  p = DEDIRO::SkipSpaceAndComments(p + word.size(), end);
  return true;
}

bool readUnsigned(const uint8_t*& p, const uint8_t* end, uint32_t& value) {
  if (!DEDIRO::ParseUInt(p, end, p, value)) return false;
  if (p == end || *p != '#') return true;
  // In 16#1F the number just read is the radix, and 1F gives 31. from_chars accepts radixes from 2
  // to 36 only.
  const uint32_t radix = value;
  if (radix < 2 || radix > 36) failType1(kReadFailed);
  const char* digits = reinterpret_cast<const char*>(p + 1);
  const auto [behind, error] =
      std::from_chars(digits, reinterpret_cast<const char*>(end), value, static_cast<int>(radix));
  if (error != std::errc()) failType1(kReadFailed);
  p = reinterpret_cast<const uint8_t*>(behind);
  return true;
}

bool readReal(const uint8_t*& p, const uint8_t* end, double& value) {
  const char* text = reinterpret_cast<const char*>(p);
  const char* last = reinterpret_cast<const char*>(end);
  // from_chars takes a minus sign but no plus sign.
  if (text < last && *text == '+') ++text;
  double number;
  const auto [behind, error] = std::from_chars(text, last, number);
  // from_chars also accepts the words "inf" and "nan", which are refused here.
  if (error != std::errc() || !std::isfinite(number)) return false;
  value = number;
  p = reinterpret_cast<const uint8_t*>(behind);
  return true;
}

const uint8_t* scanKeys(const uint8_t* p, const uint8_t* end, const ReadKey& read) {
  while (p < end) {
    if (*p == '%') {
      p = DEDIRO::SkipSpaceAndComments(p, end);
    } else if (*p == '{') {
      // A procedure is skipped whole, so that names inside it are not taken for keys.
      p = DEDIRO::SkipPSArray(p, end);
    } else if (*p == '/') {
      const std::string_view key = wordAt(p + 1, end);
      const uint8_t* value = DEDIRO::SkipSpaceAndComments(p + 1 + key.size(), end);
      if (read(key, value)) {
        p = value;
      } else {
        // Starts again from the slash, whatever `read` did to its own pointer.
        DEDIRO::SkipNameAndValue(p, end);
      }
    } else if (*p == 'e' && DEDIRO::IsKeyword("eexec", p, end)) {
      // The result points at the word itself, not behind it.
      return p;
    } else {
      ++p;
    }
  }
  return end;
}

}  // namespace DRV_FONT
