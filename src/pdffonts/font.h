// IFont: a font as the text operations see it. It measures text and turns it into the codes of PDF strings.
//
//   double width = font.GetTextWidth(text, size, spacing);
//   TextRun run = font.WriteText(out, text, size, spacing);   // inside an open "(" of a TJ array
//
// All texts of a document share the font. The size and the style of each belong to the graphics state.
//
// Fonts with one byte a code serve one code page. All others ("CID fonts") have two bytes a code and take
// Unicode; which text they are given says their ConversionKind. Every character written is recorded as a used
// glyph, from which the font dictionary, the widths and the embedded subset are made.
//
// The classes of pdffonts/ derive from it: they load the font program and write the objects of the font. A
// font belongs to the document; its handle is its index there. Errors are thrown as CDrvException.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "fontdriver/cmap/cmap.h"
#include "fontdriver/font_name.h"
#include "fontdriver/font_types.h"
#include "fontdriver/glyph_manager.h"
#include "fontdriver/text/code_pages.h"
#include "foundation/stream.h"
#include "objects/core/object.h"
#include "public/constants.h"

namespace DRV_FONT {

// Which class a font is; the numbers are those of the records that describe fonts.
enum class FontKind : int32_t {
  OpenType,
  OpenTypeAnsi,
  StdFont,
  TrueType,
  TrueTypeAnsi,
  Type0,
  Type1,
  Type1Ansi,
  Type1C,
  Type3,
};

// How text becomes codes.
enum class ConversionKind : int32_t {
  SingleByte,    // each byte is a code
  Unicode,       // 8-bit text in code page 1252, or UTF-16
  CJKCodePage,   // 8-bit text in a multi-byte code page, which is converted to Unicode first
  DoubleByte,    // the font's own CJK codes: a byte from 0x81 on begins a code of two
  GlyphIndexes,  // numbers of glyphs
  ExternalCMap,  // codes of a CMap that the caller chose
  ImportedCMap,  // Unicode, for which a Type 0 font of an imported document knows the codes
};

// A metric of the font, in thousandths of an em, times this is a length. A size of nothing counts as 1000.
constexpr double scaleOf(double size) { return size < 0.001 ? 1 : size * 0.001; }

// What the graphics state adds to the widths of the glyphs; the scaling is a percentage.
struct TextSpacing {
  float character = 0;
  float word = 0;
  float scaling = 100;

  double BehindCharacter() const { return character * scaling * 0.01; }
};

struct TextRun {
  double width = 0;  // in text-space units, with all spacing
  uint32_t spaces = 0;
  int64_t bytes = 0;  // appended to the stream
};

// A code that stands in a string of a PDF.
struct DecodedCode {
  size_t length = 0;  // bytes that it takes, never 0
  float width = 0;    // thousandths of an em
  bool isSpace = false;
  std::u16string text = {};  // empty when the font does not know
};

class IFont : public DEDIRO::CBaseResource {
 public:
  IFont(uint32_t handle, FontKind kind)
      : CBaseResource(DEDIRO::ResourceKind::Font), handle_(handle), kind_(kind) {}

  // Who it is.
  uint32_t GetHandle() const { return handle_; }
  void SetHandle(uint32_t handle) { handle_ = handle; }  // for the list that takes it over
  FontKind GetFontKind() const { return kind_; }
  virtual EFontType GetFontType() const = 0;
  virtual EFontFileSubtype GetFontFileType() const { return ffsNoSubtype; }
  virtual int32_t GetFontIndex() const { return -1; }                            // 0 to 13: a standard font
  const std::string& GetBaseFont() const { return baseFont_; }                   // the PostScript name
  const DEDIRO::HashedNameList& GetFamilyNames() const { return familyNames_; }  // the main one first
  std::u16string_view GetFamilyName() const {
    return familyNames_.empty() ? std::u16string_view() : familyNames_.front().text;
  }
  bool HasFamilyName(DEDIRO::NameHash mode, uint32_t hash) const;
  bool MatchesFontKey(DEDIRO::NameHash mode, uint32_t hash) const {  // the hash of the PostScript name
    return baseFontHashes_[static_cast<size_t>(mode)] == hash;
  }
  // Searches for a font that is loaded already pass this one by.
  bool IsHiddenFromLookup() const { return hidden_; }
  void HideFromLookup() { hidden_ = true; }
  // It was taken over from an imported document.
  bool IsImported() const { return imported_; }
  void SetImported() { imported_ = true; }
  // The conformance check marks the fonts whose text can be seen.
  bool ShowsVisibleText() const { return showsVisibleText_; }
  void SetShowsVisibleText() { showsVisibleText_ = true; }

  // Code pages.
  int32_t GetCodePage() const { return codePage_; }          // as asked for
  int32_t GetBaseCodePage() const { return baseCodePage_; }  // in effect
  // Other text for a CID font that is loaded already; false, and nothing else changed, for other fonts.
  bool SetCodePage(int32_t codePage);
  bool IsCIDFont() const { return conversion_ != ConversionKind::SingleByte; }
  // Takes Unicode and everything that is converted to it.
  bool IsCIDKeyed() const { return IsCIDFont() && conversion_ != ConversionKind::DoubleByte; }
  bool TakesUnicode() const {
    return conversion_ == ConversionKind::SingleByte || conversion_ == ConversionKind::Unicode ||
           conversion_ == ConversionKind::ImportedCMap;
  }
  const TCMapPair* GetExtCMap() const { return cmaps_; }  // null except with code page cpExtCMap
  virtual bool IsVertical() const { return cmaps_ && cmaps_->encoding && cmaps_->encoding->GetWMode() == 1; }
  // 8-bit text is Hebrew, which the caller puts into visual order before writing.
  bool IsBidi() const { return isHebrewCodePage(codePage_); }
  const EncodingMap& GetEncodingMap() const { return encoding_; }  // the character of each byte code

  // Style words: that for which the font was loaded, and that of the font program.
  uint32_t GetStyle() const { return metrics_.style; }
  uint32_t GetFileStyle() const { return metrics_.fileStyle; }

  // How the caller has had it as the active font the last time: ChangeFont brings that back.
  struct LastUse {
    double size = 10;
    uint32_t style = fsRegular;
  };
  const LastUse& GetLastUse() const { return lastUse_; }
  void SetLastUse(const LastUse& use);

  // Metrics at a font size. The record has them in thousandths of an em.
  const TFontMetrics& GetMetrics() const { return metrics_; }
  double GetAscent(double size) const { return metrics_.ascent * scaleOf(size); }
  double GetDescent(double size) const { return metrics_.descent * scaleOf(size); }
  double GetCapHeight(double size) const { return metrics_.capHeight * scaleOf(size); }
  double GetAvgWidth(double size) const { return metrics_.avgWidth * scaleOf(size); }
  double GetLineHeight(double size) const { return metrics_.lineHeight * scaleOf(size); }
  double GetUnderlinePos(double size) const { return metrics_.underlinePosition * scaleOf(size); }
  double GetUnderlineThickness(double size) const { return metrics_.underlineThickness * scaleOf(size); }
  double GetStrikeoutPos(double size) const { return metrics_.strikeoutPosition * scaleOf(size); }
  double GetStrikeoutSize(double size) const { return metrics_.strikeoutSize * scaleOf(size); }
  double GetSpaceWidth(double size) const { return spaceWidth() * scaleOf(size); }
  bool IsFixedPitch() const { return metrics_.fixedPitch; }
  bool IsSymbolic() const { return metrics_.symbolic; }
  virtual uint32_t GetFlags() const = 0;  // /Flags of the font descriptor
  // The 256 widths of a font with one byte a code, in thousandths of an em; empty for CID fonts.
  std::span<const float> GetWidths() const { return widths_; }

  // Embedding.
  virtual bool IsEmbedded() const { return false; }
  // The licence in the font program forbids it. A warning is due once a font.
  virtual bool IsEmbeddingRestricted() const { return false; }
  bool WasRestrictionReported() const { return restrictionReported_; }
  void SetRestrictionReported() { restrictionReported_ = true; }

  // For fonts that take Unicode: whether the character would be written as itself.
  bool HasCharacter(char32_t character) const;

  // Measuring counts the character spacing between the characters, writing behind each of them.
  double GetTextWidth(std::string_view text, double size, const TextSpacing& spacing);
  double GetTextWidth(std::u16string_view text, double size, const TextSpacing& spacing);

  // Append the codes of the text, escaped for a PDF string. A space in a CID font can end the string, write
  // an adjustment and begin a new one.
  TextRun WriteText(DEDIRO::CStream& out, std::string_view text, double size, const TextSpacing& spacing);
  TextRun WriteText(DEDIRO::CStream& out, std::u16string_view text, double size, const TextSpacing& spacing);
  // The same with an advance for each UTF-16 unit, in text-space units, or with none. Returns the bytes
  // appended.
  int64_t WriteTextCodes(DEDIRO::CStream& out, std::u16string_view text, std::span<const int32_t> advances,
                         double size, float scaling);
  uint32_t GetUseCount() const { return useCount_; }  // of writing calls

  // The codes as they stand in the strings of the document.
  virtual DecodedCode DecodeCode(std::string_view codes) const;
  // False for an imported Type 0 font that cannot tell what any of its codes mean.
  virtual bool KnowsCharacters() const { return true; }
  // An imported font reads its CMaps now, and not with the first code, and throws what is wrong with them.
  virtual void BuildWidths() {}
  // An imported font opens its program, to embed only what AddUsedCodes asks for.
  virtual void LoadFont() {}
  // Callers of the flat functions measure codes with nothing but the font. It has the size that the record
  // has told them with which they got it.
  double GetFontSize() const { return size_; }
  void SetFontSize(double size) { size_ = size; }
  double GetTextWidthA(std::string_view codes, const TextSpacing& spacing) const;
  // Measures the first code and returns the bytes it takes; 0 for an empty text.
  size_t MeasureNextChar(std::string_view codes, double& width, std::u16string& text,
                         const TextSpacing& spacing) const;
  // The whole string: its width, and its characters, with a 0 for a code without any.
  double MeasureTextUnicode(std::string_view codes, std::u16string& text, const TextSpacing& spacing) const;
  // Records codes as used, as if they had been written. A code without a glyph throws kMissingGlyph. CID
  // fonts have recorded theirs.
  virtual void AddUsedCodes(std::string_view codes);

  // Makes a font with one byte a code fit for text that is not known yet: all its codes count as used.
  // InitEncoding is for the fonts of form fields, which share the document's PDFDocEncoding object.
  virtual void InitEncoding(DEDIRO::CBaseObject& pdfDocEncoding) {}
  virtual void FinishWidths() {}

  // The characters that the font does not have, each once. They are written as "?" or the default glyph.
  const std::vector<uint32_t>& GetMissingCodes() const { return missing_; }
  uint32_t GetMissingGlyphs() const { return static_cast<uint32_t>(missing_.size()); }
  uint32_t GetNewMissingGlyphs();  // since the last call

  void setNames(std::string baseFont, std::span<const std::u16string> families);

 protected:
  // Both need the metrics. `asked` is the code page that the caller wanted, `codePage` the one in effect.
  // One byte a code: the character and the width of each. With `recordUse` AddCode is called for every code
  // that is used.
  void startSingleByteFont(int32_t asked, int32_t codePage, const EncodingMap& encoding,
                           const std::array<uint16_t, 256>& widths, bool recordUse);
  // Two bytes a code. Needs the glyph manager; the default glyph and the space are used from now on.
  void startCIDFont(int32_t asked, int32_t codePage, const EncodingMap& encoding, const TCMapPair* cmaps);

  // Imported fonts, which have no glyph manager. Their widths need not be whole numbers.
  void startImportedFont(int32_t codePage, const EncodingMap& encoding, std::span<const float, 256> widths);
  void startImportedType0Font();
  // The code of a character in such a Type 0 font; empty when it has none.
  virtual std::string_view encodeCharacter(char32_t character) const { return {}; }
  virtual float spaceWidth() const { return spaceWidth_; }  // thousandths of an em
  // For AssignNumber of a font that another one replaces: references to it reach the dictionary of that one.
  uint32_t shareNumber(IFont& replacement, uint32_t next, bool defer, bool assign);

  // The code of a Unicode character above Latin-1 in a symbol font, whose codes are no characters.
  virtual uint8_t SignToCode(char16_t sign);
  // A byte code is used for the first time. False when the font has no glyph for it.
  virtual bool AddCode(uint8_t code) { return true; }
  // CID fonts: the place of a glyph in the embedded font, where it is added.
  virtual uint16_t AddSubsetGlyph(uint16_t glyph) { return glyph; }
  void setCodeWidth(uint8_t code, uint16_t width);
  // The glyph that draws a CID of the external CMap.
  virtual uint16_t GlyphOfCID(uint16_t cid) const;
  // What a record of a CID font means, for text extraction; empty when nobody knows.
  std::u16string textOf(const TGlyph& record) const;
  void AddMissingChar(uint32_t code);

  TFontMetrics metrics_;
  std::shared_ptr<IGlyphManager> glyphManager_;

 private:
  friend class CIDTextWriter;  // text_writer.cpp

  // What is known of a byte code: its width, and these bits.
  enum CodeState : uint32_t {
    kWidth = 0xFFFF,
    kNew = 1 << 16,          // not recorded yet
    kNoCharacter = 2 << 16,  // written as "?"
    kBelowFirst = 4 << 16,   // left out
    kNoGlyph = 8 << 16,
    kEscaped = 16 << 16,  // behind a backslash in a string
  };
  struct TextSum {
    uint64_t width = 0;  // thousandths of an em
    uint32_t characters = 0;
    uint32_t spaces = 0;
  };

  double widthOf(const TextSum& sum, uint32_t gaps, double size, const TextSpacing& spacing) const;
  void writeWordSpacing(DEDIRO::CStream& out, double thousandths) const;
  void setCodePages(int32_t asked, int32_t codePage, const EncodingMap& encoding);

  // One byte a code.
  uint8_t UnicodeToCode(char16_t unit);
  std::string toCodes(std::u16string_view text);
  TextSum sumOf(std::string_view codes, uint32_t& states) const;
  std::string printable(std::string_view codes) const;
  void useCodes(std::string_view codes);

  template <class Text>
  TextRun writeText(DEDIRO::CStream& out, Text text, double size, const TextSpacing& spacing);
  template <class Text>
  double measureText(Text text, double size, const TextSpacing& spacing);
  // An imported Type 0 font; without an output it only measures.
  TextSum writeImported(DEDIRO::CStream* out, std::u16string_view text, double wordSpacing);
  TextSum writeImported(DEDIRO::CStream* out, std::string_view text, double wordSpacing);
  static void WriteKerningClamped(DEDIRO::CStream& out, int64_t wanted, double natural, double unit,
                                  double& carry);

  // CID fonts. A used glyph is found by its key: the character, the CID of an external CMap, or the font's
  // own CJK code; for a glyph that none of them leads to its number with a mark.
  uint32_t keyOfGlyph(uint16_t glyph) const;
  bool isSpaceCID(uint16_t cid) const;
  std::optional<uint16_t> glyphOfKey(uint32_t key) const;
  const TGlyph* useKey(uint32_t key);  // null for a character that the font does not have

  uint32_t handle_;
  FontKind kind_;
  std::string baseFont_;
  DEDIRO::NameHashes baseFontHashes_{};
  DEDIRO::HashedNameList familyNames_;
  bool hidden_ = false;
  bool imported_ = false;
  bool showsVisibleText_ = false;
  bool restrictionReported_ = false;

  LastUse lastUse_;
  double size_ = lastUse_.size;
  int32_t codePage_ = cp1252;
  int32_t baseCodePage_ = cp1252;
  ConversionKind conversion_ = ConversionKind::SingleByte;
  const TCMapPair* cmaps_ = nullptr;

  EncodingMap encoding_{};
  ReverseEncoding codes_;
  std::array<uint32_t, 256> codeStates_{};
  std::vector<float> widths_;
  uint16_t spaceWidth_ = 0;
  uint16_t spaceGlyph_ = 0;  // CID fonts: number in the font program
  uint16_t spaceCode_ = 0;   // ... and the code in the strings
  uint16_t nextCode_ = 0;    // ... behind the highest one in use
  uint32_t useCount_ = 0;

  std::vector<uint32_t> missing_;
  std::unordered_set<uint32_t> knownMissing_;
  size_t reportedMissing_ = 0;
};

}  // namespace DRV_FONT
