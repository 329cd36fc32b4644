// CCFFProgram: a font program in the Compact Font Format, alone or as the table of an OpenType font.
//
// Made from the bytes of a font file, it is read completely and then answers lookups and widths. To embed a
// part of it, add the glyphs that a text uses and call WriteCFFSubset. Name-keyed fonts address glyphs by
// index; CID-keyed fonts by CID wherever a parameter is called `glyphOrCID`. All operations throw
// CDrvException on damaged data; one that throws or refuses has changed nothing.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "fontdriver/cff/cff_dict.h"
#include "fontdriver/cff/cff_index.h"
#include "fontdriver/cff/type2.h"
#include "fontdriver/font_types.h"
#include "fontdriver/glyph_budget.h"
#include "fontdriver/glyph_manager.h"

namespace DRV_FONT {

// A glyph of the subset.
struct TCFFGlyph {
  std::string_view name;  // empty in CID-keyed fonts
  uint16_t sid = 0;       // string number of the name in the loaded font
  uint16_t code = 0;      // the character code it was added for; its CID in CID-keyed fonts
  uint16_t glyph = 0;     // index in the loaded font
  uint8_t fontDict = 0;
  int32_t width = 0;  // thousandths of an em
  bool isAccented = false;
  std::vector<uint8_t> charString;  // complete, without calls of subroutines
};

// The character collection of a CID-keyed font.
struct TCFFCIDInfo {
  std::string registry;
  std::string ordering;
  uint32_t hash = 0;  // of the registry and then the ordering, in lower case
  int32_t supplement = 0;
};

class CCFFProgram {
 public:
  // Reads the program that begins at an offset of the file.
  explicit CCFFProgram(FontData file, uint64_t offset = 0);
  CCFFProgram(const CCFFProgram&) = delete;
  CCFFProgram& operator=(const CCFFProgram&) = delete;

  // For catalogues: what the first bytes of a program tell, without reading the font. Both accept data that
  // is cut off behind the String INDEX.
  static std::string ReadFontName(std::span<const uint8_t> program);
  // 0, or a negative engine code; `info` stays empty for a name-keyed font. Never throws.
  static int32_t GetCIDSystemInfo(std::span<const uint8_t> program, std::optional<TCFFCIDInfo>& info);

  const std::string& fontName() const { return fontName_; }  // without a subset tag
  uint16_t numGlyphs() const { return static_cast<uint16_t>(charStrings_.count()); }
  uint16_t unitsPerEm() const { return unitsPerEm_; }
  bool IsCIDKeyed() const { return !fontDicts_.empty(); }
  // The font maps byte codes itself: a symbol font.
  bool hasOwnEncoding() const { return hasOwnEncoding_; }

  uint16_t CIDToGlyph(uint16_t glyphOrCID) const;  // 0: no glyph
  // Thousandths of an em; 0 for a glyph that the font does not have.
  uint16_t GetGlyphWidth(uint16_t glyph) const;
  std::string_view glyphName(uint16_t glyph) const;  // empty in CID-keyed fonts
  void BuildOutline(uint16_t glyph, CGlyphPath& path) const;

  // The glyph of that name for a font with its own encoding, else a Unicode value; glyphs without one have
  // 0xF000 + their index. 0: neither.
  uint16_t MapGlyphName(std::string_view name) const;
  // Name-keyed fonts only. The manager must not outlive the program.
  std::unique_ptr<IGlyphManager> CreateGlyphManager() const;
  // For fonts with their own encoding: the glyph of each code. The font object changes it where an imported
  // document encodes the font anew; the glyph manager and the subset follow.
  std::array<uint16_t, 256>& codeTable() { return codeTable_; }
  const std::array<uint16_t, 256>& codeTable() const { return codeTable_; }

  // The subset, in the order of adding; positions are glyph indexes of a CID font written from it. The first
  // glyph added must be glyph 0. Pointers are valid until the next change.
  std::span<const TCFFGlyph> subsetGlyphs() const { return subset_; }
  const TCFFGlyph* GetSubsetGlyph(size_t position) const {
    return position < subset_.size() ? &subset_[position] : nullptr;
  }
  // Adds a glyph unless it is there, and returns its position; 0 for a glyph that the font does not have.
  uint16_t AddSubsetGlyph(uint16_t glyphOrCID, uint16_t code);
  // Throws for a damaged glyph, which could not be added. For fonts that collect their subset at the end.
  void CheckGlyph(uint16_t glyph) const { copyWithParts(glyph, 0); }
  // For CID fonts: adds a glyph by its index, also when it is there already.
  uint16_t AddSubsetGlyphCode(uint16_t glyph, uint16_t cid, uint16_t code);
  // The position in the subset; -1: not in it, below that an engine code. A CID is replaced by its glyph
  // index.
  int32_t FindGlyph(uint16_t& glyphOrCID) const;
  // Makes the embedded glyph carry another width; false when it cannot.
  bool SetGlyphWidth(size_t position, int32_t width);
  // Whether the subset has glyphs whose names are not among the format's standard strings.
  bool HasNonStandardGlyphs() const;

  // To be called before the glyphs of a text are read once more to be written: what fitted into the budget
  // then must not fail now.
  void RenewBudget() const { budget_.Renew(); }
  // The font program to embed. `asCIDFont`: for a CID font, in which positions are the CIDs, or with
  // `keepCIDs` the codes or CIDs of the records. An empty name stands for the font's own.
  std::vector<uint8_t> WriteCFFSubset(std::string_view fontName, bool asCIDFont, bool keepCIDs) const;
  // The names of the subset's glyphs, each as "/name" with the escapes of PDF names.
  std::string WriteCharSet() const;

 private:
  class SubsetWriter;

  void LoadCFF(uint64_t offset);
  void readStrings(const TCFFIndex& strings);
  TCFFFontDict readFontDict(std::span<const uint8_t> data) const;
  void readCharset();
  void readStoredCharset(uint64_t offset);
  void readEncoding();
  uint64_t readStoredEncoding(uint64_t offset);
  void readSupplements(uint64_t offset);
  void readFontDicts();
  std::vector<uint8_t> readFDSelect() const;
  std::vector<uint16_t> readCIDMap();
  void nameGlyphs();

  std::string_view stringOf(uint16_t sid) const;
  uint16_t glyphOfSID(uint16_t sid) const;
  uint8_t fontDictOf(uint16_t glyph) const;
  const TCFFFontDict& dictOf(uint16_t glyph) const;
  uint16_t unitsPerEmOf(const TCFFFontDict& dict) const;
  CType2CharString interpreterOf(uint16_t glyph) const;
  uint16_t standardGlyph(uint16_t code) const;
  TCFFGlyph copyGlyph(uint16_t glyph, uint16_t code, std::optional<TAccentParts>& accent) const;
  // The glyph, and the parts of an accented one that are not in the subset.
  std::vector<TCFFGlyph> copyWithParts(uint16_t glyph, uint16_t code) const;
  uint16_t append(std::vector<TCFFGlyph> added);  // gives the position of the first
  int32_t scaledWidth(uint16_t glyph, int32_t fontUnits) const;

  FontData file_;
  DEDIRO::ByteReader data_;
  mutable GlyphBudget budget_;
  std::string fontName_;
  TCFFFontDict top_;
  std::vector<std::string> strings_;
  TCFFIndex globalSubrs_;
  TCFFIndex charStrings_;
  uint16_t unitsPerEm_ = 1000;
  std::vector<uint16_t> charset_;  // string number or CID of each glyph

  // Name-keyed fonts.
  bool hasOwnEncoding_ = false;
  std::array<uint16_t, 256> codeTable_{};
  std::unordered_map<std::string_view, uint16_t> glyphsByName_;

  // CID-keyed fonts.
  std::vector<TCFFFontDict> fontDicts_;
  std::shared_ptr<const std::vector<uint8_t>> fdSelect_;  // font DICT of each glyph
  std::shared_ptr<const std::vector<uint16_t>> cidMap_;   // glyph of each CID

  mutable std::vector<int32_t> widths_;  // of the glyphs measured so far, else -1

  std::vector<TCFFGlyph> subset_;
  std::vector<uint16_t> subsetPositions_;  // position + 1 of each glyph
};

}  // namespace DRV_FONT
