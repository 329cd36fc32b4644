// CPDFImportedFont: a font of an imported document. It is written as it was read, and it decodes and measures
// the strings of the content that came with it (IFont::DecodeCode).
//
// To embed no more than a document needs, with the widths that its dictionaries give:
//
//   replaceProgram(font, hostFont);   // only where it has no program: another one takes its place
//   font.LoadFont();                  // reads the program
//   font.AddUsedCodes(codes);         // for every string that is shown
//
// A font that is loaded and then told of no code at all keeps all its glyphs. The document owns the fonts and
// the objects that they point to. Errors are thrown as CDrvException.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "fontdriver/host/font_style.h"
#include "pdffonts/font.h"
#include "pdffonts/imported/descriptor.h"

namespace Vidudi {

class CPDFFontBase;

class CPDFImportedFont : public DRV_FONT::IFont {
 public:
  // Null for a font that came without one.
  virtual const CPDFFontDescriptor* GetFontDescriptor() const = 0;
  uint32_t GetFlags() const override { return GetFontDescriptor() ? GetFontDescriptor()->flags : 0; }
  bool IsEmbedded() const override { return GetFontDescriptor() && GetFontDescriptor()->fontFile; }

  // The other font draws the text of this one from now on. It belongs to the document.
  virtual void ReplaceWith(CPDFFontBase& font) = 0;
  virtual bool HasReplacement() const = 0;
  // AddUsedCodes has let a space without a glyph pass, or the default glyph. Readers do not mind; PDF/A does.
  bool UsesDefaultGlyph() const { return usesDefaultGlyph_; }

 protected:
  CPDFImportedFont(uint32_t handle, DRV_FONT::FontKind kind);
  // Takes the names and the metrics that text operations ask for.
  void describe(const TPDFName& baseFont, const CPDFFontDescriptor* descriptor);
  // For a font that does not tell how wide its space is.
  float usualSpaceWidth() const;

  bool usesDefaultGlyph_ = false;
};

// These take any font.

// The name that its descriptor gives it, or else its own.
const char* GetFontName(const DRV_FONT::IFont& font);
// The widths of its 256 codes; of an imported Type 0 font those of its CIDs, as far as it lists them.
std::span<const float> GetWidthTable(const DRV_FONT::IFont& font);
// Null for fonts that write a descriptor of their own, or none.
const CPDFFontDescriptor* GetFontDescriptor(const DRV_FONT::IFont& font);
DRV_FONT::FontNameAndStyle GetFontStyleAndName(const CPDFFontDescriptor& descriptor,
                                               const std::string& baseFont);
// By its descriptor, or else its PostScript name with the style of its program.
DRV_FONT::FontNameAndStyle BuildFamilyNameAndStyle(const DRV_FONT::IFont& font);

// For imported and standard fonts; others throw kUnknownError. The replacement serves this font alone, and
// code page 1252 unless it is for a Type 0 font.
void replaceProgram(DRV_FONT::IFont& font, CPDFFontBase& replacement);
bool hasReplacement(const DRV_FONT::IFont& font);

}  // namespace Vidudi
