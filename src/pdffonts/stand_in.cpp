// A host font in the place of a font whose text exists already, with the codes and the widths of that font:
// of an imported page, or of a standard font that has to be embedded.
#include <algorithm>
#include <cmath>

#include "pdffonts/sfnt_font.h"

namespace Vidudi {
namespace {

using DRV_FONT::EncodingMap;

constexpr uint8_t kSpace = 0x20;
constexpr int32_t kMostNarrowing = 150;  // thousandths of an em

int32_t wholeWidth(float width) { return static_cast<int32_t>(std::min(std::abs(width), 65535.0f)); }

}  // namespace

// The code page behind an encoding of a document.
int32_t CPDFFontBase::importedCodePage(const CPDFEncoding* encoding, bool isSymbolic) const {
  const BaseEncoding base = encoding ? encoding->base : BaseEncoding::None;
  if (base == BaseEncoding::MacExpert)
    throw DEDIRO::CDrvException(isTrueType() ? kBadFontDictionary : kBadEncoding);
  if (IsSymbolic()) return cpSymbol;
  if (base == BaseEncoding::WinAnsi) return cp1252;
  if (base == BaseEncoding::MacRoman) return cpMacRoman;
  if (glyphManager_->GetType() == DRV_FONT::GlyphManagerType::kFormat0) return cpMacRoman;
  return isSymbolic ? cpSymbol : cpAdobeStd;
}

void CPDFFontBase::ApplyPDFEncoding(const CPDFEncoding* encoding, ReplacedCodes codes) {
  const int32_t codePage = importedCodePage(encoding, codes.isSymbolic);
  EncodingMap characters{};
  DRV_FONT::InitCodePageMap(codePage, symbolBase(), characters);
  if (codePage == cp1252) characters[0xAD] = u'-';  // as WinAnsiEncoding has it
  if (codePage == cpSymbol) applyBuiltInEncoding(characters);
  showsControlCodes_ = codes.hasControlCodes && isTrueType() && codePage != cpSymbol;
  if (showsControlCodes_) std::fill(characters.begin() + 1, characters.begin() + kSpace, u' ');
  if (encoding) encoding->ApplyDifferences(characters, [this](auto name) { return characterOf(name); });
  // Codes that no named encoding covers are mapped by the program itself.
  const bool isNamed = codePage == cp1252 && (!encoding || encoding->differences.empty());
  if (!isNamed) mapCodes();
  metrics_.firstChar = 0;
  restart(isNamed || hasGlyphNames() ? codePage : int32_t{cpSymbol}, characters);
}

void CPDFFontBase::restart(int32_t codePage, const EncodingMap& characters) {
  glyphManager_->Truncate(0);
  complete_ = false;
  startSimpleFont(codePage, characters);
  flags_ = computeFlags();
}

// The widths are those of the 256 codes. An entry of 0 takes the width of the glyph.
void CPDFFontBase::ResetUsedGlyphs(std::span<float> widths) {
  if (widths.size() >= 256) {
    for (uint8_t code : {uint8_t{0}, kSpace}) {
      if (widths[code] == 0 || !hasGlyphFor(code)) widths[code] = GetWidths()[code];
      imposeWidth(code, widths[code]);
    }
    metrics_.missingWidth = static_cast<uint16_t>(wholeWidth(widths[0]));
  }
  const EncodingMap characters = GetEncodingMap();
  restart(GetBaseCodePage(), characters);
}

void CPDFFontBase::GetCharWidths(std::span<float> widths, std::string_view codes) {
  for (char c : codes) {
    const auto code = static_cast<uint8_t>(c);
    if (code == 0 || code == kSpace || glyphManager_->FindByCode(code)) continue;
    if (!hasGlyphFor(code)) throw DEDIRO::CDrvException(kMissingGlyph);
    if (code < kSpace && showsControlCodes_) {
      showAsSpace(code, widths[code]);
    } else {
      imposeWidth(code, widths[code]);
    }
    AddUsedCodes({&c, 1});
  }
}

void CPDFFontBase::GetAllCharWidths(std::span<float> widths) {
  for (size_t code = 0; code < widths.size(); ++code) {
    const char c = static_cast<char>(code);
    try {
      if (widths[code] != 0) GetCharWidths(widths, {&c, 1});
    } catch (const DEDIRO::CDrvException& error) {
      if (error.code() == kOutOfMemory) throw;
    }
  }
}

// No named encoding has a glyph for a control code, so from now on the program maps the codes itself.
void CPDFFontBase::showAsSpace(uint8_t code, float& width) {
  if (width == 0) width = GetWidths()[code];
  if (wholeWidth(width) != wholeWidth(GetWidths()[code])) throw DEDIRO::CDrvException(kInconsistentWidths);
  mapCodes();
  glyphManager_->SetSymbolUnicodes();
  flags_ = computeFlags();
}

// Makes the glyph of a code as wide as the text needs it. A CFF program keeps its widths; where it differs a
// little, the text follows.
void CPDFFontBase::imposeWidth(uint8_t code, float& width) {
  const uint16_t glyph = glyphManager_->CodeToGlyph(GetEncodingMap()[code]);
  const int32_t wanted = wholeWidth(width), own = glyphManager_->GetGlyphWidth(glyph);
  if (wanted == own) return;
  if (GetFontKind() == DRV_FONT::FontKind::OpenType) {
    if (std::abs(wanted - own) > 5) throw DEDIRO::CDrvException(kInconsistentWidths);
    width = static_cast<float>(own);
    return;
  }
  const bool isOwnProgram = source_.isImported || GetFamilyName() == u"Symbol";
  if (wanted != 0 && own - wanted > kMostNarrowing && !isOwnProgram) {
    throw DEDIRO::CDrvException(kIncompatibleMetrics);
  }
  if (!glyphManager_->SetGlyphWidth(glyph, static_cast<uint16_t>(wanted))) {
    throw DEDIRO::CDrvException(kInconsistentWidths);
  }
  setCodeWidth(code, static_cast<uint16_t>(wanted));
}

bool CPDFFontBase::HasGlyphsFor(uint16_t firstCode, std::span<const float> widths) const {
  for (size_t i = 0; i < widths.size() && firstCode + i < 256; ++i) {
    if (widths[i] != 0 && !hasGlyphFor(static_cast<uint8_t>(firstCode + i))) return false;
  }
  return true;
}

// Whether the font can show text that was set with these widths.
bool CPDFFontBase::WidthsMatch(uint16_t firstCode, std::span<const float> widths) const {
  const bool isFixed = IsFixedPitch();
  if (isFixed && !widths.empty()) widths = widths.first(1);
  for (size_t i = 0; i < widths.size() && firstCode + i < 256; ++i) {
    const int32_t wanted = wholeWidth(widths[i]);
    const char16_t character = GetEncodingMap()[isFixed ? 0 : firstCode + i];
    const int32_t difference = std::abs(glyphManager_->GetCodeWidth(character) - wanted);
    if (isFixed ? difference > 2 : wanted != 0 && difference > 10) return false;
  }
  return true;
}

bool CPDFFontBase::MatchWidths(uint16_t firstCode, std::span<const float> widths) {
  for (size_t i = 0; i < widths.size() && firstCode + i < 256; ++i) {
    const uint16_t glyph = glyphManager_->CodeToGlyph(GetEncodingMap()[firstCode + i]);
    const bool isFree = widths[i] == 0 || glyph == glyphManager_->defaultGlyph();
    if (!isFree && glyphManager_->GetGlyphWidth(glyph) != wholeWidth(widths[i])) return false;
  }
  return true;
}

bool CPDFSfntFont::MatchWidths(uint16_t firstCode, std::span<const float> widths) {
  std::array<uint16_t, 256> codes;
  std::ranges::copy(GetEncodingMap(), codes.begin());
  if (!program_->ApplyWidths(codes, firstCode, widths)) return false;
  const EncodingMap characters = GetEncodingMap();
  restart(GetBaseCodePage(), characters);
  return true;
}

}  // namespace Vidudi
