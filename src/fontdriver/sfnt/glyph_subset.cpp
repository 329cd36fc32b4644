/*
 * Checks the outlines of a font once, then copies chosen glyphs and their components into one
 * joined block and renumbers them. The GlyfTable constructor validates the offsets and component
 * records on which add relies. GlyphSubset::add walks nested composites with a stack of its own,
 * copy appends one glyph to all lists together, and loca writes the recorded starts. Glyphs are
 * remembered by number alone, so all calls of add on one subset need the same source.
 */
#include "fontdriver/sfnt/glyph_subset.h"

#include <algorithm>
#include <unordered_set>

#include "fontdriver/sfnt/sfnt_tables.h"

namespace DRV_FONT {

using DEDIRO::ByteReader;
using DEDIRO::CDrvException;

namespace {

constexpr size_t kFirstComponent = 10;  // behind numberOfContours and the bounding box

// The contour count is stored high byte first, so the top bit of byte 0 is its sign, and a
// negative count marks a composite.
bool isComposite(std::span<const uint8_t> glyph) { return glyph.size() >= 2 && (glyph[0] & 0x80) != 0; }

GlyphComponent readComponent(const ByteReader& glyph, size_t at) {
  enum : uint16_t {
    ARG_1_AND_2_ARE_WORDS = 0x0001,
    WE_HAVE_A_SCALE = 0x0008,
    MORE_COMPONENTS = 0x0020,
    WE_HAVE_AN_X_AND_Y_SCALE = 0x0040,
    WE_HAVE_A_TWO_BY_TWO = 0x0080,
  };
  const uint16_t flags = glyph.u16(at);
  // A record is two 16-bit fields, the arguments and an optional scale. With flags 0x0021 at 10 it
  // takes 4 + 4 bytes, and the next one begins at 18.
  size_t end = at + 4 + (flags & ARG_1_AND_2_ARE_WORDS ? 4 : 2);
  if (flags & WE_HAVE_A_SCALE) {
    end += 2;
  } else if (flags & WE_HAVE_AN_X_AND_Y_SCALE) {
    end += 4;
  } else if (flags & WE_HAVE_A_TWO_BY_TWO) {
    end += 8;
  }
  // The result is not used; the call is there for the reader's range check of the whole record.
  glyph.bytes(at, end - at);
  return {at + 2, flags & MORE_COMPONENTS ? end : 0};
}

}  // namespace

GlyfTable::GlyfTable(std::span<const uint8_t> glyf, std::span<const uint8_t> loca, bool shortLoca,
                     uint16_t numGlyphs)
    : glyf_(glyf), offsets_(size_t{numGlyphs} + 1) {
  if (glyf.empty()) return;
  const ByteReader in(loca, kNoLocaTable);
  uint32_t last = 0;
  for (size_t i = 0; i < offsets_.size(); ++i) {
    offsets_[i] = shortLoca ? in.u16(2 * i) * 2u : in.u32(4 * i);
    if (offsets_[i] < last) throw CDrvException(kNoLocaTable);
    last = offsets_[i];
  }
  // Some writers count the padding behind the table to its last glyph.
  constexpr size_t kMostPadding = 3;
  if (last > glyf.size() + kMostPadding) throw CDrvException(kShortTable);
  // glyph() subtracts neighbouring offsets unchecked, so an end within the tolerated padding is
  // cut back: in a table of 100 bytes, 102 becomes 100.
  for (uint32_t& offset : offsets_) offset = std::min(offset, static_cast<uint32_t>(glyf.size()));

  for (size_t i = 0; i < numGlyphs; ++i) {
    const auto outline = glyph(static_cast<uint16_t>(i));
    if (!isComposite(outline)) continue;
    const ByteReader record(outline, kBadTrueType);
    for (size_t at = kFirstComponent; at != 0;) {
      const GlyphComponent component = readComponent(record, at);
      // glyph() does not check its index either, so a component number outside the font is refused
      // before add can follow it.
      if (record.u16(component.glyphIndexAt) >= numGlyphs) throw CDrvException(kBadTrueType);
      at = component.next;
    }
  }
}

std::optional<uint16_t> GlyphSubset::find(uint16_t glyph) const {
  if (glyph >= newIndexes_.size() || newIndexes_[glyph] < 0) return {};
  return static_cast<uint16_t>(newIndexes_[glyph]);
}

uint16_t GlyphSubset::add(const GlyfTable& source, uint16_t glyph) {
  if (const auto known = find(glyph)) return *known;

  // Composites whose components are still to be looked at, the innermost last: a font may nest them as deep
  // as it likes. Each glyph is copied once, so the walk ends.
  struct OpenComposite {
    uint16_t glyph;
    size_t start;      // of the copy
    size_t component;  // the next one, counted from the start; 0 behind the last
    size_t length;
  };
  std::vector<OpenComposite> open;
  std::unordered_set<uint16_t> openGlyphs;
  const auto copyAndOpen = [&](uint16_t added) {
    const size_t start = outlines_.size();
    copy(source, added);
    if (!isComposite(source.glyph(added))) return;
    open.push_back({added, start, kFirstComponent, outlines_.size() - start});
    openGlyphs.insert(added);
  };

  const auto index = static_cast<uint16_t>(glyphs_.size());
  copyAndOpen(glyph);
  while (!open.empty()) {
    OpenComposite& composite = open.back();
    if (composite.component == 0) {
      openGlyphs.erase(composite.glyph);
      open.pop_back();
      continue;
    }
    // copyAndOpen can move the contents of open and outlines_, which ends references and views
    // into them. All that is needed from both is therefore read or stored before that call.
    const size_t start = composite.start;
    const ByteReader record(std::span(outlines_.data()).subspan(start, composite.length), kBadTrueType);
    const GlyphComponent component = readComponent(record, composite.component);
    const uint16_t part = record.u16(component.glyphIndexAt);
    composite.component = component.next;
    // A glyph that contains itself gets no contours: no reader draws it, and some would never stop trying.
    if (openGlyphs.contains(part)) {
      // The words are cleared but the length stays, so the starts of glyphs copied later still
      // hold.
      for (size_t at = 0; at + 2 <= composite.length; at += 2) outlines_.setU16(start + at, 0);
      composite.component = 0;
      continue;
    }
    if (!find(part)) copyAndOpen(part);
    // Until this write the copy holds the source number. Each record is visited once, so a new
    // index is never taken for a source number.
    outlines_.setU16(start + component.glyphIndexAt, *find(part));
  }
  return index;
}

void GlyphSubset::copy(const GlyfTable& source, uint16_t glyph) {
  if (glyph >= newIndexes_.size()) newIndexes_.resize(size_t{glyph} + 1, -1);
  newIndexes_[glyph] = static_cast<int32_t>(glyphs_.size());
  glyphs_.push_back(glyph);
  offsets_.push_back(static_cast<uint32_t>(outlines_.size()));
  outlines_.bytes(source.glyph(glyph));
  outlines_.pad(2);  // short offsets count words
}

std::vector<uint8_t> GlyphSubset::loca(bool shortLoca) const {
  DEDIRO::ByteWriter out;
  const auto entry = [&](size_t offset) {
    const auto value = static_cast<uint32_t>(offset);
    // Halving loses nothing because copy keeps each start even: 10 is stored as 5.
    if (shortLoca) return out.u16(value / 2);
    out.u32(value);
  };
  for (uint32_t offset : offsets_) entry(offset);
  entry(outlines_.size());
  return out.take();
}

}  // namespace DRV_FONT
