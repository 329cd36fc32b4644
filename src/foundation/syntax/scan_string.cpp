#include "foundation/errors.h"
#include "foundation/syntax/scan.h"
#include "foundation/text/chars.h"

namespace DEDIRO {
namespace {

using Cursor = const uint8_t*;

// Reads the escape whose backslash stands before p; returns the position behind it.
Cursor readEscape(Cursor p, Cursor end, std::string& value) {
  const uint8_t c = *p++;
  switch (c) {
    case 'n':
      value += '\n';
      break;
    case 'r':
      value += '\r';
      break;
    case 't':
      value += '\t';
      break;
    case 'b':
      value += '\b';
      break;
    case 'f':
      value += '\f';
      break;
    case '\n':  // the string goes on in the next line
      break;
    case '\r':
      if (p < end && *p == '\n') ++p;
      break;
    default:
      if (IsDigit(c)) {
        size_t used = 0;
        value += static_cast<char>(ParseOctalEscape(c, p, end, used));
        p += used;
      } else {
        value += static_cast<char>(c);
      }
  }
  return p;
}

// From behind the opening parenthesis to the closing one.
Cursor readLiteral(Cursor p, Cursor end, std::string& value) {
  size_t depth = 1;
  while (p < end) {
    // Most of a string needs no care; it is copied in one piece.
    const Cursor plain = p;
    while (p < end && *p != '\\' && *p != '(' && *p != ')') ++p;
    value.append(charsOf({plain, p}));
    if (p == end) return end;
    if (*p == '\\') {
      if (++p == end) return end;
      p = readEscape(p, end, value);
      continue;
    }
    if (*p == '(') ++depth;
    if (*p == ')' && --depth == 0) return p;
    value += static_cast<char>(*p++);
  }
  return end;
}

// Readers pass over whatever is no digit, and complete the last byte.
Cursor readHexText(Cursor p, Cursor end, std::string& value) {
  for (; p < end && *p != '>'; ++p) {
    if (HexDigit(*p) >= 0) value += static_cast<char>(*p);
  }
  if (value.size() % 2 != 0) value += '0';
  return p;
}

// Hands each decoded byte to `store`, in the order of the text.
template <class Store>
int64_t decodeHex(std::string_view text, Store store) {
  int64_t count = 0;
  int high = -1;
  bool any = false;
  for (const char character : text) {
    const auto c = static_cast<uint8_t>(character);
    if (IsHexWhiteSpace(c)) continue;
    const int digit = HexDigit(c);
    if (digit < 0) {
      if (!any) return kDecompressFailed;
      break;
    }
    any = true;
    if (high < 0) {
      high = digit;
    } else {
      store(count++, static_cast<uint8_t>(high << 4 | digit));
      high = -1;
    }
  }
  return count;
}

}  // namespace

TPDFString ParsePDFString(const uint8_t* p, const uint8_t* end) {
  TPDFString result;
  result.next = p;
  if (!p || !end || p >= end || (*p != '(' && *p != '<')) return result;
  result.found = true;
  result.isHex = *p == '<';
  const Cursor close =
      result.isHex ? readHexText(p + 1, end, result.value) : readLiteral(p + 1, end, result.value);
  result.consumed = static_cast<size_t>(close - p);
  result.next = close < end ? close + 1 : end;
  return result;
}

uint8_t ParseOctalEscape(uint8_t first, const uint8_t* p, const uint8_t* end, size_t& count) {
  uint32_t value = first - static_cast<uint32_t>('0');
  for (count = 0; count < 2 && p < end && IsDigit(*p); ++count, ++p) value = value * 8 + (*p - '0');
  return static_cast<uint8_t>(value);
}

int64_t HexToBin(std::string_view text, std::string& bytes) {
  std::string decoded(text.size() / 2, '\0');
  const int64_t count = decodeHex(
      text, [&](int64_t i, uint8_t byte) { decoded[static_cast<size_t>(i)] = static_cast<char>(byte); });
  if (count < 0) return count;
  decoded.resize(static_cast<size_t>(count));
  bytes = std::move(decoded);
  return count;
}

int64_t HexToBin(std::string_view text, uint8_t* bytes) {
  const int64_t count = decodeHex(text, [&](int64_t i, uint8_t byte) { bytes[i] = byte; });
  if (count >= 0) bytes[count] = 0;
  return count;
}

}  // namespace DEDIRO
