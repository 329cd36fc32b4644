// Fonts in sfnt files: with TrueType outlines, and with CFF outlines ("OpenType"). CPDFFontBase::Load makes
// them.
#pragma once

#include "fontdriver/cff/opentype.h"
#include "fontdriver/sfnt/truetype.h"
#include "pdffonts/host_font.h"

namespace Vidudi {

// What both do alike with their program.
class CPDFSfntFont : public CPDFFontBase {
 public:
  bool IsEmbeddingRestricted() const override { return program_->IsEmbeddingRestricted(); }
  // Hands a copy of the code to character map to the program, whose ApplyWidths decides. If it
  // agrees, the font is restarted with the same code page and characters, so what was derived from
  // the old widths is built anew; if it refuses, no restart takes place.
  bool MatchWidths(uint16_t firstCode, std::span<const float> widths) override;

 protected:
  using CPDFFontBase::CPDFFontBase;
  void load(DRV_FONT::CTrueTypeBase& program);
  // Whether the program, once it is open, can only be written as a Type 0 font.
  virtual bool needsType0() const { return false; }
  uint32_t designFlags() const override;
  char16_t symbolBase() const override { return program_->GetSymbolBase(); }
  uint16_t characterOf(std::string_view glyphName) const override {
    return program_->GlyphNameToCode(glyphName);
  }

 private:
  int32_t chooseCodePage(bool isType0, DRV_FONT::EncodingMap& encoding);
  bool mapsCharacters(int32_t codePage) const;
  size_t countGlyphs(const DRV_FONT::EncodingMap& characters) const;
  bool mapsUnicode(const DRV_FONT::EncodingMap& wanted) const;
  bool isZapfDingbats() const;

  // Null until it is set, and the inline methods above use it without a test, so none of them may
  // run earlier. The derived classes hold their program in a member of the same name, which hides
  // this one and does not exist yet while this base is constructed.
  DRV_FONT::CTrueTypeBase* program_ = nullptr;
};

class CPDFTrueType final : public CPDFSfntFont {
 public:
  CPDFTrueType(uint32_t handle, const FontSource& source);

  EFontType GetFontType() const override { return IsCIDFont() ? ftType0 : ftTrueType; }
  EFontFileSubtype GetFontFileType() const override { return IsCIDFont() ? ffsCIDFontType2 : ffsNoSubtype; }

 protected:
  FontFile makeFontFile() override;
  std::string_view fontFileKey() const override { return "/FontFile2"; }
  std::string_view subtype() const override { return "/TrueType"; }
  std::string_view cidSubtype() const override { return "/CIDFontType2"; }
  // A query, while mapCodes() changes the program. ApplyPDFEncoding calls the latter for an
  // encoding other than plain WinAnsi, and showAsSpace for control codes.
  bool mapsCodes() const override { return program_.IsSymbolEncoding(); }
  void mapCodes() override { program_.ForceSymbolEncoding(); }
  uint16_t AddSubsetGlyph(uint16_t glyph) override { return program_.AddGlyph(glyph); }
  // Without its program the font is known by its family.
  std::string fontName() const override {
    // The tagged name needs both conditions: a program that is embedded whole goes by the family
    // name too.
    return embedded_ && !complete_ ? taggedName() : styledFamilyName();
  }

 private:
  DRV_FONT::CTrueType program_;
};

class CPDFOpenType final : public CPDFSfntFont {
 public:
  CPDFOpenType(uint32_t handle, const FontSource& source);

  EFontType GetFontType() const override { return IsCIDFont() ? ftType0 : ftType1; }
  EFontFileSubtype GetFontFileType() const override { return IsCIDFont() ? ffsCIDFontType0C : ffsType1C; }

 protected:
  FontFile makeFontFile() override;
  std::string_view fontFileKey() const override { return "/FontFile3"; }
  std::string_view subtype() const override { return "/Type1"; }
  std::string_view cidSubtype() const override { return "/CIDFontType0"; }
  // A CID-keyed CFF program has no glyph names, so the encoding of a simple font could not address
  // its glyphs.
  bool needsType0() const override { return program_.IsCIDKeyed(); }
  // Lets ApplyPDFEncoding restart with the real code page, such as cpMacRoman, where a font
  // without names falls back to cpSymbol.
  bool hasGlyphNames() const override { return true; }
  std::string glyphName(uint16_t glyph) const override {
    return std::string(program_.cff().glyphName(glyph));
  }
  std::string charSet() const override { return program_.cff().WriteCharSet(); }
  bool AddCode(uint8_t code) override;
  uint16_t AddSubsetGlyph(uint16_t glyph) override;
  uint16_t GlyphOfCID(uint16_t cid) const override;

 private:
  DRV_FONT::COpenType program_;
};

}  // namespace Vidudi
