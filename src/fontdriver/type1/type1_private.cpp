// The private part of a Type 1 font: its subroutines and charstrings.
#include <algorithm>

#include "fontdriver/type1/type1_file.h"
#include "fontdriver/type1/type1_lexer.h"
#include "fontdriver/type1/type1_program.h"
#include "foundation/syntax/scan.h"

namespace DRV_FONT {

namespace {

constexpr size_t kRandomBytes = 4;  // at the start of the encrypted part

uint32_t requireUnsigned(const uint8_t*& p, const uint8_t* end) {
  uint32_t value;
  p = DEDIRO::SkipSpaceAndComments(p, end);
  if (!readUnsigned(p, end, value)) failType1(kReadFailed);
  p = DEDIRO::SkipSpaceAndComments(p, end);
  return value;
}

}  // namespace

void CType1Program::ParsePrivate() {
  const uint8_t* p = private_.data() + std::min(kRandomBytes, private_.size());
  const uint8_t* end = private_.data() + private_.size();
  while (p < end) {
    const uint8_t c = *p;
    if (c == '%') {
      p = DEDIRO::SkipSpaceAndComments(p, end);
    } else if (c == '(' || c == '<' || c == '[') {
      p = DEDIRO::SkipObject(p, end);
    } else if (c == '{') {
      p = DEDIRO::SkipPSArray(p, end);
    } else if (c != '/') {
      ++p;
    } else if (takeWord("/CharStrings", p, end)) {
      ReadCharStrings(p, end);
    } else if (takeWord("/Subrs", p, end)) {
      ReadSubrs(p, end);
    } else if (takeWord("/lenIV", p, end)) {
      if (!DEDIRO::ParseIntEx(p, end, p, lenIV_)) failType1(kReadFailed);
    } else if (takeWord("/password", p, end)) {
      requireUnsigned(p, end);
    } else {
      DEDIRO::SkipNameAndValue(p, end);
    }
  }
  if (glyphs_.empty()) failType1(kBadFontDictionary);
  for (TType1Code& subr : subrs_) decryptCode(subr);
  for (TType1Glyph& glyph : glyphs_) decryptCode(glyph.charstring);
}

// "len RD bytes", where one space follows the word for RD.
TType1Code CType1Program::readCode(const uint8_t*& p, const uint8_t* end) const {
  const uint32_t length = requireUnsigned(p, end);
  if (p < end && *p == '/') ++p;
  p += wordAt(p, end).size();
  if (p < end) ++p;
  if (length > static_cast<size_t>(end - p)) failType1(kReadFailed);
  const TType1Code code{static_cast<uint32_t>(p - private_.data()), length};
  p = DEDIRO::SkipSpaceAndComments(p + length, end);
  return code;
}

void CType1Program::decryptCode(TType1Code& code) {
  if (code.length == 0) code.offset = 0;  // nothing to encrypt again
  if (lenIV_ < 0 || code.length == 0) return;
  const auto random = static_cast<uint32_t>(lenIV_);
  if (code.length < random) failType1(kReadFailed);
  decryptType1(std::span(private_).subspan(code.offset, code.length), kCharstringKey);
  code.offset += random;
  code.length -= random;
}

// /CharStrings n dict dup begin /name len RD bytes ND ... end
void CType1Program::ReadCharStrings(const uint8_t*& p, const uint8_t* end) {
  uint32_t count;
  if (!readUnsigned(p, end, count)) return;
  if (count == 0 || count + glyphs_.size() > 0xFFFF) failType1(kReadFailed);
  p = std::find(p, end, '/');
  for (uint32_t i = 0; i < count; ++i) {
    if (p == end || *p != '/') {
      if (i == 0 || !takeWord("end", p, end)) failType1(kReadFailed);
      return;
    }
    TType1Glyph& glyph = glyphs_.emplace_back();
    glyph.name = wordAt(++p, end);
    p += glyph.name.size();
    glyph.charstring = readCode(p, end);
    // ND, |- or "noaccess def"
    if (p < end && *p == '/') ++p;
    skipWord(p, end);
    takeWord("def", p, end);
  }
}

// /Subrs n array dup i len RD bytes NP ...
// An array may leave out subroutines that the font does not use, even all of them.
void CType1Program::ReadSubrs(const uint8_t*& p, const uint8_t* end) {
  const uint32_t count = requireUnsigned(p, end);
  if (count == 0) return;
  if (count > 0xFFFF) failType1(kReadFailed);
  skipWord(p, end);  // array
  subrs_.assign(count, {});
  while (takeWord("dup", p, end)) {
    const uint32_t index = requireUnsigned(p, end);
    if (index >= count) failType1(kReadFailed);
    subrs_[index] = readCode(p, end);
    // NP, | or "noaccess put"
    skipWord(p, end);
    takeWord("put", p, end);
  }
}

}  // namespace DRV_FONT
