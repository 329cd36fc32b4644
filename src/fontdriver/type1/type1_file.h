// The file forms of Type 1 fonts (PFA, PFB, 'POST' resources of the Macintosh) and their encryption.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "foundation/errors.h"

namespace DRV_FONT {

// The two parts of a font, free of the file form around them.
struct TType1Parts {
  std::vector<uint8_t> clear;      // from "%!" to the line end behind "eexec"
  std::vector<uint8_t> encrypted;  // binary, without the trailer of zeros
};

// Throws kReadFailed when the data is no Type 1 font or ends too early.
TType1Parts splitType1(std::span<const uint8_t> font);

// Joins the 'POST' resources of a font. `references` is the place of the resource reference list in the file,
// `data` that of the resource data area.
std::vector<uint8_t> joinPOSTResources(std::span<const uint8_t> file, uint64_t references, uint64_t data,
                                       uint32_t count);

constexpr uint16_t kEexecKey = 55665;
constexpr uint16_t kCharstringKey = 4330;
void decryptType1(std::span<uint8_t> data, uint16_t key);
void encryptType1(std::span<uint8_t> data, uint16_t key);

}  // namespace DRV_FONT
