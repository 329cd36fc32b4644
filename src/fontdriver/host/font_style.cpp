#include "fontdriver/host/font_style.h"

#include <algorithm>

#include "fontdriver/host/weight_words.h"

namespace DRV_FONT {
namespace {

constexpr size_t kLongestName = 127;

// The length of a slant at the end of the name, with the hyphen in front of it.
size_t slantLength(std::string_view name) {
  for (const std::string_view word : {"Italic", "Oblique"}) {
    if (name.size() <= word.size() || !name.ends_with(word)) continue;
    return word.size() + (name[name.size() - word.size() - 1] == '-' ? 1 : 0);
  }
  return 0;
}

// Adds the style at the end of the name to `style` and returns its length.
size_t ParseStyleSuffix(std::string_view name, bool weightIsKnown, uint32_t& style) {
  const size_t slant = slantLength(name);
  if (slant > 0) style |= fsItalic;
  const std::string_view rest = name.substr(0, name.size() - slant);
  if (rest.size() <= 3 || rest.ends_with(',') || weightIsKnown) return slant;
  const auto found =
      std::ranges::find_if(kWeightWords, [&](const WeightWord& each) { return rest.ends_with(each.word); });
  if (found == std::end(kWeightWords)) return 0;
  style |= uint32_t{found->weight} << kWeightShift;
  return found->word.size() + slant;
}

}  // namespace

FontNameAndStyle GetFontStyleAndName(const FontDescription& font) {
  uint32_t style = font.isItalic ? fsItalic : 0u;
  if (font.fontWeight) {
    style |= static_cast<uint32_t>(std::clamp(*font.fontWeight, 0.f, 1000.f)) << kWeightShift;
  }
  if (!font.fontFamily.empty()) return {font.fontFamily.substr(0, kLongestName), style, true};

  std::string_view name = font.fontName;
  if (name.starts_with('/')) name.remove_prefix(1);
  if (name.empty()) name = font.baseFont;
  if (name.size() >= 8 && name[6] == '+') name.remove_prefix(7);  // subset tag
  const auto result = [&](std::string_view part, bool isFamily) {
    return FontNameAndStyle{std::string(part.substr(0, kLongestName)), normaliseStyle(style), isFamily};
  };
  if (const size_t comma = name.find(','); comma != name.npos) {
    ParseStyleSuffix(name.substr(comma), font.fontWeight.has_value(), style);
    return result(name.substr(0, comma), true);
  }
  const size_t family = name.size() - ParseStyleSuffix(name, font.fontWeight.has_value(), style);
  // "Times-Bold" is a PostScript name, "TimesBold" a family with its style.
  const bool isNamed = family < name.size() && family > 0 && name[family - 1] != '-';
  if (!isNamed) return result(name, false);
  return result(name.substr(0, family), true);
}

}  // namespace DRV_FONT
