/*
 * Picks the cmap subtable that suits a code page, reads it into a map from codes to glyphs, and
 * joins that map with the widths of the font. FindCMapSubtable chooses the record, ReadCodeMap
 * checks and copies the bytes into the class for their format, and CreateGlyphManager wraps the
 * result. The maps do not change once built and need the table's bytes no longer, so managers can
 * share them; only widths can be altered later. CID-keyed fonts take another way:
 * CreateCIDGlyphManager needs no subtable and takes glyph numbers from the encoding CMap.
 */
#include "fontdriver/sfnt/cmap_table.h"

#include <algorithm>
#include <utility>

#include "fontdriver/cmap/cmap.h"
#include "fontdriver/font_types.h"
#include "fontdriver/sfnt/segment_map.h"
#include "foundation/text/mac_roman.h"

namespace DRV_FONT {

using DEDIRO::ByteReader;
using DEDIRO::CDrvException;

namespace {

// The widths of every glyph manager of an sfnt font.
class CBaseTrueType : public IGlyphManager {
 public:
  explicit CBaseTrueType(const GlyphWidths& widths)
      : IGlyphManager(static_cast<uint16_t>(widths.hmtx->get().glyphs.size())), widths_(widths) {}

  uint16_t GetAdvance(uint16_t glyph) const override {
    return glyph < numGlyphs_ ? widths_.hmtx->get().glyphs[glyph].advanceWidth : 0;
  }
  uint16_t GetGlyphWidth(uint16_t glyph) const override { return inThousandths(GetAdvance(glyph)); }

  bool SetGlyphWidth(uint16_t glyph, uint16_t width) override {
    if (glyph >= numGlyphs_) return false;
    // Both ways round down, so a plain division can lose one. With 2048 units per em, width 501
    // gives 1026 units, which read back as 500; 1027 units read back as 501 and are taken. With
    // 256 units, width 502 gives 128 (read back as 500) or 129 (503): neither fits, and the
    // remainder of 512 decides for 129.
    uint32_t advance = uint32_t{width} * widths_.unitsPerEm / 1000;
    // The way back must give the width again. Where the units are too coarse for that, the nearest will do.
    const bool isNextNearer = uint32_t{width} * widths_.unitsPerEm % 1000 >= 500;
    if (inThousandths(advance) < width && (inThousandths(advance + 1) == width || isNextNearer)) ++advance;
    widths_.hmtx->setAdvance(glyph, static_cast<uint16_t>(std::min<uint32_t>(advance, 0xFFFF)));
    return true;
  }

 private:
  uint16_t inThousandths(uint32_t advance) const {
    // Rounds down: 500 units of 2048 are 244 thousandths.
    return static_cast<uint16_t>(std::min<uint32_t>(advance * 1000 / widths_.unitsPerEm, 0xFFFF));
  }

  GlyphWidths widths_;
};

// Codes that a subtable of the font maps.
class CMappedGlyphs final : public CBaseTrueType {
 public:
  CMappedGlyphs(std::shared_ptr<const CodeMap> map, const GlyphWidths& widths)
      : CBaseTrueType(widths), map_(std::move(map)) {}
  GlyphManagerType GetType() const override { return map_->type(); }
  std::optional<uint16_t> IsSymbolic() const override { return map_->symbolBase(); }

 protected:
  std::optional<uint16_t> findGlyph(uint32_t code) const override { return map_->findGlyph(code); }
  uint32_t lastMappedCode() const override { return map_->lastMappedCode(); }

 private:
  std::shared_ptr<const CodeMap> map_;
};

// 256 single bytes of Mac Roman.
class CFormat0CMAP final : public CodeMap {
 public:
  explicit CFormat0CMAP(const ByteReader& in) {
    const auto glyphs = in.bytes(6, glyphIdArray_.size());
    std::copy(glyphs.begin(), glyphs.end(), glyphIdArray_.begin());
  }
  GlyphManagerType type() const override { return GlyphManagerType::kFormat0; }
  std::optional<uint16_t> findGlyph(uint32_t code) const override {
    // The code comes as Unicode and is looked up by its Mac Roman byte: U+00E9 is read at 0x8E.
    // Characters outside Mac Roman have no glyph, while a byte that the table maps to 0 is
    // returned as glyph 0.
    const auto byte = DEDIRO::unicodeToMacRoman(code);
    return byte ? std::optional<uint16_t>(glyphIdArray_[*byte]) : std::nullopt;
  }

 private:
  std::array<uint8_t, 256> glyphIdArray_;
};

// Mixed one- and two-byte codes, each high byte with a range of its own. Kept spread out, a glyph for each
// code.
class CFormat2CMAP final : public CodeMap {
 public:
  explicit CFormat2CMAP(const ByteReader& in) : glyphs_(0x10000) {
    constexpr uint64_t kSubHeaders = 6 + 2 * 256;
    uint64_t count = 0;
    for (uint64_t high = 0; high < 256; ++high)
      count = std::max<uint64_t>(count, in.u16(6 + 2 * high) / 8 + 1);
    const uint64_t glyphIndexArray = kSubHeaders + 8 * count;
    // Throws if the array would begin outside the subtable.
    in.bytes(glyphIndexArray, 2);
    for (uint32_t high = 0; high < 256; ++high) {
      const uint64_t subHeader = kSubHeaders + in.u16(6 + 2 * high) / 8 * 8;
      const uint16_t firstCode = in.u16(subHeader), entryCount = in.u16(subHeader + 2);
      const uint16_t idDelta = in.u16(subHeader + 4), idRangeOffset = in.u16(subHeader + 6);
      for (uint32_t i = 0; i < entryCount && firstCode + i < 256; ++i) {
        // idRangeOffset counts from its own place, 6 bytes into the subheader.
        const uint64_t at = subHeader + 6 + idRangeOffset + 2 * i;
        // Places before the array or behind the end are skipped; their codes stay at 0, which
        // findGlyph reports as unmapped.
        if (at < glyphIndexArray || !in.has(at, 2)) continue;
        const uint16_t glyph = in.u16(at);
        // The delta works modulo 65536: glyph 5 with delta 0xFFFE becomes 3. A 0 in the array
        // means no glyph and must not be shifted.
        if (glyph != 0) glyphs_[high << 8 | (firstCode + i)] = static_cast<uint16_t>(glyph + idDelta);
      }
    }
  }
  GlyphManagerType type() const override { return GlyphManagerType::kFormat2; }
  std::optional<uint16_t> findGlyph(uint32_t code) const override {
    return code < glyphs_.size() && glyphs_[code] != 0 ? std::optional(glyphs_[code]) : std::nullopt;
  }

 private:
  std::vector<uint16_t> glyphs_;
};

// Segments of the Basic Multilingual Plane.
class CFormat4CMAP final : public CodeMap {
 public:
  // `in` may end before the table's own length: some fonts announce more glyphs than they have.
  explicit CFormat4CMAP(const ByteReader& in) {
    const uint64_t segCount = in.u16(6) / 2;
    if (segCount == 0) throw CDrvException(kBadTrueType);
    // Four arrays of segCount words follow each other, with one padding word behind the first. For
    // 3 segments the end codes stand at 14, start codes at 22, deltas at 28, range offsets at 34
    // and glyphs at 40.
    const ByteReader endCode = in.part(14, 2 * segCount);
    const ByteReader startCode = in.part(16 + 2 * segCount, 2 * segCount);
    const ByteReader idDelta = in.part(16 + 4 * segCount, 2 * segCount);
    const ByteReader idRangeOffset = in.part(16 + 6 * segCount, 2 * segCount);
    const ByteReader glyphIdArray = in.from(16 + 8 * segCount);

    map_.segments.resize(segCount);
    for (uint64_t i = 0; i < segCount; ++i) {
      SegmentMap::Segment& segment = map_.segments[i];
      segment = {startCode.u16(2 * i), endCode.u16(2 * i), idDelta.u16(2 * i)};
      // Counted from its own place; the glyph array lies behind the offsets of the segments that follow.
      const int64_t offset = idRangeOffset.u16(2 * i) / 2;
      // Turns the offset into an index of the glyph array by taking off the words still to pass.
      // For segment 1 of 3 with an idRangeOffset of 8: 4 - (3 - 1) = 2, so its first glyph is
      // glyphs[2]. An offset of 0 means that the delta alone gives the glyph.
      if (offset != 0) segment.array = static_cast<int32_t>(offset - static_cast<int64_t>(segCount - i));
    }
    map_.glyphs.resize(glyphIdArray.size() / 2);
    for (size_t i = 0; i < map_.glyphs.size(); ++i) map_.glyphs[i] = glyphIdArray.u16(2 * i);
    // Comes last, when segments and glyphs are both in place.
    map_.finish();
  }
  GlyphManagerType type() const override { return GlyphManagerType::kFormat4; }
  std::optional<uint16_t> symbolBase() const override { return map_.symbolBase(); }
  std::optional<uint16_t> findGlyph(uint32_t code) const override { return map_.find(code); }

 private:
  SegmentMap map_;
};

// Formats 6 and 10, one run of codes. Fonts that have no better subtable are taken as 8-bit symbol fonts: the
// run is moved to the symbol range.
class CTrimmedCMAP final : public CodeMap {
 public:
  CTrimmedCMAP(GlyphManagerType type, uint32_t firstCode, const ByteReader& glyphs)
      : type_(type), firstCode_(0xF000 | (firstCode & 0xFF)), glyphs_(glyphs.size() / 2) {
    for (size_t i = 0; i < glyphs_.size(); ++i) glyphs_[i] = glyphs.u16(2 * i);
  }
  GlyphManagerType type() const override { return type_; }
  std::optional<uint16_t> symbolBase() const override { return uint16_t{0xF000}; }
  std::optional<uint16_t> findGlyph(uint32_t code) const override {
    // The first test also guards the subtraction, which would wrap for lower codes.
    if (code < firstCode_ || code - firstCode_ >= glyphs_.size()) return {};
    return glyphs_[code - firstCode_];
  }

 private:
  GlyphManagerType type_;
  uint32_t firstCode_;
  std::vector<uint16_t> glyphs_;
};

// Groups of all of Unicode.
class CFormat12CMAP final : public CodeMap {
 public:
  explicit CFormat12CMAP(const ByteReader& groups) : groups_(groups.size() / 12) {
    uint32_t reach = 0;
    for (size_t i = 0; i < groups_.size(); ++i) {
      Group& group = groups_[i];
      group = {groups.u32(12 * i), groups.u32(12 * i + 4), groups.u32(12 * i + 8), 0};
      // The start counts too, for groups whose end lies before it. After a group 0x20 to 0x7E, a
      // group 0x10 to 0x15 keeps the reach 0x7E, so the order that the binary search in findGlyph
      // needs is never broken.
      group.reach = reach = std::max({reach, group.startCharCode, group.endCharCode});
    }
  }
  GlyphManagerType type() const override { return GlyphManagerType::kFormat12; }

  std::optional<uint16_t> symbolBase() const override {
    // One group outside 0xF000 to 0xF8FF makes the font an ordinary Unicode font. Otherwise the
    // last group names the page: a start of 0xF120 gives the base 0xF100.
    for (const Group& group : groups_) {
      if (group.startCharCode < 0xF000 || group.endCharCode > 0xF8FF) return {};
    }
    return static_cast<uint16_t>(0xF000 | (groups_.empty() ? 0 : groups_.back().startCharCode & 0x0F00));
  }
  std::optional<uint16_t> findGlyph(uint32_t code) const override {
    // Finds the first group that reaches the code. The code may still lie in a gap before that
    // group, hence the test of both ends.
    const auto at =
        std::lower_bound(groups_.begin(), groups_.end(), code,
                         [](const Group& group, uint32_t wanted) { return group.reach < wanted; });
    if (at == groups_.end() || code < at->startCharCode || code > at->endCharCode) return {};
    return static_cast<uint16_t>(at->startGlyphID + (code - at->startCharCode));
  }
  uint32_t lastMappedCode() const override {
    // A damaged group may claim codes beyond Unicode, so the end is capped at its last code point.
    return groups_.empty() ? 0 : std::min<uint32_t>(groups_.back().reach, 0x10FFFF);
  }

 private:
  struct Group {
    uint32_t startCharCode, endCharCode, startGlyphID;
    uint32_t reach;  // the highest code so far, ascending even where the groups are not
  };
  std::vector<Group> groups_;
};

// CIDs are glyph numbers; the encoding CMap of the font gives them.
class CCIDFontCMAP final : public CBaseTrueType {
 public:
  CCIDFontCMAP(const TCMapPair& cmaps, const GlyphWidths& widths) : CBaseTrueType(widths), cmaps_(cmaps) {}
  GlyphManagerType GetType() const override { return GlyphManagerType::kCIDFont; }
  const TCMapPair* GetCIDMap() const override { return &cmaps_; }
  uint32_t GlyphToCode(uint16_t glyph) const override { return glyph; }
  std::optional<uint16_t> IsSymbolic() const override { return uint16_t{0}; }

 protected:
  std::optional<uint16_t> findGlyph(uint32_t code) const override {
    // Without an encoding CMap the code itself is the CID. Values above 0xFFFF cannot be glyph
    // numbers and count as unmapped.
    const uint32_t cid = cmaps_.encoding ? cmaps_.encoding->CodeToCID(code) : code;
    return cid <= 0xFFFF ? std::optional(static_cast<uint16_t>(cid)) : std::nullopt;
  }

 private:
  // A reference, not a copy: the pair given to CreateCIDGlyphManager must outlive the manager, and
  // GetCIDMap hands out its address.
  const TCMapPair& cmaps_;
};

// The encoding ID of the native CJK code pages on platform 3.
std::optional<uint16_t> nativeEncoding(int32_t codePage) {
  switch (codePage) {
    case cpShiftJIS:
      return uint16_t{2};
    case cpBig5:
      return uint16_t{4};
    case cpGB2312:
      return uint16_t{3};
    case cpWansung:
      return uint16_t{5};
    case cpJohab:
      return uint16_t{6};
    default:
      return {};
  }
}

}  // namespace

CMapSubtable FindCMapSubtable(std::span<const uint8_t> cmap, int32_t codePage, bool cidMode) {
  const ByteReader in(cmap, kShortTable);
  const uint16_t numTables = in.u16(2);
  const ByteReader records = in.part(4, 8 * uint64_t{numTables});
  if (numTables == 0) throw CDrvException(kNoCMapTable);

  std::optional<uint64_t> chosen;
  // Does nothing once a record is chosen, so the calls below stand in order of preference. Among
  // records that fit, the first in the table wins.
  const auto choose = [&](auto fits) {
    for (uint64_t at = 0; !chosen && at < records.size(); at += 8) {
      if (fits(records.u16(at), records.u16(at + 2))) chosen = at;
    }
  };
  if (const auto encoding = nativeEncoding(codePage)) {
    choose([&](uint16_t platform, uint16_t id) { return platform == 3 && id == *encoding; });
    // There is no falling back to a Unicode subtable: the codes of the page would be looked up in
    // the wrong encoding.
    if (!chosen) throw CDrvException(kNoSuchCJKEncoding);
  }
  if (cidMode) choose([](uint16_t platform, uint16_t id) { return platform == 3 && id == 10; });
  choose([](uint16_t platform, uint16_t) { return platform == 3; });
  // If platform 3 is absent, the first record serves whatever its platform; the test of numTables
  // above makes sure there is one.
  const uint64_t at = chosen.value_or(0);
  const uint32_t offset = records.u32(at + 4);
  // Must come before subspan, whose behaviour is undefined for an offset behind the end. The span
  // runs on to the end of the cmap table and borrows its bytes; ReadCodeMap cuts it to length.
  in.bytes(offset, 4);
  return {records.u16(at), records.u16(at + 2), cmap.subspan(offset)};
}

std::shared_ptr<const CodeMap> ReadCodeMap(const CMapSubtable& subtable) {
  const ByteReader all(subtable.data, kShortTable);
  const uint16_t format = all.u16(0);
  // Formats below 8 keep a 16-bit length at byte 2, later ones a 32-bit length at byte 4. It is
  // read only when a case asks for it, so an unknown format ends in kNoCMapTable whatever its
  // length says.
  const auto whole = [&] { return all.part(0, format < 8 ? all.u16(2) : all.u32(4)); };
  switch (format) {
    case 0:
      return std::make_shared<CFormat0CMAP>(whole());
    case 2:
      return std::make_shared<CFormat2CMAP>(whole());
    case 4:
      // Clipped to the bytes at hand instead of refused; the other formats must be there in full.
      return std::make_shared<CFormat4CMAP>(all.part(0, std::min<uint64_t>(all.u16(2), all.size())));
    case 6: {
      const ByteReader in = whole();
      const ByteReader glyphs = in.part(10, 2 * uint64_t{in.u16(8)});
      return std::make_shared<CTrimmedCMAP>(GlyphManagerType::kFormat6, in.u16(6), glyphs);
    }
    case 10: {
      const ByteReader in = whole();
      const ByteReader glyphs = in.part(20, 2 * uint64_t{in.u32(16)});
      return std::make_shared<CTrimmedCMAP>(GlyphManagerType::kFormat10, in.u32(12), glyphs);
    }
    case 12: {
      const ByteReader in = whole();
      // The 64-bit product keeps a huge group count from wrapping into a small size that would
      // pass the bounds check.
      return std::make_shared<CFormat12CMAP>(in.part(16, 12 * uint64_t{in.u32(12)}));
    }
    default:
      throw CDrvException(kNoCMapTable);
  }
}

std::shared_ptr<IGlyphManager> CreateGlyphManager(std::shared_ptr<const CodeMap> map, int32_t codePage,
                                                  const GlyphWidths& widths) {
  const bool hasCJKCodes = map->type() == GlyphManagerType::kFormat2;
  // Format 2 maps the codes of a CJK code page, not Unicode, so it needs such a page. The
  // comparison relies on the numeric order of the code page constants.
  if (hasCJKCodes && codePage < cpCJK_Big5_Uni) throw CDrvException(kNoSuchCJKCodePage);
  return std::make_shared<CMappedGlyphs>(std::move(map), widths);
}

std::shared_ptr<IGlyphManager> CreateCIDGlyphManager(const TCMapPair& cmaps, const GlyphWidths& widths) {
  return std::make_shared<CCIDFontCMAP>(cmaps, widths);
}

}  // namespace DRV_FONT
