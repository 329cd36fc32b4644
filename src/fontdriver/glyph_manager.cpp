#include "fontdriver/glyph_manager.h"

namespace DRV_FONT {

uint16_t IGlyphManager::CodeToGlyph(uint32_t code) const {
  const auto glyph = findGlyph(code);
  return glyph && *glyph < numGlyphs_ ? *glyph : defaultGlyph_;
}

bool IGlyphManager::HasGlyph(uint32_t code) const {
  const auto glyph = findGlyph(code);
  return glyph && *glyph < numGlyphs_ && *glyph != notdefGlyph_;
}

uint32_t IGlyphManager::GlyphToCode(uint16_t glyph) const {
  if (codeOfGlyph_.empty()) {
    codeOfGlyph_.resize(size_t{numGlyphs_} + 1);
    // Downwards, so that the lowest code of a glyph stays.
    for (uint32_t code = lastMappedCode(); code > 0; --code) {
      const auto found = findGlyph(code);
      if (found && *found < numGlyphs_) codeOfGlyph_[*found] = code;
    }
  }
  return glyph < numGlyphs_ ? codeOfGlyph_[glyph] : 0;
}

}  // namespace DRV_FONT
