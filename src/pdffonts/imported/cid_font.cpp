/*
 * Answers metric questions about the descendant of an imported Type 0 font, collects a subset of
 * its glyphs and writes it out. LoadDescendant or ReplaceWith opens a program through start, which
 * begins a new subset with CID 0; AddCID then finds glyphs and notes their places in places_.
 * WriteObject turns these places into the /CIDSet and the glyph map. isSubset chooses between the
 * record's own parts and the collected ones, while the metrics come from the record in both cases.
 */
#include "pdffonts/imported/cid_font.h"

#include <string_view>
#include <utility>

#include "foundation/bytes.h"
#include "objects/core/key_writer.h"

namespace Vidudi {
namespace {

constexpr float kDefaultWidth = 1000;
constexpr float kDefaultAdvance = -1000;

void store(CPDFStreamObj& stream, const std::vector<uint8_t>& bytes) {
  if (stream.Write(bytes.data(), std::ssize(bytes)) < 0) throw DEDIRO::CDrvException(kOutOfMemory);
}

}  // namespace

// The descriptor must be set, its font file need not be. Without a subtype the type of the CID
// font decides; a subtype other than OpenType counts as bare CFF.
EFontFileSubtype CPDFCIDFontBase::GetProgramKind() const {
  const CPDFFontFile* file = record_.descriptor->fontFile;
  switch (file ? file->subtype : ffsNoSubtype) {
    case ffsOpenType:
      return record_.isTrueType ? ffsOpenType : ffsOpenTypeC;
    case ffsNoSubtype:
      return record_.isTrueType ? ffsCIDFontType2 : ffsCIDFontType0C;
    default:
      return ffsCIDFontType0C;
  }
}

float CPDFCIDFontBase::GetWidth(uint16_t cid) const {
  const float* width = record_.widths.Find(cid);
  return width ? *width : record_.defaultWidth;
}

// The record holds downward advances as negative numbers, so the sign is turned: with neither an
// entry nor a /DW2 pair, -1000 becomes 1000.
float CPDFCIDFontBase::GetVerticalAdvance(uint16_t cid) const {
  if (const VerticalMetrics* metrics = record_.verticalMetrics.Find(cid)) return -metrics->advance;
  return -(record_.defaultVertical.size() == 2 ? record_.defaultVertical[1] : kDefaultAdvance);
}

// The table ends at the last CID of the last run: 120 there gives 121 entries, and a second call
// adds none.
std::span<const float> CPDFCIDFontBase::BuildCIDWidthTable() const {
  const auto& runs = record_.widths.runs();
  const size_t count = runs.empty() ? 0 : runs.back().last + size_t{1};
  while (widthTable_.size() < count)
    widthTable_.push_back(GetWidth(static_cast<uint16_t>(widthTable_.size())));
  return widthTable_;
}

// Collecting a subset.

void CPDFCIDFontBase::LoadDescendant() {
  const CPDFFontFile* file = record_.descriptor->fontFile;
  if (program_ || !file) return;
  const EFontFileSubtype kind = GetProgramKind();
  if (kind == ffsOpenTypeC) throw DEDIRO::CDrvException(kOpenTypeProhibited);
  start(kind == ffsCIDFontType0C ? openCFFCIDProgram(file->Data()) : openTrueTypeCIDProgram(file->Data()));
}

void CPDFCIDFontBase::ReplaceWith(const CPDFFontBase& font) {
  start(openCIDProgram(font));
  isReplaced_ = true;
}

// CID 0 goes in before the program is moved away, and gives places_ the entry that AddCID and
// storeSubset rely on. What an earlier program collected is dropped.
void CPDFCIDFontBase::start(std::unique_ptr<CIDProgram> program) {
  places_ = {{0, program->Add(0, 0, GetWidth(0))}};
  program_ = std::move(program);
  subset_ = std::make_unique<FontSubset>(*record_.descriptor);
  subset_->descriptor.cidSet = &cidSet_;
  hasUsedCIDs_ = false;
}

uint16_t CPDFCIDFontBase::glyphOf(uint16_t cid, char32_t character) const {
  if (isReplaced_) return character != 0 ? program_->GlyphOfCharacter(character) : uint16_t{0};
  if (!record_.cidToGIDMap) return program_->GlyphOfNumber(cid);
  const DEDIRO::ByteReader map(record_.cidToGIDMap->Contents(), kMissingGlyph);
  // Each CID has two bytes in the map: CID 5 reads bytes 10 and 11. A CID beyond its end gets
  // glyph 0.
  return map.has(2u * cid, 2) ? program_->GlyphOfNumber(map.u16(2u * cid)) : uint16_t{0};
}

bool CPDFCIDFontBase::AddCID(uint16_t cid, char32_t character) {
  if (!program_) return true;
  hasUsedCIDs_ = true;
  // CID 0 starts with the default glyph, but the map of a TrueType program can give it any other.
  const bool isOpenZero = cid == 0 && places_[0] == 0 && !isReplaced_ && program_->IsTrueType();
  if (places_.contains(cid) && !isOpenZero) return true;
  const uint16_t glyph = glyphOf(cid, character);
  // Glyph 0 means that none was found. Only CID 0 succeeds then, because start has already given
  // it the default glyph; other CIDs stay out of places_.
  if (glyph == 0) return cid == 0;
  const uint16_t place = program_->Add(cid, glyph, GetWidth(cid));
  places_[cid] = place;
  return true;
}

// Writing.

void CPDFCIDFontBase::storeSubset() {
  const std::string& name = record_.baseFont.text();
  program_->Store(subset_->file, std::string_view(name).substr(name.empty() ? 0 : 1));
  const size_t count = places_.rbegin()->first + size_t{1};
  std::vector<uint8_t> bits((count + 7) / 8), glyphs(2 * count);
  for (const auto& [cid, place] : places_) {
    // The highest bit of a byte stands for its lowest CID, so CID 10 sets 0x20 in byte 1. In the
    // glyph map it has bytes 20 and 21, high byte first; CIDs without a place keep 0, the default
    // glyph.
    bits[cid / 8u] |= static_cast<uint8_t>(0x80 >> cid % 8);
    glyphs[2u * cid] = static_cast<uint8_t>(place >> 8);
    glyphs[2u * cid + 1] = static_cast<uint8_t>(place);
  }
  store(cidSet_, bits);
  if (program_->IsTrueType()) store(glyphMap_, glyphs);
}

CPDFFontDescriptor* CPDFCIDFontBase::descriptorToWrite() const {
  return isSubset() ? &subset_->descriptor : record_.descriptor;
}

CPDFStreamObj* CPDFCIDFontBase::glyphMapToWrite() {
  if (!isSubset()) return record_.cidToGIDMap;
  return program_->IsTrueType() ? &glyphMap_ : nullptr;
}

void CPDFCIDFontBase::VisitParts(const PartVisitor& visit) {
  visit(glyphMapToWrite());
  visit(descriptorToWrite());
}

int32_t CPDFCIDFontBase::WriteObject(ObjectWriter& writer) {
  if (isSubset()) storeSubset();
  const bool isTrueType = isSubset() ? program_->IsTrueType() : record_.isTrueType;
  ObjectDict font(writer, GetNumber());
  font.Name("/Type", "/Font");
  font.Name("/Subtype", isTrueType ? "/CIDFontType2" : "/CIDFontType0");
  font.Name("/BaseFont", record_.baseFont.token());
  {
    SubDict info = font.Dict("/CIDSystemInfo");
    info.String("/Registry", record_.systemInfo.registry);
    info.String("/Ordering", record_.systemInfo.ordering);
    info.Int("/Supplement", record_.systemInfo.supplement);
  }
  if (const CPDFStreamObj* map = glyphMapToWrite()) {
    font.Ref("/CIDToGIDMap", map);
  } else if (isTrueType && record_.descriptor->fontFile) {
    // With no map, glyphOf takes the CID itself as the glyph number, and this entry tells readers
    // the same.
    font.Name("/CIDToGIDMap", "/Identity");
  }
  font.Ref("/FontDescriptor", descriptorToWrite());
  font.Real("/DW", static_cast<double>(record_.defaultWidth), static_cast<double>(kDefaultWidth));
  if (record_.defaultVertical.size() == 2) font.Reals("/DW2", record_.defaultVertical);
  record_.widths.Write(font, "/W");
  record_.verticalMetrics.Write(font, "/W2");
  return font.End();
}

}  // namespace Vidudi
