/*
 * Puts TrueType and CFF programs behind one interface, for embedded CID fonts and for the fonts
 * that replace them. The functions at the end choose the class and the options for opening. A
 * caller looks up a glyph by number or character and passes it to Add, which imposes the width and
 * returns the place in the subset; Store then writes the reduced program into a font file.
 */
#include "pdffonts/imported/cid_program.h"

#include <optional>
#include <utility>

#include "fontdriver/cff/opentype.h"
#include "fontdriver/sfnt/truetype.h"
#include "foundation/immortal.h"
#include "foundation/text/encoding.h"
#include "pdffonts/imported/imposed_widths.h"

namespace Vidudi {
namespace {

using DEDIRO::CDrvException;
using DRV_FONT::SfntOpenOptions;

// A program with a symbol base keeps its byte codes above it: with a base of 0xF000, 0x41 is
// looked up as 0xF041. Characters from 0x100 on are looked up unchanged.
uint16_t glyphOfCharacter(const DRV_FONT::CTrueTypeBase& program, char32_t character) {
  const bool isByteCode = program.GetSymbolBase() != 0 && character < 0x100;
  return program.glyphManager()->CodeToGlyph(isByteCode ? program.GetSymbolBase() | character : character);
}

class TrueTypeCIDProgram final : public CIDProgram {
 public:
  TrueTypeCIDProgram(DRV_FONT::FontData data, const SfntOpenOptions& options)
      : program_(std::move(data), metrics_) {
    DEDIRO::throwIfFailed(program_.Open(options));
  }

  bool IsTrueType() const override { return true; }
  uint16_t GlyphOfNumber(uint16_t number) const override {
    return number < program_.glyphManager()->numGlyphs() ? number : uint16_t{0};
  }
  uint16_t GlyphOfCharacter(char32_t character) const override {
    return glyphOfCharacter(program_, character);
  }

  // The CID plays no part here: the width is set on the glyph itself, so CIDs that share a glyph
  // share its width.
  uint16_t Add(uint16_t, uint16_t glyph, float width) override {
    DRV_FONT::IGlyphManager& manager = *program_.glyphManager();
    widths_.Impose(glyph, width, manager.GetGlyphWidth(glyph),
                   [&](uint16_t wanted) { return manager.SetGlyphWidth(glyph, wanted); });
    return program_.AddGlyph(glyph);
  }

  void Store(CPDFFontFile& file, std::string_view fontName) override {
    const std::u16string family = DEDIRO::AnsiToUnicode(fontName.empty() ? "Font" : fontName);
    file.kind = FontFileKind::FontFile2;
    file.SetData(program_.WriteFontProgram(family, fontName));
  }

 private:
  // Stands before program_, whose constructor takes it, because members are built in the order of
  // their declaration.
  DRV_FONT::TFontMetrics metrics_;
  DRV_FONT::CTrueType program_;
  ImposedWidths widths_;
};

// A program in the Compact Font Format, alone or inside an OpenType file.
class CFFCIDProgram final : public CIDProgram {
 public:
  explicit CFFCIDProgram(DRV_FONT::FontData data) : bare_(std::move(data)), program_(&*bare_) {}
  CFFCIDProgram(DRV_FONT::FontData data, const SfntOpenOptions& options) {
    DEDIRO::throwIfFailed(file_.emplace(std::move(data), metrics_).Open(options));
    // This points into the object's own file_, so the object must stay where it was made. The CFF
    // part is fetched only after Open has succeeded.
    program_ = &file_->cff();
  }

  bool IsTrueType() const override { return false; }
  uint16_t GlyphOfNumber(uint16_t number) const override { return program_->CIDToGlyph(number); }
  uint16_t GlyphOfCharacter(char32_t character) const override {
    // A bare CFF program is given no character map here, so only one inside an OpenType file can
    // answer.
    return file_ ? glyphOfCharacter(*file_, character) : uint16_t{0};
  }

  // Every CID has a copy of its glyph, with a width of its own.
  uint16_t Add(uint16_t cid, uint16_t glyph, float width) override {
    const uint16_t place = program_->AddSubsetGlyphCode(glyph, cid, cid);
    // The width goes to the copy at this place, so two CIDs can show the same glyph with widths of
    // 500 and 600.
    widths_.Impose(place, width, program_->GetSubsetGlyph(place)->width,
                   [&](uint16_t wanted) { return program_->SetGlyphWidth(place, wanted); });
    return place;
  }

  void Store(CPDFFontFile& file, std::string_view fontName) override {
    file.kind = FontFileKind::FontFile3;
    file.subtype = ffsCIDFontType0C;
    file.SetData(program_->WriteCFFSubset(fontName, true, true));
  }

 private:
  DRV_FONT::TFontMetrics metrics_;
  std::optional<DRV_FONT::CCFFProgram> bare_;
  std::optional<DRV_FONT::COpenType> file_;
  DRV_FONT::CCFFProgram* program_ = nullptr;
  ImposedWidths widths_;
};

}  // namespace

std::unique_ptr<CIDProgram> openTrueTypeCIDProgram(DRV_FONT::FontData data) {
  // Static, because the options pass on its address, which has to stay valid after this call.
  static const DEDIRO::Immortal<DRV_FONT::TCMapPair>
      kGlyphNumbers;  // such a program need not have a code map
  return std::make_unique<TrueTypeCIDProgram>(
      std::move(data),
      SfntOpenOptions{.codePage = cpExtCMap, .cidMode = true, .lenient = true, .cidMap = &*kGlyphNumbers});
}

std::unique_ptr<CIDProgram> openCFFCIDProgram(DRV_FONT::FontData data) {
  return std::make_unique<CFFCIDProgram>(std::move(data));
}

// The other font keeps its source, so the data is passed on without a move. Opening with cpUnicode
// serves the lookup by character that a replacement needs; a Type 1 font is refused with an
// exception.
std::unique_ptr<CIDProgram> openCIDProgram(const CPDFFontBase& font) {
  const FontSource& source = font.GetSource();
  const SfntOpenOptions options{.offset = source.offset,
                                .collectionIndex = source.collectionIndex,
                                .codePage = cpUnicode,
                                .cidMode = true};
  switch (font.GetFontKind()) {
    case DRV_FONT::FontKind::TrueType:
      return std::make_unique<TrueTypeCIDProgram>(source.data, options);
    case DRV_FONT::FontKind::OpenType:
      return std::make_unique<CFFCIDProgram>(source.data, options);
    default:
      throw CDrvException(kNoUnicodeInType1);
  }
}

}  // namespace Vidudi
