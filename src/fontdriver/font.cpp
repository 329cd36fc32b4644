/*
 * Converts UTF-16 text to the font's one-byte codes and works out widths. The methods for wide
 * text convert with toCodes() and then follow the path of the byte versions: measure() sums the
 * raw widths, and widthOf() applies size and spacing. The tables come from setCodes(), which has
 * to run first. Converting also records missing characters, so even GetTextWidthW() changes the
 * font.
 */
#include "fontdriver/font.h"

#include <algorithm>

#include "foundation/plain_writer.h"

namespace DRV_FONT {
namespace {

constexpr uint8_t kSpace = 0x20;
constexpr uint8_t kReplacement = '?';

double widthOf(const TextRun& run, size_t characters, double scale, const TextSpacing& spacing) {
  // A width sum of 1000 at size 10 gives 10; one space with word spacing 2 and four characters at
  // 0.5 make it 14, and a scaling of 50 halves that to 7.
  return (run.width * scale + run.spaces * static_cast<double>(spacing.word) +
          static_cast<double>(characters) * spacing.character) *
         spacing.scaling * 0.01;
}

}  // namespace

void IFont::setCodes(int32_t codePage, const std::array<char16_t, 256>& encoding,
                     const std::array<uint16_t, 256>& widths) {
  codePage_ = codePage;
  encoding_ = encoding;
  widths_ = widths;
  codes_.clear();
  for (size_t code = 0x80; code < encoding.size(); ++code) {
    if (encoding[code]) codes_.emplace_back(encoding[code], static_cast<uint8_t>(code));
  }
  std::sort(codes_.begin(), codes_.end());
}

uint8_t IFont::UnicodeToCode(char16_t unit) {
  if (unit < 0x80 && encoding_[unit] == unit) return static_cast<uint8_t>(unit);
  const bool isSymbolCode = unit < 0x100 || (unit >= 0xF000 && unit <= 0xF8FF);
  // The cast keeps the low byte: 0xF041 becomes 0x41.
  if (codePage_ == cpSymbol && isSymbolCode) return static_cast<uint8_t>(unit);
  // Pairs are sorted by value and then by code, so a search from code 0 finds the lowest code
  // where several share a value.
  const auto place = std::lower_bound(codes_.begin(), codes_.end(), std::pair<char16_t, uint8_t>(unit, 0));
  if (place != codes_.end() && place->first == unit) return place->second;
  // The tables have one code for the two spaces and for the two kinds of mu.
  if (unit == 0x00A0) return kSpace;
  if (unit == 0x00B5 && encoding_[0xB5] == 0x03BC) return 0xB5;
  if (std::find(missing_.begin(), missing_.end(), unit) == missing_.end()) missing_.push_back(unit);
  return kReplacement;
}

std::string IFont::toCodes(std::u16string_view text) {
  std::string codes(text.size(), 0);
  std::transform(text.begin(), text.end(), codes.begin(),
                 [this](char16_t unit) { return static_cast<char>(UnicodeToCode(unit)); });
  return codes;
}

TextRun IFont::measure(std::string_view codes) const {
  TextRun run;
  uint64_t sum = 0;
  for (char c : codes) {
    const uint8_t code = static_cast<uint8_t>(c);
    sum += widths_[code];
    run.spaces += code == kSpace;
  }
  run.width = static_cast<double>(sum);
  return run;
}

double IFont::GetTextWidth(std::string_view text, const TextSpacing& spacing) const {
  // Without this, size() - 1 would wrap round to a huge count.
  if (text.empty()) return 0;
  return widthOf(measure(text), text.size() - 1, size_ / 1000, spacing);
}

double IFont::GetTextWidthW(std::u16string_view text, const TextSpacing& spacing) {
  return GetTextWidth(toCodes(text), spacing);
}

TextRun IFont::WriteTextA(DEDIRO::CStream& out, std::string_view text, const TextSpacing& spacing) {
  TextRun run = measure(text);
  run.width = widthOf(run, text.size(), size_ / 1000, spacing);
  run.bytes = DEDIRO::WriteEscaped(out, text);
  return run;
}

TextRun IFont::WriteTextW(DEDIRO::CStream& out, std::u16string_view text, const TextSpacing& spacing) {
  return WriteTextA(out, toCodes(text), spacing);
}

uint32_t IFont::GetNewMissingGlyphs() {
  // The list only grows: with 3 entries at the first call and 5 at the second, the results are 3
  // and 2.
  const size_t before = std::exchange(reportedMissing_, missing_.size());
  return static_cast<uint32_t>(missing_.size() - before);
}

}  // namespace DRV_FONT
