/*
 * Keeps the list of used glyphs together with three indexes into it, by code, glyph and Unicode
 * value. Appending updates the indexes directly, while sorting, shortening or changing the Unicode
 * values only marks them stale, and the next search rebuilds them.
 */
#include "fontdriver/used_glyphs.h"

#include <algorithm>

namespace DRV_FONT {

void CUsedGlyphs::Index::add(uint32_t key, uint32_t position) {
  // Keys below 0x10000 go into pages: 0x20AC is entry 0xAC of page 0x20.
  if (key / kPageSize >= pages.size()) {
    large.try_emplace(key, position + 1);
    return;
  }
  std::unique_ptr<Page>& page = pages[key / kPageSize];
  if (!page) page = std::make_unique<Page>();
  uint32_t& known = (*page)[key % kPageSize];
  // A later record with the same key must not replace the first.
  if (known == 0) known = position + 1;
}

uint32_t CUsedGlyphs::Index::find(uint32_t key) const {
  if (key / kPageSize < pages.size()) {
    const std::unique_ptr<Page>& page = pages[key / kPageSize];
    return page ? (*page)[key % kPageSize] : 0;
  }
  const auto entry = large.find(key);
  return entry == large.end() ? 0 : entry->second;
}

void CUsedGlyphs::Index::clear() {
  pages = {};
  large.clear();
}

void CUsedGlyphs::AddGlyph(uint32_t unicode, uint16_t glyph, uint16_t width, uint16_t code) {
  records_.push_back({glyph, width, code, unicode});
  // Stale indexes can wait, as the rebuild takes in this record too.
  if (!stale_) addToIndexes(records_.size() - 1);
  if (code != 0) widenCodeRange(code);
}

void CUsedGlyphs::Truncate(size_t count) {
  if (count < records_.size()) records_.resize(count);
  stale_ = true;
  lowestCode_ = 0xFFFF;
  highestCode_ = 0;
  for (size_t i = 1; i < records_.size(); ++i) widenCodeRange(records_[i].code);
}

void CUsedGlyphs::SetSymbolUnicodes() {
  for (TGlyph& record : records_) record.unicode = record.code | 0xF000u;
  stale_ = true;
}

void CUsedGlyphs::SortGlyphs(int32_t key) {
  const auto sortBy = [this](auto field) {
    // Stable, so records with equal keys keep their order and the first of them is still the one
    // found.
    std::stable_sort(records_.begin(), records_.end(),
                     [field](const TGlyph& a, const TGlyph& b) { return a.*field < b.*field; });
    stale_ = true;
  };
  if (key == kByUnicode) sortBy(&TGlyph::unicode);
  if (key == kByGlyph) sortBy(&TGlyph::glyph);
  if (key == kByCode) sortBy(&TGlyph::code);
}

const TGlyph* CUsedGlyphs::find(const Index& index, uint32_t key) const {
  if (stale_) {
    // Emptied first, because `add` would keep the old positions. `index` is one of these three and
    // is refilled in place, so the reference stays good.
    for (Index* each : {&byCode_, &byGlyph_, &byUnicode_}) each->clear();
    for (size_t i = 0; i < records_.size(); ++i) addToIndexes(i);
    stale_ = false;
  }
  const uint32_t position = index.find(key);
  return position == 0 ? nullptr : &records_[position - 1];
}

void CUsedGlyphs::addToIndexes(size_t position) const {
  const TGlyph& record = records_[position];
  const auto place = static_cast<uint32_t>(position);
  byCode_.add(record.code, place);
  byGlyph_.add(record.glyph, place);
  byUnicode_.add(record.unicode, place);
}

void CUsedGlyphs::widenCodeRange(uint16_t code) {
  lowestCode_ = std::min(lowestCode_, code);
  highestCode_ = std::max(highestCode_, code);
}

}  // namespace DRV_FONT
