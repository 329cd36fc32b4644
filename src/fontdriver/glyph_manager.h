// IGlyphManager: which glyph draws a code, how wide it is, which code draws a glyph, and the list of glyphs
// used so far.
//
// A font program makes the manager that fits its code map; program and font object share it. A deriving class
// looks codes up (findGlyph) and knows the widths; the rest follows from these.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "fontdriver/used_glyphs.h"

namespace DRV_FONT {

struct TCMapPair;

enum class GlyphManagerType : uint32_t {
  kStandardFont = 1,
  kType1 = 2,
  kFormat0 = 3,  // the formats of cmap subtables in sfnt fonts
  kFormat2 = 4,
  kFormat4 = 5,
  kFormat6 = 6,
  kFormat10 = 8,
  kFormat12 = 9,
  kCFF = 10,
  kCIDFont = 11,
};

class IGlyphManager : public CUsedGlyphs {
 public:
  explicit IGlyphManager(uint16_t numGlyphs = 0) : numGlyphs_(numGlyphs) {}
  virtual ~IGlyphManager() = default;

  virtual GlyphManagerType GetType() const = 0;
  // The CMaps of a CID font whose codes are not mapped by the font itself; none for other fonts.
  virtual const TCMapPair* GetCIDMap() const { return nullptr; }

  // The default glyph for a code without a glyph, else a glyph below numGlyphs().
  uint16_t CodeToGlyph(uint32_t code) const;
  // Whether the code has a glyph. That can be the default one too: some fonts share it with the space.
  bool HasGlyph(uint32_t code) const;
  // The codes are Unicode values: a character that the font lacks may take the glyph of one that looks the
  // same, such as the no-break space that of the space.
  void SetMapsCharacters() { mapsCharacters_ = true; }
  // The lowest code that the glyph draws; 0: none.
  virtual uint32_t GlyphToCode(uint16_t glyph) const;

  // Widths in thousandths of an em; the advance is in font units.
  virtual uint16_t GetGlyphWidth(uint16_t glyph) const = 0;
  virtual uint16_t GetAdvance(uint16_t glyph) const = 0;
  uint16_t GetCodeWidth(uint32_t code) const { return GetGlyphWidth(CodeToGlyph(code)); }
  // Changes the advance in the program, so that an embedded font carries it; false when it cannot.
  virtual bool SetGlyphWidth(uint16_t glyph, uint16_t width) = 0;

  // For a symbol font, whose codes lie in a block of the private range: the base that a byte code adds.
  virtual std::optional<uint16_t> IsSymbolic() const = 0;

  uint16_t SetDefaultGlyphByCode(uint32_t code) { return defaultGlyph_ = CodeToGlyph(code); }
  uint16_t defaultGlyph() const { return defaultGlyph_; }
  uint16_t numGlyphs() const { return numGlyphs_; }

 protected:
  // The glyph that the font's code map gives; none for a code that it does not hold.
  virtual std::optional<uint16_t> findGlyph(uint32_t code) const = 0;
  // No code above this has a glyph.
  virtual uint32_t lastMappedCode() const { return 0xFFFF; }

  uint16_t defaultGlyph_ = 0;
  uint16_t notdefGlyph_ = 0;  // what a code map gives for "no glyph"
  uint16_t numGlyphs_ = 0;

 private:
  std::optional<uint16_t> ownGlyph(uint32_t code) const;
  std::optional<uint16_t> glyphOf(uint32_t code) const;

  mutable std::vector<uint32_t> codeOfGlyph_;  // built by the first reverse lookup
  bool mapsCharacters_ = false;
};

}  // namespace DRV_FONT
