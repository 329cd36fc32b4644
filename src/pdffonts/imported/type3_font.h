// CPDFType3: an imported font whose glyphs are content streams.
//
// The glyphs find what they name among its own resources; a font without any uses those of the page on which
// it is shown. The document owns the streams, which fonts may share.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "foundation/math/matrix.h"
#include "objects/page/page_resources.h"
#include "pdffonts/imported/simple_font.h"

namespace Vidudi {

struct TGlyphProcedure {
  TPDFName name;
  CPDFStreamObj* content = nullptr;
};

// The /CharProcs of a font. Fonts may share them.
struct GlyphTable {
  explicit GlyphTable(std::vector<TGlyphProcedure> glyphs);
  GlyphTable(const GlyphTable&) = delete;

  const std::vector<TGlyphProcedure> procedures;
  std::unordered_map<std::string_view, CPDFStreamObj*> byName;
};

struct Type3Glyphs {
  std::array<double, 4> fontBBox{};
  DEDIRO::Matrix fontMatrix;  // from glyph space to text space
  std::shared_ptr<const GlyphTable> table;
  bool haveResources = false;  // of their own
};

class CPDFType3 final : public CPDFAnsiFontBase, public PageResources {
 public:
  // The font is known by the /Name of the record.
  CPDFType3(uint32_t handle, TImportedFontRecord record, Type3Glyphs glyphs);

  const Type3Glyphs& GetGlyphs() const { return glyphs_; }
  // Null for a code that draws nothing.
  CPDFStreamObj* FindGlyphProcedure(uint8_t code) const;
  // Whether the differences give its glyph to another code too.
  bool IsGlyphShared(uint8_t code) const;
  // In glyph space. Only a code between the first and the last one can be given a width.
  float GetCharWidth(uint8_t code) const;
  bool SetCharWidth(uint8_t code, float width);

  bool IsEmbedded() const override { return true; }
  void ReplaceWith(CPDFFontBase& font) override;

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

 protected:
  std::unique_ptr<SimpleProgram> openProgram() const override { return nullptr; }

 private:
  Type3Glyphs glyphs_;
};

}  // namespace Vidudi
