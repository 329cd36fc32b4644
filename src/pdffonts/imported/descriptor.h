// The descriptor of an imported font and its embedded program, as the input had them.
//
// The document owns both, and several fonts may share them. A font that embeds another program, or a part of
// this one, therefore changes a copy of its own (FontSubset).
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>

#include "foundation/text/text.h"
#include "objects/core/pdf_name.h"
#include "objects/core/stream_object.h"
#include "pdffonts/font.h"

namespace Vidudi {

// The key under which a descriptor names its program.
enum class FontFileKind : int32_t { FontFile, FontFile2, FontFile3 };

// A font program; the stream holds it decoded.
class CPDFFontFile : public DEDIRO::CBaseObject, public DEDIRO::CStream {
 public:
  CPDFFontFile() : CStream(4096) {}

  // A copy of the bytes for the readers of font programs, who share it.
  DRV_FONT::FontData Data() const;
  void SetData(std::span<const uint8_t> program);

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override { visit(metadata); }

  FontFileKind kind = FontFileKind::FontFile;
  EFontFileSubtype subtype = ffsNoSubtype;  // or Type1C, CIDFontType0C, OpenType
  std::array<uint32_t, 3> lengths{};        // /Length1 to /Length3
  DEDIRO::CBaseObject* metadata = nullptr;

 private:
  mutable std::weak_ptr<const DRV_FONT::FontBytes> data_;
};

// The entries of a descriptor; lengths are thousandths of an em.
struct FontDescriptorValues {
  TPDFName fontName;
  DEDIRO::TDualString fontFamily;
  TPDFName fontStretch;
  uint32_t flags = 0;
  std::array<double, 4> fontBBox{};
  float ascent = 0;
  float capHeight = 0;
  float descent = 0;
  float italicAngle = 0;
  float stemV = 0;
  std::optional<float> avgWidth, fontWeight, leading, maxWidth, missingWidth, stemH, xHeight;
  DEDIRO::TDualString charSet;
  CPDFStreamObj* cidSet = nullptr;
  CPDFFontFile* fontFile = nullptr;
  bool isOfType3 = false;  // such a font need not give its metrics: those that are 0 are not written
};

class CPDFFontDescriptor : public DEDIRO::CBaseObject, public FontDescriptorValues {
 public:
  void CopyTo(CPDFFontDescriptor& other) const { static_cast<FontDescriptorValues&>(other) = *this; }

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;
};

// What a font writes in place of the descriptor and the program that it was imported with.
struct FontSubset {
  explicit FontSubset(const CPDFFontDescriptor& imported);

  CPDFFontDescriptor descriptor;
  CPDFFontFile file;
};

}  // namespace Vidudi
