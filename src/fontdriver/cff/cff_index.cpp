/*
 * Parses an INDEX in place and writes new ones. Construction reads the count and the offset size
 * and leaves the offsets in the font's bytes, where each call of element() decodes those it needs.
 * Stored offsets count from 1, so reader and writer both shift by one.
 */
#include "fontdriver/cff/cff_index.h"

namespace DRV_FONT {

TCFFIndex::TCFFIndex(const DEDIRO::ByteReader& font, uint64_t offset, bool required) : font_(font) {
  // An INDEX cut off at the end of the data counts as empty.
  const uint16_t count = font.has(offset, 3) ? font.u16(offset) : 0;
  dataBase_ = offset + 2;
  if (count == 0) {
    if (required) throw DEDIRO::CDrvException(kBadFontDictionary);
    return;
  }
  offSize_ = font.u8(offset + 2);
  if (offSize_ < 1 || offSize_ > 4) throw DEDIRO::CDrvException(kBadFontDictionary);
  offsets_ = offset + 3;
  // There is one offset more than elements: two elements with one-byte offsets at 13 put the data
  // at 16.
  dataBase_ = offsets_ + (count + uint64_t{1}) * offSize_;
  font.bytes(offsets_, dataBase_ - offsets_);
  count_ = count;
}

uint32_t TCFFIndex::offset(uint32_t i) const {
  uint32_t value = 0;
  for (uint8_t byte : font_.bytes(offsets_ + uint64_t{i} * offSize_, offSize_)) value = value << 8 | byte;
  return value;
}

std::span<const uint8_t> TCFFIndex::element(uint32_t i) const {
  if (i >= count_) return {};
  const uint32_t begin = offset(i);
  if (begin == 0) return {};
  // A zero offset marks an element left out, so the end is the next offset that is not zero.
  // Offsets 1, 0, 5 give four bytes for element 0 and none for element 1.
  uint32_t end = 0;
  while (end == 0 && i < count_) end = offset(++i);
  if (end == 0) return {};
  if (end < begin) throw DEDIRO::CDrvException(kBadFontDictionary);
  return font_.bytes(dataBase_ + begin - 1, end - begin);
}

uint8_t offsetSize(size_t largest) {
  return largest <= 0xFF ? 1 : largest <= 0xFFFF ? 2 : largest <= 0xFFFFFF ? 3 : 4;
}

size_t indexSize(size_t count, size_t dataSize) {
  // The last offset is dataSize + 1, so 255 bytes of data already need two-byte offsets.
  return count == 0 ? 2 : 3 + (count + 1) * offsetSize(dataSize + 1) + dataSize;
}

void writeIndex(DEDIRO::ByteWriter& out, std::span<const std::span<const uint8_t>> elements) {
  out.u16(static_cast<uint32_t>(elements.size()));
  if (elements.empty()) return;
  size_t dataSize = 0;
  for (const auto element : elements) dataSize += element.size();
  const uint8_t offSize = offsetSize(dataSize + 1);
  out.u8(offSize);
  size_t offset = 1;
  const auto writeOffset = [&] {
    for (int shift = (offSize - 1) * 8; shift >= 0; shift -= 8)
      out.u8(static_cast<uint32_t>(offset >> shift));
  };
  writeOffset();
  for (const auto element : elements) {
    offset += element.size();
    writeOffset();
  }
  for (const auto element : elements) out.bytes(element);
}

}  // namespace DRV_FONT
