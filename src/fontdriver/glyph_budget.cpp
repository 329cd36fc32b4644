#include "fontdriver/glyph_budget.h"

#include <algorithm>

namespace DRV_FONT {

namespace {

// How often the bytes of a program may be read. Letters made of dots use their subroutines most, some 60
// times, and each glyph is read for its width too. That has an end: all glyphs of a large font of Chinese,
// Japanese and Korean are 20 MB without subroutines.
constexpr uint64_t kUses = 256, kMostOfUses = 256 << 20;
// What any font may have that is not small by its subroutines.
constexpr uint64_t kReadings = 16;
constexpr uint64_t kSmallFont = 1 << 20;

}  // namespace

GlyphBudget::GlyphBudget(uint64_t programSize)
    : all_(std::max({kSmallFont, std::min(programSize * kUses, kMostOfUses), programSize * kReadings})) {}

}  // namespace DRV_FONT
