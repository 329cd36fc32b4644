/*
 * Decides whether a font of the engine can stand in for a font dictionary, so that the dictionary
 * need not be kept. One path looks up the base name among the standard fonts and checks that
 * widths in the dictionary agree with the built-in ones; the other searches the fonts already
 * loaded, then those of the host, and compares style, glyphs and widths. Each path gives up with
 * null at the first condition that fails, cheap checks before searches. The fonts come from the
 * document's font list, so a result may already be in use by other text.
 */
#include "import/resources/known_fonts.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "document/state/fonts.h"
#include "fontdriver/text/glyph_names.h"
#include "pdffonts/loaded_fonts.h"
#include "pdffonts/symbol_widths.h"

namespace Vidudi {
namespace {

using DEDIRO::NameHash;
using DRV_FONT::FontKey;
using DRV_FONT::IFont;

bool isEmbedded(const TImportedFontRecord& record) {
  return record.descriptor && record.descriptor->fontFile;
}

// Readers go by the widths of the dictionary, even for a standard font.
bool hasWidthsOf(const TImportedFontRecord& record, int32_t index, int32_t codePage) {
  // Without widths the dictionary contradicts nothing.
  if (record.widths.empty()) return true;
  DRV_FONT::EncodingMap characters{};
  DRV_FONT::InitCodePageMap(codePage, 0, characters);
  // The differences go over the code page first, because the standard widths below are looked up
  // by the resulting characters.
  if (record.encoding) record.encoding->ApplyDifferences(characters, DRV_FONT::GlyphNameToUnicode);
  const auto own = index >= kFirstSymbolFont && record.encoding
                       ? GetSymbolFontWidths(index, *record.encoding)
                       : GetStdFontWidths(index, codePage, characters);
  for (size_t i = 0; i < record.widths.size(); ++i) {
    const size_t code = record.firstChar + i;
    // With firstChar 32, i = 33 is the width of code 65. Codes that map below the space, or whose
    // width is 0 in the dictionary, do not count as a mismatch.
    const bool hasGlyph = characters[code] >= ' ' && record.widths[i] != 0;
    if (hasGlyph && record.widths[i] != own[code]) return false;
  }
  return true;
}

IFont& makeStandardFont(FontList& fonts, int32_t index, int32_t codePage, CPDFEncoding* encoding) {
  const StandardFontInfo& info = GetStdFontInfo(index);
  // A font with its own encoding is made anew, since SetEncoding ties it to that encoding. Without
  // one, a loaded font will do if it is the same standard font and has no replacement.
  if (!encoding) {
    const FontKey name = FontKey::of(info.name, NameHash::Plain, true);
    IFont* loaded =
        FindLoadedFont(fonts.all(), name, DRV_FONT::StyleRequest(info.style), codePage, nullptr).exact;
    if (loaded && loaded->GetFontIndex() == index && !hasReplacement(*loaded)) return *loaded;
  }
  auto font = std::make_unique<CPDFStdFont>(fonts.nextHandle(), index, info.style, codePage);
  if (encoding) font->SetEncoding(*encoding);
  return fonts.Add(std::move(font));
}

// One that is loaded already serves again.
IFont* selectHostFont(Context& context, const DRV_FONT::FontNameAndStyle& wanted, int32_t codePage) {
  FontList& fonts = context.doc.fonts;
  const auto keyOf = [&](bool asFamily) {
    return FontKey::of(wanted.name, NameHash::LowerCaseNoSpaces, !asFamily);
  };
  const DRV_FONT::StyleRequest style(wanted.style);
  // Both readings of the name, as a family and as a single font, are tried on the loaded fonts
  // before anything is loaded from the host.
  for (const bool asFamily : {wanted.isFamily, !wanted.isFamily}) {
    if (IFont* font = FindLoadedFont(fonts.all(), keyOf(asFamily), style, codePage, nullptr).exact)
      return font;
  }
  for (const bool asFamily : {wanted.isFamily, !wanted.isFamily}) {
    const FontRequest request{.name = keyOf(asFamily), .style = wanted.style, .codePage = codePage};
    if (IFont* font = context.fonts.LoadHostFont(fonts, request)) return font;
  }
  return nullptr;
}

bool hasStyle(const IFont& font, uint32_t style) {
  // Weights count as bold above 500: 400 and 500 match each other, as do 600 and 700, but 500 and
  // 600 do not. The exclusive or leaves the italic bit set where just one of the two is italic.
  const auto isBold = [](uint32_t word) { return DRV_FONT::weightOf(DRV_FONT::normaliseStyle(word)) > 500; };
  return isBold(font.GetFileStyle()) == isBold(style) && !((font.GetFileStyle() ^ style) & fsItalic);
}

}  // namespace

IFont* findStandardFont(Context& context, const TImportedFontRecord& record) {
  const bool hasMetrics = record.descriptor && !record.widths.empty();
  const int32_t index = FindStdFontIndexByName(record.baseFont);
  if (index < 0 || hasMetrics || isEmbedded(record) || record.toUnicode) return nullptr;
  const BaseEncoding base = record.encoding ? record.encoding->base : BaseEncoding::None;
  // Symbol fonts have their own code page, whatever base encoding the dictionary gives.
  const int32_t codePage = index >= kFirstSymbolFont ? cpSymbol : BaseEncodingToCodePage(base);
  if (base == BaseEncoding::MacExpert || !hasWidthsOf(record, index, codePage)) return nullptr;

  // An encoding object is part of the key, as the font made for it carries it. A merely named
  // encoding is covered by the code page.
  CPDFEncoding* encoding = record.encoding && record.encoding->IsObject() ? record.encoding : nullptr;
  // A reference into the map: the assignment below also fills the cache, and renews an entry whose
  // font has since got a replacement.
  IFont*& font = context.doc.importedFonts->standardFonts[{index, codePage, encoding}];
  if (!font || hasReplacement(*font)) font = &makeStandardFont(context.doc.fonts, index, codePage, encoding);
  return font;
}

IFont* findHostFont(Context& context, const TImportedFontRecord& record) {
  const CPDFEncoding* encoding = record.encoding;
  const bool isNamed = encoding && !encoding->IsObject() && encoding->base != BaseEncoding::MacExpert;
  if (!isNamed || !record.descriptor || record.widths.empty() || isEmbedded(record) || record.toUnicode) {
    return nullptr;
  }
  const auto wanted = GetFontStyleAndName(*record.descriptor, record.baseFont.text().substr(1));
  const int32_t codePage = BaseEncodingToCodePage(encoding->base);
  auto* font = dynamic_cast<CPDFFontBase*>(selectHostFont(context, wanted, codePage));
  if (!font || font->IsEmbedded() || font->GetBaseCodePage() != codePage || !hasStyle(*font, wanted.style)) {
    return nullptr;
  }
  // Codes without a glyph would lose their width, and all that follows them on a line its place.
  if (!font->HasGlyphsFor(record.firstChar, record.widths)) return nullptr;
  // Text may already rely on the widths of a font in use, so these are only compared. FinishWidths
  // follows only once the widths fit.
  const bool fits = font->IsInUse() ? font->WidthsMatch(record.firstChar, record.widths)
                                    : font->MatchWidths(record.firstChar, record.widths);
  if (!fits) return nullptr;
  font->FinishWidths();
  return font;
}

}  // namespace Vidudi
