// The fonts of the form: those that the "/DA" of a field or a free-text annotation names. They have one byte
// a code and all their characters, because a viewer writes new text with them. FormState owns them.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <utility>

#include "content/fonts/fallback_fonts.h"
#include "document/context.h"

namespace Vidudi {

// Appearances take a standard font where there is one of the name, whatever the caller prefers for pages.
class StandardFontsFirst {
 public:
  explicit StandardFontsFirst(CPDFFontManager& fonts)
      : fonts_(fonts),
        searchOrder_(std::exchange(fonts.searchOrder, {fbtStdFont, fbtTrueType, fbtOpenType, fbtType1})),
        selMode_(std::exchange(fonts.selMode, smFamilyName)),
        useStdFonts_(fonts.stdFonts.GetUseStdFonts()) {
    fonts.stdFonts.SetUseStdFonts(true);
  }
  StandardFontsFirst(const StandardFontsFirst&) = delete;
  StandardFontsFirst& operator=(const StandardFontsFirst&) = delete;
  ~StandardFontsFirst() {
    fonts_.searchOrder = searchOrder_;
    fonts_.selMode = selMode_;
    fonts_.stdFonts.SetUseStdFonts(useStdFonts_);
  }

 private:
  CPDFFontManager& fonts_;
  std::array<int32_t, 4> searchOrder_;
  int32_t selMode_;
  bool useStdFonts_;
};

// By family or PostScript name; without such a font Arial or Helvetica. Null when there is none of them. The
// font has a resource name.
DRV_FONT::IFont* FindSubstituteFont(Context& context, std::string_view name, uint32_t style,
                                    int32_t codePage);
// Like a font of the document.
DRV_FONT::IFont* formFontLike(Context& context, const DRV_FONT::IFont& model);
// Helvetica and ZapfDingbats.
DRV_FONT::IFont& defaultFormFont(Context& context);
DRV_FONT::IFont& checkMarkFont(Context& context);

// The font in which an appearance shows this text: the given one, or when that lacks characters an installed
// font that has them all, embedded as a subset.
DRV_FONT::IFont& fontForText(Context& context, DRV_FONT::IFont& font, std::u16string_view text);
// Where there is no such font: those that have the missing characters between them.
FallbackFonts fallbackFontsFor(Context& context, const DRV_FONT::IFont& font, std::u16string_view text);
// Of one line in the font and its fallbacks.
double measureLine(Context& context, DRV_FONT::IFont& font, std::u16string_view text, double size,
                   const DRV_FONT::TextSpacing& spacing);

// The first installed font of many scripts that may be embedded: Arial, where there is that. Throws without
// one.
DRV_FONT::IFont& embeddedFormFont(Context& context);

// Without a form they become fonts of the document.
void releaseFormFonts(Document& doc);

// Makes the font, or without one the form font of this name, the active one. Null when there is none.
DRV_FONT::IFont* SelectTextFont(Context& context, std::string_view name, DRV_FONT::IFont* font, double size);

}  // namespace Vidudi
