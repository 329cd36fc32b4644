// Imported fonts with one byte a code. The importer collects the entries of the font dictionary in a record
// and makes the class that suits the program:
//
//   fonts.Add(CPDFAnsiFontBase::Create(fonts.nextHandle(), std::move(record)));
//
// imported_font.h tells how they are used.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "pdffonts/encoding.h"
#include "pdffonts/imported/imported_font.h"
#include "pdffonts/imported/simple_program.h"
#include "pdffonts/pdf_cmap.h"

namespace Vidudi {

struct TImportedFontRecord {
  EFontType type = ftType1;
  TPDFName baseFont;
  TPDFName name;
  CPDFEncoding* encoding = nullptr;
  CPDFFontDescriptor* descriptor = nullptr;
  CPDFToUnicode* toUnicode = nullptr;
  uint8_t firstChar = 0;
  std::vector<float> widths;  // from the first character on, to 255 at most
};

class CPDFAnsiFontBase : public CPDFImportedFont {
 public:
  static std::unique_ptr<CPDFAnsiFontBase> Create(uint32_t handle, TImportedFontRecord record);

  const TImportedFontRecord& GetRecord() const { return record_; }
  const CPDFEncoding* GetEncoding() const { return record_.encoding; }  // may be null
  const CPDFFontDescriptor* GetFontDescriptor() const override { return record_.descriptor; }
  EFontType GetFontType() const override { return record_.type; }
  // The glyph that its encoding names for a code; empty where the program's own encoding decides.
  std::string_view GetGlyphName(uint8_t code) const;

  // Takes in the widths of another dictionary of the same font. False, and nothing has changed, when they
  // contradict its own.
  bool SetWidthsRange(uint8_t first, std::span<const float> widths);

  void BuildWidths() override;
  void LoadFont() override;
  bool IsLoaded() const { return program_ || replacement_; }
  void ReplaceWith(CPDFFontBase& font) override;
  bool HasReplacement() const override { return replacement_; }
  DRV_FONT::DecodedCode DecodeCode(std::string_view codes) const override;

  uint32_t AssignNumber(uint32_t next, bool defer, bool assign) override;
  int32_t WriteObject(ObjectWriter& writer) override;
  void VisitParts(const PartVisitor& visit) override;

 protected:
  // `widthScale` turns the widths of the dictionary into thousandths of an em.
  CPDFAnsiFontBase(uint32_t handle, DRV_FONT::FontKind kind, TImportedFontRecord record,
                   float widthScale = 1);

  // Reads the embedded program. Null for one that is written as it is.
  virtual std::unique_ptr<SimpleProgram> openProgram() const = 0;
  bool AddCode(uint8_t code) override;
  float spaceWidth() const override;
  // Begins anew with the widths of the record; no code has been used.
  void BuildWidthsEx();
  void writeWidths(KeyWriter& keys) const;

  TImportedFontRecord record_;

 private:
  void InitEncodingFromImport(int32_t& codePage, DRV_FONT::EncodingMap& characters) const;
  std::shared_ptr<const DRV_FONT::ICMap> ParseToUnicode() const;
  std::unique_ptr<SimpleProgram> openForEncoding() const;
  std::vector<std::u16string> readTexts() const;
  const std::vector<std::u16string>& texts() const;  // of the 256 codes
  bool isSubset() const { return program_ && hasUsedCodes_; }
  bool dropsEncoding() const { return isSubset() && program_->MapsCodes(); }
  CPDFStreamObj* toUnicodeToWrite();
  void storeSubset();

  float widthScale_;
  mutable std::vector<std::u16string> texts_;  // read by the first text

  // Once it is loaded.
  std::unique_ptr<SimpleProgram> program_;
  std::unique_ptr<FontSubset> subset_;
  std::unique_ptr<CPDFStreamObj> ownToUnicode_;  // says what the encoding said, where that is dropped
  CPDFFontBase* replacement_ = nullptr;
  std::vector<float> imposedWidths_;
  bool hasUsedCodes_ = false;
};

class CPDFTrueTypeAnsi final : public CPDFAnsiFontBase {
 public:
  CPDFTrueTypeAnsi(uint32_t handle, TImportedFontRecord record)
      : CPDFAnsiFontBase(handle, DRV_FONT::FontKind::TrueTypeAnsi, std::move(record)) {}
  EFontFileSubtype GetFontFileType() const override;

 protected:
  std::unique_ptr<SimpleProgram> openProgram() const override;
};

class CPDFType1Ansi final : public CPDFAnsiFontBase {
 public:
  CPDFType1Ansi(uint32_t handle, TImportedFontRecord record)
      : CPDFAnsiFontBase(handle, DRV_FONT::FontKind::Type1Ansi, std::move(record)) {}

 protected:
  std::unique_ptr<SimpleProgram> openProgram() const override;
};

// Its program is in the Compact Font Format.
class CPDFType1C final : public CPDFAnsiFontBase {
 public:
  CPDFType1C(uint32_t handle, TImportedFontRecord record)
      : CPDFAnsiFontBase(handle, DRV_FONT::FontKind::Type1C, std::move(record)) {}
  EFontFileSubtype GetFontFileType() const override { return ffsType1C; }

 protected:
  std::unique_ptr<SimpleProgram> openProgram() const override { return openCFFProgram(*this); }
};

// Its program is a whole OpenType file, which cannot be loaded: PDF/A has no such fonts.
class CPDFOpenTypeAnsi final : public CPDFAnsiFontBase {
 public:
  CPDFOpenTypeAnsi(uint32_t handle, TImportedFontRecord record)
      : CPDFAnsiFontBase(handle, DRV_FONT::FontKind::OpenTypeAnsi, std::move(record)) {}
  EFontFileSubtype GetFontFileType() const override { return ffsOpenTypeC; }

 protected:
  std::unique_ptr<SimpleProgram> openProgram() const override;
};

}  // namespace Vidudi
