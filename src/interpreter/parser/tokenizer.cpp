/*
 * Reads words, numbers and strings from borrowed bytes by moving one offset forward. Callers look
 * at the next byte with Peek and choose the matching read, which leaves the offset at the next
 * token. Only SkipSpaceAndComments, and Accept through it, also pass comments; the other reads
 * stop at a "%".
 */
#include "interpreter/parser/tokenizer.h"

#include "foundation/text/chars.h"

namespace Vidudi {

using namespace DEDIRO;

std::string_view ContentTokenizer::Text(ByteRange range) const {
  // The order of start and end is tested first because size() would wrap around for a reversed
  // range.
  if (range.end > content_.size() || range.start >= range.end) return {};
  return charsOf(content_.subspan(range.start, range.size()));
}

void ContentTokenizer::SkipSpaceAndComments() {
  SkipWhiteSpace();
  if (Peek() == '%') moveTo(DEDIRO::SkipSpaceAndComments(here(), end()));
}

bool ContentTokenizer::Accept(uint8_t byte) {
  if (Peek() != byte) return false;
  Advance(1);
  SkipSpaceAndComments();
  return true;
}

void ContentTokenizer::SkipValue() {
  const uint8_t first = Peek();
  if (first == '(' || first == '<' || first == '[') {
    moveTo(SkipObject(here(), end()));
  } else {
    ReadWord();
  }
  SkipWhiteSpace();
}

double ContentTokenizer::ReadNumber() {
  const uint8_t* next = nullptr;
  double value = 0;
  ParseDouble(here(), end(), next, value);
  moveTo(next);
  SkipWhiteSpace();
  return value;
}

ByteRange ContentTokenizer::ReadWord() {
  const size_t start = offset_;
  // A "/" is a delimiter too, but it begins a name, so the word goes on behind it.
  const bool standsAlone = Peek() != '/' && IsKeywordEnd(Peek());
  // The loop has no test for the end: it relies on IsKeywordEnd accepting the 0 that Peek gives
  // there.
  Advance(1);
  while (!standsAlone && !IsKeywordEnd(Peek())) ++offset_;
  const ByteRange word = {start, offset_};
  SkipWhiteSpace();
  return word;
}

size_t ContentTokenizer::ReadString(std::string& bytes) {
  if (Peek() == '(') {
    readLiteralString(bytes);
  } else {
    readHexString(bytes);
  }
  // Taken before the white space is skipped, so a range that ends here holds the string alone.
  const size_t behind = offset_;
  SkipWhiteSpace();
  return behind;
}

void ContentTokenizer::readLiteralString(std::string& bytes) {
  // Most strings have neither escapes nor inner parentheses.
  const uint8_t* first = here() + 1;
  const uint8_t* stop =
      std::find_if(first, end(), [](uint8_t c) { return c == ')' || c == '(' || c == '\\'; });
  if (stop != end() && *stop == ')') {
    bytes.append(charsOf({first, stop}));
    moveTo(stop + 1);
    return;
  }
  const TPDFString string = ParsePDFString(here(), end());
  bytes += string.value;
  moveTo(string.next);
}

// As ParsePDFString does, without a copy of the digits.
void ContentTokenizer::readHexString(std::string& bytes) {
  // Tells whether the last byte still lacks its low digit. An odd count leaves that at 0: "<414>"
  // gives 0x41 and 0x40.
  bool halfDone = false;
  for (++offset_; !AtEnd();) {
    const uint8_t c = content_[offset_++];
    const int digit = HexDigit(c);
    if (c == '>') return;
    if (digit < 0) continue;
    if (halfDone) {
      bytes.back() = static_cast<char>(bytes.back() | digit);
    } else {
      bytes += static_cast<char>(digit << 4);
    }
    halfDone = !halfDone;
  }
}

}  // namespace Vidudi
