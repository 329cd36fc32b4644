// Loading and using a font that is made from a font file. font_writer.cpp writes it.
#include "pdffonts/host_font.h"

#include <algorithm>

#include "fontdriver/sfnt/sfnt_tables.h"
#include "foundation/bytes.h"
#include "foundation/text/encoding.h"
#include "pdffonts/font_flags.h"
#include "pdffonts/sfnt_font.h"
#include "pdffonts/type1_font.h"

namespace Vidudi {
namespace {

using DRV_FONT::EncodingMap;

constexpr char16_t kSoftHyphen = 0x00AD;

// The first four bytes of the font itself; 0 for data that is too short.
uint32_t fontTag(const FontSource& source) {
  const DEDIRO::ByteReader file(*source.data, kBadFontDictionary);
  uint64_t at = source.offset;
  const uint32_t tag = file.u32(at);
  if (tag != DRV_FONT::sfntTag("ttcf")) return tag;
  const auto member = static_cast<uint32_t>(std::max(source.collectionIndex, 0));
  if (member >= file.u32(at + 8)) return tag;  // the program reports it
  at += file.u32(at + 12 + 4 * uint64_t{member});
  return file.u32(at);
}

bool isSfntTag(uint32_t tag) {
  return tag == 0x00010000 || tag == DRV_FONT::sfntTag("true") || tag == DRV_FONT::sfntTag("ttcf");
}

bool hasCodePage(const FontSource& source) {
  const int32_t page = source.codePage;
  return (page >= 0 && page <= cpAdobeStd) || page == cpGlyphIndexes || page == cpPDFDocEnc ||
         page == cpDingbats;
}

}  // namespace

std::unique_ptr<CPDFFontBase> CPDFFontBase::Load(uint32_t handle, const FontSource& source) {
  if (!source.cmaps && !hasCodePage(source)) throw DEDIRO::CDrvException(kBadCodePage);
  if (!source.data || source.data->size() < 4) throw DEDIRO::CDrvException(kBadFontDictionary);
  const uint32_t tag = fontTag(source);
  if (tag == DRV_FONT::sfntTag("OTTO") || tag == DRV_FONT::sfntTag("typ1")) {
    return std::make_unique<CPDFOpenType>(handle, source);
  }
  if (isSfntTag(tag)) return std::make_unique<CPDFTrueType>(handle, source);
  return std::make_unique<CPDFType1>(handle, source);
}

CPDFFontBase::CPDFFontBase(uint32_t handle, DRV_FONT::FontKind kind, const FontSource& source)
    : IFont(handle, kind), source_(source) {}

// The font program is open, its metrics and glyph manager are there.
void CPDFFontBase::startSimpleFont(int32_t codePage, const EncodingMap& encoding) {
  std::array<uint16_t, 256> widths;
  std::ranges::transform(encoding, widths.begin(),
                         [this](char16_t unicode) { return glyphManager_->GetCodeWidth(unicode); });
  startSingleByteFont(source_.codePage, codePage, encoding, widths, true);
  AddCode(0);  // the default glyph and the space come first
  AddCode(' ');
}

void CPDFFontBase::finishLoading(uint32_t programStyle) {
  metrics_.fileStyle = source_.fileStyle ? source_.fileStyle : programStyle;
  metrics_.style = source_.style == FontSource::kOwnStyle ? metrics_.fileStyle : source_.style;
  // No font program tells it. Readers take a fifth of the weight for it when they choose a stand-in.
  metrics_.stemV = metrics_.weight / 5;
  flags_ = computeFlags();
}

void CPDFFontBase::Embed() {
  embedded_ = true;
  flags_ = computeFlags();
}

// Code 0 is that of the default glyph, unless the differences of a replaced font give it a character.
bool CPDFFontBase::hasGlyphFor(uint8_t code) const {
  const char16_t character = GetEncodingMap()[code];
  return character != (code == 0 ? symbolBase() : 0) && character != 0 && glyphManager_->HasGlyph(character);
}

bool CPDFFontBase::AddCode(uint8_t code) {
  const char16_t character = GetEncodingMap()[code];
  const bool isKnown = hasGlyphFor(code);
  if (glyphManager_->FindByCode(code)) return isKnown;
  const uint16_t glyph = isKnown ? glyphManager_->CodeToGlyph(character) : glyphManager_->defaultGlyph();
  // A program that maps byte codes finds them in the symbol range.
  const uint32_t key = mapsCodes() ? 0xF000u | code : character;
  glyphManager_->AddGlyph(key, glyph, glyphManager_->GetGlyphWidth(glyph), code);
  // WinAnsiEncoding has no soft hyphen: readers look for the hyphen in a TrueType program.
  if (character == kSoftHyphen && isTrueType() && !mapsCodes()) AddCode('-');
  return isKnown;
}

uint32_t CPDFFontBase::computeFlags() const {
  const int32_t page = GetBaseCodePage();
  const bool hasOwnCodes = embedded_ && GetFontKind() != DRV_FONT::FontKind::Type1
                               ? !IsCIDFont() && mapsCodes()
                               : page == cpSymbol || page == cpAdobeStd;
  return FlagsOf(metrics_) | designFlags() | (hasOwnCodes ? kFontSymbolic : kFontNonsymbolic);
}

// Text may come that the font has not seen: every code that has a glyph counts as used.
void CPDFFontBase::useAllCodes() {
  if (complete_ || IsCIDFont()) return;
  complete_ = true;
  for (int code = 0x21; code <= 0xFF; ++code) {
    const char c = static_cast<char>(code);
    if (hasGlyphFor(static_cast<uint8_t>(code))) AddUsedCodes({&c, 1});
  }
  metrics_.lastChar = 255;
}

void CPDFFontBase::FinishWidths() { useAllCodes(); }

void CPDFFontBase::InitEncoding(DEDIRO::CBaseObject& pdfDocEncoding) {
  if (complete_ || IsCIDFont()) return;
  if (GetFontKind() == DRV_FONT::FontKind::Type1 && !metrics_.symbolic) {
    sharedEncoding_ = &pdfDocEncoding;
    EncodingMap encoding{};
    DRV_FONT::InitCodePageMap(cpPDFDocEnc, 0, encoding);
    glyphManager_->Truncate(0);
    startSimpleFont(cpPDFDocEnc, encoding);
    flags_ = computeFlags();
  }
  useAllCodes();
  isFormFont_ = true;
  const std::string name = GetFontKind() == DRV_FONT::FontKind::Type1 ? taggedName() : styledFamilyName();
  if (GetResName().empty()) SetResName(TPDFName(name, TPDFName::Form::UTF8).token());
}

}  // namespace Vidudi
