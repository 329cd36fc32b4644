// CIDProgram: the program of an imported CID font, or one that stands in for it, opened to be embedded anew.
//
// The CIDs of the text stay as they are: the stored program holds them, or a map from them to its glyphs goes
// with it. Damaged programs throw CDrvException.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "pdffonts/host_font.h"
#include "pdffonts/imported/descriptor.h"

namespace Vidudi {

class CIDProgram {
 public:
  virtual ~CIDProgram() = default;

  virtual bool IsTrueType() const = 0;
  // The glyph that a number means to the font dictionary, and that of a character. 0: none.
  virtual uint16_t GlyphOfNumber(uint16_t number) const = 0;
  virtual uint16_t GlyphOfCharacter(char32_t character) const = 0;

  // Takes the glyph in, as wide as given, and returns its place in the stored program. CID 0 with glyph 0
  // comes first; only a TrueType program is given a CID twice.
  virtual uint16_t Add(uint16_t cid, uint16_t glyph, float width) = 0;
  virtual void Store(CPDFFontFile& file, std::string_view fontName) = 0;
};

// A program of an imported document.
std::unique_ptr<CIDProgram> openTrueTypeCIDProgram(DRV_FONT::FontData data);
std::unique_ptr<CIDProgram> openCFFCIDProgram(DRV_FONT::FontData data);
// That of a font for new text. Throws kNoUnicodeInType1 for a Type 1 font.
std::unique_ptr<CIDProgram> openCIDProgram(const CPDFFontBase& font);

}  // namespace Vidudi
