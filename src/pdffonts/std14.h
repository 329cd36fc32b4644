// The fourteen standard fonts of PDF. They need no font file: the engine knows their widths, and the file
// only names them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "fontdriver/font.h"

namespace Vidudi {

constexpr size_t kStandardFonts = 14;

// The index 0-13 of the font with this family name ("Helvetica") or PostScript name ("Helvetica-Bold"), or
// -1.
int32_t FindStdFont(std::string_view name, uint32_t style);

class CPDFStdFont : public DRV_FONT::IFont {
 public:
  CPDFStdFont(uint32_t handle, int32_t index, uint32_t style);

  const std::string& GetBaseFont() const override { return name_; }
  int32_t GetFontIndex() const { return index_; }
  int32_t WriteObject(ObjectWriter& writer) override;

 private:
  int32_t index_;
  std::string name_;
};

}  // namespace Vidudi
