// COpenType: an sfnt font with CFF outlines, alone or in a collection, and its subset for embedding.
//
// What is special about such a font is done by its CFF program: widths, CIDs, glyph names, the subset. A
// simple font is written from the manager's list of used glyphs. In CID mode, and always for a CID-keyed
// program, the font object adds each glyph to cff() while text is written, as the codes in the text are its
// positions there.
#pragma once

#include <optional>

#include "fontdriver/cff/cff_program.h"
#include "fontdriver/sfnt/sfnt_program.h"

namespace DRV_FONT {

class COpenType final : public CTrueTypeBase {
 public:
  COpenType(FontData font, TFontMetrics& metrics);

  // Only the CFF program, not an sfnt. The family name is not part of it.
  std::vector<uint8_t> WriteFontProgram(std::u16string_view familyName, std::string_view postScriptName,
                                        bool keepCIDs) override;
  // The encoding object of the font dictionary does this work.
  bool IsSymbolEncoding() const override { return false; }

  bool IsCIDKeyed() const { return cff_->IsCIDKeyed(); }
  // Known after Open.
  CCFFProgram& cff() { return *cff_; }
  const CCFFProgram& cff() const { return *cff_; }

 private:
  OutlineTraits loadOutlines() override;

  std::optional<CCFFProgram> cff_;
};

}  // namespace DRV_FONT
