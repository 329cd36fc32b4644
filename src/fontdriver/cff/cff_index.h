// TCFFIndex: an array of byte strings as the Compact Font Format stores it. It looks into the font's bytes,
// which must outlive it.
#pragma once

#include <cstdint>
#include <span>

#include "foundation/bytes.h"
#include "foundation/errors.h"

namespace DRV_FONT {

class TCFFIndex {
 public:
  TCFFIndex() = default;
  // Reads the INDEX at an offset of the font. One without elements is an error where elements are required.
  TCFFIndex(const DEDIRO::ByteReader& font, uint64_t offset, bool required);

  uint32_t count() const { return count_; }
  // Empty for an element that the font leaves out, and behind the last one.
  std::span<const uint8_t> element(uint32_t i) const;
  // The offset behind the INDEX.
  uint64_t end() const {
    return count_ == 0 ? dataBase_ : dataBase_ + (offset(count_) ? offset(count_) - 1 : 0);
  }

 private:
  uint32_t offset(uint32_t i) const;

  DEDIRO::ByteReader font_{{}, kBadFontDictionary};
  uint64_t offsets_ = 0;
  uint64_t dataBase_ = 0;  // the data; offsets count from the byte before it
  uint32_t count_ = 0;
  uint8_t offSize_ = 0;
};

// Writes an INDEX with the smallest offsets that fit.
void writeIndex(DEDIRO::ByteWriter& out, std::span<const std::span<const uint8_t>> elements);
size_t indexSize(size_t count, size_t dataSize);
// Bytes that an offset up to `largest` takes.
uint8_t offsetSize(size_t largest);

}  // namespace DRV_FONT
