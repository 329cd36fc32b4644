// FallbackFonts: where the characters of a text come from that its own font lacks. They let a value of a form
// mix scripts that no single installed font has. form_fonts.h finds them; the document owns them.
#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "pdffonts/font.h"

namespace Vidudi {

class FallbackFonts {
 public:
  void Add(DRV_FONT::IFont& font) { fonts_.push_back(&font); }
  bool empty() const { return fonts_.empty(); }

  // As much of the start of a text as one font shows.
  struct Run {
    DRV_FONT::IFont& font;
    size_t length;
  };
  Run FirstRun(DRV_FONT::IFont& own, std::u16string_view text) const;
  // As IFont::GetTextWidth.
  double TextWidth(DRV_FONT::IFont& own, std::u16string_view text, double size,
                   const DRV_FONT::TextSpacing& spacing) const;

 private:
  DRV_FONT::IFont& fontOf(char32_t character, DRV_FONT::IFont& own) const;

  std::vector<DRV_FONT::IFont*> fonts_;
};

}  // namespace Vidudi
