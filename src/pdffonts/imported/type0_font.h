// CPDFType0: an imported composite font. A CMap turns the codes of its strings into the CIDs of its
// descendant; its ToUnicode CMap, or else that of the character collection, tells what they mean.
//
// The CMaps are read when the first string is decoded. One that the catalogue lacks is taken for two bytes a
// code. imported_font.h tells how the font is used.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "pdffonts/imported/cid_font.h"
#include "pdffonts/imported/imported_font.h"
#include "pdffonts/pdf_cmap.h"

namespace Vidudi {

// The /Encoding of a Type 0 font, or the /UseCMap of a CMap: a stream, or the name of a predefined CMap.
struct TCMapRef {
  CPDFCMap* cmap = nullptr;
  TPDFName name = {};
};

struct TType0Record {
  TPDFName baseFont;
  CPDFCIDFontBase* descendant = nullptr;  // required
  TCMapRef encoding;
  CPDFToUnicode* toUnicode = nullptr;
  bool isIdentityToUnicode = false;  // the codes are UTF-16
};

class CPDFType0 final : public CPDFImportedFont {
 public:
  // The catalogue must outlive the font.
  CPDFType0(uint32_t handle, TType0Record record, const DRV_FONT::CMapCatalogue& catalogue);

  const CPDFCIDFontBase& GetDescendant() const { return *record_.descendant; }
  const CPDFFontDescriptor* GetFontDescriptor() const override {
    return GetDescendant().GetRecord().descriptor;
  }
  EFontType GetFontType() const override { return ftType0; }
  EFontFileSubtype GetFontFileType() const override { return GetDescendant().GetProgramKind(); }
  // Its flags tell which of the two could be read.
  const DRV_FONT::TCMapPair& GetCMaps() const;
  bool IsVertical() const override { return GetCMaps().encoding->GetWMode() == 1; }
  bool KnowsCharacters() const override;
  // False when an embedded CMap names another character collection than the descendant, or two writing modes.
  bool SuitsItsCMap() const;

  void BuildWidths() override { GetCMaps(); }
  // Throws kCMapError without its encoding CMap, which from now on is embedded.
  void LoadFont() override;
  void ReplaceWith(CPDFFontBase& font) override;
  bool HasReplacement() const override { return GetDescendant().HasReplacement(); }
  DRV_FONT::DecodedCode DecodeCode(std::string_view codes) const override;
  void AddUsedCodes(std::string_view codes) override;

  uint32_t AssignNumber(uint32_t next, bool defer, bool assign) override;
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

 protected:
  float spaceWidth() const override;
  std::string_view encodeCharacter(char32_t character) const override;

 private:
  struct Code {
    std::string_view bytes;
    uint16_t cid = 0;
  };
  Code firstCode(std::string_view codes) const;
  std::u16string textOf(const Code& code) const;
  char32_t characterOf(const Code& code) const;
  // The codes of one and two bytes that have a CID.
  void forEachCode(const std::function<void(const Code&)>& visit) const;
  CPDFCMap* encodingStream() const;

  TType0Record record_;
  const DRV_FONT::CMapCatalogue& catalogue_;
  mutable DRV_FONT::TCMapPair cmaps_;
  mutable std::unordered_map<char32_t, std::string> codes_;  // of each character; made for the first new text
  std::vector<std::unique_ptr<CPDFCMap>> embeddedCMaps_;
};

}  // namespace Vidudi
