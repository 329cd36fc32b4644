// CUsedGlyphs: the glyphs of a font that a document has used so far, in order of first use.
//
// Text output appends a record for each new character; the writers of widths, encodings, ToUnicode maps and
// subsets read the list back. Finding is indexed, as every character written asks for its record. Of several
// records with one key the first in the list is found. Pointers and spans are valid until the next change.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

namespace DRV_FONT {

struct TGlyph {
  uint16_t glyph = 0;    // glyph index; once the subset is built, the index in the subset
  uint16_t width = 0;    // advance width in thousandths of an em
  uint16_t code = 0;     // code in the strings of the PDF; 0 for the default glyph
  uint32_t unicode = 0;  // Unicode value, or the 0xF000-range value of a symbol font
};

class CUsedGlyphs {
 public:
  enum SortKey : int32_t { kByUnicode = 0, kByGlyph = 1, kByCode = 2 };

  std::span<const TGlyph> records() const { return records_; }
  size_t count() const { return records_.size(); }

  void AddGlyph(uint32_t unicode, uint16_t glyph, uint16_t width, uint16_t code);
  const TGlyph* FindByCode(uint16_t code) const { return find(byCode_, code); }
  const TGlyph* FindByGlyph(uint16_t glyph) const { return find(byGlyph_, glyph); }
  const TGlyph* FindByUnicode(uint32_t unicode) const { return find(byUnicode_, unicode); }

  // Shortens the list. The code range is then that of the records after the first, the default glyph.
  void Truncate(size_t count);
  // Makes every record's Unicode value its code in the symbol range.
  void SetSymbolUnicodes();
  // Sorts in place; an unknown key changes nothing.
  void SortGlyphs(int32_t key);
  void setWidth(size_t position, uint16_t width) { records_.at(position).width = width; }

  // 0xFFFF and 0 for an empty list.
  uint16_t lowestCode() const { return lowestCode_; }
  uint16_t highestCode() const { return highestCode_; }

 private:
  // Position + 1 of the first record with a key; 0: none. Large keys are rare and go into the map. The others
  // stand in pages: a short text uses few of them, wherever its characters are.
  struct Index {
    static constexpr size_t kPageSize = 256;
    using Page = std::array<uint32_t, kPageSize>;
    std::array<std::unique_ptr<Page>, 0x10000 / kPageSize> pages;
    std::unordered_map<uint32_t, uint32_t> large;

    void add(uint32_t key, uint32_t position);
    uint32_t find(uint32_t key) const;
    void clear();
  };

  const TGlyph* find(const Index& index, uint32_t key) const;
  void addToIndexes(size_t position) const;
  void widenCodeRange(uint16_t code);

  std::vector<TGlyph> records_;
  uint16_t lowestCode_ = 0xFFFF;
  uint16_t highestCode_ = 0;
  mutable Index byCode_, byGlyph_, byUnicode_;
  mutable bool stale_ = false;  // the indexes are rebuilt by the next search
};

}  // namespace DRV_FONT
