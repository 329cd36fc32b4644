/*
 * Finds a font for a text in steps: the text and its character set decide the need, the need
 * decides the code page, and the search goes from the face to its like family and on to a standard
 * font. The outcome is remembered by face, style, family byte and need, so a repeated run costs no
 * search. As one font can serve several code pages, its page is set again each time it is handed
 * out. Size, ascent and scaling then come from the metrics of the font that was found, not of the
 * one that was wanted.
 */
#include "metafile/playback/font_choice.h"

#include <algorithm>
#include <cmath>

#include "content/fonts/wide_families.h"
#include "document/context.h"
#include "fontdriver/text/unicode.h"
#include "foundation/text/encoding.h"
#include "metafile/playback/wingdings.h"
#include "metafile/state.h"
#include "pdffonts/manager.h"

namespace Vidudi::emf {

using DRV_FONT::FontKey;
using DRV_FONT::IFont;
using DRV_FONT::weightOf;

namespace {

constexpr uint8_t kAnsiCharacterSet = 0, kSymbolCharacterSet = 2;
// Masked out of the style before a search, so that an underlined text shares the font of a plain
// one.
constexpr uint32_t kLineStyles = fsUnderlined | fsStriked;
constexpr std::u16string_view kWingdings = u"Wingdings", kDingbats = u"ZapfDingbats";

// A font of Windows, a free one with the same widths, and the standard font that comes nearest.
struct Family {
  std::u16string_view name, twin, standard;
  double averageWidth;  // in ems, as the font of Windows tells it; the others count theirs differently
};
constexpr Family kSans = {u"Arial", u"Liberation Sans", u"Helvetica", 0.441};
constexpr Family kSerif = {u"Times New Roman", u"Liberation Serif", u"Times", 0.401};
constexpr Family kFixed = {u"Courier New", u"Liberation Mono", u"Courier", 0.6};

FontKey keyOf(std::u16string_view name, bool isPostScriptName = false) {
  return FontKey::of(name, DEDIRO::NameHash::LowerCaseNoSpaces, isPostScriptName);
}

// The name counts before the pitch and family bits. Helvetica-Bold is cut to Helvetica, which is
// the standard name in kSans; a face without a hyphen is compared whole.
const Family& familyOf(const LogicalFont& font) {
  enum : uint8_t { kFixedPitch = 1, kRoman = 0x10, kModern = 0x30, kScript = 0x40, kDecorative = 0x50 };
  // PostScript names have the style behind a hyphen.
  const uint32_t face = keyOf(std::u16string_view(font.face).substr(0, font.face.find(u'-'))).hash;
  for (const Family* family : {&kSans, &kSerif, &kFixed})
    for (const std::u16string_view name : {family->name, family->twin, family->standard})
      if (keyOf(name).hash == face) return *family;
  const int kind = font.pitchAndFamily & 0xF4;
  // The pitch bit outranks the family: 0x11, fixed and Roman, gives kFixed.
  if (font.pitchAndFamily & kFixedPitch || kind == kModern) return kFixed;
  return kind == kRoman || kind == kScript || kind == kDecorative ? kSerif : kSans;
}

bool isSymbolCode(char16_t unit) { return unit >> 8 == 0xF0; }
// The euro sign, U+20AC, lies above 0xFF but has a WinAnsi code, so it still counts as Latin.
bool isLatin(char16_t unit) {
  return unit < 0x100 || isSymbolCode(unit) || DEDIRO::UnicodeToWinAnsi(unit) != 0;
}

bool isNamed(std::u16string_view face, std::u16string_view name) {
  return keyOf(name).hash == keyOf(face).hash;
}

// Fonts with signs in the place of letters, whatever the character set says.
bool hasSymbols(std::u16string_view face) {
  constexpr std::u16string_view kNames[] = {u"Symbol", kWingdings, u"Webdings", kDingbats};
  return std::ranges::any_of(kNames, [&](auto name) { return isNamed(face, name); });
}

void toSymbols(const IFont& font, std::u16string_view face, std::u16string& text) {
  const bool isStandIn = isNamed(face, kWingdings) && isNamed(font.GetFamilyName(), kDingbats);
  for (char16_t& unit : text) {
    // U+F04A and U+004A both give 0x4A. Other characters go through WinAnsi, where 0 means that
    // there is no code.
    uint8_t code = unit < 0x100 || isSymbolCode(unit) ? unit & 0xFF : DEDIRO::UnicodeToWinAnsi(unit);
    if (isStandIn) code = DingbatOf(code);
    // A code for which the font has no entry leaves the character as it was.
    if (code != 0 && font.GetEncodingMap()[code] != 0) unit = font.GetEncodingMap()[code];
  }
}

}  // namespace

FontChoice::FontChoice(Context& context, uint32_t flags)
    : context_(context),
      flags_(flags),
      searchOrder_(context.fonts.searchOrder),
      usedStdFonts_(context.fonts.stdFonts.GetUseStdFonts()) {
  // The position in this list is the handle, by which the destructor finds the font again. Fonts
  // that join the document later have no entry and keep their last code page.
  for (const auto& font : context.doc.fonts.all()) codePages_.push_back(font->GetCodePage());
  context.fonts.searchOrder = CPDFFontManager::kDefaultOrder;
}

FontChoice::~FontChoice() {
  context_.fonts.searchOrder = searchOrder_;
  context_.fonts.stdFonts.SetUseStdFonts(usedStdFonts_);
  for (size_t handle = 0; handle < codePages_.size(); ++handle) {
    IFont& font = context_.doc.fonts[handle];
    if (font.GetCodePage() != codePages_[handle]) font.SetCodePage(codePages_[handle]);
  }
}

// One font of the document may serve several code pages.
template <class Search>
IFont* FontChoice::once(const Key& key, Search search) {
  // A failed search is remembered too, as a null font, and is not repeated.
  const auto [place, isNew] = found_.try_emplace(key);
  Found& found = place->second;
  if (isNew) found.font = search();
  if (!found.font) return nullptr;
  if (isNew) found.codePage = found.font->GetCodePage();
  // A search under another key may have switched this font, say from cp1252 to cpUnicode. The page
  // set here holds until the next choice, so a text must be encoded before another font is chosen.
  if (found.font->GetCodePage() != found.codePage) found.font->SetCodePage(found.codePage);
  return found.font;
}

// Windows takes the characters that a font lacks from others. Here the whole run changes its font.
IFont& FontChoice::withCharactersOf(std::u16string_view text, IFont& font, uint32_t style) {
  // In UTF-32 a surrogate pair counts as one missing character, not two.
  const std::u32string characters = DRV_FONT::Utf16ToUtf32(text);
  IFont* best = &font;
  ptrdiff_t missing = countMissing(font, characters);
  for (const std::u16string_view family : kWideFamilies) {
    if (missing == 0) break;
    // The separate need keeps this entry apart from one that find made for the same face, which
    // may hold a substitute. The family byte is 0 because this search goes by name alone.
    IFont* other = once({std::u16string(family), style, 0, Need::OtherScripts},
                        [&] { return select({family}, style, cpUnicode); });
    // Only a font that lacks fewer characters wins. If the nearest lacks 3, the next 3 and the one
    // after it 1, the first stays until the third replaces it.
    if (!other || countMissing(*other, characters) >= missing) continue;
    best = other;
    missing = countMissing(*other, characters);
  }
  return *best;
}

ChosenFont FontChoice::Choose(const LogicalFont& wanted, std::u16string& text, Units units) {
  // This has to look at the text before toSymbols rewrites it.
  const Need need = needOf(wanted, text, units);
  const uint32_t style = wanted.style & ~kLineStyles;
  IFont* nearest =
      once({wanted.face, style, wanted.pitchAndFamily, need}, [&] { return find(wanted, need); });
  if (!nearest) throw DEDIRO::CDrvException(DEDIRO::kOutOfMemory);
  IFont& font = need == Need::Unicode ? withCharactersOf(text, *nearest, style) : *nearest;
  if (need == Need::Symbols) toSymbols(font, wanted.face, text);

  // The ascent of a standard font is that of its small letters; its box is nearer to the cell.
  const DRV_FONT::TFontMetrics& metrics = font.GetMetrics();
  const bool isStandard = font.GetFontIndex() >= 0;
  ChosenFont chosen{&font, wanted.size};
  // The line height is in thousandths of the em: a cell of 23 in a font with a line height of 1150
  // gives a size of 20.
  if (wanted.sizeIsCell && metrics.lineHeight > 0) chosen.size *= 1000.0 / metrics.lineHeight;
  const double scale = DRV_FONT::scaleOf(chosen.size);
  chosen.ascent = (isStandard ? metrics.fontBBox[3] : metrics.ascent) * scale;
  chosen.descent = (isStandard ? metrics.fontBBox[1] : metrics.descent) * scale;

  if (wanted.averageWidth >= 1) {
    // A copy, because the twin may be cleared for this text. When the twin itself was asked for,
    // its own average width is the right measure.
    Family family = familyOf(wanted);
    if (keyOf(wanted.face).hash == keyOf(family.twin).hash)
      family.twin = {};  // it stands in for no other font
    const bool standsIn = isStandard || font.GetFamilyName() == family.twin;
    // The width asked for is measured against the font of Windows where another stands in for it.
    // Arial at size 100 averages 44.1, so a wanted width of 22.05 gives 50 percent.
    const double scaling = wanted.averageWidth /
                           (standsIn ? family.averageWidth * chosen.size : font.GetAvgWidth(chosen.size)) *
                           100;
    // Values outside this range are dropped, not clamped, and the scaling stays 100. That covers
    // the infinity that a size of 0 leads to.
    if (scaling >= 15 && scaling <= 200) chosen.scaling = scaling;
  }
  const auto weight = static_cast<int32_t>(weightOf(wanted.style));
  const auto fileWeight = static_cast<int32_t>(weightOf(font.GetFileStyle()));
  if (DRV_FONT::lacksWeight(wanted.style, font.GetFileStyle()) && weight < context_.doc.gState.fontWeight)
    chosen.boldStroke = std::abs(700 - fileWeight) / 1000.0;
  // An italic file is not slanted again, or it would lean twice.
  chosen.isSlanted = (wanted.style & fsItalic) && !(font.GetFileStyle() & fsItalic);
  return chosen;
}

void FontChoice::WarnOfFontFile(const LogicalFont& wanted) {
  const std::u16string& face = wanted.face;
  // In times.ttf the dot is the fourth character from the end. A face of four characters would
  // have nothing in front of the dot.
  if (face.size() < 5 || face[face.size() - 4] != u'.') return;
  auto& missing = context_.doc.metafile->missingFonts;
  // The set is asked first, which spares a search for a name already reported. The search bypasses
  // the remembered fonts and may leave a shared one on cp1252; once puts that right at its next
  // use.
  if (missing.contains(keyOf(face).hash) || findNamed(wanted, cp1252)) return;
  missing.insert(keyOf(face).hash);
  context_.Warn(DEDIRO::kRequiredFontNotFound, DEDIRO::UnicodeToAnsiLow(face).c_str());
}

// Another font shows other signs, or letters.
void FontChoice::warnOfSymbols(const std::u16string& face) {
  // The set is shared with WarnOfFontFile, so a face is reported by one of the two only.
  const bool isNew = context_.doc.metafile->missingFonts.insert(keyOf(face).hash).second;
  if (isNew) context_.Warn(DEDIRO::kFontNotFound, DEDIRO::UnicodeToUTF8(face).c_str());
}

// The character set of a font does not limit the text that comes in UTF-16.
FontChoice::Need FontChoice::needOf(const LogicalFont& wanted, std::u16string_view text, Units units) const {
  // Glyph indexes are no characters, so this must come before the tests that read the text.
  if (units == Units::Glyphs) return Need::Glyphs;
  if (wanted.characterSet == kSymbolCharacterSet) return Need::Symbols;
  const bool hasOnlyLatin = std::ranges::all_of(text, isLatin);
  if (hasOnlyLatin && hasSymbols(wanted.face)) return Need::Symbols;
  if (flags_ & mfNoUnicode) return Need::Latin;
  // Character set 0 with a euro sign stays Latin, but one Cyrillic letter makes the run Unicode.
  // An empty text passes as Latin.
  const bool isAnsi = wanted.characterSet == kAnsiCharacterSet && !(flags_ & mfUseUnicode);
  return isAnsi && hasOnlyLatin ? Need::Latin : Need::Unicode;
}

IFont* FontChoice::find(const LogicalFont& wanted, Need need) {
  // In the order of Need. OtherScripts has no entry and must not get here; its searches call
  // select directly.
  const int32_t codePages[] = {cp1252, cpSymbol, cpUnicode, cpGlyphIndexes};
  const int32_t codePage = codePages[static_cast<size_t>(need)];
  const uint32_t style = wanted.style & ~kLineStyles;
  if (IFont* font = findNamed(wanted, codePage)) return font;
  if (need == Need::Symbols) {
    if (IFont* font = select({wanted.face}, style, cpSymbol, Source::Standard)) return font;
    warnOfSymbols(wanted.face);
    // This ends the search for Wingdings, since toSymbols can translate its codes. Other symbol
    // faces go on to a text family, which has no symbol encoding and is asked for cp1252.
    if (isNamed(wanted.face, kWingdings)) return select({kDingbats}, style, cpSymbol, Source::Standard);
  }
  const Family& family = familyOf(wanted);
  if (IFont* font = select({family.name, family.twin}, style, need == Need::Symbols ? cp1252 : codePage))
    return font;
  // The last resort uses cp1252 even for Unicode text; withCharactersOf may then find a font that
  // lacks less. A null from here makes Choose throw.
  return select({family.standard}, style, cp1252, Source::Standard);
}

IFont* FontChoice::findNamed(const LogicalFont& wanted, int32_t codePage) {
  if (wanted.face.empty()) return nullptr;
  const uint32_t style = wanted.style & ~kLineStyles;
  IFont* font = select({wanted.face}, style, codePage);
  // The second attempt takes the face for a PostScript name, such as Arial-BoldMT.
  return font ? font : select(keyOf(wanted.face, true), style, codePage, Source::Host);
}

IFont* FontChoice::select(std::initializer_list<std::u16string_view> families, uint32_t style,
                          int32_t codePage, Source source) {
  for (const std::u16string_view family : families)
    if (IFont* font = select(keyOf(family), style, codePage, source)) return font;
  return nullptr;
}

IFont* FontChoice::select(const FontKey& name, uint32_t style, int32_t codePage, Source source) {
  CPDFFontManager& manager = context_.fonts;
  manager.hostFonts.EnsureScanned();
  // Set for each search, as the one before may have wanted the other source.
  manager.stdFonts.SetUseStdFonts(source == Source::Standard);
  int32_t error = 0;
  IFont* font = manager.SelectFont(
      context_.doc.fonts,
      {.name = name, .style = style, .embed = !(flags_ & mfNoFontEmbedding), .codePage = codePage}, error);
  // Lack of memory ends the search at once. After other failures a null font sends the caller to
  // its next candidate.
  if (error == DEDIRO::kOutOfMemory) throw DEDIRO::CDrvException(error);
  // A font that has a name keeps it, because content already written may refer to it.
  if (font && font->GetResName().empty()) font->CreateResName("FT", context_.names);
  return font;
}

}  // namespace Vidudi::emf
