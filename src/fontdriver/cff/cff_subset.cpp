// Collecting the glyphs of a subset.
#include <algorithm>
#include <utility>

#include "fontdriver/cff/cff_program.h"
#include "fontdriver/cff/cff_standard.h"
#include "foundation/syntax/format.h"

namespace DRV_FONT {

using DEDIRO::CDrvException;

// Returns the position of the glyph in the subset and adds it only if it is not there yet; a later
// call with another code leaves the recorded code as it was.
uint16_t CCFFProgram::AddSubsetGlyph(uint16_t glyphOrCID, uint16_t code) {
  uint16_t glyph = glyphOrCID;
  const int32_t position = FindGlyph(glyph);
  if (position >= 0) return static_cast<uint16_t>(position);
  // FindGlyph also gives -1 for an index the font does not have, hence the separate range test.
  if (position != -1 || glyph >= numGlyphs()) return 0;
  return append(copyWithParts(glyph, IsCIDKeyed() ? glyphOrCID : code));
}

// The requested glyph comes first, as append returns the position of the first record. Nothing is
// added to the subset here, so an exception leaves it unchanged.
std::vector<TCFFGlyph> CCFFProgram::copyWithParts(uint16_t glyph, uint16_t code) const {
  std::optional<TAccentParts> accent;
  std::vector<TCFFGlyph> copies;
  copies.push_back(copyGlyph(glyph, code, accent));
  if (!accent) return copies;
  // The parts are found through their names, so they must be in the subset.
  for (const uint16_t partCode : {accent->baseCode, accent->accentCode}) {
    uint16_t part = standardGlyph(partCode);
    // The second test covers parts among the copies just made, such as a base and an accent that
    // are the same glyph.
    const bool here = FindGlyph(part) >= 0 || std::ranges::count(copies, part, &TCFFGlyph::glyph) > 0;
    if (here) continue;
    std::optional<TAccentParts> nested;
    // Code 0 marks a part that no text code asked for.
    copies.push_back(copyGlyph(part, 0, nested));
    if (nested) throw CDrvException(kBadFontDictionary);
  }
  return copies;
}

// Does not look for an existing record, so one glyph can be added several times under different
// codes.
uint16_t CCFFProgram::AddSubsetGlyphCode(uint16_t glyph, uint16_t cid, uint16_t code) {
  std::vector<TCFFGlyph> added = copyWithParts(glyph, IsCIDKeyed() ? cid : code);
  if (added.front().isAccented) {
    CGlyphPath outline;  // the writer will need it, and must not fail
    BuildOutline(glyph, outline);
  }
  return append(std::move(added));
}

uint16_t CCFFProgram::append(std::vector<TCFFGlyph> added) {
  const size_t position = subset_.size();
  // Positions are stored plus one in 16 bits, so 65535 records are the limit.
  if (position + added.size() > 0xFFFF) throw CDrvException(kMissingGlyph);
  subsetPositions_.resize(numGlyphs());
  for (TCFFGlyph& record : added) {
    subset_.push_back(std::move(record));
    uint16_t& place = subsetPositions_[subset_.back().glyph];
    // 0 means absent: a record at position 10 is stored as 11. Repeated glyphs keep their first
    // position.
    if (place == 0) place = static_cast<uint16_t>(subset_.size());
  }
  return static_cast<uint16_t>(position);
}

TCFFGlyph CCFFProgram::copyGlyph(uint16_t glyph, uint16_t code, std::optional<TAccentParts>& accent) const {
  if (glyph >= numGlyphs()) throw CDrvException(kMissingGlyph);
  TCharStringCopy copy = interpreterOf(glyph).RewriteGlyph(charStrings_.element(glyph));
  if (!IsCIDKeyed()) accent = copy.accent;
  TCFFGlyph record;
  record.name = glyphName(glyph);
  // With 0, glyphs of CID-keyed fonts stay out of WriteCharSet and never count as non-standard.
  record.sid = IsCIDKeyed() ? 0 : charset_[glyph];
  record.code = code;
  record.glyph = glyph;
  record.fontDict = fontDictOf(glyph);
  record.width = scaledWidth(glyph, copy.width);
  record.isAccented = accent.has_value();
  record.charString = std::move(copy.bytes);
  return record;
}

// Replaces a CID in the argument by its glyph index, which callers go on to use.
int32_t CCFFProgram::FindGlyph(uint16_t& glyphOrCID) const {
  if (IsCIDKeyed() && glyphOrCID >= cidMap_->size()) {
    glyphOrCID = 0;
    return kMissingGlyph;
  }
  if (IsCIDKeyed()) glyphOrCID = (*cidMap_)[glyphOrCID];
  return glyphOrCID < subsetPositions_.size() ? subsetPositions_[glyphOrCID] - 1 : -1;
}

bool CCFFProgram::SetGlyphWidth(size_t position, int32_t width) {
  TCFFGlyph& record = subset_.at(position);
  const int64_t units = unitsPerEmOf(dictOf(record.glyph));
  // The least width that is not below the one wanted; one less where it cannot be met.
  int64_t fontUnits = (int64_t{width} * units + 999) / 1000;
  // At 500 units per em, a width of 333 first gives 167, which is 334 and too wide, so 166 is
  // used.
  if (fontUnits * 1000 / units > width) --fontUnits;

  // Starts from the font's own charstring, so repeated calls do not build on earlier changes.
  auto copy = interpreterOf(record.glyph)
                  .RewriteGlyphEx(charStrings_.element(record.glyph), static_cast<int32_t>(fontUnits));
  if (!copy) return false;
  record.width = scaledWidth(record.glyph, copy->width);
  record.charString = std::move(copy->bytes);
  return true;
}

bool CCFFProgram::HasNonStandardGlyphs() const {
  // Also keeps begin() + 1 valid for an empty subset.
  if (subset_.size() < 2) return false;
  return hasOwnEncoding_ || std::any_of(subset_.begin() + 1, subset_.end(), [](const TCFFGlyph& glyph) {
           return glyph.sid >= kStandardStringCount;
         });
}

std::string CCFFProgram::WriteCharSet() const {
  std::string names;
  for (const TCFFGlyph& glyph : subset_) {
    if (glyph.sid == 0) continue;
    const std::string name(glyph.name);
    std::string escaped(name.size() * 3 + 2, '\0');  // "#20" at worst
    escaped.resize(static_cast<size_t>(
        DEDIRO::FormatStr(escaped.data(), escaped.data() + escaped.size(), "/%n", name.c_str())));
    names += escaped;
  }
  return names;
}

}  // namespace DRV_FONT
