// A font with a Type 1 program. It has one byte a code and is embedded whole. CPDFFontBase::Load makes it.
#pragma once

#include "fontdriver/type1/type1_program.h"
#include "pdffonts/host_font.h"

namespace Vidudi {

class CPDFType1 final : public CPDFFontBase {
 public:
  CPDFType1(uint32_t handle, const FontSource& source);
  static bool TakesCodePage(int32_t codePage);

  EFontType GetFontType() const override { return ftType1; }

 protected:
  FontFile makeFontFile() override;
  std::string_view fontFileKey() const override { return "/FontFile"; }
  std::string_view subtype() const override { return "/Type1"; }
  std::string_view cidSubtype() const override { return {}; }
  bool isSubset() const override { return false; }
  bool hasGlyphNames() const override { return true; }
  std::string glyphName(uint16_t glyph) const override { return program_.glyphs().at(glyph).name; }
  uint16_t characterOf(std::string_view glyphName) const override { return program_.MapGlyphName(glyphName); }
  void applyBuiltInEncoding(DRV_FONT::EncodingMap& characters) const override;

 private:
  DRV_FONT::CType1Program program_;
};

}  // namespace Vidudi
