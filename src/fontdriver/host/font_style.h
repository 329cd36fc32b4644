// Style words: what a caller asks for, which of the styles at hand comes nearest, and the style that a font
// name tells.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <optional>
#include <string>

#include "fontdriver/font_types.h"

namespace DRV_FONT {

// The style word as a font takes it: with a weight in place of the bold bit, and without width class.
constexpr uint32_t normaliseStyle(uint32_t style) {
  const uint32_t known = style & 0xFFFFF80F;
  if (known >= 100u << kWeightShift) return known;
  return (style & (fsItalic | fsUnderlined | fsStriked)) | (style & kBoldBit ? fsBold : fsRegular);
}

// Whether the font is so much lighter than the text is to be that an outline has to make it bold. Text of
// regular weight is as thin as its font.
constexpr bool lacksWeight(uint32_t wanted, uint32_t fileStyle) {
  constexpr uint32_t kRegular = 400, kVisibleStep = 200;
  return weightOf(wanted) > kRegular && weightOf(wanted) > weightOf(fileStyle) + kVisibleStep;
}

class StyleRequest {
 public:
  explicit StyleRequest(uint32_t asked) : style_(normaliseStyle(asked)) {}

  uint32_t style() const { return style_; }
  uint32_t weight() const { return weightOf(style_); }
  bool isItalic() const { return style_ & fsItalic; }

  // Lines at the text and the old bold bit say nothing about the font.
  bool isExact(uint32_t candidate) const { return ((candidate ^ style_) & 0xFFFFFFF1) == 0; }
  // An upright text gets no italic font, and no light or regular text one that is much heavier.
  bool accepts(uint32_t candidate) const {
    if ((candidate & fsItalic) && !isItalic()) return false;
    return weightOf(candidate) <= weight() + 100 || !((candidate & kBoldBit) || weight() < 301);
  }
  // The nearest style has the least distance: the right slant comes first, then the weight.
  int32_t distance(uint32_t candidate) const {
    const int32_t weights = static_cast<int32_t>(weightOf(candidate)) - static_cast<int32_t>(weight());
    return std::abs(weights) + ((candidate ^ style_) & fsItalic ? 10000 : 0);
  }

 private:
  uint32_t style_;
};

// What the descriptor of an imported font says of its name and style. An absent name is empty.
struct FontDescription {
  std::string baseFont;
  std::string fontName;
  std::string fontFamily;
  std::optional<float> fontWeight;
  bool isItalic = false;  // by its flags or its angle
};

struct FontNameAndStyle {
  std::string name;  // at most 127 characters
  uint32_t style = 0;
  bool isFamily = false;  // else a PostScript name
};
FontNameAndStyle GetFontStyleAndName(const FontDescription& font);

}  // namespace DRV_FONT
