// CPDFEncoding: which character each code of a font with one byte a code stands for, as an object of its own.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "foundation/object.h"
#include "objects/core/object_writer.h"
#include "objects/core/pdf_name.h"

namespace Vidudi {

// The name by which the encodings of PDF know a character; empty when it has none.
std::string_view EncodingGlyphName(char16_t character);

// The encoding that the differences change.
enum class BaseEncoding : int32_t { WinAnsi, MacRoman, MacExpert, None };

class CPDFEncoding : public DEDIRO::CBaseObject {
 public:
  struct Run {
    uint16_t firstCode = 0;
    std::vector<TPDFName> names;  // of this code and the following ones
  };

  explicit CPDFEncoding(BaseEncoding base = BaseEncoding::None) : base(base) {}
  // PDFDocEncoding, which the fonts of form fields share. A document has one.
  static std::unique_ptr<CPDFEncoding> PDFDoc();

  // Names the next code; codes come in ascending order.
  void Add(uint8_t code, std::string_view name);
  // "/WinAnsiEncoding"; empty for a base that has no name.
  std::string_view BaseName() const;

  int32_t WriteObject(ObjectWriter& writer) override;

  BaseEncoding base;
  std::vector<Run> differences;
};

}  // namespace Vidudi
