// CPDFFontBase: a font for new text that is made from a font file: TrueType, OpenType with CFF outlines, or
// Type 1.
//
//   auto font = CPDFFontBase::Load(handle, {.data = file, .style = style, .codePage = cpUnicode});
//
// It keeps the bytes of the file and everything it needs of them, so that the file may be changed or removed
// afterwards. While text is written it collects the glyphs in use; when the document is written it writes its
// dictionary and the objects behind it, and embeds the font program with these glyphs alone.
//
// A font with one byte a code becomes a simple font. Unicode, the CJK code pages, glyph indexes and external
// CMaps make a Type 0 font, whose codes are its own: a ToUnicode CMap says what they mean.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "objects/core/key_writer.h"
#include "pdffonts/encoding.h"
#include "pdffonts/font.h"
#include "pdffonts/pdf_cmap.h"

namespace Vidudi {

// A font program and how it is to be used.
struct FontSource {
  static constexpr uint32_t kOwnStyle = 0;

  DRV_FONT::FontData data;       // the whole file
  uint64_t offset = 0;           // where the font begins in it
  int32_t collectionIndex = -1;  // member of a collection; below 0: the first
  uint32_t style = kOwnStyle;    // as asked for; kOwnStyle: that of the program
  uint32_t fileStyle = 0;        // as the font catalogue has it; 0: as the program says
  bool embed = true;             // other code pages than 1252 and Mac Roman embed in any case
  int32_t codePage = cp1252;
  TCMapEntry* cmaps = nullptr;  // external CMap, in place of a code page; must outlive the font
  bool isImported = false;      // the program of a font in an imported document: it may lack much

  // Whether one font can serve for both, whatever their styles.
  bool isSameFont(const FontSource& other) const {
    return data == other.data && offset == other.offset && collectionIndex == other.collectionIndex &&
           embed == other.embed && codePage == other.codePage && cmaps == other.cmaps;
  }
};

// What a font that is replaced says of its codes, beside its encoding.
struct ReplacedCodes {
  bool isSymbolic = false;       // without a base encoding they are those of the program
  bool hasControlCodes = false;  // codes below 32 mean nothing, and may be shown as spaces
};

class CPDFFontBase : public DRV_FONT::IFont {
 public:
  // Throws CDrvException.
  static std::unique_ptr<CPDFFontBase> Load(uint32_t handle, const FontSource& source);

  // What it was made from; another font can be made from the same.
  const FontSource& GetSource() const { return source_; }
  uint32_t GetFlags() const override { return flags_; }
  bool IsEmbedded() const override { return embedded_; }
  // For a font with one byte a code that was loaded to be named only.
  void Embed();

  void InitEncoding(DEDIRO::CBaseObject& pdfDocEncoding) override;
  void FinishWidths() override;

  // Standing in for another font, whose codes and widths are given (stand_in.cpp). First comes its encoding,
  // or none, with what its descriptor says; then its 256 widths, in which an entry of 0 takes that of the
  // glyph; then the codes that its text uses. Widths that the program cannot be given throw.
  void ApplyPDFEncoding(const CPDFEncoding* encoding, ReplacedCodes codes);
  void ResetUsedGlyphs(std::span<float> widths);
  void GetCharWidths(std::span<float> widths, std::string_view codes);
  // Where nobody has told which codes the text has: all that have a width and that it can draw.
  void GetAllCharWidths(std::span<float> widths);
  // Its ToUnicode CMap, if it has one, goes on to say what the codes mean.
  void KeepToUnicode(DEDIRO::CBaseObject* toUnicode) { keptToUnicode_ = toUnicode; }
  // Whether it has a glyph for every code that has a width, from a first code on.
  bool HasGlyphsFor(uint16_t firstCode, std::span<const float> widths) const;
  // Whether its widths are near enough, from a first code on.
  bool WidthsMatch(uint16_t firstCode, std::span<const float> widths) const;
  // The same, more strictly; the program then takes over the widths.
  virtual bool MatchWidths(uint16_t firstCode, std::span<const float> widths);

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

 protected:
  CPDFFontBase(uint32_t handle, DRV_FONT::FontKind kind, const FontSource& source);

  // The program as it is embedded, with the keys that its stream needs.
  struct FontFile {
    std::vector<uint8_t> data;
    std::vector<std::pair<std::string_view, size_t>> lengths = {};
    std::string_view subtype = {};
  };
  virtual FontFile makeFontFile() = 0;
  virtual std::string_view fontFileKey() const = 0;
  virtual std::string_view subtype() const = 0;     // of a simple font
  virtual std::string_view cidSubtype() const = 0;  // of the descendant of a Type 0 font
  virtual bool isSubset() const { return true; }
  bool isTrueType() const { return GetFontKind() == DRV_FONT::FontKind::TrueType; }
  // Programs whose glyphs have names are encoded by them.
  virtual bool hasGlyphNames() const { return false; }
  virtual std::string glyphName(uint16_t glyph) const { return {}; }
  virtual std::string charSet() const { return {}; }  // their names, once the font file is made
  // A program that maps byte codes itself is written without an encoding. mapCodes makes it do so.
  virtual bool mapsCodes() const { return false; }
  virtual void mapCodes() {}
  virtual char16_t symbolBase() const { return 0; }
  // Where the characters of the program's own codes are not these codes themselves, puts them in.
  virtual void applyBuiltInEncoding(DRV_FONT::EncodingMap& characters) const {}
  virtual uint16_t characterOf(std::string_view glyphName) const = 0;  // 0: none
  virtual uint32_t designFlags() const { return 0; }                   // /Flags that only the program knows

  bool AddCode(uint8_t code) override;
  // Called by the constructors of the deriving classes when the program is open: the character map of a font
  // with one byte a code, or of 8-bit text for a CID font.
  void startSimpleFont(int32_t codePage, const DRV_FONT::EncodingMap& encoding);
  void finishLoading(uint32_t programStyle);
  // Begins anew with other characters, or with other widths in the program.
  void restart(int32_t codePage, const DRV_FONT::EncodingMap& characters);

  // The PostScript name, with a tag in front when a subset is embedded.
  std::string taggedName() const;
  // The family and the style: "Arial,Bold".
  std::string styledFamilyName() const;
  virtual std::string fontName() const { return taggedName(); }  // as the document calls the font

  FontSource source_;
  bool embedded_ = false;
  bool complete_ = false;  // all codes count as used

 private:
  // An object behind the font dictionary.
  class Part final : public DEDIRO::CBaseObject {
   public:
    using Writer = int32_t (CPDFFontBase::*)(ObjectWriter&, uint32_t number);
    Part(CPDFFontBase& font, Writer write) : font_(font), write_(write) {}
    int32_t WriteObject(ObjectWriter& writer) override { return (font_.*write_)(writer, GetNumber()); }

   private:
    CPDFFontBase& font_;
    Writer write_;
  };

  uint32_t computeFlags() const;
  void useAllCodes();
  int32_t importedCodePage(const CPDFEncoding* encoding, bool isSymbolic) const;
  void showAsSpace(uint8_t code, float& width);
  bool hasGlyphFor(uint8_t code) const;
  void imposeWidth(uint8_t code, float& width);
  std::string subsetTag() const;
  const FontFile& fontFile();

  // Which objects stand behind the font dictionary.
  bool hasEncodingObject() const;
  bool hasToUnicode() const;
  bool hasUnusualNames() const;
  bool hasGlyphMap() const;

  std::unique_ptr<CPDFEncoding> makeEncoding() const;
  void writeSimpleFont(ObjectDict& font);
  void writeType0Font(ObjectDict& font);
  void writeCIDWidths(ObjectDict& font);
  int32_t writeEncoding(ObjectWriter& writer, uint32_t number);
  int32_t writeDescriptor(ObjectWriter& writer, uint32_t number);
  int32_t writeDescendant(ObjectWriter& writer, uint32_t number);
  int32_t writeToUnicode(ObjectWriter& writer, uint32_t number);
  int32_t writeCIDSet(ObjectWriter& writer, uint32_t number);
  int32_t writeGlyphMap(ObjectWriter& writer, uint32_t number);
  int32_t writeFontFile(ObjectWriter& writer, uint32_t number);

  uint32_t flags_ = 0;
  bool isFormFont_ = false;
  bool showsControlCodes_ = false;                 // as spaces
  DEDIRO::CBaseObject* sharedEncoding_ = nullptr;  // of form fields
  DEDIRO::CBaseObject* keptToUnicode_ = nullptr;
  std::optional<FontFile> madeFontFile_;  // until it is written
  Part descriptor_{*this, &CPDFFontBase::writeDescriptor};
  Part encoding_{*this, &CPDFFontBase::writeEncoding};
  Part descendant_{*this, &CPDFFontBase::writeDescendant};
  Part toUnicode_{*this, &CPDFFontBase::writeToUnicode};
  Part cidSet_{*this, &CPDFFontBase::writeCIDSet};
  Part glyphMap_{*this, &CPDFFontBase::writeGlyphMap};
  Part fontFile_{*this, &CPDFFontBase::writeFontFile};
};

}  // namespace Vidudi
