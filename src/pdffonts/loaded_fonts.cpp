#include "pdffonts/loaded_fonts.h"

#include <algorithm>

#include "fontdriver/host/catalogue.h"

namespace DRV_FONT {
namespace {

bool isWide(int32_t codePage) {
  // Depends on the numeric order of the constants: a code page added between the two bounds counts
  // as wide without further change.
  return (codePage >= cpUnicode && codePage <= cpCJK_JOHAB_Uni) || codePage == cpGlyphIndexes;
}

// A CID-keyed program that was asked for an 8-bit code page stays with it: its bytes mean other characters.
bool takesCodePage(const IFont& font, int32_t codePage) {
  // For a symbolic font the pages need not be equal; the caller sets the wanted page on the font
  // that it reuses.
  if (!isWide(codePage)) return font.GetCodePage() == codePage || font.IsSymbolic();
  return font.IsCIDKeyed() && (isWide(font.GetCodePage()) || font.IsSymbolic());
}

// The weight is a plain number in the bits from kWeightShift up, so 600 can be joined with
// fsItalic by a bitwise or.
constexpr uint32_t fsDemi = 600u << kWeightShift;
constexpr uint32_t fsBoldItalic = fsBold | fsItalic;
constexpr uint32_t fsRegularItalic = fsRegular | fsItalic;

// Names are compared whole, so each spelling needs an entry of its own, such as Courier Std beside
// CourierStd. The style stands apart because the family does not tell it:
// Helvetica-Condensed-Black becomes Arial Narrow with fsBold.
constexpr SubstituteFamily kSubstitutes[] = {
    {"BauerBodoni-Bold", "Bodoni MT", fsBold},
    {"BauerBodoni-BoldItalic", "Bodoni MT", fsBoldItalic},
    {"BauerBodoni-Italic", "Bodoni MT", fsRegularItalic},
    {"BauerBodoni-Roman", "Bodoni MT", fsRegular},
    {"Bookman-Bold", "ITC Bookman", fsBold},
    {"Bookman-BoldItalic", "ITC Bookman", fsBoldItalic},
    {"Bookman-Demi", "ITC Bookman", fsDemi},
    {"Bookman-DemiItalic", "ITC Bookman", fsDemi | fsItalic},
    {"Bookman-Light", "ITC Bookman", fsLight},
    {"Bookman-LightItalic", "ITC Bookman", fsLight | fsItalic},
    {"Century-Bold", "Century Schoolbook", fsBold},
    {"Century-BoldItalic", "Century Schoolbook", fsBoldItalic},
    {"Century-Book", "Century Schoolbook", fsRegular},
    {"Century-BookItalic", "Century Schoolbook", fsRegularItalic},
    {"Century725BT-BoldCondensed", "Century Schoolbook", fsBold},
    {"Century725BT-RomanCondensed", "Century Schoolbook", fsRegular},
    {"CenturyExpanded", "Century Schoolbook", fsRegular},
    {"CenturyExpanded-Italic", "Century Schoolbook", fsRegularItalic},
    {"Courier", "Courier New", fsRegular},
    {"Courier Std", "Courier New", fsRegular},
    {"Courier-Bold", "Courier New", fsBold},
    {"Courier-BoldOblique", "Courier New", fsBoldItalic},
    {"Courier-Book", "Courier New", fsRegular},
    {"Courier-BookItalic", "Courier New", fsRegularItalic},
    {"Courier-Oblique", "Courier New", fsRegularItalic},
    {"Courier-Roman", "Courier New", fsRegular},
    {"CourierStd", "Courier New", fsRegular},
    {"Garamond-Bold", "Garamond", fsBold},
    {"Garamond-BoldItalic", "Garamond", fsBoldItalic},
    {"Garamond-Book", "Garamond", fsRegular},
    {"Garamond-BookItalic", "Garamond", fsRegularItalic},
    {"Garamond-Italic", "Garamond", fsRegularItalic},
    {"Garamond-Regular", "Garamond", fsRegular},
    {"Helvetica", "Arial", fsRegular},
    {"Helvetica-Bold", "Arial", fsBold},
    {"Helvetica-BoldOblique", "Arial", fsBoldItalic},
    {"Helvetica-Book", "Arial", fsRegular},
    {"Helvetica-Oblique", "Arial", fsRegularItalic},
    {"Helvetica-Regular", "Arial", fsRegular},
    {"Helvetica-Roman", "Arial", fsRegular},
    {"Helvetica-Condensed", "Arial Narrow", fsRegular},
    {"Helvetica-Condensed-Black", "Arial Narrow", fsBold},
    {"Helvetica-Condensed-Bold", "Arial Narrow", fsBold},
    {"Helvetica-Condensed-Light", "Arial Narrow", fsLight},
    {"NewCenturySchlbk-Bold", "Century Schoolbook", fsBold},
    {"NewCenturySchlbk-BoldItalic", "Century Schoolbook", fsBoldItalic},
    {"NewCenturySchlbk-Italic", "Century Schoolbook", fsRegularItalic},
    {"NewCenturySchlbk-Roman", "Century Schoolbook", fsRegular},
    {"Palatino", "Palatino Linotype", fsRegular},
    {"Palatino-Bold", "Palatino Linotype", fsBold},
    {"Palatino-BoldItalic", "Palatino Linotype", fsBoldItalic},
    {"Palatino-Book", "Palatino Linotype", fsRegular},
    {"Palatino-BookItalic", "Palatino Linotype", fsRegularItalic},
    {"Palatino-Italic", "Palatino Linotype", fsRegularItalic},
    {"Palatino-Regular", "Palatino Linotype", fsRegular},
    {"Palatino-Roman", "Palatino Linotype", fsRegular},
    {"Times", "Times New Roman", fsRegular},
    {"Times-Bold", "Times New Roman", fsBold},
    {"Times-BoldItalic", "Times New Roman", fsBoldItalic},
    {"Times-Book", "Times New Roman", fsRegular},
    {"Times-Italic", "Times New Roman", fsRegularItalic},
    {"Times-Roman", "Times New Roman", fsRegular},
    {"Verdana", "Arial", fsRegular},
    {"Verdana-Bold", "Arial", fsBold},
    {"Verdana-BoldItalic", "Arial", fsBoldItalic},
    {"Verdana-Book", "Arial", fsRegular},
    {"Verdana-Italic", "Arial", fsRegularItalic},
    {"Verdana-Regular", "Arial", fsRegular},
    {"ZapfDingbats", "Zapf Dingbats", fsRegular},
};
// Adding or removing an entry stops the build until this count is changed too.
static_assert(std::size(kSubstitutes) == 69);

// Changes ASCII letters only, whatever the locale: 'A' is 65 and becomes 97, which is 'a'.
constexpr char lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; }

}  // namespace

LoadedFontMatch FindLoadedFont(std::span<const std::unique_ptr<IFont>> fonts, const FontKey& name,
                               const StyleRequest& style, int32_t codePage, const TCMapPair* cmaps) {
  LoadedFontMatch match;
  fromBothEnds(fonts.size(), [&](size_t i) {
    IFont& font = *fonts[i];
    if ((match.exact && !match.isStandIn) || font.IsHiddenFromLookup() || font.GetExtCMap() != cmaps) return;
    if (!cmaps && !takesCodePage(font, codePage)) return;
    if (name.isPostScriptName) {
      if (font.MatchesFontKey(name.mode, name.hash)) match.exact = &font;
      return;
    }
    if (!font.HasFamilyName(name.mode, name.hash)) return;
    const uint32_t fileStyle = font.GetFileStyle();
    if (style.isExact(fileStyle)) {
      match = {.exact = &font};
    } else if (!match.exact && style.isExact(font.GetStyle())) {
      match = {.exact = &font, .isStandIn = true};
    } else if (style.accepts(fileStyle) &&
               (!match.nearest ||
                style.distance(fileStyle) < style.distance(match.nearest->GetFileStyle()))) {
      // Only a strictly smaller distance replaces the font, so of equal ones the first visited
      // stays.
      match.nearest = &font;
    }
  });
  return match;
}

const SubstituteFamily* FindSubstituteFamily(std::string_view postScriptName) {
  const auto found = std::ranges::find_if(kSubstitutes, [&](const SubstituteFamily& each) {
    // The lengths must agree too, so Helvetica does not match Helvetica-Bold. The name times-roman
    // gives Times New Roman with fsRegular.
    return std::ranges::equal(each.postScriptName, postScriptName, {}, lower, lower);
  });
  // The result points into the constant table, so callers neither own nor free it.
  return found == std::end(kSubstitutes) ? nullptr : found;
}

}  // namespace DRV_FONT
