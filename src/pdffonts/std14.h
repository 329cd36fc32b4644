// The fourteen standard fonts of PDF. They need no font file: the engine knows their widths, and the file
// only names them.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "pdffonts/encoding.h"
#include "pdffonts/font.h"
#include "public/constants.h"

namespace Vidudi {

class CPDFFontBase;

constexpr int32_t kStandardFonts = 14;

// Which standard font a name and a style stand for: an index from 0 to 13, or -1.
class CPDFStdFntHdlr {
 public:
  bool GetUseStdFonts() const { return useStdFonts_; }
  void SetUseStdFonts(bool use) { useStdFonts_ = use; }

  // By the exact name. Courier, Helvetica and Times serve only code page 1252 and Mac Roman.
  int32_t FindStdFontA(std::string_view name, uint32_t style, int32_t codePage, int32_t selMode) const;
  int32_t FindStdFontW(std::u16string_view name, uint32_t style, int32_t codePage, int32_t selMode) const;
  // By a hash of the name. A family is found for every code page but glyph indexes; the font refuses those
  // that it cannot serve.
  int32_t FindStdFontByHash(DEDIRO::NameHash mode, uint32_t hash, uint32_t style, int32_t codePage,
                            int32_t selMode) const;

  // `visit`(family name, PostScript name, style word) returns true to stop; the result is the index where it
  // did, or 14.
  template <class Visit>
  static int32_t EnumStdFonts(Visit visit);

 private:
  bool useStdFonts_ = true;
};

struct StandardFontInfo {
  const char* name;  // PostScript name
  const char* family;
  const char16_t* familyUnicode;
  uint32_t style;
  const char* formName;    // resource name in the appearance of form fields
  const char* hostFamily;  // the usual name of a font that can stand in and be embedded
};
const StandardFontInfo& GetStdFontInfo(int32_t index);
// By the /BaseFont of an imported font, which may be a name of Windows: "/Arial,Bold". -1 for other fonts.
int32_t FindStdFontIndexByName(const TPDFName& baseFont);
// The width of each code, in thousandths of an em.
std::array<uint16_t, 256> GetStdFontWidths(int32_t index, int32_t codePage,
                                           const DRV_FONT::EncodingMap& characters);

class CPDFStdFont : public DRV_FONT::IFont {
 public:
  // Throws kNoUnicodeInType1 for other code pages than 1252, Mac Roman, Standard, PDFDocEncoding and
  // cpSymbol. Symbol and ZapfDingbats always have cpSymbol.
  CPDFStdFont(uint32_t handle, int32_t index, uint32_t style, int32_t codePage = cp1252);

  EFontType GetFontType() const override { return ftType1; }
  int32_t GetFontIndex() const override { return index_; }
  uint32_t GetFlags() const override;
  const char* GetSubstituteFamily() const { return GetStdFontInfo(index_).hostFamily; }

  // The font also gets the resource name by which forms know it.
  void InitEncoding(DEDIRO::CBaseObject& pdfDocEncoding) override;

  // The encoding with differences that an imported document gives it; it must outlive the font.
  void SetEncoding(CPDFEncoding& encoding);

  // The other font draws the text of this one from now on, so that it can be embedded: it takes over the
  // encoding, the widths and the place in the file. It belongs to the document and must serve code page 1252.
  void ReplaceWith(CPDFFontBase& font);
  bool HasReplacement() const { return replacement_; }

  uint32_t AssignNumber(uint32_t next, bool defer, bool assign) override;
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

 protected:
  bool AddCode(uint8_t code) override;
  uint8_t SignToCode(char16_t sign) override;

 private:
  // `asked` is the code page by which the font is found, `codePage` the one in effect.
  void start(int32_t asked, int32_t codePage);
  std::unique_ptr<CPDFEncoding> encodingOfCodePage() const;

  int32_t index_;
  bool isFormFont_ = false;
  DEDIRO::CBaseObject* encoding_ = nullptr;
  const CPDFEncoding* importedEncoding_ = nullptr;
  std::unique_ptr<CPDFEncoding> ownEncoding_;
  CPDFFontBase* replacement_ = nullptr;
  std::vector<float> imposedWidths_;
  bool hasUsedCodes_ = false;  // since it was replaced
};

template <class Visit>
int32_t CPDFStdFntHdlr::EnumStdFonts(Visit visit) {
  for (int32_t index = 0; index < kStandardFonts; ++index) {
    const StandardFontInfo& font = GetStdFontInfo(index);
    if (visit(font.familyUnicode, font.name, font.style)) return index;
  }
  return kStandardFonts;
}

}  // namespace Vidudi
