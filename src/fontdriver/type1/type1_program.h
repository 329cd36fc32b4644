// CType1Program: a Type 1 font program, read for new text and written whole for embedding.
//
//   CType1Program program;
//   program.SetBuffer(font);                        // or ReadFontFile
//   program.FindHeader();                           // sections, charstrings, glyph metrics
//   program.ParseFontDict(metrics);                 // with firstChar and lastChar set by the caller
//   program.CreateGlyphManager(manager, false);
//   program.GetMetrics(metrics);
//
// Each step gives 0 or an error code, after which the program is of no use. The font object owns both the
// program and the glyph manager, which looks into the program.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "fontdriver/font_types.h"
#include "fontdriver/glyph_manager.h"

namespace DEDIRO {
class CStream;
}

namespace DRV_FONT {

// What the list of host fonts needs to know of a font.
struct TType1Header {
  std::string postScriptName;
  std::u16string familyName;
  bool isFixedPitch = false;
  uint32_t style = 0;       // style word: weight, bold and italic
  bool isDingbats = false;  // ZapfDingbats or Dingbats, which have glyph names of their own
};

// A font in 'POST' resources of a Macintosh resource file: places of the reference list and of the data area.
struct TPOSTResources {
  uint64_t references = 0;
  uint64_t data = 0;
  uint32_t count = 0;  // 0: an ordinary font file
};

// What /Encoding says: one of the named encodings, or 256 names, empty where a code has none.
struct TType1Encoding {
  bool isOwn = true;
  std::vector<std::string> names;
  uint16_t firstCode = 0;
  uint16_t lastCode = 0;
};

// A charstring or subroutine, decrypted, in the private part of the program.
struct TType1Code {
  uint32_t offset = 0;
  uint32_t length = 0;
};

constexpr uint16_t kNoCode = 0xFFFF;

struct TType1Glyph {
  std::string name;
  TType1Code charstring;
  int16_t height = 0;  // the highest point of the outline, never negative
  uint16_t width = 0;  // in glyph units, as the next three
  int16_t verticalAdvance = 0;
  int16_t bearingX = 0;
  int16_t bearingY = 0;
  uint16_t code = kNoCode;  // character, or code in the font's own encoding (CreateGlyphManager)
};

class CType1Program {
 public:
  CType1Program() = default;
  CType1Program(const CType1Program&) = delete;

  // Reads the header of a font from its first bytes, which must reach to "eexec".
  static int32_t Parse(std::span<const uint8_t> sample, TType1Header& header);

  void SetBuffer(FontData font) { font_ = std::move(font); }
  int32_t ReadFontFile(const std::string& path, const TPOSTResources& resources = {});
  int32_t FindHeader();
  // Fills bounding box, weight, angle, underline, pitch and the symbolic flag.
  int32_t ParseFontDict(TFontMetrics& metrics);
  // `symbolicUse`: the font is used with its own codes (code page cpSymbol).
  int32_t CreateGlyphManager(std::unique_ptr<IGlyphManager>& manager, bool symbolicUse);
  // Completes the metrics.
  void GetMetrics(TFontMetrics& metrics) const;

  bool isDingbats() const { return isDingbats_; }
  uint16_t unitsPerEm() const { return unitsPerEm_; }
  const TType1Encoding& encoding() const { return encoding_; }
  const std::vector<TType1Glyph>& glyphs() const { return glyphs_; }

  // The character, or code of the built-in encoding, that a glyph name means in this font; 0 when none.
  uint16_t MapGlyphName(std::string_view name) const;
  // Width in thousandths of an em. False, and nothing changed, when the charstring has no room for it.
  bool SetGlyphWidth(uint16_t glyph, uint16_t width);

  // The names of all glyphs for /CharSet: "/A/B".
  int32_t WriteCharSet(DEDIRO::CStream& out) const;
  // The whole program, the encrypted part in binary form; gives the lengths of the two parts.
  int32_t WriteFontFile(DEDIRO::CStream& out, uint32_t& length1, uint32_t& length2) const;

 private:
  friend class Type1Machine;

  void ParsePrivate();
  void ReadCharStrings(const uint8_t*& p, const uint8_t* end);
  void ReadSubrs(const uint8_t*& p, const uint8_t* end);
  TType1Code readCode(const uint8_t*& p, const uint8_t* end) const;
  void decryptCode(TType1Code& code);
  void indexNames();
  void setCodes(bool symbolicUse);
  uint16_t encodingCode(std::string_view name) const;
  // The glyph of that name, or none.
  const TType1Glyph* findGlyph(std::string_view name) const;

  FontData font_;
  std::vector<uint8_t> clear_;    // from "%!" to the line end behind "eexec"
  std::vector<uint8_t> private_;  // decrypted, the charstrings and subroutines too
  int32_t lenIV_ = 4;             // random bytes in front of each charstring; negative: not encrypted
  std::vector<TType1Glyph> glyphs_;
  std::unordered_map<std::string_view, uint16_t> glyphByName_;
  std::vector<TType1Code> subrs_;
  uint16_t unitsPerEm_ = 1000;

  bool isDingbats_ = false;
  bool hasFontBBox_ = false;
  std::array<int16_t, 4> outlineBox_{};  // xMin, yMin, xMax, yMax

  TType1Encoding encoding_;
};

// Codes to glyphs of a Type 1 program, which must outlive it.
class CType1CMAP final : public IGlyphManager {
 public:
  explicit CType1CMAP(CType1Program& program);
  // A further code for a glyph, unless the code has one.
  void AddCode(uint16_t code, uint16_t glyph);

  GlyphManagerType GetType() const override { return GlyphManagerType::kType1; }
  uint32_t GlyphToCode(uint16_t glyph) const override;
  uint16_t GetGlyphWidth(uint16_t glyph) const override;
  uint16_t GetAdvance(uint16_t glyph) const override;
  bool SetGlyphWidth(uint16_t glyph, uint16_t width) override { return program_.SetGlyphWidth(glyph, width); }
  std::optional<uint16_t> IsSymbolic() const override;

 protected:
  std::optional<uint16_t> findGlyph(uint32_t code) const override;

 private:
  struct Code {
    uint16_t code;
    uint16_t glyph;
  };
  CType1Program& program_;
  std::vector<Code> codes_;  // ascending
};

}  // namespace DRV_FONT
