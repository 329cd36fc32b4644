// CPDFDocInfo: title, author and the other information about a document, its Info dictionary.
//
//   info.SetDocInfoEntry(diTitle, {}, TDualString("Report"));
//   info.SetDocInfoEntry(diCustom, "Department", TDualString("Sales"));  // the name with or without its "/"
//   info.SetDocInfoEntry(diTitle, {}, {});                               // removed
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "foundation/text/text.h"
#include "objects/core/object.h"
#include "objects/core/pdf_name.h"
#include "public/constants.h"

namespace Vidudi {

// How a PDF/X file says which kind it is. Both are empty for other versions.
struct PDFXVersion {
  std::string_view version, conformance;
};
PDFXVersion pdfxVersionOf(int32_t pdfVersion);

struct TDocInfoEntry {
  int32_t key;
  TPDFName name;  // of a custom entry
  DEDIRO::TDualString value;
};

class CPDFDocInfo : public DEDIRO::CBaseObject {
 public:
  // Replaces the entry or adds it as the last one; an empty value removes it. The name counts for diCustom
  // only, and its case matters.
  void SetDocInfoEntry(int32_t key, std::string_view name, DEDIRO::TDualString value);
  void RemoveDocInfoEntry(int32_t key, std::string_view name = {});
  // Entries of an imported file do not replace those that are there.
  void AddImportedDocInfoEntry(TDocInfoEntry entry);
  void Clear() { entries_.clear(); }

  const TDocInfoEntry* FindDocInfoEntry(int32_t key, std::string_view name = {}) const;
  const std::vector<TDocInfoEntry>& GetEntries() const { return entries_; }

  // Both dates are the time at which the document is written.
  int32_t WriteObject(ObjectWriter& writer) override;

  int32_t pdfVersion = 4;       // as the document has it; 10 to 13 are PDF/X
  std::optional<bool> trapped;  // whether the pages have been prepared for inks that do not quite meet

 private:
  size_t find(int32_t key, const TPDFName& name) const;
  bool isWrittenOtherwise(const TPDFName& name) const;

  std::vector<TDocInfoEntry> entries_;
};

}  // namespace Vidudi
