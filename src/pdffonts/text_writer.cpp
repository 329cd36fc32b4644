// IFont: from text to the codes of a PDF string, and how wide it is. Measuring is writing without an output.
#include <algorithm>
#include <cmath>

#include "fontdriver/text/cjk.h"
#include "fontdriver/text/unicode.h"
#include "foundation/syntax/plain_writer.h"
#include "foundation/text/chars.h"
#include "foundation/text/encoding.h"
#include "pdffonts/font.h"
#include "pdffonts/text_gap.h"

namespace DRV_FONT {
namespace {

constexpr uint8_t kSpace = 0x20;
constexpr uint8_t kReplacement = '?';
// In a column `count` and `DecodeCode` take this advance instead of the glyph's own width.
constexpr uint32_t kVerticalAdvance = 1000;
constexpr uint32_t kDefaultWidth = 1000;  // of a CID that the font dictionary does not list

bool isSymbolUnit(char16_t unit) { return unit >= 0xF000 && unit <= 0xF8FF; }

// The byte code that a symbol font has for a unit.
uint8_t symbolCode(char16_t unit) {
  // The cast keeps the low byte, so 0xF041 and 0x41 both give code 0x41. Units above 0xF8FF fall
  // through to the question mark.
  if (unit < 0x100 || isSymbolUnit(unit)) return static_cast<uint8_t>(unit);
  return unit < 0xF000 ? UnicodeToAnsi(unit) : kReplacement;
}

// The character that begins at `at`, and the units it takes. A broken pair loses its second unit, and the
// whole of it when it begins with a low surrogate.
struct Character {
  char32_t value;
  size_t units;
  bool skipped = false;
};
Character characterAt(std::u16string_view text, size_t at) {
  const char16_t unit = text[at];
  // Two units are reported even when the low surrogate is the last one, so `units` can point past
  // the end. Callers therefore test positions with `<` and cut with `substr`, which stops at the
  // end.
  if (isLowSurrogate(unit)) return {0, 2, true};
  if (!isHighSurrogate(unit) || at + 1 == text.size()) return {unit, 1};
  if (!isLowSurrogate(text[at + 1])) return {unit, 2};
  // D83D DE00 gives 0x10000 + (0x3D << 10) + 0x200 = 0x1F600.
  return {0x10000 + ((unit - 0xD800u) << 10) + (text[at + 1] - 0xDC00u), 2};
}

// A code of a CMap as it stands in a string. A unit is two bytes, unless its low byte is a code by itself.
std::string bytesOfCode(const ICMap&, std::string_view code) { return std::string(code); }
std::string bytesOfCode(const ICMap& encoding, std::u16string_view code) {
  std::string bytes;
  for (char16_t unit : code) bytes += {static_cast<char>(unit >> 8), static_cast<char>(unit)};
  if (code.size() != 1 || code[0] > 0xFF) return bytes;
  // Asks the CMap itself whether the low byte is a complete code. For 0x0041 it decodes 41 41: if
  // one byte is consumed and the CID is not 0, the string gets 41, otherwise 00 41.
  const uint8_t twice[] = {static_cast<uint8_t>(code[0]), static_cast<uint8_t>(code[0])};
  uint16_t cid = 0;
  return encoding.GetCID(twice, cid) == 1 && cid != 0 ? bytes.substr(1) : bytes;
}

}  // namespace

// The caller chooses `gaps`: `measureText` passes one less than the characters, the visible
// extent, while `writeText` passes all of them, the distance the text position moves. With three
// characters and a spacing of 2 that is 4 against 6. Horizontal scaling is a percentage of the
// whole sum, spacing included, and is left out in a column.
double IFont::widthOf(const TextSum& sum, uint32_t gaps, double size, const TextSpacing& spacing) const {
  return (static_cast<double>(sum.width) * scaleOf(size) + sum.spaces * static_cast<double>(spacing.word) +
          gaps * static_cast<double>(spacing.character)) *
         (IsVertical() ? 100 : spacing.scaling) * 0.01;
}

// The number in a TJ array that widens a space. In a column it moves the other way.
void IFont::writeWordSpacing(DEDIRO::CStream& out, double thousandths) const {
  // A positive number moves back, so horizontal text needs the minus: a spacing of 250 goes out as
  // -250.
  writeGap(out, IsVertical() ? thousandths : -thousandths, 1);
}

// One byte a code.

uint8_t IFont::UnicodeToCode(char16_t unit) {
  if (unit < 0x80) return static_cast<uint8_t>(unit);
  // ASCII never reaches this table. A unit that is not in it is recorded as missing and still
  // takes up one code, so the text keeps its length.
  if (const auto code = codes_.UnicodeToCode(unit)) return *code;
  AddMissingChar(unit);
  return kReplacement;
}

uint8_t IFont::SignToCode(char16_t sign) { return symbolCode(sign); }

// Gives exactly one code for each UTF-16 unit, so a surrogate pair becomes two codes. Symbol fonts
// take low units and the symbol range by their low byte, and leave the others to `SignToCode`.
std::string IFont::toCodes(std::u16string_view text) {
  std::string codes(text.size(), 0);
  if (metrics_.symbolic) {
    std::ranges::transform(text, codes.begin(), [this](char16_t unit) {
      return unit < 0x100 || isSymbolUnit(unit) ? static_cast<uint8_t>(unit) : SignToCode(unit);
    });
  } else {
    std::ranges::transform(text, codes.begin(), [this](char16_t unit) { return UnicodeToCode(unit); });
  }
  return codes;
}

// `states` gathers what has to be done before the codes can be written as they are.
IFont::TextSum IFont::sumOf(std::string_view codes, uint32_t& states) const {
  TextSum sum;
  sum.characters = static_cast<uint32_t>(codes.size());
  uint32_t found = 0;  // a local one stays in a register
  for (char c : codes) {
    // An entry of `codeStates_` holds the width of the code in the bits of `kWidth` and its flags
    // in the others, so one lookup serves both.
    const uint32_t state = codeStates_[static_cast<uint8_t>(c)];
    sum.width += state & kWidth;
    sum.spaces += c == ' ';
    found |= state;
  }
  // Flags are added to those the caller already has. A second call for the replaced text therefore
  // does not clear what the first one found.
  states |= found;
  return sum;
}

std::string IFont::printable(std::string_view codes) const {
  std::string result;
  result.reserve(codes.size());
  for (char c : codes) {
    const uint32_t state = codeStates_[static_cast<uint8_t>(c)];
    // Tested before `kNoCharacter`, so a code with both flags is dropped and not replaced.
    if (state & kBelowFirst) continue;
    result += state & kNoCharacter ? static_cast<char>(kReplacement) : c;
  }
  return result;
}

// Two bytes a code.

class CIDTextWriter {
 public:
  // Without `out` it measures. The word spacing is in thousandths of the font size.
  CIDTextWriter(IFont& font, DEDIRO::CStream* out, double wordSpacing)
      : font_(font), out_(out), wordSpacing_(wordSpacing) {}

  // The overloads turn bytes or UTF-16 units into keys, glyphs or CMap codes, depending on the
  // conversion of the font. Both end in `count`, which builds the sum, and with an output the
  // codes gather in `codes_`. The caller has to call `flush` after the last `write`, or the end of
  // the text is lost.
  void write(std::string_view text);
  void write(std::u16string_view text);
  // Writes the codes that are still held back.
  void flush() {
    // Needs an output, so a measuring writer must not come here.
    DEDIRO::WriteEscaped(*out_, codes_);
    codes_.clear();
  }
  const IFont::TextSum& sum() const { return sum_; }

 private:
  bool isSymbolic() const { return font_.metrics_.symbolic; }
  bool isBelowFirst(char32_t code) const { return code < font_.metrics_.firstChar; }

  void writeUnicode(std::u16string_view text);
  void writeDoubleByte(std::string_view text);
  void writeCharacter(char32_t character);
  void writeGlyph(uint16_t glyph);
  void writeKey(uint32_t key);
  void writeSpace();
  template <class Text>
  void writeCMapCodes(Text text);

  void count(uint32_t width) {
    sum_.width += font_.IsVertical() ? kVerticalAdvance : width;
    ++sum_.characters;
  }
  void putCode(uint16_t code) {
    // The high byte goes first. Nothing is gathered while measuring, as there is no stream to
    // empty the buffer into.
    if (out_) codes_ += {static_cast<char>(code >> 8), static_cast<char>(code)};
  }
  void adjustAfterSpace();

  IFont& font_;
  DEDIRO::CStream* out_;
  double wordSpacing_;
  std::string codes_;  // not escaped yet
  IFont::TextSum sum_;
};

void CIDTextWriter::write(std::string_view text) {
  switch (font_.conversion_) {
    case ConversionKind::CJKCodePage:
      // Code page text becomes UTF-16 first and then takes the same path as text that came as
      // UTF-16.
      return writeUnicode(ConvertCJKText(font_.codePage_, text));
    case ConversionKind::DoubleByte:
      return writeDoubleByte(text);
    case ConversionKind::ExternalCMap:
      return writeCMapCodes(text);
    case ConversionKind::GlyphIndexes:
      for (char c : text) writeGlyph(static_cast<uint8_t>(c));
      return;
    default:
      for (char c : text) {
        const auto code = static_cast<uint8_t>(c);
        // The byte 0x20 is a space whatever `encoding_` holds for it, so it always gets the word
        // spacing.
        if (!isBelowFirst(code)) code == kSpace ? writeSpace() : writeCharacter(font_.encoding_[code]);
      }
  }
}

void CIDTextWriter::write(std::u16string_view text) {
  switch (font_.conversion_) {
    case ConversionKind::ExternalCMap:
      return writeCMapCodes(text);
    case ConversionKind::GlyphIndexes:
      for (char16_t glyph : text) writeGlyph(glyph);
      return;
    case ConversionKind::DoubleByte:
      // A unit is already a whole code here, so no lead bytes are paired as in `writeDoubleByte`.
      for (char16_t code : text) {
        if (!isBelowFirst(code)) writeCharacter(code);
      }
      return;
    default:
      return writeUnicode(text);
  }
}

void CIDTextWriter::writeUnicode(std::u16string_view text) {
  if (isSymbolic()) {
    for (char16_t unit : text) {
      // Goes by way of the byte code, so in a symbol font 0xF041 and 0x41 find the same entry of
      // `encoding_`.
      const uint8_t code = symbolCode(unit);
      code == kSpace ? writeSpace() : writeCharacter(font_.encoding_[code]);
    }
    return;
  }
  for (size_t at = 0; at < text.size();) {
    const Character character = characterAt(text, at);
    at += character.units;
    if (!character.skipped && !isBelowFirst(character.value)) writeCharacter(character.value);
  }
}

// A lead byte at the end of the text is a code of its own.
void CIDTextWriter::writeDoubleByte(std::string_view text) {
  for (size_t at = 0; at < text.size(); ++at) {
    char32_t code = static_cast<uint8_t>(text[at]);
    // Bytes from 0x81 up are lead bytes: 82 A0 becomes the single code 0x82A0, and `++at` steps
    // over the second byte. 0x80 stands alone.
    if (code > 0x80 && at + 1 < text.size()) code = code << 8 | static_cast<uint8_t>(text[++at]);
    if (!isBelowFirst(code)) writeCharacter(code);
  }
}

void CIDTextWriter::writeCharacter(char32_t character) {
  // Spaces must leave the common path here, as `writeKey` neither counts them nor writes the word
  // spacing.
  character == kSpace ? writeSpace() : writeKey(character);
}

void CIDTextWriter::writeGlyph(uint16_t glyph) {
  // An index beyond the font's glyphs becomes glyph 0. This comes before the test for the space,
  // which then sees the corrected index.
  if (glyph >= font_.glyphManager_->numGlyphs()) glyph = 0;
  if (glyph == font_.spaceGlyph_) return writeSpace();
  writeKey(font_.keyOfGlyph(glyph));
}

void CIDTextWriter::writeKey(uint32_t key) {
  // Writing goes through `useKey`. Measuring only looks the key up, first among the records and
  // then, below, as a glyph of the font, and reports no missing character.
  const TGlyph* record = out_ ? font_.useKey(key) : font_.glyphManager_->FindByUnicode(key);
  if (record) {
    putCode(record->code);
    return count(record->width);
  }
  const auto glyph = out_ ? std::nullopt : font_.glyphOfKey(key);
  if (glyph) return count(font_.glyphManager_->GetGlyphWidth(*glyph));
  if (out_) font_.AddMissingChar(key);
  // Reached when the key has no glyph. Code 0 keeps a place in the string, and the width counted
  // for it is the font's missing width.
  putCode(0);
  count(font_.metrics_.missingWidth);
}

void CIDTextWriter::writeSpace() {
  putCode(font_.spaceCode_);
  count(font_.spaceWidth_);
  adjustAfterSpace();
}

// Readers add the word spacing only to one-byte codes.
void CIDTextWriter::adjustAfterSpace() {
  // Counted even while measuring, because `widthOf` adds the word spacing once for each counted
  // space.
  ++sum_.spaces;
  if (!out_ || wordSpacing_ == 0) return;
  // The adjustment closes the string in the output, so the codes gathered so far, the space among
  // them, have to be in it first.
  flush();
  font_.writeWordSpacing(*out_, wordSpacing_);
}

// The codes of a font that is not embedded stand in the string as they are: the CMap goes with it.
template <class Text>
void CIDTextWriter::writeCMapCodes(Text text) {
  // With a CMap the keys of the glyph manager are CIDs, which is why `FindByUnicode` and
  // `glyphOfKey` are given one below.
  const TCMapPair& cmaps = *font_.cmaps_;
  while (!text.empty()) {
    uint16_t cid = 0;
    size_t length;
    if constexpr (std::is_same_v<Text, std::string_view>) {
      length = cmaps.encoding->GetCID(DEDIRO::octetsOf(text), cid);
    } else {
      length = cmaps.encoding->GetCIDW(text, cid);
    }
    const Text code = text.substr(0, length);
    // Removes what `substr` really gave and not `length`, which may be larger when the text ends
    // inside a code.
    text.remove_prefix(code.size());

    const TGlyph* record = out_ ? font_.useKey(cid) : font_.glyphManager_->FindByUnicode(cid);
    const auto glyph = record ? std::nullopt : font_.glyphOfKey(cid);
    // CID 0 counts as missing even if a record exists for it.
    const bool isMissing = cid == 0 || (!record && !glyph);
    if (isMissing) {
      uint32_t packed = 0;
      for (size_t i = 0; i < code.size(); ++i) {
        const auto part = static_cast<std::make_unsigned_t<typename Text::value_type>>(code[i]);
        // Packs the code into one number for the report. Bytes go in with the first one lowest, so
        // 82 A0 gives 0xA082. Units go in with the first one highest, so D842 DFB7 gives
        // 0xD842DFB7.
        packed = sizeof(part) == 1 ? packed | uint32_t{part} << (8 * i) : packed << 16 | part;
      }
      font_.AddMissingChar(packed);
    }
    // Stays empty for an embedded font, whose codes are always two bytes. The comparison with a
    // one-byte space further down then fails, as it must.
    const std::string bytes = font_.IsEmbedded() ? std::string() : bytesOfCode(*cmaps.encoding, code);
    if (font_.IsEmbedded()) {
      putCode(record ? record->code : uint16_t{0});
    } else {
      codes_ += bytes;
    }
    // Without the program a reader shows the character in a font of its own.
    const uint32_t missingWidth =
        font_.IsEmbedded() || cid == 0 ? font_.metrics_.missingWidth : kDefaultWidth;
    // When the character is not missing and has no record, `isMissing` guarantees that `glyph`
    // holds a value.
    count(isMissing ? missingWidth : record ? record->width : font_.glyphManager_->GetGlyphWidth(*glyph));
    const bool readersAddSpacing = bytes == " ";
    if (readersAddSpacing) {
      // Only counted: the reader widens this one-byte space itself, and a number in the array
      // would widen it twice.
      ++sum_.spaces;
    } else if (font_.isSpaceCID(cid)) {
      adjustAfterSpace();
    }
  }
}

// Type 0 fonts of imported documents.

IFont::TextSum IFont::writeImported(DEDIRO::CStream* out, std::u16string_view text, double wordSpacing) {
  TextSum sum;
  for (const char32_t character : Utf16ToUtf32(text)) {
    const std::string_view code = encodeCharacter(character);
    if (code.empty()) {
      AddMissingChar(character);
      continue;
    }
    const DecodedCode decoded = DecodeCode(code);
    // Rounds to the nearest whole number and keeps it from 0 to 65535: 499.6 counts as 500, and -3
    // as 0.
    sum.width += static_cast<uint64_t>(std::clamp(decoded.width + 0.5f, 0.0f, 65535.0f));
    ++sum.characters;
    if (character == kSpace) ++sum.spaces;
    if (!out) continue;
    // Comes before the output because it throws for a code without a glyph, which must not reach
    // the string.
    AddUsedCodes(code);
    DEDIRO::WriteEscaped(*out, code);
    // Readers add the word spacing to a space of one byte only.
    if (character == kSpace && !decoded.isSpace && wordSpacing != 0) writeWordSpacing(*out, wordSpacing);
  }
  return sum;
}

IFont::TextSum IFont::writeImported(DEDIRO::CStream* out, std::string_view text, double wordSpacing) {
  return writeImported(out, DEDIRO::AnsiToUnicode(text), wordSpacing);
}

// All fonts.

template <class Text>
double IFont::measureText(Text text, double size, const TextSpacing& spacing) {
  TextSum sum;
  if (conversion_ == ConversionKind::ImportedCMap) {
    sum = writeImported(nullptr, text, 0);
  } else if (IsCIDFont()) {
    CIDTextWriter writer(*this, nullptr, 0);
    writer.write(text);
    sum = writer.sum();
  } else if constexpr (std::is_same_v<Text, std::u16string_view>) {
    // Calls the byte version, which takes the last branch. The temporary string lives until that
    // call returns.
    return measureText(std::string_view(toCodes(text)), size, spacing);
  } else {
    uint32_t states = 0;
    sum = sumOf(text, states);
    if (states & (kNoCharacter | kBelowFirst)) sum = sumOf(printable(text), states);
  }
  // Without the test for 0, the unsigned `characters - 1` would wrap around to a huge number of
  // gaps.
  return sum.characters == 0 ? 0 : widthOf(sum, sum.characters - 1, size, spacing);
}

bool IFont::HasCharacter(char32_t character) const {
  // Control characters and the space count as present in every font, and a symbol font claims all
  // characters.
  if (character <= kSpace || metrics_.symbolic) return true;
  if (conversion_ == ConversionKind::ImportedCMap) return !encodeCharacter(character).empty();
  if (IsCIDFont()) return glyphOfKey(character).has_value();
  const auto code = codes_.UnicodeToCode(character);
  // An imported font can name a character in its encoding without having it, so its width must
  // also be above 0.
  return code && (!IsImported() || widths_[*code] > 0);
}

double IFont::GetTextWidth(std::string_view text, double size, const TextSpacing& spacing) {
  return measureText(text, size, spacing);
}
double IFont::GetTextWidth(std::u16string_view text, double size, const TextSpacing& spacing) {
  return measureText(text, size, spacing);
}

// Writes into a string that the caller has already opened and leaves it open. The returned width
// covers the spacing after the last character too.
template <class Text>
TextRun IFont::writeText(DEDIRO::CStream& out, Text text, double size, const TextSpacing& spacing) {
  if (conversion_ == ConversionKind::ImportedCMap) {
    const int64_t start = out.GetSize();
    const TextSum sum = writeImported(&out, text, spacing.word / scaleOf(size));
    return {widthOf(sum, sum.characters, size, spacing), sum.spaces, out.GetSize() - start};
  }
  if (IsCIDFont()) {
    const int64_t start = out.GetSize();
    CIDTextWriter writer(*this, &out, spacing.word / scaleOf(size));
    writer.write(text);
    writer.flush();
    const TextSum& sum = writer.sum();
    return {widthOf(sum, sum.characters, size, spacing), sum.spaces, out.GetSize() - start};
  }
  if constexpr (std::is_same_v<Text, std::u16string_view>) {
    return writeText(out, std::string_view(toCodes(text)), size, spacing);
  } else {
    uint32_t states = 0;
    TextSum sum = sumOf(text, states);
    // Declared outside the block because `text` views it until the codes are written.
    std::string replaced;
    if (states & (kNoCharacter | kBelowFirst)) {
      replaced = printable(text);
      text = replaced;
      sum = sumOf(text, states);
    }
    // Must come before the output: it adds codes used for the first time to the font and records
    // those without a glyph.
    if (states & kNew) useCodes(text);
    const int64_t bytes = states & kEscaped ? DEDIRO::WriteEscaped(out, text) : out.Write(text);
    return {widthOf(sum, sum.characters, size, spacing), sum.spaces, bytes};
  }
}

void IFont::useCodes(std::string_view codes) {
  for (char c : codes) {
    uint32_t& state = codeStates_[static_cast<uint8_t>(c)];
    if (!(state & kNew)) continue;
    const bool hasGlyph = AddCode(static_cast<uint8_t>(c));
    // Each code is added once. `kNoGlyph` stays in its state, where `AddUsedCodes` finds it later.
    state &= ~kNew;
    if (hasGlyph) continue;
    state |= kNoGlyph;
    AddMissingChar(static_cast<uint8_t>(c));
  }
}

void IFont::AddUsedCodes(std::string_view codes) {
  if (IsCIDFont()) return;
  useCodes(codes);
  uint32_t states = 0;
  sumOf(codes, states);
  // A missing glyph is an error here, while `writeText` only records it.
  if (states & kNoGlyph) throw DEDIRO::CDrvException(kMissingGlyph);
}

TextRun IFont::WriteText(DEDIRO::CStream& out, std::string_view text, double size,
                         const TextSpacing& spacing) {
  ++useCount_;
  return writeText(out, text, size, spacing);
}
TextRun IFont::WriteText(DEDIRO::CStream& out, std::u16string_view text, double size,
                         const TextSpacing& spacing) {
  ++useCount_;
  return writeText(out, text, size, spacing);
}

int64_t IFont::WriteTextCodes(DEDIRO::CStream& out, std::u16string_view text,
                              std::span<const int32_t> advances, double size, float scaling) {
  const bool hasUnits = conversion_ == ConversionKind::SingleByte || conversion_ == ConversionKind::Unicode ||
                        conversion_ == ConversionKind::GlyphIndexes;
  if (!hasUnits) throw DEDIRO::CDrvException(kBadCodePage);
  // Counted once here, as the loop below calls `writeText`, which does not count, for each
  // character.
  ++useCount_;
  // Units of the symbol range are byte codes of the font, whether it is a symbol font or not.
  std::u16string units(text);
  if (!metrics_.symbolic && conversion_ != ConversionKind::GlyphIndexes) {
    for (char16_t& unit : units) {
      // 0xF0E4 becomes the character that `encoding_` has for 0xE4.
      if (isSymbolUnit(unit)) unit = encoding_[unit & 0xFF];
    }
  }
  const TextSpacing none;
  if (advances.empty()) return writeText(out, std::u16string_view(units), size, none).bytes;

  const int64_t start = out.GetSize();
  const double unit = scaleOf(size) * (scaling / 100.0);  // adjustments are scaled as the glyphs are
  double carry = 0;  // the adjustment that is still to be written, in text-space units
  for (size_t at = 0; at < units.size();) {
    // A surrogate pair has to be written as one character, so the advances of both its units are
    // added up below. Units beyond the end of `advances` add 0.
    const size_t length = conversion_ == ConversionKind::Unicode ? characterAt(units, at).units : 1;
    const auto character = std::u16string_view(units).substr(at, length);
    const double natural = writeText(out, character, size, none).width * scaling * 0.01;
    int64_t wanted = 0;
    for (size_t i = at; i < std::min(at + length, advances.size()); ++i) wanted += advances[i];
    at += length;
    // Nothing follows the last character, so its difference is not written.
    if (at < units.size()) WriteKerningClamped(out, wanted, natural, unit, carry);
  }
  return out.GetSize() - start;
}

// Small differences gather until they are worth a number. A character is drawn together with the one before
// it by at most 50 thousandths at a time.
void IFont::WriteKerningClamped(DEDIRO::CStream& out, int64_t wanted, double natural, double unit,
                                double& carry) {
  constexpr double kLeast = 10, kMost = 50;
  // Positive when the glyph is wider than wanted, which is the sign that moves back. With `unit`
  // 0.01, a natural width of 7 and 6 wanted, it is 100: 50 is written and 0.5 carried to the next
  // character.
  const double difference = (natural - static_cast<double>(wanted) + carry) / unit;
  double written = 0;
  if (std::abs(difference) > kLeast) written = std::trunc(difference);
  // Caps only movement backwards. Forward gaps have no limit, nor has a character with a wanted
  // advance of 0, which is meant to stand on its neighbour.
  if (wanted != 0) written = std::min(written, kMost);
  if (written != 0) writeGap(out, written);
  carry = (difference - written) * unit;
}

// Codes as they stand in the document.

DecodedCode IFont::DecodeCode(std::string_view codes) const {
  DecodedCode result;
  if (!IsCIDFont()) {
    const auto code = static_cast<uint8_t>(codes[0]);
    result = {1, widths_[code], code == kSpace, {}};
    if (encoding_[code]) result.text = encoding_[code];
    return result;
  }
  const TGlyph* record = nullptr;
  if (cmaps_ && !IsEmbedded()) {
    uint16_t cid = 0;
    result.length = std::min(cmaps_->encoding->GetCID(DEDIRO::octetsOf(codes), cid), codes.size());
    result.isSpace = result.length == 1 && codes[0] == kSpace;
    record = glyphManager_->FindByUnicode(cid);
  } else {
    result.length = std::min<size_t>(2, codes.size());
    // A single byte left over is consumed without a lookup.
    if (codes.size() < 2) return result;
    record = glyphManager_->FindByCode(
        static_cast<uint16_t>(static_cast<uint8_t>(codes[0]) << 8 | static_cast<uint8_t>(codes[1])));
  }
  result.width = static_cast<float>(IsVertical() ? kVerticalAdvance : record ? record->width : kDefaultWidth);
  if (record) result.text = textOf(*record);
  return result;
}

size_t IFont::MeasureNextChar(std::string_view codes, double& width, std::u16string& text,
                              const TextSpacing& spacing) const {
  width = 0;
  text.clear();
  if (codes.empty()) return 0;
  DecodedCode code = DecodeCode(codes);
  // The character spacing belongs to every code, the word spacing only to those marked as a space.
  // The size is the font's current `size_`.
  width = (code.width * scaleOf(size_) + spacing.character + (code.isSpace ? spacing.word : 0)) *
          spacing.scaling * 0.01;
  text = std::move(code.text);
  return code.length;
}

double IFont::MeasureTextUnicode(std::string_view codes, std::u16string& text,
                                 const TextSpacing& spacing) const {
  double width = 0;
  while (!codes.empty()) {
    double advance;
    std::u16string character;
    codes.remove_prefix(MeasureNextChar(codes, advance, character, spacing));
    width += advance;
    // A code without a known text leaves one U+0000, so it still shows in the result.
    text += character.empty() ? std::u16string(1, 0) : character;
  }
  return width;
}

double IFont::GetTextWidthA(std::string_view codes, const TextSpacing& spacing) const {
  std::u16string text;
  const bool hasPairs = IsCIDFont() && !cmaps_ && !imported_;
  // With two-byte codes an odd last byte is left out: of 5 bytes 4 are measured.
  return MeasureTextUnicode(codes.substr(0, hasPairs ? codes.size() & ~size_t{1} : codes.size()), text,
                            spacing);
}

}  // namespace DRV_FONT
