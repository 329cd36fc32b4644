#include "pdffonts/sfnt_font.h"

#include <algorithm>

#include "pdffonts/font_flags.h"

namespace Vidudi {
namespace {

using DEDIRO::throwIfFailed;
using DRV_FONT::EncodingMap;

// The code pages of Type 0 fonts.
bool isWide(int32_t codePage) {
  return (codePage >= cpUnicode && codePage <= cpJohab) || codePage == cpGlyphIndexes ||
         codePage == cpExtCMap;
}

}  // namespace

void CPDFSfntFont::load(DRV_FONT::CTrueTypeBase& program) {
  program_ = &program;
  const int32_t asked = source_.cmaps ? cpExtCMap : source_.codePage;
  source_.codePage = asked;
  const bool wantsType0 = isWide(asked);
  throwIfFailed(program.Open({.offset = source_.offset,
                              .collectionIndex = source_.collectionIndex,
                              .codePage = asked,
                              .embed = source_.embed,
                              .cidMode = wantsType0,
                              .lenient = source_.isImported}));
  if (program.familyNames().empty() && !source_.isImported) throw DEDIRO::CDrvException(kUnknownError);
  setNames(program.postScriptName(), program.familyNames());
  glyphManager_ = program.glyphManager();
  const bool isType0 = wantsType0 || needsType0();
  // The licence is kept where the text can be shown without the program.
  embedded_ =
      program.IsEmbedRequested() && (isType0 || source_.isImported || !program.IsEmbeddingRestricted());

  EncodingMap encoding{};
  const int32_t codePage = chooseCodePage(isType0, encoding);
  // Some fonts map code 0 to the space, which must not be taken for a missing glyph.
  const bool isSpace = glyphManager_->CodeToGlyph(encoding[0]) == glyphManager_->CodeToGlyph(encoding[' ']);
  if (isTrueType() && !isSpace) glyphManager_->SetDefaultGlyphByCode(encoding[0]);
  metrics_.missingWidth = glyphManager_->GetGlyphWidth(glyphManager_->defaultGlyph());
  if (mapsCharacters(codePage)) glyphManager_->SetMapsCharacters();
  if (isType0) {
    startCIDFont(asked, codePage, encoding, source_.cmaps);
  } else {
    // Only the code map of the program makes a symbol font, not the wish to use it as one.
    if (codePage != cpSymbol) metrics_.symbolic = false;
    startSimpleFont(codePage, encoding);
  }
  finishLoading(program.GetStyle());
}

// The code page in effect, with the characters of byte codes.
int32_t CPDFSfntFont::chooseCodePage(bool isType0, EncodingMap& encoding) {
  if (isType0 && !metrics_.symbolic) {
    DRV_FONT::InitCodePageMap(isWide(source_.codePage) ? int32_t{cp1252} : source_.codePage, 0, encoding);
    return source_.codePage;
  }
  const int32_t codePage = program_->codePage();
  DRV_FONT::InitCodePageMap(isType0 ? int32_t{cpSymbol} : codePage, program_->GetSymbolBase(), encoding);
  if (isType0 || codePage != cpSymbol) return codePage;

  // The program asks to be used with its own codes. Where it maps characters after all, they are taken.
  EncodingMap characters{};
  const int32_t page = isZapfDingbats() ? int32_t{cpDingbats} : source_.codePage;
  DRV_FONT::InitCodePageMap(page, program_->GetSymbolBase(), characters);
  if (!mapsUnicode(characters) && countGlyphs(characters) <= countGlyphs(encoding)) return codePage;
  encoding = characters;
  return page;
}

// Other code maps hold the codes of a symbol font, of a CJK code page or of a CMap.
bool CPDFSfntFont::mapsCharacters(int32_t codePage) const {
  const bool isCJKMap = codePage >= cpShiftJIS && codePage <= cpJohab;
  return !metrics_.symbolic && codePage != cpSymbol && !isCJKMap && !glyphManager_->GetCIDMap();
}

size_t CPDFSfntFont::countGlyphs(const EncodingMap& characters) const {
  return static_cast<size_t>(std::ranges::count_if(
      characters, [this](char16_t character) { return character && glyphManager_->HasGlyph(character); }));
}

// The code maps of some symbol fonts pose as Latin-1. A text font has characters beyond it: some of those
// that are wanted, or the usual dashes and quotes.
bool CPDFSfntFont::mapsUnicode(const EncodingMap& wanted) const {
  if (metrics_.symbolic) return false;
  const auto isBeyondLatin1 = [this](char16_t character) {
    return character > 0xFF && glyphManager_->HasGlyph(character);
  };
  EncodingMap usual{};
  DRV_FONT::InitCodePageMap(cp1252, 0, usual);
  return std::ranges::any_of(wanted, isBeyondLatin1) || std::ranges::any_of(usual, isBeyondLatin1);
}

bool CPDFSfntFont::isZapfDingbats() const {
  static const auto kHashes = DEDIRO::CalcNameHashes("Zapf Dingbats");
  constexpr auto kMode = DEDIRO::NameHash::LowerCaseNoSpaces;
  return HasFamilyName(kMode, kHashes[static_cast<size_t>(kMode)]);
}

uint32_t CPDFSfntFont::designFlags() const {
  return program_->IsSerifFace() ? kFontSerif : program_->IsScriptFace() ? kFontScript : 0u;
}

CPDFTrueType::CPDFTrueType(uint32_t handle, const FontSource& source)
    : CPDFSfntFont(handle, DRV_FONT::FontKind::TrueType, source), program_(source.data, metrics_) {
  load(program_);
}

CPDFFontBase::FontFile CPDFTrueType::makeFontFile() {
  FontFile file{program_.WriteFontProgram(GetFamilyName(), GetBaseFont())};
  file.lengths = {{"/Length1", file.data.size()}};
  return file;
}

CPDFOpenType::CPDFOpenType(uint32_t handle, const FontSource& source)
    : CPDFSfntFont(handle, DRV_FONT::FontKind::OpenType, source), program_(source.data, metrics_) {
  load(program_);
}

CPDFFontBase::FontFile CPDFOpenType::makeFontFile() {
  return {program_.WriteFontProgram({}, taggedName(), false), {}, IsCIDFont() ? "/CIDFontType0C" : "/Type1C"};
}

// The subset of a simple font is made when the document is written, which a damaged glyph must not prevent.
bool CPDFOpenType::AddCode(uint8_t code) {
  if (IsEmbedded()) program_.cff().CheckGlyph(glyphManager_->CodeToGlyph(GetEncodingMap()[code]));
  return CPDFFontBase::AddCode(code);
}

// A glyph may be there twice, so that each of its characters has a code of its own.
uint16_t CPDFOpenType::AddSubsetGlyph(uint16_t glyph) {
  if (program_.cff().subsetGlyphs().empty()) return program_.cff().AddSubsetGlyph(glyph, 0);
  return program_.cff().AddSubsetGlyphCode(glyph, glyph, glyph);
}

uint16_t CPDFOpenType::GlyphOfCID(uint16_t cid) const {
  return needsType0() ? program_.cff().CIDToGlyph(cid) : IFont::GlyphOfCID(cid);
}

}  // namespace Vidudi
