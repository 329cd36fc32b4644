/*
 * Opens the CFF table of an sfnt font as a CFF program and lets that program write the subset.
 * loadOutlines creates the program, so it must run before WriteFontProgram.
 */
#include "fontdriver/cff/opentype.h"

#include <utility>

namespace DRV_FONT {

namespace {
constexpr uint32_t kOutlineTable = sfntTag("CFF ");
}  // namespace

COpenType::COpenType(FontData font, TFontMetrics& metrics)
    : CTrueTypeBase(std::move(font), metrics, kOutlineTable, kNoCFFTable) {}

CTrueTypeBase::OutlineTraits COpenType::loadOutlines() {
  // The program receives the whole font and the table's byte distance from its start.
  cff_.emplace(font_, static_cast<uint64_t>(table(kOutlineTable).data() - font_->data()));
  return {cff_->hasOwnEncoding(), cff_->IsCIDKeyed(), true};
}

std::vector<uint8_t> COpenType::WriteFontProgram(std::u16string_view, std::string_view postScriptName,
                                                 bool keepCIDs) {
  const bool asCIDFont = cidMode_ || IsCIDKeyed();
  if (!asCIDFont) {
    // CID fonts skip this block, as their glyphs were added earlier.
    cff_->RenewBudget();
    cff_->AddSubsetGlyph(0, 0);  // also where code 0 has a character
    for (const TGlyph& record : glyphManager_->records()) cff_->AddSubsetGlyph(record.glyph, record.code);
  }
  return cff_->WriteCFFSubset(postScriptName, asCIDFont, keepCIDs);
}

}  // namespace DRV_FONT
