// CTrueType: a font with TrueType outlines, and its subset for embedding.
//
// A simple font is written from the manager's list of used glyphs. In CID mode the font object adds each
// glyph while text is written, as the codes in the text are the new glyph indexes.
#pragma once

#include "fontdriver/sfnt/glyph_subset.h"
#include "fontdriver/sfnt/sfnt_program.h"

namespace DRV_FONT {

class CTrueType final : public CTrueTypeBase {
 public:
  CTrueType(FontData font, TFontMetrics& metrics);

  std::vector<uint8_t> WriteFontProgram(std::u16string_view familyName, std::string_view postScriptName,
                                        bool keepCIDs = false) override;
  bool IsSymbolEncoding() const override { return encodingID_ != 1; }
  // The embedded font gets a symbol code map.
  void ForceSymbolEncoding() { encodingID_ = 0; }

  // CID mode: the index of the glyph in the embedded font, where it is added when it is not there yet.
  uint16_t AddGlyph(uint16_t glyph);
  std::optional<uint16_t> FindSubsetGlyph(uint16_t glyph) const { return subset_.find(glyph); }

 private:
  OutlineTraits loadOutlines() override;
  // The used glyphs in the order of their codes, with their indexes in the subset that is built for them.
  std::vector<TGlyph> buildGlyphData(GlyphSubset& subset) const;

  std::shared_ptr<const GlyfTable> glyf_;
  GlyphSubset subset_;
};

}  // namespace DRV_FONT
