// CPDFEncoding: which character each code of a font with one byte a code stands for, as an object of its own.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "fontdriver/text/code_pages.h"
#include "objects/core/key_writer.h"
#include "objects/core/object.h"
#include "objects/core/pdf_name.h"

namespace Vidudi {

// The name by which the encodings of PDF know a character; empty when it has none.
std::string_view EncodingGlyphName(char16_t character);

// The encoding that the differences change.
enum class BaseEncoding : int32_t { WinAnsi, MacRoman, MacExpert, None };
// That of StandardEncoding for a base without one of its own.
int32_t BaseEncodingToCodePage(BaseEncoding base);
// None for a code page that PDF has no name for.
BaseEncoding baseEncodingOf(int32_t codePage);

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

  // The glyph of a code, without the "/"; empty where neither the differences nor a Latin base name one.
  std::string_view GlyphName(uint8_t code) const;
  // Gives the codes of the differences what `characterOf` makes of their names, unless that is 0.
  template <class CharacterOf>
  void ApplyDifferences(DRV_FONT::EncodingMap& characters, CharacterOf characterOf) const;

  // /Encoding of a font: without differences the name of the base is enough.
  bool IsObject() const { return !differences.empty(); }
  void WriteEntry(KeyWriter& font) const;
  int32_t WriteObject(ObjectWriter& writer) override;

  BaseEncoding base;
  std::vector<Run> differences;
};

template <class CharacterOf>
void CPDFEncoding::ApplyDifferences(DRV_FONT::EncodingMap& characters, CharacterOf characterOf) const {
  for (const Run& run : differences) {
    for (size_t i = 0; i < run.names.size() && run.firstCode + i < characters.size(); ++i) {
      if (run.names[i].empty()) continue;
      const char16_t character = characterOf(std::string_view(run.names[i].text()).substr(1));
      if (character) characters[run.firstCode + i] = character;
    }
  }
}

}  // namespace Vidudi
