#include "fontdriver/glyph_manager.h"

#include <algorithm>
#include <utility>

namespace DRV_FONT {
namespace {

// Characters of one look: many fonts map only the second.
constexpr std::pair<uint32_t, uint32_t> kTwins[] = {
    {0x00A0, 0x0020},  // no-break space
    {0x00AD, 0x002D},  // soft hyphen
    {0x00B5, 0x03BC},  // micro sign
};

}  // namespace

std::optional<uint16_t> IGlyphManager::ownGlyph(uint32_t code) const {
  const auto glyph = findGlyph(code);
  return glyph && *glyph < numGlyphs_ && *glyph != notdefGlyph_ ? glyph : std::nullopt;
}

std::optional<uint16_t> IGlyphManager::glyphOf(uint32_t code) const {
  const auto glyph = ownGlyph(code);
  if (glyph || !mapsCharacters_) return glyph;
  const auto twin = std::ranges::find(kTwins, code, &std::pair<uint32_t, uint32_t>::first);
  return twin == std::end(kTwins) ? std::nullopt : ownGlyph(twin->second);
}

uint16_t IGlyphManager::CodeToGlyph(uint32_t code) const { return glyphOf(code).value_or(defaultGlyph_); }

bool IGlyphManager::HasGlyph(uint32_t code) const { return glyphOf(code).has_value(); }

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
