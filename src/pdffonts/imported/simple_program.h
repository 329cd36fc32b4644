// SimpleProgram: the embedded program of an imported font with one byte a code, opened to be embedded anew.
//
// It finds the glyph of a code the way a reader does, gives it the width that the font dictionary has for the
// code, and in the end stores a program with the glyphs that were used. The font owns it and outlives it.
// Damaged programs throw CDrvException.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "pdffonts/imported/descriptor.h"

namespace Vidudi {

class CPDFAnsiFontBase;

class SimpleProgram {
 public:
  virtual ~SimpleProgram() = default;

  // False when the program has no glyph for the code.
  virtual bool Use(uint8_t code, float width) = 0;
  virtual void Store(FontSubset& subset) = 0;
  // The glyph of a code in the program's own encoding; empty where it names none.
  virtual std::string_view BuiltInName(uint8_t code) const { return {}; }
  // The stored program maps byte codes itself: its font is symbolic and has no encoding.
  virtual bool MapsCodes() const { return false; }
};

std::unique_ptr<SimpleProgram> openTrueTypeProgram(const CPDFAnsiFontBase& font);
// All its glyphs stay.
std::unique_ptr<SimpleProgram> openType1Program(const CPDFAnsiFontBase& font);
// Null for a CID-keyed program, whose glyphs have no names.
std::unique_ptr<SimpleProgram> openCFFProgram(const CPDFAnsiFontBase& font);

}  // namespace Vidudi
