// CTrueTypeBase: what TrueType fonts and OpenType fonts with CFF outlines have in common: the table directory
// (also of a collection member, or inside a larger file), names, metrics and the code map.
//
// The font object makes a program over the font's bytes and its own metrics block, calls Open once and keeps
// the program while the font is in use. Open reads everything that is needed later, so that the rest cannot
// fail on damaged tables. A deriving class (CTrueType, COpenType) adds the outlines: it names the table that
// holds them, reads it in loadOutlines and writes the embedded font in WriteFontProgram.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "fontdriver/font_types.h"
#include "fontdriver/glyph_manager.h"
#include "fontdriver/sfnt/code_maps.h"
#include "fontdriver/sfnt/sfnt_tables.h"
#include "foundation/bytes.h"

namespace DRV_FONT {

struct SfntOpenOptions {
  uint64_t offset = 0;           // where the font begins in the file
  int32_t collectionIndex = -1;  // member of a collection; below 0: the first
  int32_t codePage = cp1252;     // the code page wanted; the program may settle on cpSymbol
  bool embed = false;            // the caller wants the font embedded
  bool cidMode = false;          // written as a CID font, whose codes are glyph numbers
  bool lenient = false;          // the program of an imported document: names, post and glyphs may be missing
  // With lenient: the codes are mapped by these CMaps, not by the cmap table. They must outlive the program.
  const TCMapPair* cidMap = nullptr;
};

// What a program reads in the same way whatever it is opened for.
struct SfntHeaders {
  SfntNames names;
  HeadTable head;
  std::optional<OS2Table> os2;
  std::optional<PostTable> post;
  uint16_t numGlyphs = 0;
  HheaTable hhea;
  HorizontalMetrics hmtx;
};

class CTrueTypeBase {
 public:
  virtual ~CTrueTypeBase() = default;
  CTrueTypeBase(const CTrueTypeBase&) = delete;
  CTrueTypeBase& operator=(const CTrueTypeBase&) = delete;

  // 0, or a negative engine code; never throws.
  int32_t Open(const SfntOpenOptions& options);

  // The font file to embed, with the glyphs that the document uses. Throws CDrvException. `keepCIDs` is for
  // CFF outlines only.
  virtual std::vector<uint8_t> WriteFontProgram(std::u16string_view familyName,
                                                std::string_view postScriptName, bool keepCIDs) = 0;

  // Known after Open.
  const std::shared_ptr<IGlyphManager>& glyphManager() const { return glyphManager_; }
  const std::vector<std::u16string>& familyNames() const { return names().families; }  // the main one first
  const std::string& postScriptName() const { return names().postScript; }
  int32_t codePage() const { return codePage_; }
  uint32_t GetStyle() const { return style_; }
  // What a byte code adds to reach the symbol range; 0 for fonts that are not symbolic.
  uint16_t GetSymbolBase() const { return symbolBase_; }

  bool IsEmbedRequested() const { return embedRequested_; }
  bool IsEmbeddingRestricted() const { return os2() && os2()->restrictsEmbedding(); }
  bool IsScriptFace() const { return os2() && os2()->panose[0] == 3; }
  bool IsDecorativeFace() const { return os2() && os2()->panose[0] == 4; }
  bool IsSerifFace() const {
    return os2() && os2()->panose[0] == 2 && os2()->panose[1] >= 2 && os2()->panose[1] <= 10;
  }
  bool HasOS2Metrics() const { return os2().has_value(); }
  bool HasPostTable() const { return headers_->post.has_value(); }
  // A (3,0) code map whose codes are not in the symbol range.
  bool HasNonSymbolCodes() const { return nonSymbolCodes_; }
  // The embedded font is read through a symbol code map.
  virtual bool IsSymbolEncoding() const = 0;
  bool IsCIDMode() const { return cidMode_; }

  // Makes the font's widths agree with the widths of an imported document; false when they differ too much.
  // `codes` maps the 256 byte codes to the manager's codes.
  bool ApplyWidths(std::span<const uint16_t> codes, uint16_t first, std::span<const float> widths);
  // The code of a glyph of this font, or the Unicode value of a well-known glyph name; 0: neither.
  uint16_t GlyphNameToCode(std::string_view name) const;
  // By the post table.
  std::optional<uint16_t> FindGlyphByName(std::string_view name) const;
  CodeMaps ReadCodeMaps() const { return CodeMaps::Read(table(sfntTag("cmap")), {hmtx_, unitsPerEm_}); }

 protected:
  struct OutlineTraits {
    bool hasOwnEncoding = false;   // the outline table brings a code map of its own: a symbol font
    bool isCIDKeyed = false;       // always written as a CID font
    bool takesSymbolPage = false;  // accepts cpSymbol although the code map is not symbolic
  };

  // `outlineTable` must be in the font; without it Open fails with `missingOutlines`.
  CTrueTypeBase(FontData font, TFontMetrics& metrics, uint32_t outlineTable, int32_t missingOutlines);

  // Called when head, maxp and the code map are known.
  virtual OutlineTraits loadOutlines() = 0;

  // The bytes of a table; empty when the font lacks it.
  std::span<const uint8_t> table(uint32_t tag) const;
  // What `read` makes of the tables, once for all programs over the font. The programs of imported documents,
  // which may lack much, read for themselves.
  template <class Part>
  std::shared_ptr<const Part> readOnce(auto read) const {
    return lenient_ ? std::make_shared<const Part>(read()) : font_->part<Part>(directoryAt_, read);
  }

  const SfntNames& names() const { return headers_->names; }

  FontData font_;
  TFontMetrics& metrics_;
  std::shared_ptr<IGlyphManager> glyphManager_;
  std::shared_ptr<MetricsInUse> hmtx_;  // shared with the manager, which may change advances
  uint16_t encodingID_ = 0;  // of the code map; written into subsets, where the platform is always Windows
  uint16_t numGlyphs_ = 0;
  uint16_t unitsPerEm_ = 1000;
  bool shortLoca_ = false;
  bool lenient_ = false;
  int32_t codePage_ = cp1252;
  bool cidMode_ = false;

 private:
  void load(const SfntOpenOptions& options);
  SfntHeaders readHeaders() const;
  const std::optional<OS2Table>& os2() const { return headers_->os2; }
  void takeHead();
  void takeOS2();
  void takePost();
  void takeHhea();
  void createGlyphManager(const SfntOpenOptions& options);
  void readVerticalMetrics();
  void setMissingWidth(uint16_t longMetrics);
  void finishMetrics();
  void chooseEncoding(const OutlineTraits& outlines);
  int16_t scaled(int32_t fontUnits) const { return static_cast<int16_t>(fontUnits * 1000 / unitsPerEm_); }

  uint32_t outlineTable_;
  int32_t missingOutlines_;
  uint64_t directoryAt_ = 0;  // in the file
  std::vector<SfntTable> directory_;
  std::shared_ptr<const SfntHeaders> headers_ = std::make_shared<SfntHeaders>();
  mutable std::unordered_map<std::string_view, uint16_t> glyphsByName_;
  uint32_t style_ = 0;
  uint16_t symbolBase_ = 0;
  bool embedRequested_ = false;
  bool nonSymbolCodes_ = false;
};

}  // namespace DRV_FONT
