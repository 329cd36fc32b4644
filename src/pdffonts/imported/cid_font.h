// CPDFCIDFontBase: the descendant of an imported Type 0 font, which has the glyphs and their metrics.
//
// The document owns it; Type 0 fonts that differ in their CMaps may share one. It is written as it was read
// until its program is loaded and CIDs are added: then it embeds these alone, under the same CIDs.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "pdffonts/imported/cid_program.h"
#include "pdffonts/imported/cid_widths.h"
#include "pdffonts/imported/descriptor.h"

namespace Vidudi {

// A character collection.
struct TCIDSystemInfo {
  std::string registry = "Adobe";
  std::string ordering = "Identity";
  int32_t supplement = 0;
};

struct TImportedCIDFontRecord {
  bool isTrueType = false;  // a /CIDFontType2
  TPDFName baseFont;
  TCIDSystemInfo systemInfo;
  CPDFStreamObj* cidToGIDMap = nullptr;      // readers follow it for CFF programs too
  CPDFFontDescriptor* descriptor = nullptr;  // required
  float defaultWidth = 1000;
  std::vector<float> defaultVertical;  // /DW2: origin and advance
  CIDWidths widths;
  CIDVerticalMetrics verticalMetrics;
};

class CPDFCIDFontBase final : public DEDIRO::CBaseObject {
 public:
  explicit CPDFCIDFontBase(TImportedCIDFontRecord record) : record_(std::move(record)) {}

  const TImportedCIDFontRecord& GetRecord() const { return record_; }
  EFontFileSubtype GetProgramKind() const;
  // Thousandths of an em; the advance of vertical writing is positive downwards.
  float GetWidth(uint16_t cid) const;
  float GetVerticalAdvance(uint16_t cid) const;
  // From CID 0 to the last one of /W. It is made for the first who asks.
  std::span<const float> BuildCIDWidthTable() const;

  // Opens the embedded program, if there is one. A whole OpenType file with CFF outlines throws
  // kOpenTypeProhibited.
  void LoadDescendant();
  // Opens the program of the other font in its place.
  void ReplaceWith(const CPDFFontBase& font);
  bool HasReplacement() const { return isReplaced_; }
  bool IsLoaded() const { return program_ != nullptr; }
  // A replacement finds the glyph by the character, which is 0 when nobody knows it. False without a glyph.
  bool AddCID(uint16_t cid, char32_t character);
  bool HasUsedCIDs() const { return hasUsedCIDs_; }

  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

 private:
  void start(std::unique_ptr<CIDProgram> program);
  uint16_t glyphOf(uint16_t cid, char32_t character) const;
  bool isSubset() const { return isReplaced_ || hasUsedCIDs_; }
  CPDFFontDescriptor* descriptorToWrite() const;
  CPDFStreamObj* glyphMapToWrite();
  void storeSubset();

  TImportedCIDFontRecord record_;
  mutable std::vector<float> widthTable_;

  // Once it is loaded.
  std::unique_ptr<CIDProgram> program_;
  std::unique_ptr<FontSubset> subset_;
  std::map<uint16_t, uint16_t> places_;  // in the subset, of each CID
  CPDFStreamObj cidSet_;
  CPDFStreamObj glyphMap_;
  bool isReplaced_ = false;
  bool hasUsedCIDs_ = false;
};

}  // namespace Vidudi
