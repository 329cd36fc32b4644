// The clear part of a Type 1 font: its dictionary, encoding and header.
#include <algorithm>
#include <cmath>
#include <optional>

#include "fontdriver/host/weight_words.h"
#include "fontdriver/type1/type1_file.h"
#include "fontdriver/type1/type1_lexer.h"
#include "fontdriver/type1/type1_program.h"
#include "foundation/syntax/scan.h"
#include "foundation/text/chars.h"
#include "foundation/text/encoding.h"

namespace DRV_FONT {

namespace {

// The clamp comes first because casting a double outside the range of int16_t is undefined. The
// cast then cuts the fraction towards zero, so -12.7 becomes -12.
int16_t toInt16(double value) { return static_cast<int16_t>(std::clamp(value, -32768.0, 32767.0)); }

// The first word of a string like (SemiBold Italic).
uint16_t ParseWeight(const uint8_t*& p, const uint8_t* end) {
  // p stands at the opening parenthesis, which is stepped over without a check. At the end of the
  // text the word is empty.
  const uint8_t* word = p < end ? DEDIRO::SkipWhiteSpace(p + 1, end) : end;
  const std::string_view name = wordAt(word, end);
  const auto* known = std::ranges::find(kWeightWords, name, &WeightWord::word);
  p = DEDIRO::SkipString(p, end);
  // A word that the table lacks counts as 500, which styleWord does not make bold.
  return known == std::end(kWeightWords) ? 500 : known->weight;
}

// "[" or "{" and `count` numbers.
bool readNumbers(const uint8_t*& p, const uint8_t* end, double* numbers, size_t count) {
  // The bracket is not checked and the closing one is not read; scanKeys later passes over it like
  // any other byte.
  if (p < end) ++p;
  for (size_t i = 0; i < count; ++i) {
    p = DEDIRO::SkipSpaceAndComments(p, end);
    if (!readReal(p, end, numbers[i])) return false;
  }
  return true;
}

// The box is written only after all four numbers were read, so a failure leaves the old one in
// place.
bool ParseBBox(std::array<int16_t, 4>& box, const uint8_t*& p, const uint8_t* end) {
  double numbers[4];
  if (!readNumbers(p, end, numbers, 4)) return false;
  std::transform(numbers, std::end(numbers), box.begin(), toInt16);
  return true;
}

// The units of an em: how long (1, 0) becomes under the inverse of the matrix. A matrix without an inverse
// counts as the usual one.
bool ParseFontMatrix(uint16_t& unitsPerEm, const uint8_t*& p, const uint8_t* end) {
  double m[6];
  if (!readNumbers(p, end, m, 6)) return false;
  // For 0.001 0 0 0.001 the determinant is 0.000001, the first quotient 1000 and the second 0,
  // which gives 1000 units.
  const double determinant = m[0] * m[3] - m[1] * m[2];
  // The division may end just below a whole number.
  const double units = std::hypot(m[3] / determinant, m[1] / determinant) + 0.001;
  // A determinant of zero makes the quotients infinite or not a number. Both fail this test, so
  // the cast never sees a value that uint16_t cannot hold.
  unitsPerEm = units >= 1 && units < 65536 ? static_cast<uint16_t>(units) : 1000;
  return true;
}

// The slash may be missing. With a delimiter at p the name is empty and p stays there.
std::string readName(const uint8_t*& p, const uint8_t* end) {
  if (p < end && *p == '/') ++p;
  std::string name(wordAt(p, end));
  p += name.size();
  return name;
}

// dup 65 /A put dup 66 /B put ...
void readEncodingEntries(const uint8_t*& p, const uint8_t* end, std::vector<std::string>& names) {
  // Ends at the first word other than "dup", such as "readonly" or "def". `names` must have 256
  // entries, since a code is checked only against 255.
  while (takeWord("dup", p, end)) {
    uint32_t code;
    if (!readUnsigned(p, end, code)) return;
    p = DEDIRO::SkipSpaceAndComments(p, end);
    if (code > 255 || p == end || *p != '/') failType1(kBadEncoding);
    ++p;
    // A code that comes twice keeps its last name.
    names[code] = readName(p, end);
    p = DEDIRO::SkipSpaceAndComments(p, end);
    skipWord(p, end);  // put
  }
}

TType1Encoding ReadEncoding(const uint8_t*& p, const uint8_t* end) {
  // A predefined encoding is known by its name alone and gets no list of names. Callers must look
  // at isOwn before they use the codes.
  for (std::string_view name : {"StandardEncoding", "ISOLatin1Encoding", "ExpertEncoding"}) {
    if (takeWord(name, p, end)) return {.isOwn = false, .names = {}};
  }
  TType1Encoding encoding;
  encoding.names.resize(256);
  if (p < end && *p == '[') {
    ++p;
    // Codes follow from the order in the array. Reading stops at the first thing that is no name
    // or after 256 names, and the codes left over stay empty.
    for (std::string& name : encoding.names) {
      p = DEDIRO::SkipSpaceAndComments(p, end);
      if (p == end || *p != '/') break;
      ++p;
      name = readName(p, end);
    }
  } else {
    uint32_t count;
    // The count is only checked against the limit. The list keeps its 256 entries whatever the
    // font announces.
    if (!readUnsigned(p, end, count) || count > 256) failType1(kBadEncoding);
    p = DEDIRO::SkipSpaceAndComments(p, end);
    skipWord(p, end);  // array
    // A digit here begins the loop that fills the array with .notdef. It is skipped, not run, so
    // codes without an entry of their own stay empty instead of being called .notdef.
    if (p < end && DEDIRO::IsDigit(*p)) {
      // 0 1 255 {1 index exch /.notdef put} for
      p = std::find(p, end, '{');
      if (p == end) failType1(kBadEncoding);
      p = DEDIRO::SkipSpaceAndComments(DEDIRO::SkipPSArray(p, end), end);
      skipWord(p, end);
      // Behind "for" must come "dup", or "def" when there are no entries. Only the first letter is
      // tested.
      if (p == end || *p != 'd') failType1(kBadEncoding);
    }
    readEncodingEntries(p, end, encoding.names);
  }
  const auto isNamed = [](const std::string& name) { return !name.empty(); };
  const auto first = std::ranges::find_if(encoding.names, isNamed);
  const auto last = std::find_if(encoding.names.rbegin(), encoding.names.rend(), isNamed);
  // With names at 65 and 66 only, this gives 65 and 66. Without any name firstCode becomes 256,
  // which ParseFontDict takes as the sign of an empty encoding. A .notdef written out in the font
  // counts as a name here.
  encoding.firstCode = static_cast<uint16_t>(first - encoding.names.begin());
  encoding.lastCode = static_cast<uint16_t>(encoding.names.rend() - last - 1);
  return encoding;
}

// Bytes that the name writes as # and two digits.
std::string unescape(std::string_view name) {
  // Behind the end there is no digit, so a # among the last two characters is copied as it stands.
  // "A#20B" becomes "A B".
  const auto digit = [&](size_t i) {
    return i < name.size() ? DEDIRO::HexDigit(static_cast<uint8_t>(name[i])) : -1;
  };
  std::string text;
  for (size_t i = 0; i < name.size(); ++i) {
    if (name[i] == '#' && digit(i + 1) >= 0 && digit(i + 2) >= 0) {
      text += static_cast<char>(digit(i + 1) << 4 | digit(i + 2));
      i += 2;
    } else {
      text += name[i];
    }
  }
  return text;
}

uint32_t styleWord(std::optional<uint16_t> weight, bool isItalic) {
  // The weight is rounded down to hundreds, 400 when the font gives none. The test for bold uses
  // the weight before rounding: 650 is stored as 600 and is still bold.
  const uint32_t hundreds = weight.value_or(400) / 100 * 100;
  uint32_t style = hundreds << kWeightShift;
  if (weight.value_or(400) > 600) style |= kBoldBit;
  if (isItalic) style |= fsItalic;
  return style;
}

void readHeader(std::span<const uint8_t> sample, TType1Header& header) {
  const std::string_view text = DEDIRO::charsOf(sample);
  // Bytes before the header line are passed over, for instance the segment header of a PFB file.
  const size_t start = text.find("%!");
  if (start == text.npos) failType1(kReadFailed);
  const std::string_view line = text.substr(start);
  if (!line.starts_with("%!PS-AdobeFont-1") && !line.starts_with("%!FontType")) failType1(kReadFailed);

  const uint8_t* end = sample.data() + sample.size();
  std::optional<uint16_t> weight;
  double italicAngle = 0;
  const auto read = [&](std::string_view key, const uint8_t*& p) {
    if (key == "Blend") {
      failType1(kMultipleMaster);
    } else if (key == "Encoding") {
      // The result is dropped. Reading moves p behind the entries, so that scanKeys does not take
      // glyph names for keys.
      ReadEncoding(p, end);
    } else if (key == "FontName") {
      header.postScriptName = unescape(readName(p, end));
    } else if (key == "FamilyName") {
      const DEDIRO::TPDFString name = DEDIRO::ParsePDFString(p, end);
      if (!name.found) failType1(kReadFailed);
      std::string family = name.value;
      if (name.isHex) DEDIRO::HexToBin(name.value, family);
      header.familyName = DEDIRO::AnsiToUnicode(family);
      p = name.next;
    } else if (key == "isFixedPitch") {
      header.isFixedPitch = takeWord("true", p, end);
    } else if (key == "ItalicAngle") {
      // Without a number the angle stays 0, and the key still counts as read.
      readReal(p, end, italicAngle);
    } else if (key == "Weight") {
      weight = ParseWeight(p, end);
    } else {
      return false;
    }
    return true;
  };
  // The sample must reach as far as "eexec". If it ends earlier, keys may be missing and the
  // header is refused.
  if (scanKeys(sample.data() + start, end, read) == end) failType1(kReadFailed);
  if (header.postScriptName.empty()) failType1(kReadFailed);
  if (header.familyName.empty()) header.familyName = DEDIRO::AnsiToUnicode(header.postScriptName);
  // An angle other than zero, to either side, makes the font italic.
  header.style = styleWord(weight, italicAngle != 0);

  const std::string& name = header.postScriptName;
  // A subset name has six characters and a plus sign in front, as in ABCDEF+ZapfDingbats. The size
  // of 8 ensures that something follows the plus sign.
  const bool isSubset = name.size() >= 8 && name[6] == '+';
  header.isDingbats =
      isSubset ? name.substr(7) == "ZapfDingbats" : name == "ZapfDingbats" || name == "Dingbats";
}

}  // namespace

// The header is emptied first, so nothing from an earlier font remains. After an error code it may
// be partly filled.
int32_t CType1Program::Parse(std::span<const uint8_t> sample, TType1Header& header) {
  try {
    header = {};
    readHeader(sample, header);
    return 0;
  } catch (const DEDIRO::CDrvException& e) {
    return e.code();
  }
}

// Stores lengths as the font gives them, in glyph units. GetMetrics converts them later, when the
// matrix is known, because FontMatrix may come behind the keys that depend on it.
int32_t CType1Program::ParseFontDict(TFontMetrics& metrics) {
  const uint8_t* end = clear_.data() + clear_.size();
  const auto readPosition = [&](const uint8_t*& p, int16_t& value) {
    double number;
    if (readReal(p, end, number)) value = toInt16(number);
  };
  const auto read = [&](std::string_view key, const uint8_t*& p) {
    if (key == "Blend") {
      failType1(kMultipleMaster);
    } else if (key == "Encoding") {
      encoding_ = ReadEncoding(p, end);
      // An encoding of the font's own must name at least one code, since firstCode and lastCode
      // later become the range of characters.
      if (encoding_.isOwn && encoding_.firstCode == 256) failType1(kBadEncoding);
      metrics.symbolic = encoding_.isOwn;
    } else if (key == "FontBBox") {
      if (!ParseBBox(metrics.fontBBox, p, end)) failType1(kReadFailed);
      const auto& [xMin, yMin, xMax, yMax] = metrics.fontBBox;
      // A box without width or height counts as not given. GetMetrics then takes the box of the
      // outlines.
      hasFontBBox_ = xMin < xMax && yMin < yMax;
    } else if (key == "FontMatrix") {
      if (!ParseFontMatrix(unitsPerEm_, p, end)) failType1(kReadFailed);
    } else if (key == "isFixedPitch") {
      metrics.fixedPitch = takeWord("true", p, end);
    } else if (key == "ItalicAngle") {
      double angle;
      if (readReal(p, end, angle)) metrics.italicAngle = static_cast<float>(angle);
    } else if (key == "UnderlinePosition") {
      readPosition(p, metrics.underlinePosition);
    } else if (key == "UnderlineThickness") {
      readPosition(p, metrics.underlineThickness);
    } else if (key == "Weight") {
      metrics.weight = ParseWeight(p, end);
    } else {
      return false;
    }
    return true;
  };
  try {
    // Unlike readHeader, this does not ask for "eexec": reaching the end of the clear part is no
    // error.
    scanKeys(clear_.data(), end, read);
    return 0;
  } catch (const DEDIRO::CDrvException& e) {
    return e.code();
  }
}

// The program gives lengths in glyph units.
void CType1Program::GetMetrics(TFontMetrics& metrics) const {
  // Converts to thousandths of an em: with 2048 units, 1434 becomes 700. Since the metrics are
  // scaled in place, a second call with the same object would scale them again.
  const auto scaled = [&](double value) { return toInt16(value * 1000 / unitsPerEm_); };
  // outlineBox_ grows while Type1Machine measures the glyphs, so that must be done before.
  if (!hasFontBBox_) metrics.fontBBox = outlineBox_;
  std::ranges::transform(metrics.fontBBox, metrics.fontBBox.begin(), scaled);
  const int32_t yMin = metrics.fontBBox[1], yMax = metrics.fontBBox[3];
  metrics.descent = static_cast<int16_t>(yMin);
  metrics.ascent = static_cast<int16_t>(yMax);
  metrics.lineHeight = static_cast<uint16_t>(yMax - yMin);
  // An estimate from the box: -200 to 900 gives 700. The loop below replaces it where the font has
  // an H with a height.
  metrics.capHeight = toInt16(yMin + yMax);
  // A negative value would wrap around in the unsigned field, hence the limit at zero.
  metrics.xHeight = static_cast<uint16_t>(std::max(0.0, 0.7 * metrics.capHeight));
  if (!glyphs_.empty()) {
    metrics.missingWidth = metrics.defaultAdvance = static_cast<uint16_t>(scaled(glyphs_[0].width));
  }
  // The defaults are already thousandths of an em and must not be scaled. Zero counts as not
  // given.
  metrics.underlinePosition = metrics.underlinePosition == 0 ? -100 : scaled(metrics.underlinePosition);
  metrics.underlineThickness = metrics.underlineThickness <= 0 ? 50 : scaled(metrics.underlineThickness);
  metrics.strikeoutSize = metrics.underlineThickness;

  metrics.symbolic = encoding_.isOwn;
  if (encoding_.isOwn) {
    metrics.firstChar = encoding_.firstCode;
    metrics.lastChar = encoding_.lastCode;
  } else {
    // Measured heights of H and x are better than the estimates above, which stay when a glyph is
    // absent or has no height. Code 0 marks a glyph without a code and does not count for
    // firstChar.
    for (const TType1Glyph& glyph : glyphs_) {
      if (glyph.code == 'H' && glyph.height > 0) metrics.capHeight = scaled(glyph.height);
      if (glyph.code == 'x' && glyph.height > 0)
        metrics.xHeight = static_cast<uint16_t>(scaled(glyph.height));
      if (glyph.code != 0) metrics.firstChar = std::min(metrics.firstChar, glyph.code);
    }
    if (metrics.firstChar > 255) metrics.firstChar = 32;
    // The last code is estimated from the number of glyphs, not read from their codes: 32 and 100
    // glyphs give 131.
    metrics.lastChar = static_cast<uint16_t>(std::min<size_t>(metrics.firstChar + glyphs_.size() - 1, 255));
  }
  // Must come last, since the loop above may have replaced xHeight.
  metrics.strikeoutPosition = static_cast<int16_t>(metrics.xHeight / 2);
}

}  // namespace DRV_FONT
